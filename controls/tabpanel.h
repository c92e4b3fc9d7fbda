#pragma once

class TZVTabPanel;

// One tab. Its caption is a label of the panel. A click on the tab only emits clicked().
class TZVTab : public QAbstractButton {
    Q_OBJECT
public:
    void SetCaption(const QString &caption, const QIcon &icon = {});
    void SetColor(const QColor &color);
    void SetTextColor(const QColor &color);
    void SetVisible(bool on);           // a hidden tab keeps its index
    bool GetVisible() const { return visible_; }

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    friend class TZVTabCollection;
    friend class TZVTabPanel;
    explicit TZVTab(TZVTabPanel *panel);
    TZVTabPanel *panel_;
    QColor color_, textColor_;
    bool visible_ = true;
};

class TZVTabCollection {
public:
    TZVTab *Add(const QString &caption, int index = -1);        // -1: at the end
    TZVTab *GetItem(int index) const;                           // nullptr outside
    int Count() const { return int(tabs_.size()); }

private:
    friend TZVTabPanel;
    explicit TZVTabCollection(TZVTabPanel *panel) : panel_(panel) {}
    TZVTabPanel *panel_;
    std::vector<TZVTab *> tabs_;
};

// The upright tabs at the left edge of the main window. A click does not switch them: the owner sets the index when it has changed the page.
class TZVTabPanel : public QWidget {
    Q_OBJECT
public:
    explicit TZVTabPanel(QWidget *parent = nullptr);

    TZVTabCollection Tabs{this};
    void SetTabIndex(int index);
    int GetTabIndex() const { return index_; }                  // -1 without tabs
    void SetUseWindowColor(bool on);                            // the tab in front is drawn in the window colour
    bool GetUseWindowColor() const { return useWindowColor_; }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    friend TZVTabCollection;
    friend TZVTab;
    void Arrange();
    int index_ = -1;
    bool useWindowColor_ = false;
};
