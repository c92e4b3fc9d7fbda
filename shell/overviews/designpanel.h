#pragma once

class TZVPanel;

// The area on which an overview is drawn, with the dots of its grid.
class TDesignPanel : public QWidget {
    Q_OBJECT

public:
    explicit TDesignPanel(QWidget *parent = nullptr);

    void SetGrid(int grid);
    int GetGrid() const { return grid_; }
    int Snapped(int value) const;
    void FitToPanels();                                 // so that one can scroll to all of them

signals:
    void Pressed(const QPoint &at);                     // beside the panels
    void MouseAt(const QPoint &at);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    int grid_ = 10;
};

// The frame around the chosen panel. Its handles change the panel's size on the grid, the panel's head moves it; so do the arrow keys,
// with Shift for the size.
class TZVDesignComponent : public QWidget {
    Q_OBJECT

public:
    explicit TZVDesignComponent(TDesignPanel *area);

    void Watch(TZVPanel *panel);                        // every panel of the area, or a click could not choose it
    void SetPanel(TZVPanel *panel);                     // none: nothing is chosen
    TZVPanel *GetPanel() const;

signals:
    void Selected(TZVPanel *panel);                     // clicked, or reached by keyboard; also when it was chosen before
    void OnResized();                                   // moved, too

protected:
    bool eventFilter(QObject *panel, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QRect Handle(QPoint side) const;
    std::optional<QPoint> HandleAt(QPoint at) const;    // -1, 0 or 1 in each direction
    void Follow();
    void Place(const QRect &place);                     // as far as panel and area allow
    void MoveBy(QPoint offset);
    bool MoveByKey(const QKeyEvent &key);
    void Finish();

    TDesignPanel &area_;
    QPointer<QWidget> panel_;
    QPoint side_;                                       // of the handle that is dragged
    std::optional<QPoint> from_;                        // while something is dragged, on the screen
    QRect before_;
};
