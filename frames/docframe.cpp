#include "frames/docframe.h"

namespace {
constexpr int pageWidth = 760;

IDocumentEditor &EditorOf(QWidget *owner)
{
    static IDocumentEditor none;
    auto *const editor = dynamic_cast<IDocumentEditor *>(owner);
    return editor ? *editor : none;
}
}

TDocFrame::TDocFrame(QWidget *owner) : QWidget(owner), InEditor(dynamic_cast<IDocumentEditor *>(owner)), editor_(EditorOf(owner))
{
    setObjectName("Doc" + QUuid::createUuid().toString(QUuid::WithoutBraces).replace('-', '_'));
    hide();
}

// Each change is told, not only the first: whether the document can be sent depends on what it holds.
void TDocFrame::SetModified()
{
    if (filling_)
        return;
    modified_ = true;
    DoModifiedChange();
}

void TDocFrame::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    if (!std::exchange(FirstShowDone, true) && focusProxy())
        setFocus();
}

DocWorkSpace::DocWorkSpace(QWidget *parent) : QScrollArea(parent)
{
    setObjectName("scrWorkSpace");
    setFrameShape(QFrame::NoFrame);
    setBackgroundRole(QPalette::Base);
    setFocusPolicy(Qt::NoFocus);
    setWidgetResizable(true);
    auto *const panel = new QWidget;
    auto *const side = new QHBoxLayout(panel);
    side->setContentsMargins({});
    side->setSpacing(0);
    side->addStretch();                 // keeps a page at the left edge
    setWidget(panel);
}

void DocWorkSpace::Add(TDocFrame *frame)
{
    static_cast<QHBoxLayout *>(widget()->layout())->insertWidget(0, frame, 1);
    frame->hide();
    frame->OnLayoutChanged = [frame] { frame->setMaximumWidth(frame->FillsWorkspace() ? QWIDGETSIZE_MAX : pageWidth); };
}

void DocWorkSpace::Show(TDocFrame *frame)
{
    if (shown_ && shown_ != frame)
        shown_->hide();
    shown_ = frame;
    frame->OnLayoutChanged();
    frame->show();
}

#include "moc_docframe.cpp"
