#include "frames/listframe.h"
#include "controls/layout.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/onpicked.h"
#include "controls/richtext/richpreview.h"
#include "controls/secondclick.h"
#include "core/base/warned.h"
#include "core/session/settings.h"
#include "frames/casebookcommands.h"
#include "frames/rowstext.h"

ListFrame::ListFrame(QWidget *parent, const QString &caption, TfrmPreViewRich *preview, const char *close)
: ListFrame(parent, caption, ScrollPreview(preview), close)
{
    rich_ = preview;
    preview->OnJump = [this](TRichView *, int, const QString &command) { ExecuteCommand(command); };
}

ListFrame::ListFrame(QWidget *parent, const QString &caption, QWidget *preview, const char *close)
    : TZVSlideFrame(parent), TreeList(new TZVTreeList), ZVPreViewSlide1(new TZVPreViewSlide(preview))
{
    setWindowTitle(caption);
    SetCanRefresh(true);
    ReloadAlsoOn(amDataRowSigned);
    TreeList->setObjectName("TreeList");
    TreeList->SetOptions(tgoChecked);
    TreeList->SubTreeList->SetMultiSelect(true);
    TreeList->SubTreeList->setAccessibleName(caption);
    ZVPreViewSlide1->setObjectName("ZVPreViewSlide1");
    auto *const bar = ui::toolBar({ui::action(close, tr("Close"), "close"), nullptr});
    auto *const workSpace = new QWidget;
    workSpace->setLayout(ui::areas(TreeList, ZVPreViewSlide1));
    SetWorkSpace(bar, workSpace);
    setFocusProxy(TreeList);            // also after a click on the tool bar
    on(Tool(close), &QAction::triggered, this, &ListFrame::CloseFrame);

    const TZVCustomcxTreeList *const list = TreeList->SubTreeList;
    const auto updateButtons = [this] {
        if (IsInitialised() && IsIdle())        // not over a list that is half filled
            UpdateButtons();
    };
    on(list, &TZVCustomcxTreeList::SelectionChanged, this, updateButtons);
    on(list, &TZVCustomcxTreeList::FocusedNodeChanged, this, updateButtons);
    on(list, &TZVCustomcxTreeList::RowCheck, this, updateButtons);
    OnPicked(TreeList, this, [this] { View(); });
    on(list, &TZVCustomcxTreeList::SelectRow, this, [this] { UpdatePreView(); });
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, [this] {
        TreeList->SubTreeList->SetSelectRowTimer(IsPreViewOpen());
        UpdatePreView();
    });
}

void ListFrame::KeepPreViewOpen()
{
    ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
    ZVPreViewSlide1->PreViewButton->hide();
    ZVPreViewSlide1->SetAutoHeight(70, 80);
}

void ListFrame::InitFrame()
{
    TZVSlideFrame::InitFrame();
    Reload();
    TreeList->FitColumns();
    UpdateButtons();
}

// Whoever opens a list looks for how it stands now. Of what comes in, and of most that colleagues do, nothing tells one that is open already.
bool ListFrame::MatchesCommand(const TZVModuleParamCommand &command)
{
    const bool isShown = TZVSlideFrame::MatchesCommand(command);
    if (isShown)
        ReloadSoon();
    return isShown;
}

void ListFrame::Refresh()
{
    if (!IsInitialised() || !IsIdle())
        return;
    {
        const Busy busy(this);
        const TZVTreeListRow *const chosen = TreeList->GetFocusedRow();
        const bool wasEmpty = !TreeList->HasRecords(), hasChosen = chosen;
        const bool meansOthers = TreeList->GetCheckedCount() && !(chosen && chosen->GetChecked());
        TZVCustomcxTreeList *const list = TreeList->SubTreeList;
        QScrollBar *const bar = list->verticalScrollBar();
        // A colleague's new row must not push another one under the mouse, nor a reload scroll back to the selected row. A choice in the panel does,
        // since it is the user who asks for other rows.
        const bool staysInPlace = hasChosen && bar->value() && !isChanging_ && !ZVSlidePanel->SlideScrollBox->isAncestorOf(QApplication::focusWidget());
        const int place = list->visualRect(list->currentIndex()).top();
        const TZVTreeListRow *const changed = storedRow.IsEmpty() ? nullptr : Find(storedRow);
        bool staysTicked = changed && changed->GetChecked();
        ReadAndTell([this] { FillAnew(*TreeList, [this](const TZVTreeListRow &row) { return KeyOf(row); }, [this] { Fill(); }); });
        if (wasEmpty)                   // the first record of a patient can be signed at once, as when the list is opened with it
            TreeList->SelectFirstRow();
        else if (isChanging_ && hasChosen)
            TreeList->GoOn();
        else if (meansOthers && !TreeList->GetCheckedCount())       // the ticked rows are gone: "Sign" must not take this one instead
            TreeList->SubTreeList->selectionModel()->clear();
        if (const QRect row = list->visualRect(list->currentIndex()); !row.isEmpty() && staysInPlace)
            list->scrollTo(list->indexAt({0, row.top() - place}), QAbstractItemView::PositionAtTop);
        if (const RowKey key = std::exchange(storedRow, {}); !key.IsEmpty()) {
            if (TZVTreeListRow *const stored = Find(key)) {
                if (const auto &mayTick = TreeList->SubTreeList->OnCanCheck; staysTicked && mayTick)
                    mayTick(stored, staysTicked);
                if (staysTicked)
                    stored->SetChecked(true);
                TreeList->SetSelectedRow(stored->GetIndex());
            } else {
                TreeList->SubTreeList->selectionModel()->clear();   // it is filtered out
            }
        }
        FlushMessageQueue();            // the waiting messages are about rows that have just been read
    }
    TreeList->SubTreeList->ResetSelectRow();
    UpdateButtons();
    UpdatePreView();
}

TZVTreeListRow *ListFrame::Find(const RowKey &key) const
{
    TZVTreeListRow *row = TreeList->GetRow(0);
    while (row && !KeyOf(*row).IsSameRow(key))
        row = row->GetNext();
    return row;
}

void ListFrame::Notify(int message, TModuleID sender, int value)
{
    TZVSlideFrame::Notify(message, sender, value);
    reloader_.Notify(message, sender);
}

void ListFrame::UpdateRichView(TModuleID sender)
{
    TZVSlideFrame::UpdateRichView(sender);
    if (rich_)
        rich_->RichView1->Format();
}

// The rows that a command will take, for its question. The user may believe that the record just saved is selected, or have forgotten a tick that is
// out of sight.
QString ListFrame::TextOfChosen() const
{
    std::vector<TZVTreeListRow *> chosen = TreeList->GetCheckedRows();
    if (TZVTreeListRow *const row = TreeList->GetFocusedRow(); row && chosen.empty())
        chosen = {row};
    const QString text = TextOfRows(*TreeList, [&](const TZVTreeListRow &row) {
        return std::ranges::any_of(chosen, [&](const TZVTreeListRow *other) { return TellsOf(row, *other); });
    });
    return text.isEmpty() ? text : "\r\n\r\n" + text;
}

bool ListFrame::Confirm(const QString &selected, const QString &ticked, TMsgDlgButtons buttons) const
{
    const int ticks = TreeList->GetCheckedCount();
    const QString question = (ticks ? QString(ticked).replace("%s", QString::number(ticks)) : selected) + TextOfChosen();
    const TModalResult answer = MessageDlgHelp(question, mtConfirmation, buttons, {}, buttons & mbNo ? mbNo : mbCancel);
    return answer == mrOk || answer == mrYes;
}

bool ListFrame::ConfirmDelete() const
{
    return Confirm(tr("Do you want to delete selected registration?"), tr("Do you want to delete %s registrations?"), deleteButtons);
}

void ListFrame::Apply(const std::function<bool()> &change, bool takesTicked)
{
    const auto done = qScopeGuard(&SecondClickGuard::CommandDone);
    auto refused = qScopeGuard([this] { ReloadSoon(); });
    const int warnings = WarningsShown();
    const bool isDone = change() && warnings == WarningsShown();
    refused.dismiss();
    if (isDone && takesTicked)          // or the next command would take the same rows again
        TreeList->UncheckAll();
    const QScopedValueRollback changing(isChanging_, isDone);
    Reload();
}

void ListFrame::PrintCards(int count, const std::function<bool(int, bool)> &card, const std::function<void()> &list)
{
    if (!count)
        list();
    for (int i = 0; i < count; ++i)
        if (!card(i, i > 0))
            return;
}

void ListFrame::OpenCaseBook(PatientID patient)
{
    if (patient)
        ExecuteCommand(OpenCaseBookCommand(patient));
}

bool ListFrame::IsPreViewOpen() const
{
    return !ZVPreViewSlide1->PreViewButton->GetMiniMized();
}

void ListFrame::TogglePreView()
{
    if (!ZVPreViewSlide1->PreViewButton->isHidden())
        ZVPreViewSlide1->PreViewButton->SetMiniMized(IsPreViewOpen());
}

void ListFrame::LoadLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::LoadLocalSettings(settings);
    if (!ZVPreViewSlide1->PreViewButton->isHidden())
        ZVPreViewSlide1->LoadState(settings);
}

void ListFrame::SaveLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveLocalSettings(settings);
    ZVPreViewSlide1->SaveState(settings);
}

#include "moc_listframe.cpp"
