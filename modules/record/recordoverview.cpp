#include "modules/record/recordoverview.h"
#include "controls/imagelists.h"
#include "controls/lists/onpicked.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/momenttext.h"
#include "core/base/msgdialogs.h"
#include "core/base/rowvalues.h"
#include "core/base/warned.h"
#include "core/facade/answerlost.h"
#include "core/session/registrations.h"
#include "formats/messages/moduledataexchange.h"
#include "frames/outputs.h"
#include "framework/container.h"
#include "framework/storefrom.h"
#include "modules/record/privacy.h"

namespace {
// The server sends the newest record first, also of one day, in which some records have no time.
void SortRows(RecordRows &rows, QString order)
{
    if (order.endsWith("DataDate ASC")) {
        Recordset turned(rows.Fields());
        for (int row = rows.RecordCount(); row > 0; --row) {
            rows.MoveTo(row);
            turned.AddRow(ValuesOfRow(rows));
        }
        static_cast<Recordset &>(rows) = turned;
    }
    static const QRegularExpression byDate(",? *DataDate (ASC|DESC)$");
    rows.SetSort(order.remove(byDate));
}

// Marks in place of the version that the user has seen of a record. A saved record, or one that was refused because a colleague has changed it, is
// selected when the list is read again: the next "Sign" must take neither another record nor a version that the user has not seen.
constexpr int toSelect = -2, unread = -1;
}

QString InitialsOf(UserDataID user)
{
    return FrameData() ? FrameData()->GetUser(user).initial : QString();
}

RecordOverviewBase::RecordOverviewBase(QWidget *parent, const QString &caption) : RecordOverviewBase(parent, caption, new TfrmDataRowPreViewRich) {}

RecordOverviewBase::RecordOverviewBase(QWidget *parent, const QString &caption, TfrmDataRowPreViewRich *preview)
    : ListFrame(parent, caption, preview), PreView(preview)
{
    AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew); });
    AddTool(ttEdit, [this] { Edit(); });
    AddTool(ttView, [this] { View(); });
    AddTool(ttSign, [this] { Sign(); });
    AddTool(ttDelete, [this] { Delete(); });
    AddSettingsTool();
    const auto show = [this] {
        if (const DataRow *const row = CurrentRow(); row && IsPreViewOpen())
            if (const auto refused = chosen_.find(row->id); refused != chosen_.end() && refused->second < 0)
                refused->second = row->version;
    };
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::SelectRow, this, show);
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, show);
    Events().OnDataRowNew = [this](TModuleID sender, DataRowID id) {
        if (sender == GetModuleID() && ModuleListener::AcceptsParty(Events().GetLastMessage()))     // not from a casebook behind "My work"
            chosen_[id] = toSelect;
    };
    TreeList->SetOnCopy([this] { ClipboardCopy(); });
    TreeList->SetOnPaste([this] { ClipboardPaste(); });
}

void RecordOverviewBase::OfferRepeat(const char *name)
{
    AddTool(name, tr("&Repeat"), "repeat", [this] { Repeat(); }, ttEdit, "btnEdit");
}

void RecordOverviewBase::OfferDiscontinue(const char *name)
{
    discontinue_ = AddTool(name, tr("Discontinue..."), "discontinue", [this] { Discontinue(); }, ttDiscontinue, "btnDelete");
}

QWidget *RecordOverviewBase::Order(const char *name, const QString &caption, const char *sort)
{
    auto *const choice = new QRadioButton(caption);
    choice->setObjectName(name);
    choice->setChecked(order == sort);
    choice->setProperty("sort", QString(sort));
    orders_->addButton(choice);
    on(choice, &QRadioButton::toggled, this, [this, sort](bool checked) {
        if (!checked)
            return;
        order = sort;
        Refresh();
    });
    return choice;
}

void RecordOverviewBase::ChooseOrder(const char *sort)
{
    for (QAbstractButton *const choice : orders_->buttons())
        if (choice->property("sort").toString() == sort)
            choice->setChecked(true);
}

ui::Item RecordOverviewBase::DateOrder(const char *descending, const char *ascending)
{
    return ui::group(tr("Sort order"), Order(descending, tr("Date descending"), newestFirst), Order(ascending, tr("Date ascending"), oldestFirst));
}

void RecordOverviewBase::InitFrame()
{
    Tool("btnSettings")->setVisible(Module().Info().settingsFrame);
    SetCanPrint(true);
    const auto read = [this] {          // the frame that opens shows the newest version, so the user has seen it
        if (const DataRow *const row = CurrentRow(); row && IsOwn(*row))
            chosen_.erase(row->id);
    };
    const auto edited = [this, read] {
        const auto *const container = dynamic_cast<const TZVFramesetContainer *>(GetParty()->GetContainer());
        const TZVFrame *const editor = container ? container->GetActiveFrame() : nullptr;
        if (editor && editor != this && !editor->wasOpen)      // an editor that was open before shows an older version
            read();
    };
    if (const QAction *const view = Tool("btnView"))        // missing where the list has a tool of its own for this
        on(view, &QAction::triggered, this, read);
    if (const QAction *const edit = Tool("btnEdit"))
        on(edit, &QAction::triggered, this, edited);
    OnPicked(TreeList, this, read);
    ListFrame::InitFrame();
}

void RecordOverviewBase::Refresh()
{
    if (!IsInitialised() || !IsIdle())
        return;
    const auto rows = [this] {
        QList<DataRow> rows = CheckedRows();
        if (const DataRow *const row = CurrentRow())
            rows << *row;
        return rows;
    };
    const auto current = [this] { return CurrentRow() ? CurrentRow()->id : DataRowID(); };
    const DataRowID former = current();
    const auto last = std::find_if(chosen_.rbegin(), chosen_.rend(), [](const auto &row) { return row.second == toSelect; });
    const std::optional<DataRowID> next = last == chosen_.rend() ? std::nullopt : std::optional(last->first);
    std::map<DataRowID, int> chosen;
    for (const DataRow &row : rows()) {
        const auto before = chosen_.find(row.id);
        chosen.emplace(row.id, before == chosen_.end() ? row.version : std::max(before->second, unread));
    }
    chosen_ = std::move(chosen);
    ListFrame::Refresh();
    const bool isReplaced = !chosen_.empty() && !IsChanging() && TreeList->HasRecords();        // a table chooses by itself
    for (const DataRow &row : rows())
        if (const auto before = chosen_.find(row.id); before != chosen_.end())
            before->second = std::min(before->second, row.version);
        else if (isReplaced)
            chosen_.emplace(row.id, 0);                 // a new dosage that has taken the place of the former one
    if (!next)
        return;
    const DataRow *const now = CurrentRow();
    chosen_[*next] = now && *next == now->id && IsPreViewOpen() ? now->version : unread;
    for (int i = 0; i < TreeList->GetRowCount(); ++i)
        if (const DataRow *const row = RecordOf(TreeList->GetRow(i)); row && row->id == *next)
            return TreeList->SetSelectedRow(i);
    if (current() == former)                            // the saved record is not in the list, or the editor has not told its id
        TreeList->SubTreeList->selectionModel()->clear();
}

// A colleague may have changed what the user ticked or selected, and the list has been read again since.
void RecordOverviewBase::CheckRead(const DataRow &row, ErrorNumber refusal)
{
    CheckSamePerson(*GetParty(), row.patientID);
    if (chosen_.try_emplace(row.id, row.version).first->second < row.version
        && Module().GetRow(row.id).Get<UserDataID>("CreatedBy") != FrameData()->user.userDataID)
        throw ServerError(refusal);
}

void RecordOverviewBase::Fill()
{
    RecordRows rows = LoadRows();
    SortRows(rows, order);
    ShowRows(rows);
}

bool RecordOverviewBase::IsOwn(const DataRow &row) const
{
    const PatientID patient = GetParty()->GetPatient().patientID;       // "My work" has none
    return !patient || row.patientID == patient;
}

QList<DataRow> RecordOverviewBase::CheckedRows() const
{
    QList<DataRow> rows;
    std::set<DataRowID> known;
    for (const TZVTreeListRow *const row : TreeList->GetCheckedRows())
        if (const DataRow *const record = RecordOf(row); record && known.insert(record->id).second)
            rows << *record;
    return rows;
}

bool RecordOverviewBase::TellsOf(const TZVTreeListRow &row, const TZVTreeListRow &chosen) const
{
    const DataRow *const record = RecordOf(&chosen);
    return record && row.GetData() >= 0 && RecordOf(&row)->id == record->id;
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
    for (QAction *const tool : row && !IsOwn(*row) ? ToolBar()->actions() : QList<QAction *>())
        if (GetToolTag(tool) == ttNewFromSelected)      // the new record would belong to the casebook of the other registration
            tool->setEnabled(false);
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
    if (row && IsPreViewOpen())
        Module().FillPreview(*PreView, row->id);
    else
        PreView->ClearPreview();
}

void RecordOverviewBase::View()
{
    const DataRow *const row = CurrentRow();
    if (row && !IsOwn(*row))
        MessageDlgDefault(OtherRegistration(row->patientID), mtInformation, mbOK);
    else if (row)
        OpenFrame(mcView, vsView, row->id);
}

void RecordOverviewBase::Edit()
{
    if (const DataRow *const row = CurrentRow())
        OpenFrame(mcEdit, vsEdit, row->id);
}

void RecordOverviewBase::Repeat()
{
    const auto forget = qScopeGuard([&list = Module().RepeatList] { list.clear(); });      // an editor that does not open takes nothing
    for (const DataRow &row : ChosenRows())
        Module().RepeatList << row.id;
    if (!Module().RepeatList.isEmpty())
        OpenFrame(mcNew, vsNew);
    TreeList->UncheckAll();             // when that has failed, the next try takes the same
}

void RecordOverviewBase::Sign()
{
    QList<DataRow> rows = ChosenRows();
    if (const DataRow *const row = CurrentRow(); !signsTicked)
        rows = row ? QList{*row} : QList<DataRow>();
    SignRows(rows);
}

// One that is refused stays ticked and keeps none of the others back: whoever reads of it believes that they are done.
void RecordOverviewBase::ChangeEach(const QList<DataRow> &rows, const std::function<void(const DataRow &row)> &change)
{
    ChangeRows([&] {
        std::exception_ptr refused;
        for (const DataRow &row : rows)
            try {
                const int warnings = WarningsShown();
                change(row);
                for (TZVTreeListRow *const ticked : TreeList->GetCheckedRows())
                    if (const DataRow *const record = RecordOf(ticked); record && record->id == row.id)
                        ticked->SetChecked(warnings != WarningsShown());
            } catch (const Error &error) {
                if (IsConnectionLost(error))
                    throw;
                if (const auto *const refusal = dynamic_cast<const FacadeError *>(&error);
                    refusal && (refusal->Number() == erSignNotLastVersion || refusal->Number() == erDeleteNotLastVersion))
                    chosen_[row.id] = toSelect;
                refused = std::current_exception();
            }
        if (refused)
            std::rethrow_exception(refused);
    });
}

void RecordOverviewBase::SignRows(const QList<DataRow> &rows)
{
    ChangeEach(rows, [this](const DataRow &row) {
        CheckRead(row, erSignNotLastVersion);
        Module().SignRow(row.id, row.version);
        PostDataRowSigned(row.id);
        if (row.cancelRow)
            PostDataRowSigned(row.cancelRow);
    });
}

void RecordOverviewBase::Delete()
{
    QStringList sent;
    for (const DataRow &row : ChosenRows())
        if (const Sent last = GetSent(row.id, row.version); last.state != Sent::never)
            sent << CaptionOf(row) + ", " + tr("sent") + ' ' + MomentText(last.time);
    if (!sent.isEmpty())
        MessageDlgDefault(tr("This has been sent. Deleting withdraws it only if the receiver has not fetched it yet; otherwise somebody must call there.")
                              + "\r\n\r\n" + sent.join("\r\n"), mtInformation, mbOK);
    const QList<DataRow> rows = ChosenRows();
    if (rows.isEmpty() || !ConfirmDelete())
        return;
    QList<std::pair<DataRowID, QString>> records;
    for (const DataRow &row : rows)
        records.emplace_back(row.id, CaptionOf(row));
    const auto deletes = Module().AskToDelete(records);
    if (!deletes)
        return;
    ChangeEach(rows, [&](const DataRow &row) {
        CheckRead(row, erDeleteNotLastVersion);
        try {
            deletes(row.id, row.version);
        } catch (const FacadeError &error) {
            if (error.Number() != erHasLinkedDocuments)
                throw;
            return void(MessageDlgDefault(tr("Cannot delete documentet ,\r\nthere are linked documents."), mtError, mbOK));
        }
        PostDataRowDeleted(row.id);
        if (row.cancelRow)
            PostDataRowDeleted(row.cancelRow);
    });
}

void RecordOverviewBase::Discontinue()
{
    const DataRow *const current = CurrentRow();
    if (!current)
        return;
    const DataRowID id = current->id;   // the list may be loaded again behind the dialog
    const RecordRows record = Module().GetRow(id);
    const DiscontinueForm form = Discontinuing(record);
    DiscontinueDialog dialog(this, form, record);
    const auto store = [&] {
        CheckSamePerson(*GetParty(), record.Get<PatientID>("PatientID"));
        Module().DiscontinueRow(id, record.Int("Version"), dialog.GetComment(), dialog.GetEndDate());       // the version that the dialog showed
    };
    if (!StoreFrom(dialog, store))
        return ReloadSoon();
    // "New row" is posted first, since its listeners take the record for a current one.
    if (form.announcesNewRow)
        PostDataRowNew();
    PostDataRowUpdated(id);
    Refresh();
}

void RecordOverviewBase::Print()
{
    const QList<DataRow> rows = CheckedRows();
    PrintCards(int(rows.size()), [&](int i, bool direct) { return Module().PrintCard(Module().GetRow(rows[i].id), direct); }, [this] {
        const auto told = ReadForPaper();
        RecordRows all = LoadRows();
        if (printsInOrder)
            SortRows(all, order);
        Module().PrintList(all);
    });
}

void RecordOverviewBase::GetDataRowLinks(TZVDataRowLinkList &links)
{
    ListFrame::GetDataRowLinks(links);
    for (const DataRow &row : ChosenRows())
        *links.AddLink() = {row.caseBookID, row.id, row.patientID, GetModuleID()};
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
    std::optional<bool> isPrivate;                      // the copies of private ones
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
        // The patient of the record is checked itself, and not only what the clipboard says.
        if (source.IsEmpty() || source.Get<PatientID>("PatientID") != GetParty()->GetPatient().patientID)
            continue;
        if (copied.HasChild("Version") && source.Int("Version") != copied.Version())        // links of a mail or task name none
            MessageDlgDefault(tr("This data has been changed"), mtInformation, mbOK);
        GetParty()->CheckDateChoice();
        if (source.Bool("Private") && !isPrivate)
            isPrivate = GetParty()->isPrivate || IsToBePrivate(tr("Do you want the copy to be private, too?"));
        RecordRows copy = Module().NewRow();
        Module().CopyRecord(copy, source);
        Module().WriteHead(copy);
        if (source.Bool("Private") && *isPrivate)
            copy.Set("Private", true);
        copy.Post();
        Module().SaveRows(copy);
        saved = true;
    }
    return saved;
}

#include "moc_recordoverview.cpp"
