#include "modules/prescriptions/medicationlist.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/base/momenttext.h"
#include "core/session/registrations.h"
#include "frames/drugnews.h"
#include "framework/storefrom.h"
#include "modules/prescriptions/dialogs.h"

namespace {
// A capsule and a depot tablet can have one name and strength: who stops the one must not stop the other.
void TellForms(auto &drugs)
{
    QHash<QString, QSet<QString>> forms;
    for (const auto &drug : drugs)
        forms[drug.name] << drug.form;
    for (auto &drug : drugs)
        if (forms.value(drug.name).size() > 1 && !drug.form.isEmpty())
            drug.name += ", " + drug.form;
}
}

MedicationOverview::MedicationOverview(QWidget *parent, const QString &caption, int help, const char *allList, const char *currentList,
                                       const MedicationListRules &rules)
    : LinesOverview(parent, caption), rules_(rules)
{
    using namespace ui;
    helpContext = help;
    AddTool("btnNewForm", tr("New form/Copy"), "prescriptionform", [this] { OpenCopies("NewFormCopy"); }, ttNewFromSelected, "btnSign");
    AddTool("btnDoseCh", tr("Change dosage"), "replace", [this] {
        if (const Row *const row = Rows->Current()) {
            NeedTaken(*row);
            OpenFrame(mcEdit, vsNew, row->id, "DoseCh");
        }
    }, ttNewFromSelected, "btnSign");
    AddTool("btnDiscont", tr("Discontinue..."), "discontinue", [this] { DiscontinueDrug(); }, ttDiscontinue, "btnSign");
    AddTool("btnGraph", tr("Graph"), "chart", [this] { Module().OpenGraph(); }, ttNone, "btnSign");
    OfferPrintouts(allList, currentList);
    TreeList->SubTreeList->setUniformRowHeights(false);
}

Column<MedicationOverview::Row> MedicationOverview::ExternalColumn() const
{
    constexpr int externalImage = 6;
    return Column<Row>("External", {}, 22, &Row::external, [](const Row &) { return QString(); })
        .Images(&ImageModule2().Common_Images16, [](const Row &row) { return row.external ? externalImage : -1; });
}

Column<MedicationOverview::Row> MedicationOverview::CommentColumn(int width) const
{
    const auto text = [this](const Row &row) {
        const auto note = [this](const QString &what, DateTime date, UserDataID user) {
            return date.IsEmpty() ? QString() : QString("%1 %2 %3 %4").arg(what, ShownText(date.ToQDate()), tr("by"), InitialsOf(user)) + rules_.noteEnd;
        };
        return (row.kind == "F" || !row.IsDiscontinued() ? QString() : note(tr("Discontinued"), row.canceledDate, row.canceledBy))
               + note(tr("Dosage changed"), row.doseChangedDate, row.doseChangedBy) + row.comment;
    };
    return Column<Row>("Comment", tr("Status/Comment"), width, &Row::comment, text).ByText().AutoWidth();
}

void MedicationOverview::SetHeadings(const QStringList &kinds)
{
    Rows->group = [](const Row &row) { return row.group; };
    Rows->replacedBy = [](const Row &row) { return row.doseChangedRow ? LineKey(row.doseChangedRow, Row().sortOrder) : RowKey(); };
    for (const QString &kind : kinds)
        Rows->headings.push_back({kind, true, true});
    Rows->headings.push_back({doubleRegistered});
    Rows->headings.push_back({expired_, false, true});
    for (const QString &kind : kinds)
        Rows->headings.push_back({expired_ + '\n' + kind, true, true});
    if (rules_.hasForms)
        Rows->headings.push_back({forms_, false, true});
}

MedicationOverview::Row MedicationOverview::RowOf(const PrescEntry &entry, const QString &kind) const
{
    const bool isCurrent = Module().IsCurrent(entry);
    Row row{entry};
    row.kind = isCurrent ? "A" : "E";
    row.group = !isCurrent ? expired_ + '\n' + kind : IsOwn(entry) ? kind : doubleRegistered;
    row.name = entry.name + ' ' + entry.strength;
    row.form = entry.form;
    row.shortDosage = DosageInList(entry.shortDosage, entry.dosage, entry.whenNecessary);
    row.dosage = entry.dosage;
    row.from = entry.startDate;
    row.endDate = entry.endDate;
    row.external = entry.external;
    row.doseChangedRow = entry.doseChangedRow;
    row.doseChangedDate = entry.doseChangedDate;
    row.doseChangedBy = entry.doseChangedBy;
    row.comment = entry.comment;
    return row;
}

MedicationOverview::Row &MedicationOverview::AddRowOf(const PrescFormLine &line, std::vector<Row> &rows) const
{
    Row row{line};
    row.kind = "F";
    row.sortOrder = line.sortOrder;
    row.entry = line.entry;
    row.group = forms_;
    row.name = line.name + ' ' + line.strength;
    row.form = line.form;
    row.comment = line.comment;
    row.isFirst = rows.empty() || rows.back().id != line.id;
    return rows.emplace_back(row);
}

void MedicationOverview::Load(std::vector<Row> rows)
{
    TellForms(rows);
    Rows->Load(std::move(rows));
}

void MedicationOverview::Look(const Row &record, TZVTreeListRow &row)
{
    if (!record.doseChangedDate.IsEmpty())
        for (const int column : rules_.changedColumns)
            row.GetCell(column)->GetFont().strikeOut = true;
}

void MedicationOverview::UpdateButtons()
{
    RecordOverviewBase::UpdateButtons();
    Tool("btnGraph")->setEnabled(!Rows->Records().empty() && Rows->Records().front().kind != "F");
    if (const Row *const row = Rows->Current(); !row || row->kind != "A")
        for (const char *const name : {"btnDiscont", "btnDoseCh"})
            Tool(name)->setEnabled(false);
}

// Another workstation tells this list nothing, and no form shows that its drug was stopped: what is typed there would be lost.
void MedicationOverview::NeedTaken(const Row &row)
{
    const std::optional<PrescEntry> listed = FindIn(Module().ReadList(), row.id, &PrescEntry::id);
    if (const PrescEntry now = listed ? *listed : KnownOfRow<PrescEntry>(Module().GetRow(row.id)); now.IsStopped()) {
        ReloadSoon();
        throw Error(Module().HasMovedOn(row.name, now));
    }
}

void MedicationOverview::Edit()
{
    const Row *const row = Rows->Current();
    if (!row)
        return;
    if (row->kind != "F" && !row->IsDiscontinued() && row->doseChangedDate.IsEmpty())
        NeedTaken(*row);
    Module().ChosenLine = row->sortOrder;
    OpenFrame(mcEdit, vsEdit, row->id, "Edit");
}

// The form stays when its drug is deleted, and the new dosage on the list when its form is.
void MedicationOverview::Delete()
{
    const QList<DataRow> chosen = ChosenRows();
    for (const Row *const row : Rows->Chosen())
        if (row->kind == "A")
            NeedTaken(*row);
    const auto tell = qScopeGuard([&] {         // of those that have gone, also when another one was refused
        guarded(this, [&] {
            DrugNews told;
            for (const DataRow &row : chosen)
                if (const RecordRows record = Module().GetRow(row.id); record.Bool("Deleted"))
                    Module().IsForm(record) ? told.AddUnsent(GetSent(row.id), true) : told.AddChanged(row.id, KnownOfRow<PrescEntry>(record).DisplayName());
            told.Show();
        });
    });
    LinesOverview::Delete();
}

void MedicationOverview::DiscontinueDrug()
{
    if (!Rows->Current())
        return;
    const Row row = *Rows->Current();           // the list may be loaded again behind the dialog
    NeedTaken(row);
    if (const QDate day = GetParty()->GetDate().ToQDate(); day > Today().ToQDate()
        && !IsOnPurpose({tr("The drug leaves the medication list today, not %1.").arg(ShownText(day)), tr("Do you want to discontinue it all the same?")}))
        return;
    TZVFormCancelDrug dialog(this, Module().GetRow(row.id), row.name, row.dosage, ShownText(row.from), helpContext + rules_.discontinueHelp, rules_.promptEnd);
    const auto store = [&] {
        CheckSamePerson(*GetParty(), row.patientID);
        Module().DiscontinueRow(row.id, row.version, dialog.GetComment(), {});
    };
    if (!StoreFrom(dialog, store))
        return ReloadSoon();
    PostDataRowNew();                           // first, because a listener that hears of a new row takes the entry for a current one
    PostDataRowUpdated(row.id);
    Refresh();
    DrugNews told;
    told.AddChanged(row.id, KnownOfRow<PrescEntry>(Module().GetRow(row.id)).DisplayName());
    told.Show();
}

void MedicationOverview::OpenCopies(const QString &parameter)
{
    TCopyPrescList &copies = Module().CopyList;
    const auto forget = qScopeGuard([&] { copies.clear(); });           // or they would turn up in the next form
    for (const Row *const row : Rows->Chosen())
        copies << TPrescCopyRec{row->id, row->sortOrder, row->kind};
    if (copies.isEmpty())
        return;
    OpenFrame(mcNew, vsNew, DataRowID(-1), parameter);
    if (copies.isEmpty())               // else the next try would take only the selected one
        TreeList->UncheckAll();
}

void MedicationOverview::Print()
{
    Module().PrintPrescriptions(cbxPrints->currentData().toString(), cbxPrints->currentIndex() == 1);
}

QList<QStringList> MiniRows(const Recordset &entries)
{
    std::vector<PrescEntry> drugs = KnownOfRows<PrescEntry>(entries);
    for (PrescEntry &drug : drugs)
        drug.name = (drug.name + ' ' + drug.strength).trimmed();
    TellForms(drugs);
    QList<QStringList> rows;
    for (const PrescEntry &entry : drugs)
        rows << QStringList{ShownText(entry.dataDate.ToQDate()),
                            entry.name + ", " + (entry.doseChangedDate.IsEmpty() ? DosageInMini(entry.dosage, entry.startDate, entry.whenNecessary)
                                                                                 : MedicationOverview::tr("Dosage changed"))};
    return rows;
}

MedicationView::MedicationView(QWidget *parent, int help) : RecordView(parent, tr("View Prescription"))
{
    helpContext = help;
}

void MedicationView::InitFrame()
{
    RecordView::InitFrame();
    SetCanPrint(false);
}

void MedicationView::ShowVersion(int version)
{
    const RecordRows record = Module().GetRow(dataRowID, version);
    Module().CheckPatient(record);
    {
        PreView->BeginUpdate();
        const auto end = qScopeGuard([this] { PreView->EndUpdate(); });
        PreView->LoadDataRowInfo(record);
        Module().WriteRecord(record, *PreView, true);
    }
    frmNotatInfo1->LoadFromRecordset(record);
    dataRowID = frmNotatInfo1->GetDataRowID();          // asked for by the row that discontinued it, it has another
    UpdateButtons();
}

#include "moc_medicationlist.cpp"
