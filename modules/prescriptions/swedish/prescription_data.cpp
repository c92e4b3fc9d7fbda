#include "modules/prescriptions/swedish/prescription_data.h"
#include "controls/navigator.h"
#include "controls/richtext/richview.h"
#include "modules/prescriptions/dialogs.h"
#include "modules/prescriptions/swedish/prescription_dosech.h"
#include "modules/prescriptions/swedish/prescription_edit.h"
#include "modules/prescriptions/swedish/prescription_overview.h"
#include "modules/prescriptions/swedish/prescription_pages.h"
#include "modules/prescriptions/swedish/prescription_send.h"
#include "shell/definedmacros.h"

TZVPrescriptionData::TZVPrescriptionData(QObject *container)
    : RecordModuleBase(container, module, {.name = "Prescription", .icon = "prescription", .caption = tr("Prescription (SV)"),
                                           .newHint = tr("Prescription"), .overview = tr("Overview"), .overviewHint = tr("Prescription"),
                                           .overviewMenu = tr("Prescription (SV)"), .overviewFrame = Make<TfrmPrescriptionOverView>,
                                           .editFrame = Make<TfrmPrescriptionEdit>,
                                           .viewFrame = Make<TfrmPrescriptionView>, .miniFrame = Make<TfrmPrescriptionMini>,
                                           .settingsFrame = Make<TZVPrescriptionSettingsFrame>})
{
    overviewMenu->menuAction()->setObjectName("act00PrescriptionSV");
    overviewMenu->addAction(AddAction("act07ViewGraphPrescription", "catOverView", tr("Graph"), tr("Prescription graph"), Icon("chart"),
                                      [this] { OpenFrame(mcOverView, vsNone, DataRowID(-1), "graph"); }));
}

QWidget *TZVPrescriptionData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    const QString parameters = command.param.GetParamText();
    switch (command.GetFrameKind()) {
    case mcOverView:
        if (parameters == "graph")
            return new TfrmPrescriptionGraphView(parent);
        break;
    case mcNew:
        // Who writes one prescription after the other may have forgotten to open the next patient.
        if (TZVPrescriptionSettings::Load().lastPrescriptionPatID == GetParty()->GetPatient().patientID
            && MessageDlgDefault(tr("The patient you are about to prescribe for is the same as previous patient. Do you want to continue ?"),
                                 mtConfirmation, mbYes | mbNo) != mrYes)
            return nullptr;
        break;
    case mcEdit:
        if (parameters == "DoseCh")
            return new TfrmPrescritionDoseCh(parent);
        if (parameters != "Edit")
            return nullptr;
        break;
    case mcPatientPreView:
        WritePatientPreview(*qobject_cast<TRichView *>(target));
        return nullptr;
    case mcPatAttributes: return new TfrmPrescriptionPatientAttributes(parent);
    default: break;
    }
    return RecordModuleBase::CreateFrame(parent, command, target);
}

QString TZVPrescriptionData::GetCaption(const QString &commandText) const
{
    const bool isGraph = !commandText.isEmpty() && TZVOpenModuleCommand(commandText).param.GetParamText() == "graph";
    return isGraph ? Info().caption + '-' + tr("Graph") : Info().caption;
}

QIcon TZVPrescriptionData::GetImage(const QString &parameters) const
{
    return Icon(parameters == "2" ? "prescriptionform" : "prescription");
}

void TZVPrescriptionData::GetMiniOptions(int, TMiniInfo &info)
{
    info.options = {"1; " + tr("Current prescriptions"), "2; " + tr("Prescription forms")};
}

void TZVPrescriptionData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngCasebook, GetModuleID(), newAction, 0, overviewAction, Info().caption);
}

void TZVPrescriptionData::GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands)
{
    RecordModuleBase::GetModuleCommands(containerKind, caseBook, commands);
    commands.GetItem(AddModuleMenuCommand(commands, tr("Graph"), mcOverView)).command.param.SetParamText("graph");
}

// Also when no frame is open to ask for it anew.
void TZVPrescriptionData::PrivateUpdate(int value)
{
    if (value == puPatientInfo && patientInfo_)
        LoadPatientInfo(true);
}

void TZVPrescriptionData::LoadPatientInfo(bool force)
{
    if (force || !patientInfo_)
        patientInfo_ = FromRow<PrescPatientInfo>(Ask(&IPrescSV::GetPatientAttributes, GetParty()->GetPatient().patientID));
}

const PrescPatientInfo &TZVPrescriptionData::PatientInfo()
{
    LoadPatientInfo(false);
    return *patientInfo_;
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

bool TZVPrescriptionData::ProcessDataRow(DataRowID id)
{
    auto [head, lines, packages] = Ask(&IPrescSV::GetPrescriptionForm, id);
    return !head.IsEmpty() && MayBeSent(head, lines.Locate("FormType", "S")) && SendPrescriptionMessage(id);
}

RecordRows TZVPrescriptionData::GetRows()
{
    return OfPatient(&IPrescSV::GetPrescriptionList);
}

RecordRows TZVPrescriptionData::GetRow(DataRowID id, int version)
{
    if (Ask(&IPrescSV::IsPrescription, id))
        return Ask(&IPrescSV::GetPrescriptionVersion, id, version);
    const auto [head, lines, packages] = Ask(&IPrescSV::GetPrescriptionFormVersion, id, version);
    return {head, {lines, packages}};
}

DataRowID TZVPrescriptionData::SaveRows(const RecordRows &rows)
{
    return IsForm(rows) ? Ask(&IPrescSV::SavePrescriptionForm, rows, rows.children[0], rows.children[1]) : Ask(&IPrescSV::SavePrescription, rows);
}

void TZVPrescriptionData::SignRow(DataRowID id, int version)
{
    Ask(&IPrescSV::SignPrescription, id, version);
}

void TZVPrescriptionData::DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &)
{
    Ask(&IPrescSV::DiscontinuePrescription, id, version, GetParty()->workFor.userID, GetParty()->GetDate(), comment);
}

void TZVPrescriptionData::PrintPrescriptions(const QString &reportItem, const Recordset &entries)
{
    using enum FieldType;
    const auto nameOf = [](UserDataID id) {
        const TZVPerson user = id ? FrameData()->GetUser(id) : TZVPerson();
        return user.title.trimmed().isEmpty() ? user.name : user.name + ", " + user.title;
    };
    TZVReportManager manager(GetParty(), reportItem);
    Recordset rows{QList<FieldDef>()}, comment(QList<FieldDef>{{"Comment", Memo}}), source = entries;
    TZVReportManager::AddJournalFieldDefs(rows);
    QStringList copied;
    for (const FieldDef &field : QList<FieldDef>{
             {"Name", String, 150}, {"StrengthStr", String, 52}, {"Form", String, 200}, {"FormCode", String, 10}, {"Dosage", Memo},
             {"ShortDosage", String, 20}, {"StartDate", DateTime}, {"EndDate", DateTime}, {"WhenNecessary", Boolean}, {"ATCCode", String, 23},
             {"Comment", Memo}, {"Canceledby", Integer}, {"CanceledByName", String, 50}, {"CanceledDate", DateTime}, {"DoseChangedBy", Integer},
             {"DoseChangedByName", String, 50}, {"DoseChangedDate", DateTime}, {"Sort", Integer}}) {
        rows.AddField(field);
        if (source.HasField(field.name))
            copied << field.name;
    }
    for (source.First(); !source.Eof(); source.Next()) {
        const auto entry = FromRow<PrescEntry>(source);
        // On paper what ends today has ended: the patient reads it at home.
        const bool ended = entry.IsStopped() || (entry.endDate.isValid() && entry.endDate <= Today().ToQDate());
        rows.Append();
        CopyFieldValues(rows, source, copied);
        rows.Set("StrengthStr", StrengthText(entry.strength, entry.strengthUnit, entry.strengthNum));
        rows.Set("CanceledByName", nameOf(entry.canceledBy));
        rows.Set("DoseChangedByName", nameOf(entry.doseChangedBy));
        rows.Set("Sort", (ended ? 3 : 0) + (entry.whenNecessary ? 2 : entry.endDate.isValid() ? 3 : 1));
        rows.Post();
        manager.FillJournalFields(rows, source);
    }
    if (reportItem == "Prescription_List2") {
        TZVFormPrComm dialog(QApplication::activeWindow(), 1013);
        comment.AddRow({dialog.ShowModal() == mrOk ? dialog.GetComment() : QString()});
        comment.First();
        manager.AddXDataset("Comment", comment);
        rows.SetFilter("Sort < 4");
        rows.SetFiltered(true);
    }
    rows.SetSort("Sort ASC, DataDate DESC");
    manager.AddMainDataSet("Prescriptions", rows);
    manager.Execute();
}

#include "moc_prescription_data.cpp"
