#pragma once
#include "framework/frame.h"

class FramesetPage;

// A place for one frame. The caption over it shows only when another place is beside it; else the tab names the frame.
class FramePane : public QWidget {
    Q_OBJECT

public:
    explicit FramePane(const FramesetPage &page);

    void SetFrame(TZVFrame *frame);             // takes it in; nullptr lets go of the present one
    TZVFrame *GetFrame() const { return frame_; }
    void ShowCaption(bool on) { caption_->setVisible(on); }

private:
    QLabel *const caption_;
    QPointer<TZVFrame> frame_;
};

// A tab page: one frame or, after a split, two places for frames. What needs more room than the window has is scrolled. It would push the lower end of
// the window off the screen, on all other pages too.
class FramesetPage : public QScrollArea {
    Q_OBJECT

public:
    explicit FramesetPage(QWidget *parent = nullptr);

    QSplitter *const panes;
    int focused = 0;                            // the place that has or had the focus

    FramePane *Pane(int index) const { return qobject_cast<FramePane *>(panes->widget(index)); }
    QList<TZVFrame *> Frames() const;
    TZVFrame *FocusedFrame() const;             // or the only one
    int PaneOf(const TZVFrame *frame) const;    // -1 when it is not here
    bool IsSplit() const { return panes->count() == 2; }
    bool HasTwoFrames() const { return Frames().size() == 2; }
    FramePane *EmptyPane() const;               // of a split page

    void Split(Qt::Orientation orientation);    // the new place is empty
    void Unsplit();                             // only with at most one frame
    void SwapFrames();
    void SetHideCaptions(bool hide);

private:
    void UpdateCaptions();
    bool hideCaptions_ = false;
};

// The tabs of a container. A tab that is dragged out of the row can be dropped on the page that was in front.
class FramesetTabs : public QTabWidget {
    Q_OBJECT

public:
    explicit FramesetTabs(QWidget *parent = nullptr);

    bool dropSplits = true;
    FramesetPage *Page(int index) const { return qobject_cast<FramesetPage *>(widget(index)); }
    FramesetPage *CurrentPage() const { return Page(currentIndex()); }

signals:
    void Dropped(FramesetPage *dragged, FramesetPage *target, Qt::Orientation orientation);

protected:
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    QPointer<FramesetPage> dragged_, target_;
};
