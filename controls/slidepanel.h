#pragma once

enum TPanelState { spFixed, spSlide };

// A panel at the side, pinned open or closed down to a strip. Closed, it opens over its neighbour while the mouse rests on the strip.
// What stands inside of a closed panel is out of the tab order.
class TZVSlidePanel : public QWidget {
    Q_OBJECT
public:
    explicit TZVSlidePanel(Qt::Edge side = Qt::RightEdge, QWidget *parent = nullptr);
    ~TZVSlidePanel() override;
    QScrollArea *const SlideScrollBox;

    void SetContents(QLayout *contents);                // SetContents(ui::column(...)), into the scroll box
    void SetPanelState(TPanelState state);
    TPanelState GetPanelState() const { return state_; }
    bool IsOpen() const { return open_; }
    void SetOpenWidth(int width);
    void SetCaption(const QString &caption);
    void SetBare(bool on);                              // without caption and pin, on the ground of the workspace: the navigator's
    void SetTimer(int open, int close);                 // milliseconds that the mouse must rest on the strip, or be away; at first 500 and 350

    QSize sizeHint() const override;

signals:
    void ButtonClick();                                 // after the pin button has changed the state
    void SlideIn();                                     // it has closed down to its strip
    void SlideOut();                                    // it has opened from its strip

protected:
    void enterEvent(QEnterEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void Open(bool over);
    void Close();
    void Place();
    int LeastWidth() const { return bare_ ? 41 : 120; }         // a column of pictures is of use too
    bool InUse() const;
    const Qt::Edge side_;
    QPointer<QWidget> inner_;                           // head and scroll box; outside of the panel while it lies over its neighbour
    QLabel *caption_;
    QWidget *head_;
    QAbstractButton *pin_, *strip_;
    QTimer opening_, closing_;
    TPanelState state_ = spFixed;
    bool open_ = true, bare_ = false;
    int width_ = 200;
};
