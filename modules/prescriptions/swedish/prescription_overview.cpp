#include "modules/prescriptions/swedish/prescription_overview.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/base/text.h"
#include "framework/macrocommand.h"
#include "modules/prescriptions/dialogs.h"

TfrmPrescriptionOverView::TfrmPrescriptionOverView(QWidget *parent)
    : RecordOverviewBase(parent, tr("Prescriptions (SV)")),
      rows_(TreeList, Columns(), [](const Row &row) { return RowKey(QString("%1:%2").arg(row.id.value).arg(row.sortOrder)); })
{
    using namespace ui;
    helpContext = 1001;
    const auto open = [this](TViewState state, const char *parameters) {
        return [=, this] {
            if (const DataRow *const row = CurrentRow())
                OpenFrame(mcEdit, state, row->id, parameters);
        };
    };
    delete Tool("btnEdit");
    AddTool("btnEdit", tr("&Edit"), "edit", open(vsEdit, "Edit"), ttEdit, "btnView");
    AddTool("btnNewForm", tr("New form/Copy"), "prescriptionform", [this] { NewForm(); }, ttNewFromSelected, "btnSign");
    AddTool("btnDoseCh", tr("Change dosage"), "replace", open(vsNew, "DoseCh"), ttNewFromSelected, "btnSign");
    AddTool("btnDiscont", tr("Discontinue..."), "discontinue", [this] { DiscontinueDrug(); }, ttDiscontinue, "btnSign");
    AddTool("btnGraph", tr("Graph"), "chart", [this] { OpenFrame(mcOverView, vsNone, DataRowID(-1), "graph"); }, ttNone, "btnSign");
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] { Module().OpenPatientInfo(); });
    apoDos_ = TZVPrescriptionData::AddApoDosIndicator(ToolBar());

    cbxPrints = MakeField<QComboBox>("cbxPrints");
    cbxPrints->addItem(tr("All prescriptions"), "Prescription_List1");
    cbxPrints->addItem(tr("Current prescriptions"), "Prescription_List2");
    cbxPrints->setCurrentIndex(0);
    ShowSlidePanel(column(DateOrder("rdoDescending", "rdoAscending"), group(tr("Printouts"), cbxPrints), stretch()));

    rows_.group = [](const Row &row) { return row.group; };
    for (const QString &kind : kinds_)
        rows_.headings.push_back({kind, true, true});
    rows_.headings.push_back({expired_, false, true});
    for (const QString &kind : kinds_)
        rows_.headings.push_back({expired_ + '\n' + kind, true, true});
    rows_.headings.push_back({forms_, false, true});
    rows_.look = [this](const Row &record, TZVTreeListRow &row) {
        row.SetEnabled(IsInCaseBook(record));
        if (record.doseChanged)
            for (const int column : {2, 4})
                row.GetCell(column)->GetFont().strikeOut = true;
    };
    TreeList->GetColumn(8)->SetSingleLine(true);
}

QList<Column<TfrmPrescriptionOverView::Row>> TfrmPrescriptionOverView::Columns()
{
    using C = Column<Row>;
    const auto none = [](const Row &) { return QString(); };
    return {{"DataDate", tr("Date"), 130, &Row::dataDate, [](const Row &row) { return row.isFirst ? ShownText(row.dataDate.ToQDate()) : QString(); }},
            {"Name", tr("Medicine name"), 200, &Row::name},
            {"ShortDosage", tr("Dosage/Amount"), 65, &Row::shortDosage},
            {"From", tr("From"), 75, &Row::from},
            {"To", tr("To"), 75, &Row::endDate},
            C("External", {}, 22, &Row::external, none).Images(&ImageModule2().Common_Images16, [](const Row &row) { return row.external ? 6 : -1; }),
            C("OwnedBy", tr("Init"), 30, &Row::ownedBy, [](const Row &row) { return row.isFirst ? InitialsOf(row.ownedBy) : QString(); }).ByText(),
            C("Sign", tr("Sign"), 30, &Row::signedBy, none).Images(&ImageModule2().Common_Sign14, [this](const Row &row) { return row.isFirst ? SignImage(row) : -1; }),
            C("Comment", tr("Status/Comment"), 130, &Row::comment).AutoWidth()};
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
    rows_.Load(std::move(rows));
}

// A form once, however many of its lines are ticked.
QList<DataRow> TfrmPrescriptionOverView::CheckedRows() const
{
    QList<DataRow> rows;
    for (const Row *const row : rows_.Checked())
        if (std::ranges::find(rows, row->id, &DataRow::id) == rows.end())
            rows << *row;
    return rows;
}

QString TfrmPrescriptionOverView::CaptionOf(const DataRow &row) const
{
    return ShownText(row.dataDate.ToQDate());
}

void TfrmPrescriptionOverView::UpdateButtons()
{
    RecordOverviewBase::UpdateButtons();
    Tool("btnGraph")->setEnabled(hasEntries_);
    if (const Row *const row = rows_.Current(); !row || row->kind != "A")
        for (const char *const name : {"btnDiscont", "btnDoseCh"})
            Tool(name)->setEnabled(false);
}

// A form is signed at its first line, where its sign state stands.
void TfrmPrescriptionOverView::Sign()
{
    QList<DataRow> rows;
    for (const Row *const row : rows_.Chosen())
        if (row->isFirst)
            rows << *row;
    ChangeRows([&] {
        for (const DataRow &row : rows) {
            Module().SignRow(row.id, row.version);
            PostDataRowSigned(row.id);
            if (row.cancelRow)
                PostDataRowSigned(row.cancelRow);
        }
    });
}

void TfrmPrescriptionOverView::DiscontinueDrug()
{
    if (!rows_.Current())
        return;
    const Row row = *rows_.Current();           // the list may be loaded again behind the dialog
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
    for (const Row *const row : rows_.Chosen())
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
    on(edit, &QAction::triggered, this, [this] {
        TZVMacroCommand step(OpenFrameText(GetModuleID(), mcEdit, vsEdit, dataRowID, "Edit"));
        step.SetCloseFirst(true);
        ExecuteCommand(step.GetText());
    });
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
