#include "modules/prescriptions/swedish/prescription_data.h"
#include "controls/richtext/richview.h"
#include "frames/patientstyles.h"
#include "modules/prescriptions/swedish/prescription_dosech.h"
#include "modules/prescriptions/swedish/prescription_edit.h"
#include "modules/prescriptions/swedish/prescription_overview.h"
#include "modules/prescriptions/swedish/prescription_pages.h"
#include "modules/prescriptions/swedish/prescription_send.h"
#include "shell/definedmacros.h"

TZVPrescriptionData::TZVPrescriptionData(QObject *container)
    : FormModule(container, module,
                 {.name = "Prescription", .icon = "prescription", .caption = tr("Prescription (SV)"), .newHint = tr("Prescription"),
                  .overview = tr("Overview"), .overviewHint = tr("Prescription"), .overviewMenu = tr("Prescription (SV)"),
                  .overviewFrame = Make<TfrmPrescriptionOverView>, .editFrame = Make<TfrmPrescriptionEdit>,
                  .viewFrame = Make<TfrmPrescriptionView>, .miniFrame = Make<TfrmPrescriptionMini>,
                  .settingsFrame = Make<TZVPrescriptionSettingsFrame>},
                 Make<TfrmPrescritionDoseCh>)
{
    entryCaption = tr("Prescription");
    formCaption = tr("Prescription form");
    commentHelp = 1013;
    overviewMenu->menuAction()->setObjectName("act00PrescriptionSV");
    OfferGraph("act07ViewGraphPrescription", tr("Prescription graph"), Make<TfrmPrescriptionGraphView>, mcOverView, vsNone, "graph");
}

QWidget *TZVPrescriptionData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    switch (command.GetFrameKind()) {
    case mcNew:
        // A user who writes one prescription after the other may have forgotten to open the next patient.
        if (TZVPrescriptionSettings::Load().lastPrescriptionPatID == GetParty()->GetPatient().patientID
            && MessageDlgDefault(tr("The patient you are about to prescribe for is the same as previous patient. Do you want to continue ?"),
                                 mtConfirmation, mbYes | mbNo) != mrYes)
            return nullptr;
        break;
    case mcPatientPreView:
        WritePatientPreview(*qobject_cast<TRichView *>(target));
        return nullptr;
    case mcPatAttributes: return new TfrmPrescriptionPatientAttributes(parent);
    default: break;
    }
    return MedicationModule::CreateFrame(parent, command, target);
}

QIcon TZVPrescriptionData::GetImage(const QString &parameters) const
{
    return Icon(parameters == "2" ? "prescriptionform" : "prescription");
}

void TZVPrescriptionData::GetMiniOptions(int, TMiniInfo &info)
{
    info.options = {"1; " + tr("Current prescriptions"), "2; " + tr("Prescription forms")};
}

PrescPatientInfo TZVPrescriptionData::PatientInfo() const
{
    return FromRow<PrescPatientInfo>(Ask(&IPrescSV::GetPatientAttributes, GetParty()->GetPatient().patientID));
}

QAction *TZVPrescriptionData::AddApoDosIndicator(QToolBar *toolBar)
{
    auto *const picture = new QLabel, *const word = new QLabel(tr("APODOS"));
    picture->setPixmap(Icon("attention").pixmap(16));
    word->setFont(TextFont(TextStyle::Bold));
    auto *const mark = new QWidget;
    mark->setObjectName("ImageApoDos");
    mark->setToolTip(tr("Apodos"));
    mark->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    auto *const box = new QHBoxLayout(mark);
    box->setContentsMargins(4, 0, 4, 0);
    box->setSpacing(4);
    box->addWidget(picture);
    box->addWidget(word);
    QAction *const indicator = toolBar->insertWidget(toolBar->actions().value(1), mark);
    indicator->setObjectName("Panel1");
    indicator->setVisible(false);
    return indicator;
}

void TZVPrescriptionData::OpenPatientInfo()
{
    TZVEditPatientInfoMacroCommand command;
    command.SetModuleID(miPrescription);
    ExecuteCommand(command.GetCommandText());
}

bool TZVPrescriptionData::SendRow(DataRowID id)
{
    auto [head, lines, packages] = Ask(&IPrescSV::GetPrescriptionForm, id);
    return !head.IsEmpty() && MayBeSent(head, lines.Locate("FormType", "S")) && ConfirmPassword(head) && SendPrescriptionMessage(id);
}

DataRowID TZVPrescriptionData::SaveRows(const RecordRows &rows)
{
    return IsForm(rows) ? Ask(&IPrescSV::SavePrescriptionForm, rows, rows.children[0], rows.children[1]) : Ask(&IPrescSV::SavePrescription, rows);
}

std::pair<QString, QString> TZVPrescriptionData::CaseBookTexts(const PrescFormLine &line, const std::vector<PrescPackage> &packages) const
{
    const QString texts = PackageTexts(packages, line, 2).join(' ');
    return {line.DisplayName() + (texts.isEmpty() ? "" : ", " + texts), line.strengthText};
}

void TZVPrescriptionData::WritePatientPreview(TRichView &view)
{
    const Recordset row = Ask(&IPrescSV::GetPatientAttributes, GetParty()->GetPatient().patientID);
    if (row.IsEmpty())
        return;
    const auto info = FromRow<PrescPatientInfo>(row);
    RichWriter text = view.Writer();
    text.AddText(tr("Prescription info (SV)"), ptHeading, ppHeading);
    if (info.apoDos) {
        text.AddPicture(Icon("prescription").pixmap(16).toImage(), ppLine);
        text.AddText("  " + tr("APODOS"), ptText, -1);
    }
    if (!info.deliveryLocation.isEmpty())
        text.AddText(tr("Delivery location: ") + info.deliveryLocation, ptText, ppLine);
    if (!info.information.isEmpty())
        text.AddText(tr("Information: ") + info.information, ptText, ppLine);
    if (!info.language.trimmed().isEmpty())
        text.AddText(tr("Language: ") + LanguageCodes().GetNameOfValue(info.language), ptText, ppLine);
    if (info.pharmacyID.value > 0) {
        text.AddText(tr("Local pharmacy:"), ptText, ppLine);
        for (const QString &line : PharmacyLines(info.pharmacyID))
            text.AddText("  " + line, ptText, ppLine);
    }
}

#include "moc_prescription_data.cpp"
