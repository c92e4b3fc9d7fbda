#include "modules/record/recordoverview.h"
#include "controls/imagelists.h"
#include "controls/richpreview.h"
#include "controls/style.h"
#include "core/base/msgdialogs.h"
#include "formats/messages/moduledataexchange.h"

QString InitialsOf(UserDataID user)
{
    return FrameData() ? FrameData()->GetUser(user).initial : QString();
}

RecordOverviewBase::RecordOverviewBase(QWidget *parent, const QString &caption)
    : TZVSlideFrame(parent), TreeList(new TZVTreeList), PreView(new TfrmDataRowPreViewRich), ZVPreViewSlide1(new TZVPreViewSlide(ScrollPreview(PreView)))
{
    setWindowTitle(caption);
    SetCanRefresh(true);
    TreeList->setObjectName("TreeList");
    TreeList->SetOptions(tgoChecked);
    TreeList->SubTreeList->SetMultiSelect(true);
    ZVPreViewSlide1->setObjectName("ZVPreViewSlide1");
    auto *const bar = ui::toolBar({ui::action("btnAvbryt", tr("Close"), "close"), nullptr});
    auto *const workSpace = new QWidget;
    workSpace->setLayout(ui::areas(TreeList, ZVPreViewSlide1));
    SetWorkSpace(bar, workSpace);
    on(Tool("btnAvbryt"), &QAction::triggered, this, &RecordOverviewBase::CloseFrame);
    AddTool("btnNew", tr("&New"), "new", [this] { OpenFrame(mcNew, vsNew); }, ttNew);
    AddTool("btnEdit", tr("&Edit"), "edit", [this] { Edit(); }, ttEdit);
    AddTool("btnView", tr("&View"), "view", [this] { View(); }, ttView);
    AddTool("btnSign", tr("Si&gn"), "sign", [this] { Sign(); }, ttSign);
    AddTool("btnDelete", tr("&Delete"), "delete", [this] { Delete(); }, ttDelete);
    AddTool("btnSettings", tr("Se&ttings..."), "settings", [this] { ShowSettings(); });

    const TZVCustomcxTreeList *const list = TreeList->SubTreeList;
    on(list, &TZVCustomcxTreeList::SelectionChanged, this, [this] { UpdateButtons(); });
    on(list, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdateButtons(); });
    on(list, &TZVCustomcxTreeList::RowDblClick, this, &RecordOverviewBase::View);
    on(list, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter)
            return;
        key->accept();
        View();
    });
    on(list, &TZVCustomcxTreeList::SelectRow, this, &RecordOverviewBase::UpdatePreView);
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, [this] {
        TreeList->SubTreeList->SetSelectRowTimer(!ZVPreViewSlide1->PreViewButton->GetMiniMized());
        UpdatePreView();
    });
    TreeList->SetOnCopy([this] { ClipboardCopy(); });
    TreeList->SetOnPaste([this] { ClipboardPaste(); });
    PreView->OnJump = [this](TRichView *, int, const QString &command) { ExecuteCommand(command); };
}

QAction *RecordOverviewBase::AddTool(const char *name, const QString &caption, const char *icon, std::function<void()> execute, ToolTag tag, const char *before)
{
    QAction *const action = ui::action(name, caption, icon);
    SetToolTag(action, tag);
    ui::AddTool(ToolBar(), action, Tool(before));
    on(action, &QAction::triggered, this, [execute = std::move(execute)] { execute(); });
    return action;
}

void RecordOverviewBase::OfferRepeat(const char *name)
{
    AddTool(name, tr("&Repeat"), "repeat", [this] { Repeat(); }, ttEdit, "btnEdit");
}

void RecordOverviewBase::OfferDiscontinue(const char *name)
{
    discontinue_ = AddTool(name, tr("Discontinue..."), "discontinue", [this] { Discontinue(); }, ttDiscontinue, "btnDelete");
}

ui::Item RecordOverviewBase::DateOrder(const char *descending, const char *ascending)
{
    auto choice = [this](const char *name, const QString &caption, const char *sort) {
        auto *const button = new QRadioButton(caption);
        button->setObjectName(name);
        button->setChecked(order == sort);
        on(button, &QRadioButton::toggled, this, [this, sort](bool checked) {
            if (!checked)
                return;
            order = sort;
            Refresh();
        });
        return button;
    };
    return ui::group(tr("Sort order"), choice(descending, tr("Date descending"), "DataDate DESC"), choice(ascending, tr("Date ascending"), "DataDate ASC"));
}

void RecordOverviewBase::KeepPreViewOpen()
{
    ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
    ZVPreViewSlide1->PreViewButton->hide();
    ZVPreViewSlide1->SetAutoHeight(70, 80);
}

void RecordOverviewBase::InitFrame()
{
    TZVSlideFrame::InitFrame();
    Tool("btnSettings")->setVisible(GetDataModule()->GetModuleFlags() & mfSettings);
    SetCanPrint(true);
    Refresh();
    TreeList->SelectFirstRow();
    TreeList->FitColumns();
    UpdateButtons();
}

void RecordOverviewBase::Refresh()
{
    if (!IsInitialised() || !IsIdle())
        return;
    {
        const Busy busy(this);
        RecordRows rows = LoadRows();
        rows.SetSort(order);
        ShowRows(rows);
        FlushMessageQueue();            // what it tells has been read
    }
    TreeList->SubTreeList->ResetSelectRow();
    UpdateButtons();
    UpdatePreView();
}

// Several changes are often announced one after the other, and some before the frame was shown.
void RecordOverviewBase::Notify(int message, TModuleID sender, int value)
{
    TZVSlideFrame::Notify(message, sender, value);
    switch (message) {
    case amDataRowUpdated: case amDataRowSigned: case amDataRowDeleted: case amDataRowNew: case amDataRowsChanged: ReloadSoon();
    }
}

void RecordOverviewBase::ReloadSoon()
{
    if (!std::exchange(reloads_, true))
        QMetaObject::invokeMethod(this, [this] {
            reloads_ = false;
            guarded(this, [this] { Refresh(); });
        }, Qt::QueuedConnection);
}

QList<DataRow> RecordOverviewBase::ChosenRows() const
{
    QList<DataRow> rows = CheckedRows();
    if (const DataRow *const row = CurrentRow(); row && rows.isEmpty())
        rows << *row;
    return rows;
}

void RecordOverviewBase::UpdateButtons()
{
    if (!GetParty() || !IsIdle())
        return;
    const DataRow *const row = CurrentRow();
    GetParty()->UpdateOverViewToolBar(ToolBar(), row && IsInCaseBook(*row), GetModuleID(), row ? row->id.value : -1);
    if (discontinue_ && (!row || row->IsDiscontinued()))
        discontinue_->setEnabled(false);
    SetCanCopyLink(row);
}

int RecordOverviewBase::SignImage(const DataRow &row) const
{
    const int state = GetSignStateImageIndex(row.version, row.firstSignedVersion, row.signedBy.value, row.draft);
    return state != 3 ? state : IsInCaseBook(row) ? imageToSign : -1;
}

void RecordOverviewBase::UpdatePreView()
{
    const DataRow *const row = CurrentRow();
    if (row && !ZVPreViewSlide1->PreViewButton->GetMiniMized())
        Module().FillPreview(*PreView, row->id);
    else
        PreView->ClearPreview();
}

void RecordOverviewBase::UpdateRichView(TModuleID sender)
{
    TZVSlideFrame::UpdateRichView(sender);
    PreView->RichView1->Format();
}

void RecordOverviewBase::TogglePreView()
{
    if (!ZVPreViewSlide1->PreViewButton->isHidden())
        ZVPreViewSlide1->PreViewButton->SetMiniMized(!ZVPreViewSlide1->PreViewButton->GetMiniMized());
}

void RecordOverviewBase::LoadLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::LoadLocalSettings(settings);
    const TRegItem *const item = settings->FindItem("PreView");
    if (item && !item->GetValueAsString().isEmpty() && !ZVPreViewSlide1->PreViewButton->isHidden())
        ZVPreViewSlide1->PreViewButton->SetMiniMized(SettingToBool(item->Value(), true));
}

void RecordOverviewBase::SaveLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveLocalSettings(settings);
    settings->GetItem("PreView")->SetValue(ZVPreViewSlide1->PreViewButton->GetMiniMized() ? "-1" : "0");
}

void RecordOverviewBase::View()
{
    if (const DataRow *const row = CurrentRow())
        OpenFrame(mcView, vsView, row->id);
}

void RecordOverviewBase::Edit()
{
    if (const DataRow *const row = CurrentRow())
        OpenFrame(mcEdit, vsEdit, row->id);
}

void RecordOverviewBase::Repeat()
{
    for (const DataRow &row : ChosenRows())
        Module().RepeatList << row.id;
    for (TZVTreeListRow *const row : TreeList->GetCheckedRows())
        row->SetChecked(false);
    if (!Module().RepeatList.isEmpty())
        OpenFrame(mcNew, vsNew);
}

void RecordOverviewBase::Sign()
{
    QList<DataRow> rows = ChosenRows();
    if (const DataRow *const row = CurrentRow(); !signsTicked)
        rows = row ? QList{*row} : QList<DataRow>();
    // Those before a refusal are signed, and the list shows it.
    const auto refresh = qScopeGuard([this] { ReloadSoon(); });
    for (const DataRow &row : rows) {
        Module().SignRow(row.id, row.version);
        PostDataRowSigned(row.id);
        if (row.cancelRow)
            PostDataRowSigned(row.cancelRow);
    }
}

void RecordOverviewBase::Delete()
{
    const QList<DataRow> rows = ChosenRows();
    const QString question = CheckedRows().isEmpty() ? tr("Do you want to delete selected registration?")
                                                     : tr("Do you want to delete %s registrations?").replace("%s", QString::number(rows.size()));
    if (rows.isEmpty() || MessageDlgHelp(question, mtConfirmation, mbOK | mbCancel, {}, mbCancel) != mrOk)
        return;
    QList<DataRowID> ids;
    for (const DataRow &row : rows)
        ids << row.id;
    Module().DeleteRows(ids);
    for (const DataRow &row : rows) {
        PostDataRowDeleted(row.id);
        if (row.cancelRow)
            PostDataRowDeleted(row.cancelRow);
    }
    Refresh();
}

void RecordOverviewBase::Discontinue()
{
    const DataRow *const current = CurrentRow();
    if (!current)
        return;
    const DataRow row = *current;       // the list may be loaded again behind the dialog
    const RecordRows record = Module().GetRow(row.id);
    DiscontinueDialog dialog(this, Discontinuing(record), record.HasField(u"Comment") ? record.Text("Comment") : QString());
    if (dialog.ShowModal() != mrOk)
        return;
    Module().DiscontinueRow(row.id, row.version, dialog.GetComment(), dialog.GetEndDate());
    // In this order: who hears of a new row takes it for a current one.
    PostDataRowNew();
    PostDataRowUpdated(row.id);
    Refresh();
}

void RecordOverviewBase::Print()
{
    const QList<DataRow> rows = CheckedRows();
    if (rows.isEmpty())
        Module().PrintRows(LoadRows(), Module().ReportItem("List1"));
    for (qsizetype i = 0; i < rows.size(); ++i)
        if (!Module().PrintRows(Module().GetRow(rows[i].id), Module().ReportItem("Card1"), i > 0))
            return;
}

void RecordOverviewBase::GetDataRowLinks(TZVDataRowLinkList &links)
{
    TZVSlideFrame::GetDataRowLinks(links);
    for (const DataRow &row : ChosenRows()) {
        TZVDataRowLink &link = *links.AddLink();
        link.caseBookID = row.caseBookID;
        link.dataRowID = row.id;
        link.patientID = row.patientID;
        link.moduleID = GetModuleID();
    }
}

std::optional<bool> RecordOverviewBase::CanCopy()
{
    return TreeList->SubTreeList->hasFocus() ? std::optional(CurrentRow() != nullptr) : std::nullopt;
}

std::optional<bool> RecordOverviewBase::CanPaste()
{
    return takesCopies_ && TreeList->SubTreeList->hasFocus() ? std::optional(ClipboardHasOwnDataRow()) : std::nullopt;
}

void RecordOverviewBase::FillTransferData(const Exchange &records)
{
    for (const DataRow &row : ChosenRows()) {
        const auto copied = records.Datarow().Add();
        copied.SetPatientID(row.patientID.value);
        copied.SetModuleID(GetModuleID());
        copied.SetRowID(row.id.value);
        copied.SetVersion(row.version);
        copied.SetJournalID(row.caseBookID.value);
        copied.SetCaption(CaptionOf(row));
    }
}

bool RecordOverviewBase::PasteDataRows(const Exchange &records)
{
    bool saved = false;
    const auto refresh = qScopeGuard([&] {
        if (!saved)
            return;
        PostDataRowNew();
        ReloadSoon();
    });
    for (const auto copied : records.Datarow()) {
        if (!takesCopies_ || copied.ModuleID() != GetModuleID())
            continue;
        const RecordRows source = Module().GetRow(DataRowID(copied.RowID()));
        // The clipboard says whose record it is; the record itself has the last word.
        if (source.IsEmpty() || source.Get<PatientID>("PatientID") != GetParty()->GetPatient().patientID)
            continue;
        if (source.Int("Version") != copied.Version())
            MessageDlgDefault(tr("This data has been changed"), mtInformation, mbOK);
        GetParty()->CheckDateChoice();
        RecordRows copy = Module().NewRow();
        Module().CopyFields(copy, source);
        Module().WriteHead(copy);
        copy.Post();
        Module().SaveRows(copy);
        saved = true;
    }
    return saved;
}

#include "moc_recordoverview.cpp"
