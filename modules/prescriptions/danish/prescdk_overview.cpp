#include "modules/prescriptions/danish/prescdk_overview.h"

using namespace ui;

namespace {
enum OverviewImage { oiNone = -1, oiDosdispense, oiExternal, oiPrinted, oiElectronic };
enum OverviewColumn { colTo = 1, colDosage = 3 };
}

TfrmPrescriptionDkOverView::TfrmPrescriptionDkOverView(QWidget *parent)
    : MedicationOverview(parent, tr("Prescriptions (DK)"), 27001, "PrescriptionDk_ListAll", "PrescriptionDk_ListCurrent",
                         {.changedColumns = {colTo, colDosage}})
{
    const ImageList *const images = &ImageModule2().PrescriptionDk_OverviewImages;
    const auto noText = [](const Row &) { return QString(); };
    SetColumns({{"From", tr("From"), 106, &Row::from},
                {"To", tr("To"), 62, &Row::endDate},
                Column<Row>("Name", tr("Medicine name"), 90, &Row::name).AutoWidth(),
                Column<Row>("Dosage", tr("Dosage"), 115, &Row::dosage).AutoWidth(),
                {"Indication", tr("Indication"), 75, &Row::indication},
                Column<Row>("Output", {}, 22, &Row::deliveryType, noText).Images(images, [](const Row &row) {
                    return row.external ? oiExternal : row.deliveryType == "P" ? oiPrinted : row.deliveryType == "E" ? oiElectronic : oiNone;
                }),
                Column<Row>("Dosdispense", {}, 22, &Row::dosdispense, noText).Images(images, [](const Row &row) { return row.dosdispense ? oiDosdispense : oiNone; }),
                InitColumn(),
                SignColumn(),
                CommentColumn(90)});
    SetHeadings(kinds_);
}

// Here both count as editing, which a prescription of another casebook does not allow.
void TfrmPrescriptionDkOverView::UpdateButtons()
{
    MedicationOverview::UpdateButtons();
    if (!Tool("btnEdit")->isEnabled())
        for (const char *const name : {"btnDiscont", "btnDoseCh"})
            Tool(name)->setEnabled(false);
}

void TfrmPrescriptionDkOverView::ShowRows(const RecordRows &entries)
{
    std::vector<Row> rows;
    Recordset stored = entries;
    stored.First();
    for (const PrescEntry &entry : KnownOfRows<PrescEntry>(entries)) {
        Row &row = rows.emplace_back(RowOf(entry, kinds_[stored.Int("PrescStatus") != 0]));
        row.indication = entry.indication;
        row.dosdispense = stored.Bool("Dosdispense");
        stored.Next();
    }
    auto [lines, packageRows] = Module().OfPatient(&IPrescDk::GetPrescriptionSets);
    const auto packages = KnownOfRows<PrescPackage>(packageRows);
    for (const PrescFormLine &line : KnownOfRows<PrescFormLine>(lines)) {
        Row &row = AddRowOf(line, rows);
        row.from = row.isFirst ? line.dataDate.ToQDate() : QDate();
        row.dosage = PackageTexts(packages, line, 1).join(", ");
        row.indication = line.iteration > 1 ? tr("Dispenses: ") + QString::number(line.iteration) : QString();
        row.deliveryType = lines.Text("DeliveryType");
        lines.Next();
    }
    Load(std::move(rows));
}

QList<MiniGroup> TfrmPrescriptionDkMini::Load(int)
{
    MiniGroup group{.widths = {70, 350}};
    if (const int option = MiniOption().toInt(); option == 1) {
        setWindowTitle(tr("Current prescriptions (DK)"));
        group.rows = MiniRows(Module().OfPatient(&IPrescDk::GetCurrentPrescriptions));
    } else if (option == 2) {
        setWindowTitle(tr("Prescription forms (DK)"));
        const auto [lines, packageRows] = Module().OfPatient(&IPrescDk::GetPrescriptionSets);
        const auto packages = KnownOfRows<PrescPackage>(packageRows);
        for (const PrescFormLine &line : KnownOfRows<PrescFormLine>(lines))
            group.rows << QStringList{ShownText(line.dataDate.ToQDate()),
                                      (QStringList{line.DisplayName(), DosageInOneLine(line.dosage)}
                                       + PackageTexts(packages, line, 1)).join(", ")};
    }
    return WithWholeTexts({group});
}

TZVPrescriptionDkSettingsFrame::TZVPrescriptionDkSettingsFrame(QWidget *parent)
    : PrescriptionSettings(parent, tr("Prescription (DK)")), lblPrescCode(MakeField<QLabel>("lblPrescCode")),
      lblWorkCode(MakeField<QLabel>("lblWorkCode"))
{
    using S = TZVPrescriptionDkSettings;
    auto *const cmbOutPut = MakeField<QComboBox>("cmbOutPut", {}, Wide::LongChoice), *const cmbPrescriberType = MakeField<QComboBox>("cmbPrescriberType", {}, Wide::LongChoice);
    FillOutputTypeComboDk(cmbOutPut, false);
    for (int i = 0; i < cmbOutPut->count(); ++i)
        cmbOutPut->setItemData(i, i);
    // The pharmacy's own categories, which no translation changes.
    for (const auto &[name, code] : {std::pair("", ""), {"Læge", "PHY"}, {"Tandlæge", "DEN"}})
        cmbPrescriberType->addItem(name, QString(code));
    AddPage(tr("Prescribe"), 27006, {
        MakeGroup(tr("Default output"), {row(bind(cmbOutPut, {}, &S::outputType), stretch()),
                                         bind("cbShowPSettings", tr("Show printer settings"), &S::showPrinterSettings)}),
        group(tr("Search"), bind("cbShowArticles", tr("Show articles"), &S::showArticles)),
        MakeGroup(tr("e-Prescription"), {bind(cmbPrescriberType, tr("Prescriber type:"), &S::prescriberType), line(tr("AuthorizationId:"), lblPrescCode),
                                         line(tr("Workplace code:"), lblWorkCode), bind("cbReminder", tr("Print reminder"), &S::msgReminder)}),
        stretch()});
    AddGraphPage(27007);
    for (const char *const whenNecessary : {"cxColorCombo2", "cxColorCombo5"})
        findChild<QWidget *>(whenNecessary)->hide();
    AddPage(tr("e-Prescription"), 28008, {});
}

void TZVPrescriptionDkSettingsFrame::LoadSettings()
{
    if (IsLoaded())
        return;
    const Recordset codes = Ask(&IPrescDk::GetSendSettings, FrameData()->user.userID, FrameData()->unitID);
    lblPrescCode->setText(codes.Text("AuthorizationID"));
    lblWorkCode->setText(codes.Text("WorkPlaceCode"));
    PrescriptionSettings::LoadSettings();
}

#include "moc_prescdk_overview.cpp"
