#include "modules/prescriptions/swedish/prescription_overview.h"

TfrmPrescriptionOverView::TfrmPrescriptionOverView(QWidget *parent)
    : TellsApoDos(parent, tr("Prescriptions (SV)"), 1001, "Prescription_List1", "Prescription_List2")
{
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] { Module().OpenPatientInfo(); });

    const auto from = [](const Row &row) { return row.kind == "F" ? tr("Iteration: ") + QString::number(row.iteration) : ShownText(row.from); };
    SetColumns({DateColumn(110),
                Column<Row>("Name", tr("Medicine name"), 120, &Row::name).AutoWidth(),
                Column<Row>("ShortDosage", tr("Dosage/Amount"), 115, &Row::shortDosage).AutoWidth(),
                Column<Row>("From", tr("From"), 65, &Row::from, from).ByText(),
                {"To", tr("To"), 65, &Row::endDate},
                ExternalColumn(),
                InitColumn(),
                SignColumn(),
                CommentColumn(130)});
    SetHeadings(MedicationModule::Kinds());
}

void TfrmPrescriptionOverView::ShowRows(const RecordRows &entries)
{
    std::vector<Row> rows;
    for (const PrescEntry &entry : KnownOfRows<PrescEntry>(entries))
        rows.push_back(RowOf(entry, MedicationModule::KindOf(entry)));
    auto [lines, packageRows] = Module().OfPatient(&IPrescSV::GetPrescriptionForms, 0);
    lines.SetSort(order + ", DataRowID DESC, SortOrder");
    const auto packages = FromRows<PrescPackage>(packageRows);
    for (const PrescFormLine &line : KnownOfRows<PrescFormLine>(lines)) {
        Row &row = AddRowOf(line, rows);
        row.name = (QStringList(row.name) + PackageTexts(packages, line, 2)).join(", ");
        row.shortDosage = DosageInList(line.shortDosage, line.dosage);
        row.iteration = line.iteration;
    }
    Load(std::move(rows));
}

TfrmPrescriptionView::TfrmPrescriptionView(QWidget *parent) : TellsApoDos(parent, 1004)
{
    QAction *const patientInfo = ui::action("btnPatInfo", tr("Patient info..."), "patientdata");
    ui::AddTool(ToolBar(), patientInfo);
    on(patientInfo, &QAction::triggered, this, [this] { Module().OpenPatientInfo(); });
}

QList<MiniGroup> TfrmPrescriptionMini::Load(int)
{
    MiniGroup group{.widths = {70, 350}};
    if (const int option = MiniOption().toInt(); option == 1) {
        setWindowTitle(tr("Current prescriptions"));
        group.rows = MiniRows(Module().OfPatient(&IPrescSV::GetCurrentPrescriptions));
    } else if (option == 2) {
        setWindowTitle(tr("Prescription forms"));
        const auto [lines, packageRows] = Module().OfPatient(&IPrescSV::GetPrescriptionForms, 0);
        const auto packages = FromRows<PrescPackage>(packageRows);
        for (const PrescFormLine &line : KnownOfRows<PrescFormLine>(lines)) {
            QStringList texts = QStringList{line.DisplayName(), DosageInList(line.shortDosage, line.dosage)} + PackageTexts(packages, line, 0);
            texts.removeAll(QString());
            group.rows << QStringList{ShownText(line.dataDate.ToQDate()), texts.join(", ")};
        }
    }
    return WithWholeTexts({group});
}

#include "moc_prescription_overview.cpp"
