#include "framework/containerpage.h"
#include "controls/intoview.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/guarded.h"

namespace {
// The half in which commands act is marked as the tab in front is.
class PaneCaption : public QLabel {
public:
    explicit PaneCaption(const FramesetPage &page) : page_(page) {}

protected:
    void paintEvent(QPaintEvent *) override
    {
        const bool isActive = page_.Pane(page_.focused) == parentWidget();
        QPainter painter(this);
        painter.fillRect(rect(), isActive ? Look().base : Look().heading);
        painter.fillRect(0, height() - 1, width(), 1, Look().hairline);
        if (isActive)
            painter.fillRect(0, 0, width(), 3, TitleColor(this));
        painter.setFont(TextFont(isActive ? TextStyle::Bold : TextStyle::Normal));
        painter.setPen(isActive ? TitleColor(this) : Look().quiet);
        const QString shown = text().isEmpty() ? FramePane::tr("The next page opens here") : text();
        painter.drawText(rect().adjusted(8, 2, -8, 0), Qt::AlignVCenter, painter.fontMetrics().elidedText(shown, Qt::ElideRight, width() - 16));
    }

private:
    const FramesetPage &page_;
};
}

FramePane::FramePane(const FramesetPage &page) : caption_(new PaneCaption(page))
{
    auto *const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(caption_);
    column->addStretch();
    caption_->setFont(TextFont(TextStyle::Bold));
    caption_->setTextFormat(Qt::PlainText);
    caption_->setMargin(4);
    caption_->hide();
    on(qApp, &QApplication::focusChanged, caption_, [this] { caption_->update(); });
    setFocusPolicy(Qt::ClickFocus);             // an empty place can be chosen for the next frame
}

void FramePane::SetFrame(TZVFrame *frame)
{
    if (frame_) {
        frame_->disconnect(caption_);
        layout()->removeWidget(frame_);
    }
    frame_ = frame;
    if (!frame)
        return caption_->clear();
    static_cast<QVBoxLayout *>(layout())->insertWidget(1, frame, 1);
    caption_->setText(frame->windowTitle());
    on(frame, &QWidget::windowTitleChanged, caption_, &QLabel::setText);
}

FramesetPage::FramesetPage(QWidget *parent) : QScrollArea(parent), panes(new QSplitter)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setWidgetResizable(true);
    setWidget(panes);
    for (QWidget *const part : {viewport(), widget()})
        part->setAutoFillBackground(false);
    ScrollAfterAlt(this);
    panes->setChildrenCollapsible(false);
    panes->setProperty("divider", true);
    panes->addWidget(new FramePane(*this));
}

QList<TZVFrame *> FramesetPage::Frames() const
{
    QList<TZVFrame *> frames;
    for (int i = 0; i < panes->count(); ++i)
        if (Pane(i)->GetFrame())
            frames << Pane(i)->GetFrame();
    return frames;
}

TZVFrame *FramesetPage::FocusedFrame() const
{
    const FramePane *const pane = Pane(focused);
    return pane && pane->GetFrame() ? pane->GetFrame() : Frames().value(0);
}

int FramesetPage::PaneOf(const TZVFrame *frame) const
{
    for (int i = 0; i < panes->count(); ++i)
        if (frame && Pane(i)->GetFrame() == frame)
            return i;
    return -1;
}

FramePane *FramesetPage::EmptyPane() const
{
    for (int i = 0; i < panes->count() && IsSplit(); ++i)
        if (!Pane(i)->GetFrame())
            return Pane(i);
    return nullptr;
}

void FramesetPage::Split(Qt::Orientation orientation)
{
    panes->setOrientation(orientation);
    if (!IsSplit()) {
        panes->addWidget(new FramePane(*this));
        const int half = (orientation == Qt::Horizontal ? width() : height()) / 2;
        panes->setSizes({half, half});
    }
    UpdateCaptions();
}

void FramesetPage::Unsplit()
{
    if (!IsSplit() || HasTwoFrames())
        return;
    delete EmptyPane();
    focused = 0;
    UpdateCaptions();
}

void FramesetPage::SwapFrames()
{
    if (!IsSplit())
        return;
    // The panes change places, and the frames stay in them: a frame that is moved would lose its focus and scroll position.
    panes->insertWidget(0, panes->widget(1));
    focused = 1 - focused;
}

void FramesetPage::SetHideCaptions(bool hide)
{
    hideCaptions_ = hide;
    UpdateCaptions();
}

void FramesetPage::UpdateCaptions()
{
    for (int i = 0; i < panes->count(); ++i)
        Pane(i)->ShowCaption(IsSplit() && !hideCaptions_);
}

FramesetTabs::FramesetTabs(QWidget *parent) : QTabWidget(parent)
{
    setTabsClosable(true);
    tabBar()->setFocusPolicy(Qt::TabFocus);     // a click leaves the focus to the page
    tabBar()->installEventFilter(this);
    tabBar()->setSelectionBehaviorOnRemove(QTabBar::SelectPreviousTab);     // from the editor back to the list
}

bool FramesetTabs::eventFilter(QObject *object, QEvent *e)
{
    const auto at = [&] { return static_cast<QMouseEvent *>(e)->position().toPoint(); };
    QTabBar *const bar = tabBar();
    if (object != bar || !dropSplits)
        return false;
    if (e->type() == QEvent::MouseButtonPress && static_cast<QMouseEvent *>(e)->button() == Qt::LeftButton) {
        // The press brings the pressed tab to the front. The tab can be dropped on the page that was in front before.
        target_ = CurrentPage();
        dragged_ = Page(bar->tabAt(at()));
    } else if (e->type() == QEvent::MouseMove && dragged_ && target_ && dragged_ != target_) {
        const bool outside = !bar->rect().adjusted(0, -8, 0, 8).contains(at());
        if (outside)
            setCurrentWidget(target_);
        bar->setCursor(outside ? Qt::DragMoveCursor : Qt::ArrowCursor);
    } else if (e->type() == QEvent::MouseButtonRelease) {
        const QPointer<FramesetPage> dragged = std::exchange(dragged_, nullptr), target = std::exchange(target_, nullptr);
        bar->unsetCursor();
        if (!dragged || !target || dragged == target)
            return false;
        const QPoint place = target->mapFromGlobal(static_cast<QMouseEvent *>(e)->globalPosition().toPoint());
        if (target->rect().contains(place))
            emit Dropped(dragged, target, place.y() > target->height() * 2 / 3 ? Qt::Vertical : Qt::Horizontal);
    }
    return false;
}

#include "moc_containerpage.cpp"
