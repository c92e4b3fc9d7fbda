#include "modules/prescriptions/swedish/prescription_overview.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/base/text.h"
#include "frames/rowcommand.h"
#include "modules/prescriptions/dialogs.h"

TfrmPrescriptionOverView::TfrmPrescriptionOverView(QWidget *parent) : LinesOverview(parent, tr("Prescriptions (SV)"))
{
    using namespace ui;
    helpContext = 1001;
    OfferEdit([](const Row &) { return "Edit"; });
    AddTool("btnNewForm", tr("New form/Copy"), "prescriptionform", [this] { NewForm(); }, ttNewFromSelected, "btnSign");
    AddTool("btnDoseCh", tr("Change dosage"), "replace", [this] {
        if (const DataRow *const row = CurrentRow())
            OpenFrame(mcEdit, vsNew, row->id, "DoseCh");
    }, ttNewFromSelected, "btnSign");
    AddTool("btnDiscont", tr("Discontinue..."), "discontinue", [this] { DiscontinueDrug(); }, ttDiscontinue, "btnSign");
    AddTool("btnGraph", tr("Graph"), "chart", [this] { OpenFrame(mcOverView, vsNone, DataRowID(-1), "graph"); }, ttNone, "btnSign");
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] { Module().OpenPatientInfo(); });
    apoDos_ = TZVPrescriptionData::AddApoDosIndicator(ToolBar());

    cbxPrints = MakeField<QComboBox>("cbxPrints");
    cbxPrints->addItem(tr("All prescriptions"), "Prescription_List1");
    cbxPrints->addItem(tr("Current prescriptions"), "Prescription_List2");
    cbxPrints->setCurrentIndex(0);
    ShowSlidePanel(column(DateOrder("rdoDescending", "rdoAscending"), group(tr("Printouts"), cbxPrints), stretch()));

    SetColumns({DateColumn(110),
                {"Name", tr("Medicine name"), 170, &Row::name},
                {"ShortDosage", tr("Dosage/Amount"), 65, &Row::shortDosage},
                {"From", tr("From"), 65, &Row::from},
                {"To", tr("To"), 65, &Row::endDate},
                Column<Row>("External", {}, 22, &Row::external, [](const Row &) { return QString(); })
                    .Images(&ImageModule2().Common_Images16, [](const Row &row) { return row.external ? 6 : -1; }),
                InitColumn(),
                SignColumn(),
                Column<Row>("Comment", tr("Status/Comment"), 130, &Row::comment).AutoWidth()});
    Rows->group = [](const Row &row) { return row.group; };
    for (const QString &kind : kinds_)
        Rows->headings.push_back({kind, true, true});
    Rows->headings.push_back({expired_, false, true});
    for (const QString &kind : kinds_)
        Rows->headings.push_back({expired_ + '\n' + kind, true, true});
    Rows->headings.push_back({forms_, false, true});
}

void TfrmPrescriptionOverView::Look(const Row &record, TZVTreeListRow &row)
{
    if (record.doseChanged)
        for (const int column : {2, 4})
            row.GetCell(column)->GetFont().strikeOut = true;
}

void TfrmPrescriptionOverView::InitFrame()
{
    RecordOverviewBase::InitFrame();
    Module().UpdateApoDosIndicator(apoDos_);
}

void TfrmPrescriptionOverView::PrivateUpdate(int value)
{
    if (value != puPatientInfo)
        return;
    Module().LoadPatientInfo(true);
    Module().UpdateApoDosIndicator(apoDos_);
}

TfrmPrescriptionOverView::Row TfrmPrescriptionOverView::RowOf(const PrescEntry &entry) const
{
    const auto note = [](const QString &what, DateTime date, UserDataID user) {
        return QString("%1 %2 %3 %4/ ").arg(what, ShownText(date.ToQDate()), tr("by"), InitialsOf(user));
    };
    const QString kind = kinds_[entry.whenNecessary ? 1 : entry.endDate.isValid() ? 2 : 0];
    Row row{entry};
    row.kind = entry.IsCurrent() ? "A" : "E";
    row.group = entry.IsCurrent() ? kind : expired_ + '\n' + kind;
    row.name = entry.name + ' ' + entry.strength;
    row.shortDosage = entry.shortDosage;
    row.dosage = entry.dosage;
    row.from = ShownText(entry.startDate);
    row.endDate = entry.endDate;
    row.external = entry.external;
    row.doseChanged = bool(entry.doseChangedRow);
    row.comment = entry.comment;
    if (row.doseChanged)
        row.comment.prepend(note(tr("Dosage changed"), entry.doseChangedDate, entry.doseChangedBy));
    if (entry.IsDiscontinued())
        row.comment.prepend(note(tr("Discontinued"), entry.canceledDate, entry.canceledBy));
    return row;
}

void TfrmPrescriptionOverView::ShowRows(const RecordRows &entries)
{
    std::vector<Row> rows;
    for (const PrescEntry &entry : FromRows<PrescEntry>(entries))
        rows.push_back(RowOf(entry));
    hasEntries_ = !rows.empty();
    auto [lines, packageRows] = Module().OfPatient(&IPrescSV::GetPrescriptionForms, 0);
    lines.SetSort(order + ", DataRowID DESC, SortOrder");
    const auto packages = FromRows<PrescPackage>(packageRows);
    for (const PrescFormLine &line : FromRows<PrescFormLine>(lines)) {
        Row row{line};
        row.kind = "F";
        row.sortOrder = line.sortOrder;
        row.group = forms_;
        row.name = (QStringList(line.name + ' ' + line.strength) + PackageTexts(packages, line, 2)).join(", ");
        row.shortDosage = line.shortDosage;
        row.from = tr("Iteration: ") + QString::number(line.iteration);
        row.comment = line.comment;
        row.isFirst = rows.empty() || rows.back().id != line.id;
        rows.push_back(row);
    }
    Rows->Load(std::move(rows));
}

void TfrmPrescriptionOverView::UpdateButtons()
{
    RecordOverviewBase::UpdateButtons();
    Tool("btnGraph")->setEnabled(hasEntries_);
    if (const Row *const row = Rows->Current(); !row || row->kind != "A")
        for (const char *const name : {"btnDiscont", "btnDoseCh"})
            Tool(name)->setEnabled(false);
}

void TfrmPrescriptionOverView::DiscontinueDrug()
{
    if (!Rows->Current())
        return;
    const Row row = *Rows->Current();           // the list may be loaded again behind the dialog
    TZVFormCancelDrug dialog(this, Module().GetRow(row.id), row.name, row.dosage, row.from, 1011);
    if (dialog.ShowModal() != mrOk)
        return;
    ChangeRows([&] {
        Module().DiscontinueRow(row.id, row.version, dialog.GetComment(), {});
        PostDataRowNew();
        PostDataRowUpdated(row.id);
    });
}

void TfrmPrescriptionOverView::NewForm()
{
    Module().CopyList.clear();
    for (const Row *const row : Rows->Chosen())
        Module().CopyList << TPrescCopyRec{row->id, row->sortOrder, row->kind};
    for (TZVTreeListRow *const row : TreeList->GetCheckedRows())
        row->SetChecked(false);
    if (!Module().CopyList.isEmpty())
        OpenFrame(mcNew, vsNew, DataRowID(-1), "NewFormCopy");
}

void TfrmPrescriptionOverView::Print()
{
    Module().PrintPrescriptions(cbxPrints->currentData().toString(), Module().GetRows());
}

TfrmPrescriptionView::TfrmPrescriptionView(QWidget *parent) : RecordView(parent, tr("View Prescription"))
{
    helpContext = 1004;
    QAction *const edit = findChild<QAction *>("btnEdit"), *const patientInfo = ui::action("btnPatInfo", tr("Patient info..."), "patientdata");
    ui::AddTool(ToolBar(), patientInfo);
    apoDos_ = TZVPrescriptionData::AddApoDosIndicator(ToolBar());
    on(patientInfo, &QAction::triggered, this, [this] { Module().OpenPatientInfo(); });
    edit->disconnect(this);             // the module has two editors, and must be told which
    on(edit, &QAction::triggered, this, [this] { ReplaceFrame(*this, OpenFrameText(GetModuleID(), mcEdit, vsEdit, dataRowID, "Edit")); });
}

void TfrmPrescriptionView::InitFrame()
{
    RecordView::InitFrame();
    SetCanPrint(false);
    Module().UpdateApoDosIndicator(apoDos_);
}

void TfrmPrescriptionView::PrivateUpdate(int value)
{
    if (value != puPatientInfo)
        return;
    Module().LoadPatientInfo(true);
    Module().UpdateApoDosIndicator(apoDos_);
}

void TfrmPrescriptionView::ShowVersion(int version)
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

std::vector<GraphEntry> TfrmPrescriptionGraphView::Load()
{
    std::vector<GraphEntry> entries;
    for (const PrescEntry &e : FromRows<PrescEntry>(AskOfPatient(*GetParty(), &IPrescSV::GetPrescriptionList)))
        entries.push_back({e.name, e.form + ", " + StrengthText(e.strength, e.strengthUnit, e.strengthNum), e.shortDosage, e.dataDate.ToQDate(),
                           e.startDate, e.endDate, e.canceledDate.ToQDate(), e.doseChangedDate.ToQDate(), e.whenNecessary});
    return entries;
}

QList<MiniGroup> TfrmPrescriptionMini::Load(int limit)
{
    MiniGroup group{.widths = {70, 350}};
    if (const int option = MiniOption().toInt(); option == 1) {
        setWindowTitle(tr("Current prescriptions"));
        for (const PrescEntry &entry : FromRows<PrescEntry>(Module().OfPatient(&IPrescSV::GetCurrentPrescriptions)))
            group.rows << QStringList{ShownText(entry.dataDate.ToQDate()), entry.name + ' ' + entry.strength + ", " + ReplaceLineBreaks(entry.dosage, " ")};
    } else if (option == 2) {
        setWindowTitle(tr("Prescription forms"));
        const auto [lines, packageRows] = Module().OfPatient(&IPrescSV::GetPrescriptionForms, limit);
        const auto packages = FromRows<PrescPackage>(packageRows);
        for (const PrescFormLine &line : FromRows<PrescFormLine>(lines))
            group.rows << QStringList{ShownText(line.dataDate.ToQDate()),
                                      (QStringList{line.name + ' ' + line.strength, line.shortDosage} + PackageTexts(packages, line, 0)).join(", ")};
    }
    return {group};
}

#include "moc_prescription_overview.cpp"
