#include "modules/prescriptions/danish/prescdk_data.h"
#include "controls/richtext/richpreview.h"
#include "modules/prescriptions/danish/prescdk_edit.h"
#include "modules/prescriptions/danish/prescdk_overview.h"
#include "modules/prescriptions/dialogs.h"

TZVPrescriptionDkData::TZVPrescriptionDkData(QObject *container)
    : FormModule(container, module,
                 {.name = "PrescriptionDk", .icon = "prescription", .caption = tr("Prescription (DK)"), .newHint = tr("Prescription (DK)"),
                  .overview = tr("Overview"), .overviewHint = tr("Prescription (DK)"), .overviewMenu = tr("Prescription (DK)"),
                  .overviewFrame = Make<TfrmPrescriptionDkOverView>, .editFrame = Make<TfrmPrescriptionDkEdit>,
                  .viewFrame = Make<TfrmPrescriptionDkView>, .miniFrame = Make<TfrmPrescriptionDkMini>,
                  .settingsFrame = Make<TZVPrescriptionDkSettingsFrame>},
                 Make<TfrmPrescriptionDkDoseChange>)
{
    entryCaption = tr("Prescription (DK)");
    formCaption = tr("Prescription form (DK)");
    commentHelp = 27013;
    printsWithoutComment = false;
    overviewMenu->menuAction()->setObjectName("act00PrescriptionDK");
    OfferGraph("act07ViewGraphPrescriptionDk", tr("Prescription graph (DK)"), Make<TfrmPrescriptionDkGraphView>, mcCustom1, vsView, "Graph");
}

void TZVPrescriptionDkData::GetMiniOptions(int, TMiniInfo &info)
{
    info.options = {"1; " + tr("Current prescriptions (DK)"), "2; " + tr("Prescription forms (DK)")};
}

void TZVPrescriptionDkData::EditPrescDkPatientInfo(QWidget *owner)
{
    using namespace ui;
    TZVStoredPosForm dialog(owner, "ZVPrescDkPatientInfo");
    dialog.setWindowTitle(tr("Patient settings"));
    dialog.helpContext = HelpContext(27014);
    auto *const edtInfo = MakeField<QLineEdit>("edtInfo", {}, Wide::Name);
    auto *const cmbReciver = MakeField<QComboBox>("cmbReciver", {}, Wide::Name);
    const auto save = [=, this] {
        Recordset row = GetPatientInfoData();
        row.IsEmpty() ? row.Append() : row.Edit();
        row.Set("PatientID", GetParty()->GetPatient().patientID);
        row.Set("Information", edtInfo->text());
        SetFieldAsVariant(row, "AddressID", cmbReciver->currentData(), cmbReciver->currentIndex() < 1);
        row.Post();
        Ask(&IPrescDk::SavePatientInfo, row);
        return true;
    };
    dialog.setLayout(column(line(tr("Information:"), edtInfo), line(tr("Default receiver:"), cmbReciver), dialog.ButtonRow({.onOK = save})));
    const Recordset info = GetPatientInfoData();
    SetFieldSize(edtInfo, 50);
    SetFieldValue(edtInfo, info.Text("Information"));
    cmbReciver->addItem({}, -1);
    FillPharmacies(cmbReciver);
    cmbReciver->setCurrentIndex(std::max(0, cmbReciver->findData(info.Int("AddressID"))));
    edtInfo->setFocus();
    if (dialog.ShowModal() == mrOk)
        PostPrivateUpdate(puPatientInfo);
}

bool TZVPrescriptionDkData::SendRow(DataRowID id)
{
    return IsForm(GetRow(id)) && SendPrescriptionDk(id, true);
}

DataRowID TZVPrescriptionDkData::SaveRows(const RecordRows &rows)
{
    return IsForm(rows) ? Ask(&IPrescDk::SavePrescriptionSet, rows, rows.children[0], rows.children[1]) : Ask(&IPrescDk::SavePrescription, rows);
}

std::pair<QString, QString> TZVPrescriptionDkData::CaseBookTexts(const PrescFormLine &line, const std::vector<PrescPackage> &) const
{
    return {line.DisplayName(), line.strength};
}

void TZVPrescriptionDkData::WriteDispensing(const PrescFormLine &line, TfrmDataRowPreViewRich &preview, bool inView)
{
    if (!inView)
        return MedicationModule::WriteDispensing(line, preview, inView);
    AddUnlessEmpty(preview, tr("Strength text"), line.strength);
    preview.AddTextRow(tr("Dispenses:"), DispensingText(line, inView) + (line.substitute ? ", " + tr("Not interchangeable") : QString()));
    preview.AddTextRow(tr("Interchangeable"), line.substitute ? tr("No") : tr("Yes"));
}

#include "moc_prescdk_data.cpp"
