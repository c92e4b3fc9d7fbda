#pragma once

class TZVPanelHead;

class TZVPanelColumn {
public:
    void SetCaption(const QString &caption);
    const QString &GetCaption() const { return caption_; }
    void SetImage(const QIcon &image);
    void SetColor(const QColor &color);                     // invalid: the quiet one, and that of the text for the first caption
    int GetWidth() const;

private:
    friend TZVPanelHead;
    explicit TZVPanelColumn(TZVPanelHead *head) : head_(head) {}
    TZVPanelHead *head_;
    QString caption_;
    QIcon image_;
    QColor color_;
};

// One line of captions beside a picture, above previews and in some views. The first caption is the name of what is shown.
class TZVPanelHead : public QWidget {
    Q_OBJECT
public:
    explicit TZVPanelHead(QWidget *parent = nullptr);

    void SetCols(int count);                                // anew, empty
    TZVPanelColumn *GetColumn(int index) const;             // nullptr outside
    void SetImage(const QIcon &image);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
    bool event(QEvent *event) override;

private:
    friend TZVPanelColumn;
    QRect Place(int column) const;
    std::vector<std::unique_ptr<TZVPanelColumn>> columns_;
    QIcon image_;
};
