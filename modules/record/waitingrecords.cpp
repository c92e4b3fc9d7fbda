#include "modules/record/waitingrecords.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "core/base/dates.h"
#include "core/base/readingorder.h"
#include "core/session/party.h"
#include "frames/casebookcommands.h"
#include "framework/module.h"
#include "modules/record/previews.h"
#include "shell/patients/patientpreview.h"

namespace {
enum { colFirst, colSecond, colThird, colSign, colCreated, colPerson };

std::vector<WaitingRecord> Sorted(std::vector<WaitingRecord> records, int dateOrder)
{
    std::map<PatientID, int> rank;
    std::vector<QString> names;
    std::vector<PatientID> patients;
    for (const WaitingRecord &record : records)
        if (rank.emplace(record.patientID, 0).second) {
            names.push_back(record.patientName);
            patients.push_back(record.patientID);
        }
    int next = 0;
    for (const int place : OrderOfTexts(names))
        rank[patients[place]] = next++;
    std::ranges::sort(records, {}, [&](const WaitingRecord &record) {
        return std::tuple(dateOrder * record.dataDate.Value(), rank[record.patientID], record.dataDate.Value(), record.module, record.id);
    });
    return records;
}
}

RowKey KeyOfShown(const DataRow &record)
{
    return QString("%1 %2").arg(record.id.value).arg(record.version);
}

WaitingRecordsFrame::WaitingRecordsFrame(QWidget *parent, const QString &caption, const Rules &rules, QWidget *previews)
    : ListFrame(parent, caption, ScrollPreview(previews)), cmbJournalSelect(MakeFilterBox("cmbJournalSelect")),
      cmbPatientSelect(MakeFilterBox("cmbPatientSelect")), rules_(rules), previews_(previews)
{
    previews_->setLayout(ui::areas());
    TreeList->SetColCount(colSign);
    TreeList->AddColumn(tr("Sign"), 30).SetImages(&ImageModule2().Common_Sign14);
    TreeList->AddColumn(tr("Created date"), 120);
    TreeList->AddColumn(rules.personCaption, 100);
    TreeList->SubTreeList->SetMultiSelect(false);
    TreeList->SubTreeList->SetSelectRowKeyColumn(-1);
    AddTool(ttView, [this] { View(); });
    order_.addButton(ui::MakeField<QRadioButton>("rdoName", tr("Name")), byName);
    order_.addButton(ui::MakeField<QRadioButton>("rdoDescending", tr("Date descending")), newestFirst);
    order_.addButton(ui::MakeField<QRadioButton>("rdoAscending", tr("Date ascending")), oldestFirst);
    order_.button(byName)->setChecked(true);
    for (QComboBox *const box : {cmbJournalSelect, cmbPatientSelect})
        on(box, &QComboBox::currentIndexChanged, this, [this] { Reload(); });
    on(&order_, &QButtonGroup::idClicked, this, [this] { Reload(); });
    Events().OnCaseBookClosed = [this](CaseBookID) { FillPatientFilter(cmbPatientSelect); };
}

QGroupBox *WaitingRecordsFrame::SortOrder()
{
    return ui::group(tr("Sort order"), order_.button(byName), order_.button(newestFirst), order_.button(oldestFirst));
}

void WaitingRecordsFrame::AddOpenTool()
{
    AddTool("btnOpenJournal", tr("&Open casebook..."), "casebook", [this] {
        const TZVTreeListRow *const row = TreeList->GetFocusedRow();
        if (const WaitingRecord *const record = FirstOf(row))
            ExecuteCommand(OpenCaseBookCommand(record->patientID, RecordOf(row) ? record->caseBookID : CaseBookID(-1), rules_.runsDefaultMacro));
    });
}

void WaitingRecordsFrame::InitFrame()
{
    FillPatientFilter(cmbPatientSelect);
    ListFrame::InitFrame();
}

void WaitingRecordsFrame::FillFilter(QComboBox *box, const QString &all, QMap<int, QString> entries)
{
    const int chosen = ChosenNumber(box);
    if (chosen && !entries.contains(chosen))
        entries[chosen] = box->currentText();
    const QList<int> numbers = entries.keys();
    const QList<QString> texts = entries.values();
    const QSignalBlocker quiet(box);
    box->clear();
    box->addItem(all);
    for (const int place : OrderOfTexts({texts.begin(), texts.end()}))
        box->addItem(texts[place], numbers[place]);
    ChooseNumber(box, chosen);
}

void WaitingRecordsFrame::CountCaseBooks(const std::vector<WaitingRecord> &records)
{
    const auto counted = [](const QString &name, size_t count) { return name.trimmed() + QString("  (%1)").arg(count); };
    QMap<int, QString> names;
    if (const int chosen = ChosenNumber(cmbJournalSelect))
        names[chosen] = cmbJournalSelect->currentText().section("  (", 0, -2);
    for (const WaitingRecord &record : records)
        names[record.caseBookID.value] = record.caseBookName;
    for (const auto [caseBook, name] : names.asKeyValueRange())
        name = counted(name, std::ranges::count(records, CaseBookID(caseBook), &WaitingRecord::caseBookID));
    FillFilter(cmbJournalSelect, counted(tr("All"), records.size()), names);
}

void WaitingRecordsFrame::FilterByPersons(std::vector<WaitingRecord> &records, QComboBox *owners, const QComboBox *createdBy)
{
    const auto userOf = [](UserDataID id) { return FrameData()->GetUser(id).userID; };
    QMap<int, QString> names;
    for (const WaitingRecord &record : records)
        names[userOf(record.ownedBy).value] = FrameData()->GetUser(record.ownedBy).name;
    FillFilter(owners, tr("All"), names);
    const UserID owner(ChosenNumber(owners));
    const int writer = createdBy->currentIndex();
    std::erase_if(records, [&](const WaitingRecord &record) {
        return (owner && userOf(record.ownedBy) != owner)
            || (writer != byAnybody && (userOf(record.createdBy) == FrameData()->user.userID) != (writer == byMe));
    });
}

void WaitingRecordsFrame::ShowColumns(bool byName)
{
    TreeList->GetColumn(colFirst)->SetCaption(byName ? tr("Date") : tr("Date") + '/' + tr("Name") + '/' + tr("Type of record")).SetWidth(byName ? 100 : 200);
    TreeList->GetColumn(colSecond)->SetCaption(byName ? tr("Type of record") : tr("Casebook")).SetWidth(100).SetAutoWidth(!byName);
    TreeList->GetColumn(colThird)->SetCaption(byName ? tr("Casebook") : QString()).SetWidth(100).SetAutoWidth(byName).SetVisible(byName);
    TreeList->FitColumns();
}

void WaitingRecordsFrame::Show(std::vector<WaitingRecord> records)
{
    const CaseBookID caseBook(ChosenNumber(cmbJournalSelect));
    const PatientID patient(ChosenNumber(cmbPatientSelect));
    std::erase_if(records, [&](const WaitingRecord &record) { return (caseBook && record.caseBookID != caseBook) || (patient && record.patientID != patient); });

    // Days and patients that the user has opened or closed stay so.
    const auto placeOf = [this](const TZVTreeListRow *heading) {
        const WaitingRecord *const first = FirstOf(heading);
        const TZVTreeListRow *const day = first ? heading->GetParent() : heading;
        return std::pair(day ? day->GetText(0) : QString(), first ? first->patientID : PatientID());
    };
    std::map<std::pair<QString, PatientID>, bool> isOpen;
    for (const TZVTreeListRow *row = TreeList->GetRow(0); row; row = row->GetNext())
        if (row->GetRowKind() == rkGroup)
            isOpen[placeOf(row)] = row->GetExpanded();

    const int order = order_.checkedId();
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    ShowColumns(order == byName);
    records_ = Sorted(std::move(records), order == byName ? 0 : order == newestFirst ? -1 : 1);
    TZVTreeListRow *day = nullptr, *person = nullptr;
    QHash<int, QString> moduleTexts;
    const auto dateOf = [this](const WaitingRecord &record) { return rules_.headingForEachTime ? record.dataDate : record.dataDate.Day(); };
    for (int i = 0; i < int(records_.size()); ++i) {
        const WaitingRecord &record = records_[i];
        const QString date = DateToDisplayString(rules_.showsTimes && record.dataDate != record.dataDate.Day(), record.dataDate);
        if (order != byName && (!day || dateOf(record) != dateOf(records_[i - 1]))) {
            day = TreeList->AddRow(0, !day, date);
            day->SetRowKind(rkGroup);
            person = nullptr;
        }
        if (!person || record.patientID != records_[i - 1].patientID) {
            const QString number = record.NumberText(), text = WithinLine(record.patientName) + (number.isEmpty() ? QString() : "  " + number);
            person = day ? day->AddChild(text) : TreeList->AddRow(0, true, text);
            person->SetRowKind(rkGroup);
            person->SetExpanded(true);
            person->SetData(i);
        }
        if (!moduleTexts.contains(record.module))
            moduleTexts[record.module] = ModuleText(*GetParty(), record.module);
        TZVTreeListRow *const row = person->AddChild(order == byName ? date : moduleTexts[record.module]);
        row->SetData(i);
        row->GetCell(colSecond)->SetText(order == byName ? moduleTexts[record.module] : record.caseBookName);
        row->GetCell(colThird)->SetText(record.caseBookName);
        const int state = GetSignStateImageIndex(record.version, record.firstSignedVersion, record.signedBy.value, false);
        row->GetCell(colSign)->SetImageIndex(state == 3 ? -1 : state);
        row->GetCell(colCreated)->SetText(DateTimeToShortString(record.created));
        row->GetCell(colPerson)->SetText(FrameData()->GetUser(record.*rules_.person).name);
        row->SetEnabled(GetParty()->FindModule(record.module));
    }
    for (TZVTreeListRow *row = TreeList->GetRow(0); row; row = row->GetNext())
        if (const auto before = isOpen.find(placeOf(row)); row->GetRowKind() == rkGroup && before != isOpen.end())
            row->SetExpanded(before->second);
}

const WaitingRecord *WaitingRecordsFrame::FirstOf(const TZVTreeListRow *row) const
{
    return row && row->GetData() >= 0 ? &records_[row->GetData()] : nullptr;
}

const WaitingRecord *WaitingRecordsFrame::RecordOf(const TZVTreeListRow *row) const
{
    return row && row->GetRowKind() != rkGroup ? FirstOf(row) : nullptr;
}

// Who has chosen a heading means all that stood below it.
RowKey WaitingRecordsFrame::KeyOf(const TZVTreeListRow &row) const
{
    if (const WaitingRecord *const record = RecordOf(&row))
        return KeyOfShown(*record);
    QString below = QString::number(row.GetLevel());
    for (int i = 0; i < row.GetChildCount(); ++i)
        below += ',' + KeyOf(*row.GetChild(i)).Text();
    return below;
}

TZVTreeListRow *WaitingRecordsFrame::FindRow(DataRowID id) const
{
    for (TZVTreeListRow *row = TreeList->GetRow(0); row; row = row->GetNext())
        if (const WaitingRecord *const record = RecordOf(row); record && record->id == id)
            return row;
    return nullptr;
}

void WaitingRecordsFrame::UpdateButtons()
{
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    const WaitingRecord *const record = RecordOf(row);
    const bool isEnabled = row && row->GetEnabled();
    GetParty()->UpdateOverViewToolBar(ToolBar(), isEnabled, GetModuleID(), record && isEnabled ? record->id.value : -1);
    Tool("btnOpenJournal")->setEnabled(FirstOf(row) && isEnabled);
    SetCanCopyLink(record);
}

void WaitingRecordsFrame::UpdatePreView()
{
    delete preview_;
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    if (!IsPreViewOpen() || !(rules_.previewsPatients ? FirstOf(row) : RecordOf(row)))
        return;
    const WaitingRecord record = *FirstOf(row);
    std::unique_ptr<TfrmPreViewRich> preview(RecordOf(row) ? PreviewOf(GetParty()->FindModule(record.module), record.id) : new TfrmPreViewRich);
    if (!preview)
        return;
    if (!RecordOf(row))
        FillPatientPreview(*preview, record.patientID);
    previews_->layout()->addWidget(preview_ = preview.release());
    previews_->layout()->setAlignment(preview_, Qt::AlignTop);
}

void WaitingRecordsFrame::View()
{
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    if (const WaitingRecord *const record = RecordOf(row); record && row->GetEnabled())
        ExecuteCommand(OpenRecordCommand(record->patientID, record->caseBookID, IntToModuleID(record->module), record->id));
    else if (!record && FirstOf(row))
        ExecuteCommand(OpenRecordCommand(FirstOf(row)->patientID, CaseBookID(-1), miNone, {}));
}

void WaitingRecordsFrame::GetDataRowLinks(TZVDataRowLinkList &links)
{
    if (const WaitingRecord *const record = RecordOf(TreeList->GetFocusedRow()))
        *links.AddLink() = {record->caseBookID, record->id, record->patientID, IntToModuleID(record->module), TreeList->GetFocusedRow()->GetText(colSecond)};
}

#include "moc_waitingrecords.cpp"
