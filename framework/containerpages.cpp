#include "controls/outside.h"
#include "controls/popup.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/module.h"
#include <QPrinterInfo>

QList<TZVFrame *> TZVFramesetContainer::GetFrames() const
{
    QList<TZVFrame *> frames;
    for (int i = 0; i < tabs_->count(); ++i)
        frames << tabs_->Page(i)->Frames();
    return frames;
}

TZVFrame *TZVFramesetContainer::GetActiveFrame() const
{
    const FramesetPage *const page = tabs_->CurrentPage();
    return page ? page->FocusedFrame() : nullptr;
}

FramesetPage *TZVFramesetContainer::PageOf(const TZVFrame *frame) const
{
    for (int i = 0; i < tabs_->count(); ++i)
        if (tabs_->Page(i)->PaneOf(frame) >= 0)
            return tabs_->Page(i);
    return nullptr;
}

FramesetPage *TZVFramesetContainer::AddPage()
{
    auto *const page = new FramesetPage;
    page->SetHideCaptions(hideCaptions_);
    tabs_->addTab(page, QString());
    tabs_->show();
    return page;
}

// Puts the frame into the empty half of the page in front, or else on a new page.
void TZVFramesetContainer::PlaceFrame(TZVFrame *frame)
{
    FramesetPage *page = tabs_->CurrentPage();
    if (!page || !page->EmptyPane())
        page = AddPage();
    (page->EmptyPane() ? page->EmptyPane() : page->Pane(0))->SetFrame(frame);
    UpdateTab(page);
}

void TZVFramesetContainer::RemoveFrame(TZVFrame *frame)
{
    FramesetPage *const page = PageOf(frame);
    if (!page)
        return;
    guarded(frame, [&] { frame->StoreSettings(); });
    const auto isWrittenIn = [](const TZVFrame *beside) { return beside->isAncestorOf(QApplication::focusWidget()); };
    const bool hadFocus = focusedFrame_ == frame
        || (!focusedFrame_ && GetActiveFrame() == frame && std::ranges::none_of(FramesBeside(), isWrittenIn));     // the field may have been disabled since
    if (hadFocus)
        focusedFrame_ = nullptr;
    // Otherwise Qt would give the focus to the first field of the frame beside this one, which would forget where the user was writing there.
    if (QWidget *const field = QApplication::focusWidget(); field && frame->isAncestorOf(field))
        field->clearFocus();
    // Drop-down forms are closed first: a dialog that opens next would become their child, and be deleted with them while the user reads it.
    for (TZVfrmPopUp *const dropDown : frame->findChildren<TZVfrmPopUp *>())
        if (dropDown->isVisible()) {
            dropDown->hide();
            QApplication::setActiveWindow(window());
        }
    page->Pane(page->PaneOf(frame))->SetFrame(nullptr);
    frame->owner = {};
    frame->setParent(this);
    frame->hide();
    frame->deleteLater();       // later, since this may run in the click on a button of the frame
    if (page->Frames().isEmpty()) {
        tabs_->removeTab(tabs_->indexOf(page));
        page->deleteLater();
        tabs_->setVisible(tabs_->count());
    } else {
        UpdateTab(page);
    }
    if (halted_ && halted_->data() == frame) {
        *halted_ = nullptr;
        ScheduleStep();
    }
    if (lastOpened_ == frame)
        lastOpened_ = nullptr;
    if (hadFocus)
        TakeFocus();
    PageChanged();
}

void TZVFramesetContainer::ClosePage(int index)
{
    for (TZVFrame *const frame : tabs_->Page(index)->Frames()) {
        frame->CloseFrame();
        if (PageOf(frame))
            return;             // the user has cancelled, to go on with unsaved changes
    }
}

void TZVFramesetContainer::CloseAllPages()
{
    for (TZVFrame *const frame : GetFrames())
        RemoveFrame(frame);
    if (FrameData())
        FrameData()->ResetWait();
}

void TZVFramesetContainer::UpdateTab(FramesetPage *page)
{
    const int index = tabs_->indexOf(page);
    const TZVFrame *const frame = page->FocusedFrame();
    if (index < 0 || !frame)
        return;
    TZVdaModule *const module = frame->GetDataModule();
    QString caption = frame->windowTitle();
    if (caption.isEmpty() && module)
        caption = module->GetCaption(frame->commandText);
    tabs_->setTabText(index, QString(caption).replace('&', "&&"));
    QIcon image = module ? module->GetImage(frame->GetCommandParams()) : QIcon();
    const auto frames = page->Frames();
    if (std::any_of(frames.begin(), frames.end(), [](const TZVFrame *f) { return f->HasUnsavedChanges(); }))
        image = image.name().isEmpty() ? Icon("dot") : Icon(image.name(), "dot");
    tabs_->setTabIcon(index, image);
}

void TZVFramesetContainer::ShowFrame(TZVFrame *frame)
{
    FramesetPage *const page = PageOf(frame);
    if (!page)
        return;
    page->focused = page->PaneOf(frame);
    QWidget *chosen = frame->focusWidget();
    tabs_->setCurrentWidget(page);
    if (!chosen && !frame->focusProxy())
        chosen = frame->focusWidget();      // the first field, to which Qt gives the focus of a page that comes up
    (chosen && chosen->isEnabled() ? chosen : frame)->setFocus();
    UpdateTab(page);
}

void TZVFramesetContainer::PageChanged()
{
    if (const FramesetPage *const page = tabs_->CurrentPage())
        for (TZVFrame *const frame : page->Frames())
            if (frame != page->FocusedFrame())
                frame->ShownWithoutFocus();
    ShowActiveModule();
    OnNotify(nfMainWindow, nkStates, nullptr);
    emit PagesChanged();
}

void TZVFramesetContainer::ShowActiveModule()
{
    const TZVFrame *const active = GetActiveFrame();
    if (navigator_)
        navigator_->ShowActiveModule(active ? active->GetModuleID() : miNone, active ? active->commandText : QString());
}

void TZVFramesetContainer::FocusChanged(QWidget *, QWidget *now)
{
    // A menu, a dialog or another program takes the focus only for a while.
    if (!now || now->window() != window())
        return;
    TZVFrame *const frame = FrameOf(now);
    FramesetPage *const page = tabs_->CurrentPage();
    if (page)
        for (int i = 0; i < page->panes->count(); ++i)
            if (page->Pane(i) == now || page->Pane(i)->isAncestorOf(now))
                page->focused = i;
    if (frame == focusedFrame_)
        return;
    SetFocusedFrame(frame);
    if (frame && page) {
        UpdateTab(page);
        ShowActiveModule();
        OnNotify(nfMainWindow, nkStates, frame);
    }
}

void TZVFramesetContainer::SetFocusedFrame(TZVFrame *frame)
{
    const QPointer<TZVFrame> left = std::exchange(focusedFrame_, frame);
    if (left) {
        left->SetHasFocus(false);
        left->BeforeClose();
    }
    if (frame && focusedFrame_ == frame) {
        frame->SetHasFocus(true);
        frame->BeforeClose();
    }
}

void TZVFramesetContainer::TakeFocus()
{
    QWidget *const field = focusWidget();
    if (std::ranges::any_of(FramesBeside(), [field](const TZVFrame *beside) { return beside->isAncestorOf(field); }))
        field->setFocus();
    else if (GetActiveFrame())
        ShowFrame(GetActiveFrame());
    else if (navigator_)
        navigator_->setFocus();
}

// Split pages

bool TZVFramesetContainer::IsSplit() const
{
    return tabs_->CurrentPage() && tabs_->CurrentPage()->IsSplit();
}

bool TZVFramesetContainer::IsSplitHorizontal() const
{
    return IsSplit() && tabs_->CurrentPage()->panes->orientation() == Qt::Vertical;
}

bool TZVFramesetContainer::HasTwoFrames() const
{
    return IsSplit() && tabs_->CurrentPage()->HasTwoFrames();
}

bool TZVFramesetContainer::MaySplitUp() const
{
    const auto frames = HasTwoFrames() ? tabs_->CurrentPage()->Frames() : QList<TZVFrame *>();
    return !frames.isEmpty() && std::all_of(frames.begin(), frames.end(), [](const TZVFrame *frame) { return frame->CanSplit(); });
}

void TZVFramesetContainer::SplitActivePage(bool horizontal)
{
    const TZVFrame *const frame = GetActiveFrame();
    if (!frame || !frame->CanSplit())
        return;
    // The dividing line is horizontal: one frame stands above the other.
    tabs_->CurrentPage()->Split(horizontal ? Qt::Vertical : Qt::Horizontal);
    OnNotify(nfMainWindow, nkStates, nullptr);
}

void TZVFramesetContainer::UnsplitActivePage()
{
    if (!IsSplit())
        return;
    tabs_->CurrentPage()->Unsplit();
    OnNotify(nfMainWindow, nkStates, nullptr);
}

void TZVFramesetContainer::ToggleSplitContents()
{
    if (IsSplit())
        tabs_->CurrentPage()->SwapFrames();
}

void TZVFramesetContainer::SplitUpActivePage()
{
    if (!MaySplitUp())
        return;
    FramesetPage *const page = tabs_->CurrentPage();
    TZVFrame *const second = page->Frames().at(1);
    page->Pane(1)->SetFrame(nullptr);
    FramesetPage *const own = AddPage();
    own->Pane(0)->SetFrame(second);
    second->show();
    page->Unsplit();            // last, since the pane is deleted with all that is still in it
    UpdateTab(page);
    UpdateTab(own);
    PageChanged();
}

void TZVFramesetContainer::ToggleSplitFocus()
{
    if (HasTwoFrames())
        ShowFrame(tabs_->CurrentPage()->Frames().at(1 - tabs_->CurrentPage()->focused));
}

void TZVFramesetContainer::DropTab(FramesetPage *dragged, FramesetPage *target, Qt::Orientation orientation)
{
    TZVFrame *const frame = dragged->Frames().value(0);
    const auto others = target->Frames();
    const auto canSplit = [](const TZVFrame *f) { return f->CanSplit(); };
    if (!frame || dragged->HasTwoFrames() || target->HasTwoFrames() || !canSplit(frame) || !std::all_of(others.begin(), others.end(), canSplit))
        return;
    if (!target->IsSplit())
        target->Split(orientation);
    dragged->Pane(dragged->PaneOf(frame))->SetFrame(nullptr);
    target->EmptyPane()->SetFrame(frame);
    frame->show();
    tabs_->removeTab(tabs_->indexOf(dragged));
    dragged->deleteLater();
    ShowFrame(frame);
}

void TZVFramesetContainer::ShowNextPage(int step)
{
    if (const int count = tabs_->count()) {
        tabs_->setCurrentIndex((tabs_->currentIndex() + step + count) % count);
        ShowFrame(GetActiveFrame());
    }
}

void TZVFramesetContainer::SetHideCaptions(bool hide)
{
    hideCaptions_ = hide;
    for (int i = 0; i < tabs_->count(); ++i)
        tabs_->Page(i)->SetHideCaptions(hide);
}

// Passed on to the active frame

void TZVFramesetContainer::PrintActive()
{
    AskPrinters(&QPrinterInfo::defaultPrinterName);
    if (TZVFrame *const frame = GetActiveFrame(); frame && frame->CanPrint())
        frame->Print();
}

void TZVFramesetContainer::RefreshActive(bool frameOnly)
{
    if (!GetActiveFrame())
        return;
    for (const QPointer<TZVFrame> frame : frameOnly ? QList{GetActiveFrame()} : tabs_->CurrentPage()->Frames())
        if (frame && frame->CanRefresh())
            frame->Refresh();
}

bool TZVFramesetContainer::CanRefreshPage() const
{
    const auto frames = tabs_->CurrentPage() ? tabs_->CurrentPage()->Frames() : QList<TZVFrame *>();
    return std::any_of(frames.begin(), frames.end(), [](const TZVFrame *frame) { return frame->CanRefresh(); });
}

void TZVFramesetContainer::PasteLinks()
{
    if (TZVFrame *const frame = GetActiveFrame())
        frame->PasteLinks(CopiedLinks());
}

void TZVFramesetContainer::TogglePreView()
{
    if (TZVFrame *const frame = GetActiveFrame())
        frame->TogglePreView();
}

void TZVFramesetContainer::ToggleSlidePanel()
{
    if (TZVFrame *const frame = GetActiveFrame())
        frame->ToggleSlidePanel();
}

TZVDataRowLinkList TZVFramesetContainer::GetDataRowLinks() const
{
    TZVDataRowLinkList links;
    if (TZVFrame *const frame = GetActiveFrame()) {
        frame->GetDataRowLinks(links);
        links.moduleID = frame->GetModuleID();
    }
    return links;
}
