#include "modules/communication/messages/communication_tosend.h"
#include "controls/imagelists.h"
#include "core/base/dates.h"
#include "core/base/momenttext.h"
#include "core/base/readingorder.h"
#include "core/facade/errors.h"
#include "core/facade/frameset.h"
#include "core/facade/levels.h"
#include "frames/casebookcommands.h"
#include "frames/outputs.h"
#include "framework/customsettings.h"
#include "modules/communication/messages/communication_data.h"
#include "modules/communication/messages/communication_pages.h"
#include "modules/record/previews.h"
#include "modules/record/sending.h"

namespace {
enum Order { byName, newestFirst, oldestFirst };        // as the setting stores it
enum Writer { anybody, me, other };
enum { colFirst, colSecond, colThird, colSign, colCreated, colCreatedBy, colDescription };
constexpr int neverSigned = 3;

QString ShownDate(DateTime date)
{
    return DateToDisplayString(date != date.Day(), date);
}

UserID UserOf(UserDataID id)
{
    return FrameData()->GetUser(id).userID;
}

void Refill(QComboBox *list, const QString &all, const QList<std::pair<QString, int>> &items)
{
    const QSignalBlocker quiet(list);
    const QVariant chosen = list->currentData();
    list->clear();
    list->addItem(all);
    for (const auto &[text, id] : items)
        OfferInFilter(list, text, id);
    list->setCurrentIndex(chosen.isValid() ? std::max(0, list->findData(chosen)) : 0);
}
}

TfrmCommunicationToSend::TfrmCommunicationToSend(QWidget *parent, QWidget *previews)
    : ListFrame(parent, tr("To send"), ScrollPreview(previews)), previews_(previews), cmbJournalSelect(ui::MakeField<QComboBox>("cmbJournalSelect")),
      cmbPatientSelect(ui::MakeField<QComboBox>("cmbPatientSelect")), cmbCreatedBy(ui::MakeField<QComboBox>("cmbCreatedBy")),
      cmbSendFor(ui::MakeField<QComboBox>("cmbSendFor")), cmbSendForName(ui::MakeField<QComboBox>("cmbSendForName"))
{
    using namespace ui;
    helpContext = 112005;
    previews_->setLayout(areas());
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfAnyParty | hfCaseBookModules);
    ReloadAlsoOn(amPrivateUpdate);          // "Restore" in the outbox puts prescriptions on the list
    AddTool(ttView, [this] { View(); });
    AddTool("btnSend", tr("Send"), "tosend", [this] { SendChecked(); }, ttSign);
    AddTool("btnOpenJournal", tr("&Open casebook..."), "casebook", [this] {
        if (const QueuedRecord *const record = RecordOf(TreeList->GetFocusedRow()))
            ExecuteCommand(OpenCaseBookCommand(record->patientID, record->caseBookID, true));
    });
    AddSettingsTool();

    TreeList->SubTreeList->SetSortByHeader(false);
    TreeList->AddColumn({}, 100);
    TreeList->AddColumn({}, 100);
    TreeList->AddColumn(tr("Casebook"), 100);
    TreeList->AddColumn(tr("Sign"), 30).SetImages(&ImageModule2().Common_Sign14).SetAlignment(2);
    TreeList->AddColumn(tr("Created date"), 120);
    TreeList->AddColumn(tr("Created by"), 100);
    TreeList->AddColumn(tr("Description"), 100).SetAutoWidth(true).SetSingleLine(true);

    order_.addButton(MakeField<QRadioButton>("rdoName", tr("Name")), byName);
    order_.addButton(MakeField<QRadioButton>("rdoDescending", tr("Date descending")), newestFirst);
    order_.addButton(MakeField<QRadioButton>("rdoAscending", tr("Date ascending")), oldestFirst);
    order_.button(byName)->setChecked(true);
    cmbCreatedBy->addItems({tr("All"), tr("Me"), tr("Other")});
    cmbSendFor->addItems({tr("Send my own"), tr("Contrasend for")});
    ShowSlidePanel(column(
        group(tr("Sort order"), order_.button(byName), order_.button(newestFirst), order_.button(oldestFirst)),
        group(tr("Selection"), line(tr("Casebook type:"), cmbJournalSelect), line(tr("Patient:"), cmbPatientSelect), line(tr("Created by:"), cmbCreatedBy)),
        group(tr("Send"), cmbSendFor, line(tr("Send for:"), cmbSendForName)),
        stretch()));
    EnableWithCaption(cmbSendForName, false);

    on(cmbSendFor, &QComboBox::currentIndexChanged, this, [this] {
        EnableWithCaption(cmbSendForName, cmbSendFor->currentIndex() == 1);
        cmbCreatedBy->setEnabled(cmbSendFor->currentIndex() == 0);
        const Busy busy(this);
        for (QComboBox *const list : {cmbJournalSelect, cmbPatientSelect, cmbSendForName})
            list->setCurrentIndex(0);
    });
    on(cmbCreatedBy, &QComboBox::currentIndexChanged, this, [this] {
        const int writer = cmbCreatedBy->currentIndex();
        setWindowTitle(tr("To send") + (writer == me ? '-' + tr("Data written by me") : writer == other ? '-' + tr("Data written by other") : QString()));
    });
    for (QComboBox *const list : {cmbJournalSelect, cmbPatientSelect, cmbCreatedBy, cmbSendFor, cmbSendForName})
        on(list, &QComboBox::currentIndexChanged, this, [this] { Refresh(); });
    on(&order_, &QButtonGroup::idClicked, this, [this] { Refresh(); });
}

void TfrmCommunicationToSend::InitFrame()
{
    FillPatientFilter(cmbPatientSelect);
    ListFrame::InitFrame();
}

void TfrmCommunicationToSend::LoadUserSettings(TRegItem *node)
{
    ListFrame::LoadUserSettings(node);
    if (QAbstractButton *const order = order_.button(TZVCustomSettings(node).Read<TZVCommunicationSettings>().outBoxSortDateIndex))
        order->setChecked(true);
}

void TfrmCommunicationToSend::SaveUserSettings(TRegItem *node)
{
    ListFrame::SaveUserSettings(node);
    auto settings = TZVCustomSettings(node).Read<TZVCommunicationSettings>();
    settings.outBoxSortDateIndex = order_.checkedId();
    TZVCustomSettings(node).Write(settings);
}

void TfrmCommunicationToSend::Notify(int message, TModuleID sender, int value)
{
    if (message == amPrivateUpdate || IsSendingModule(GetParty(), sender))
        ListFrame::Notify(message, sender, value);
}

void TfrmCommunicationToSend::FillSelections(const std::vector<QueuedRecord> &records)
{
    const auto counted = [](const QString &name, size_t count) { return name.trimmed() + QString("  (%1)").arg(count); };
    QHash<CaseBookID, int> counts;
    for (const QueuedRecord &record : records)
        ++counts[record.caseBookID];
    QList<std::pair<QString, int>> caseBooks, owners;
    for (const QueuedRecord &record : records) {
        caseBooks.emplace_back(counted(record.caseBookName, counts[record.caseBookID]), record.caseBookID.value);
        owners.emplace_back(FrameData()->GetUser(record.ownedBy).name, UserOf(record.ownedBy).value);
    }
    Refill(cmbJournalSelect, counted(tr("All"), records.size()), caseBooks);
    Refill(cmbSendForName, tr("All"), owners);
}

std::vector<QueuedRecord> TfrmCommunicationToSend::LoadList()
{
    Recordset rows = Ask(cmbSendFor->currentIndex() == 0 ? &ICommunication::GetOwnRowsToSend : &ICommunication::GetRowsToSendForOthers);
    const int order = order_.checkedId();
    // Namesakes stay apart.
    rows.SetSort(order == byName ? "PatientName, PatientID, DataDate, ModuleID"
                 : order == newestFirst ? "DataDate DESC, PatientName, PatientID, ModuleID" : "DataDate, PatientName, PatientID, ModuleID");
    auto records = FromRows<QueuedRecord>(rows);
    // What was to be sent still waits when its casebook type is no longer used: that is missing in the list of casebook types.
    QHash<CaseBookID, int> access;
    for (const QueuedRecord &record : records)
        if (!access.contains(record.caseBookID))
            access[record.caseBookID] = Ask(&IFrameSet::GetJournalTypeAccess, FrameData()->unitID, record.caseBookID);
    std::erase_if(records, [&](const QueuedRecord &record) { return access[record.caseBookID] != alAll; });
    FillSelections(records);
    const int writer = cmbCreatedBy->currentIndex();
    std::erase_if(records, [&](const QueuedRecord &record) {
        return !PassesFilter(cmbJournalSelect, record.caseBookID.value) || !PassesFilter(cmbPatientSelect, record.patientID.value)
            || !PassesFilter(cmbSendForName, UserOf(record.ownedBy).value)
            || (writer != anybody && (writer == me) != (UserOf(record.createdBy) == FrameData()->user.userID));
    });
    return records;
}

void TfrmCommunicationToSend::Fill()
{
    const WaitCursor wait;
    std::vector<QueuedRecord> loaded = LoadList();
    std::vector<TZVTreeListRow *> chosen = TreeList->GetCheckedRows();
    chosen.push_back(TreeList->GetFocusedRow());
    std::map<DataRowID, int> seen;
    for (const TZVTreeListRow *const row : chosen)
        if (const QueuedRecord *const record = RecordOf(row); record && !IsChanging())      // else he has been told
            seen[record->id] = record->seen;
    for (QueuedRecord &record : loaded) {
        const auto before = seen.find(record.id);
        record.seen = before == seen.end() || UserOf(record.createdBy) == FrameData()->user.userID ? record.version : before->second;
    }
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    records_ = std::move(loaded);
    const bool named = order_.checkedId() == byName;
    TreeList->GetColumn(colFirst)->SetCaption(named ? tr("Date") : tr("Date") + '/' + tr("Name") + '/' + tr("Type of record")).SetWidth(named ? 120 : 200);
    TreeList->GetColumn(colSecond)->SetCaption(named ? tr("Type of record") : tr("Casebook"));
    TreeList->GetColumn(colThird)->SetVisible(named);

    TZVTreeListRow *day = nullptr, *patient = nullptr;
    for (int i = 0; i < int(records_.size()); ++i) {
        const QueuedRecord &record = records_[i];
        const bool isNewDay = !named && (i == 0 || record.dataDate != records_[i - 1].dataDate);
        if (isNewDay) {
            day = TreeList->AddRow(0, i == 0, ShownDate(record.dataDate));
            day->SetRowKind(rkGroup);
        }
        if (i == 0 || isNewDay || record.patientID != records_[i - 1].patientID) {
            const QString who = (WithinLine(record.patientName) + "  " + record.NumberText()).trimmed();
            patient = day ? day->AddChild(who) : TreeList->AddRow(0, true, who);
            patient->SetRowKind(rkGroup);
            patient->SetExpanded(true);
            patient->SetTag(record.patientID.value);
        }
        AddRecordRow(patient, record)->SetData(i);
    }
    TreeList->FitColumns();
}

TZVTreeListRow *TfrmCommunicationToSend::AddRecordRow(TZVTreeListRow *heading, const QueuedRecord &record)
{
    TZVTreeListRow *const row = heading->AddChild();
    QStringList texts{ModuleText(*GetParty(), record.module), record.caseBookName};
    if (order_.checkedId() == byName)
        texts.prepend(ShownDate(record.dataDate));
    for (int column = 0; column < texts.size(); ++column)
        row->GetCell(column)->SetText(texts[column]);
    if (const int sign = GetSignStateImageIndex(record.version, record.firstSignedVersion, record.signedBy.value, false); sign != neverSigned)
        row->GetCell(colSign)->SetImageIndex(sign);
    row->GetCell(colCreated)->SetText(MomentText(record.created));
    row->GetCell(colCreatedBy)->SetText(FrameData()->GetUser(record.createdBy).name);
    row->GetCell(colDescription)->SetText(record.description);
    row->SetCanCheck(GetParty()->FindModule(record.module));
    return row;
}

const QueuedRecord *TfrmCommunicationToSend::RecordOf(const TZVTreeListRow *row) const
{
    return row && row->GetData() >= 0 ? &records_[row->GetData()] : nullptr;
}

void TfrmCommunicationToSend::UpdateButtons()
{
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    const QueuedRecord *const record = RecordOf(row);
    GetParty()->UpdateOverViewToolBar(ToolBar(), record && row->GetCanCheck(), GetModuleID(), record ? record->id.value : -1);
    Tool("btnOpenJournal")->setEnabled(record && row->GetCanCheck());
    SetCanCopyLink(record);
}

void TfrmCommunicationToSend::UpdatePreView()
{
    delete preview_;
    const QueuedRecord *const record = RecordOf(TreeList->GetFocusedRow());
    if (!record || !IsPreViewOpen() || !(preview_ = PreviewOf(GetParty()->FindModule(record->module), record->id)))
        return;
    previews_->layout()->addWidget(preview_);
    previews_->layout()->setAlignment(preview_, Qt::AlignTop);
}

void TfrmCommunicationToSend::GetDataRowLinks(TZVDataRowLinkList &links)
{
    if (const QueuedRecord *const record = RecordOf(TreeList->GetFocusedRow()))
        *links.AddLink() = {.caseBookID = record->caseBookID, .dataRowID = record->id, .patientID = record->patientID, .moduleID = TModuleID(record->module),
                            .text = TreeList->GetFocusedRow()->GetText(colSecond)};
}

void TfrmCommunicationToSend::View()
{
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    const QueuedRecord *const record = RecordOf(row);
    if (!record)
        return OpenCaseBook(PatientID(row ? row->GetTag() : 0));
    records_[row->GetData()].seen = record->version;
    ExecuteCommand(OpenRecordCommand(record->patientID, record->caseBookID, TModuleID(record->module), record->id));
}

void TfrmCommunicationToSend::SendChecked()
{
    std::vector<TZVTreeListRow *> chosen = TreeList->GetCheckedRows();
    if (chosen.empty() && RecordOf(TreeList->GetFocusedRow()))
        chosen = {TreeList->GetFocusedRow()};
    const auto tell = qScopeGuard([this] { PostPrivateUpdate(0); });
    // The list then shows what the server still has: a record that was refused, or only queued again, stays.
    ChangeRows([&] {
        const Busy busy(this);          // nothing reloads the rows meanwhile
        for (auto row = chosen.rbegin(); row != chosen.rend(); ++row) {
            TreeList->SetSelectedRow((*row)->GetIndex());       // a module's question does not say which patient it is about
            UpdatePreView();
            SendRow(*RecordOf(*row));
        }
    });
    TreeList->setFocus();
}

void TfrmCommunicationToSend::SendRow(const QueuedRecord &record)
{
    TZVdaModule *const module = GetParty()->FindModule(record.module);
    if (!module)
        return;
    QueuedSending sending(record.id, record.seen);
    const bool pending = WaitsToBeSent(record.id);
    try {
        if (pending)
            module->ProcessDataRow(record.id);
    } catch (const FacadeError &error) {
        if (error.Number() != erModifyNotLastVersion)
            throw;
        MessageDlgDefault(tr("A colleague has changed this meanwhile, so it was not sent:\r\n%1\r\nRead it before you send it.")
                              .arg(record.patientName + ", " + record.description), mtWarning, mbOK);
        return;
    }
    if (!pending || sending.HasLeft())
        MessageDlgDefault(tr("Datarow removed from to send list"), mtInformation, mbOK);
}

#include "moc_communication_tosend.cpp"
