#include "modules/prescriptions/international/presc_overview.h"
#include "core/base/text.h"
#include "modules/prescriptions/international/presc_settings.h"

namespace {
enum OverviewColumn { colAmount = 6, colReimbursment };

QString AmountText(const QString &package, int packages)
{
    const int units = ExtractLeadingNumber(package);
    return (units > 0 ? QString::number(units) : QString()) + (packages > 1 ? QString("x%1").arg(packages) : QString());
}
}

TfrmPrescOverView::TfrmPrescOverView(QWidget *parent)
    : MedicationOverview(parent, tr("Prescriptions"), 16001, "Presc_List1", "Presc_List2",
                         {.hasForms = false, .noteEnd = "/", .promptEnd = {}, .discontinueHelp = 8})
{
    delete Tool("btnNewForm");
    AddTool("btnRenNew", tr("New copy..."), "repeat", [this] { OpenCopies("Renew"); }, ttNewFromSelected, "btnDoseCh");
    Tool("btnDoseCh")->setText(tr("&Change dosage..."));
    Tool("btnDiscont")->setText(tr("D&iscontinue..."));
    Tool("btnGraph")->setText(tr("Grap&h"));

    SetColumns({DateColumn(110),
                Column<Row>("Name", tr("Medicine name, Strength"), 120, &Row::name).AutoWidth(),
                Column<Row>("ShortDosage", tr("Dosage"), 115, &Row::shortDosage).AutoWidth(),
                {"StartDate", tr("From"), 65, &Row::from},
                {"EndDate", tr("To"), 65, &Row::endDate},
                {"DiagnoseCode", tr("Diagnose"), 50, &Row::diagnoseCode},
                {"Amount", tr("Amount"), 50, &Row::amount},
                {"Reimbursment", "%", 25, &Row::reimbursment, [](const Row &row) { return row.reimbursment ? QString::number(row.reimbursment) : QString(); }},
                ExternalColumn(),
                InitColumn(),
                SignColumn(),
                CommentColumn(130)});
    SetHeadings(MedicationModule::Kinds());
}

void TfrmPrescOverView::ShowRows(const RecordRows &entries)
{
    std::vector<Row> rows;
    Recordset stored = entries;
    stored.First();
    for (const PrescEntry &entry : KnownOfRows<PrescEntry>(entries)) {
        Row &row = rows.emplace_back(RowOf(entry, MedicationModule::KindOf(entry)));
        row.name = entry.name + ", " + entry.strength;
        row.diagnoseCode = stored.Text("DiagnoseCode");
        row.amount = AmountText(stored.Text("Package"), stored.Int("PackageNum"));
        row.reimbursment = stored.Int("Reimbursment");
        stored.Next();
    }
    Load(std::move(rows));
}

void TfrmPrescOverView::LoadUserSettings(TRegItem *node)
{
    MedicationOverview::LoadUserSettings(node);
    const auto settings = TZVCustomSettings(node).Read<TZVPrescSettings>();
    TreeList->GetColumn(colAmount)->SetVisible(settings.amountShow);
    TreeList->GetColumn(colReimbursment)->SetVisible(settings.reimbursmentShow);
    TreeList->FitColumns();
}

void TfrmPrescOverView::PrivateUpdate(int)
{
    LoadUserSettings(FrameData()->settings->GetItem(ModuleSettingsPath(miPresc)));
    Refresh();
}

void TfrmPrescOverView::Print()
{
    TreeList->GetCheckedCount() ? RecordOverviewBase::Print() : MedicationOverview::Print();
}

TfrmPrescView::TfrmPrescView(QWidget *parent) : MedicationView(parent, 16004)
{
    setWindowTitle(tr("View prescription"));
}

void TfrmPrescView::InitFrame()
{
    MedicationView::InitFrame();
    SetCanPrint(true);
}

TfrmPrescGraphView::TfrmPrescGraphView(QWidget *parent)
    : MedicationGraph(parent, tr("Prescriptions, graph"), 16008, {.from = tr("from"), .endsTodayIsOver = true, .hasSettingsButton = false})
{
}

QList<MiniGroup> TfrmPrescMini::Load(int)
{
    return WithWholeTexts({{.widths = {70, 350}, .rows = MiniRows(Module().OfPatient(&IPresc::GetCurrentPrescriptions, 0))}});
}

#include "moc_presc_overview.cpp"
