#include "modules/national_billing/talon/talon_data.h"
#include "controls/modulebar.h"
#include "controls/navigator.h"
#include "core/base/dates.h"
#include "core/facade/diagnose.h"
#include "core/facade/errors.h"
#include "core/session/codenumber.h"
#include "core/session/registrations.h"
#include "modules/national_billing/talon/talon_dialogs.h"
#include "modules/national_billing/talon/talon_edit.h"
#include "modules/national_billing/talon/talon_overview.h"
#include "modules/national_billing/talon/talon_settings.h"
#include "modules/record/sending.h"
#include "shell/definedmacros.h"

TZVTalonData::TZVTalonData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("Talon"));
    SetImage(Icon("talon"));
    newAction_ = AddAction("act07NewTalon", "catNew", tr("Talon"), tr("New talon"), Icon("talon", "newoverlay"), [this] { NewTalon(); });
    viewAction_ = AddAction("act0FViewTalon", "catOverView", tr("Talon"), tr("Talon overview"), Icon("talon"), [this] { OpenFrame(mcOverView); });
    MainMenu->mnuCreate->addAction(newAction_);
    MainMenu->mnuVisa->addAction(viewAction_);
}

std::vector<ListedTalon> TZVTalonData::TalonsOf(PatientID patient)
{
    return FromRows<ListedTalon>(Ask(&ITalonLv::GetPatientTalons, FrameData()->unitID, patient));
}

int TZVTalonData::CountOpenTalons() const
{
    return int(std::ranges::count_if(TalonsOf(GetParty()->GetPatient().patientID), &ListedTalon::IsOpen));
}

Recordset TZVTalonData::BuildTalonPreview(TfrmPreViewRich &preview, const QString &id, int version, bool namesPatient)
{
    const INameValue &manipulationNames = CoTalonCodes::ManipulationCodes(), &groupNames = CoTalonCodes::PatientGroupCodes();
    const WaitCursor wait;
    preview.ClearPreview();             // when the server refuses, the Talon shown before must not seem to be this one
    auto [talon, manipulations, groups, diagnoses] = version == -1 ? Ask(&ITalonLv::GetTalon, id, FrameData()->unitID)
                                                                   : Ask(&ITalonLv::GetTalonVersion, id, version, FrameData()->unitID);
    if (talon.IsEmpty())
        return talon;
    preview.BeginUpdate();
    const auto end = qScopeGuard([&] { preview.EndUpdate(); });
    preview.Head->SetCols(namesPatient ? 3 : 2);
    preview.Head->SetImage(Icon("talon"));
    preview.Head->GetColumn(0)->SetCaption(tr("Talon"));
    preview.Head->GetColumn(1)->SetCaption(FrameData()->GetUser(talon.Get<UserDataID>("OwnedBy")).initial);
    if (namesPatient)                   // as its report does
        preview.Head->GetColumn(2)->SetCaption(NameAndNumber(FrameData()->LoadPerson(MainRegistration(talon.Get<PatientID>("PatientID")))));
    preview.Deleted = talon.Bool("Deleted");
    preview.AddTextRow(tr("Start date:"), DateToDisplayString(false, talon.Date("StartDate")));
    preview.AddTextRow(tr("End date:"), DateToDisplayString(false, talon.Date("EndDate")));
    preview.AddTextRow(tr("Main diagnose:"), talon.Text("DiagnoseCode").trimmed() + ", " + talon.Text("Diagnose"));
    for (; !diagnoses.Eof(); diagnoses.Next())
        preview.AddTextRow(tr("Diagnose:"), diagnoses.Text("Code").trimmed() + ", " + diagnoses.Text("Name"));
    for (; !manipulations.Eof(); manipulations.Next()) {
        const int count = manipulations.Int("Count");
        preview.AddTextRow(tr("Manipulation:") + (count > 1 ? QString(" (%1)").arg(count) : QString()),
                           manipulations.Text("Code") + ", " + manipulationNames.GetNameOfValue(manipulations.Text("Code")));
    }
    for (; !groups.Eof(); groups.Next())
        preview.AddTextRow(tr("PatientGroup:"), groupNames.GetNameOfValue(groups.Text("Code")));
    return talon;
}

bool TZVTalonData::ConfirmAnother(int openTalons)
{
    const QString question = tr("Patient already has %d open talons. Do you want to continue?").replace("%d", QString::number(openTalons));
    return openTalons <= 1 || MessageDlgHelp(question, mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
}

void TZVTalonData::AnnounceChange()
{
    PostAppMessage({.number = amPrivateUpdate, .sender = miTalon, .value = tuTalons});
    PostAppMessage({.number = amNotifyCode, .value = ncOutBoxChanged});         // a report may have been called back
}

void ToldAgency::Tell() const
{
    if (before_.IsEmpty())
        return;
    Recordset now = Ask(&ITalonLv::GetTalonReports, talon_);
    bool isCalledBack = false;
    for (Recordset before = before_; !before.Eof(); before.Next())
        isCalledBack |= !now.Locate("MsgOutID", before.Int("MsgOutID"));
    QStringList texts;
    if (isCalledBack)
        texts << TZVTalonData::tr("The report with this Talon had not left yet, and is called back. \"My work\" lists the Talons that are to be reported.");
    if (now.Locate("HasLeft", false))
        texts << TZVTalonData::tr("The message folder does not answer. The report with this Talon is called back as soon as it does, "
                                  "unless it has been sent already: look into the outbox later.");
    if (now.Locate("HasLeft", true))
        texts << TZVTalonData::tr("This Talon has been reported to the health agency before.");
    if (!texts.isEmpty())
        MessageDlgDefault(texts.join("\r\n"), mtWarning, mbOK);
}

bool TZVTalonData::Unrefused(const std::function<void()> &work)
{
    try {
        work();
        return true;
    } catch (const FacadeError &error) {
        const int number = error.Number();
        if (number == erNoRecordAffected || number == erDataRowDeleted)
            MessageDlgDefault(tr("A colleague has deleted the talon."), mtWarning, mbOK);
        else if (number == erDiagnosisRequired || number == erOthersTalon || number == erEndDateRequired)
            MessageDlgDefault(error.Text(), mtWarning, mbOK);
        else
            throw;
        return false;
    }
}

void TZVTalonData::NewTalon()
{
    if (ConfirmAnother(CountOpenTalons()))
        OpenTalonEditor({DefaultContactType()});
}

namespace {
QString EditorCommand(const QString &talon, TalonContact contact, DateTime continuedFrom = {})
{
    TZVOpenModuleCommand command(talon.isEmpty() ? talonCommand.Text(miTalon, mcNew, vsNew) : talonCommand.Text(miTalon, mcEdit, vsEdit, talon));
    TZVParamList &params = command.param.params;
    if (!continuedFrom.IsEmpty()) {
        params.Add("Continue", "Continue");
        params.Add("StartDate", DateToDisplayString(false, continuedFrom));
    }
    params.Add("ContactType", QString::number(contact.type));
    params.Add("Emergency", contact.emergency ? "-1" : "0");
    return command.GetText();
}
}

QString TZVTalonData::EditCommand(const QString &talon)
{
    return EditorCommand(talon, {});
}

void TZVTalonData::OpenTalonEditor(TalonContact contact, const ListedTalon *continued)
{
    ExecuteCommand(continued ? EditorCommand(continued->id, contact, continued->start) : EditorCommand({}, contact));
}

void TZVTalonData::OpenPatientInfo(PatientID patient)
{
    TZVEditPatientInfoMacroCommand command;
    command.SetModuleID(miTalon);
    if (patient != GetParty()->GetPatient().patientID)
        command.patientID = patient;
    ExecuteCommand(command.GetCommandText());
}

QWidget *TZVTalonData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini:
        if (HasPatient())
            return new TfrmTalonMini(parent);
        return Kind() == ckMyWork ? new TfrmTalonMiniUser(parent) : nullptr;
    case mcOverView:
        if (HasPatient())
            return new TfrmTalonOverView(parent);
        return Kind() == ckMyWork ? new TfrmTalonOverViewUser(parent) : nullptr;
    case mcNew: case mcEdit: {
        if (!HasPatient())
            return nullptr;
        auto *const editor = new TfrmTalonEdit(parent);
        ++openEditors_;
        on(editor, &QObject::destroyed, this, [this] { --openEditors_; });
        return editor;
    }
    case mcView: return new TfrmTalonView(parent);
    case mcPreView: {
        auto preview = std::make_unique<TfrmPreViewRich>(parent);
        BuildTalonPreview(*preview, talonCommand.KeyOf(command.param).Text());
        return preview.release();
    }
    case mcSettings: return new TZVTalonSettingsFrame(parent);
    case mcPatAttributes: return new TfrmTalonPatientAttributes(parent);
    default: return nullptr;
    }
}

QList<QAction *> TZVTalonData::GetActionManager(int containerKind)
{
    using Actions = QList<QAction *>;
    return containerKind == ckCaseBook ? Actions{newAction_, viewAction_} : Actions{viewAction_};
}

ModuleMenu *TZVTalonData::GetMainMenu(int containerKind)
{
    if (containerKind != ckCaseBook)
        MainMenu->mnuCreate->removeAction(newAction_);
    return MainMenu;
}

void TZVTalonData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(HasPatient() ? ngPatient : ngAdministration, GetModuleID(), nullptr, -1, viewAction_);
}

void TZVTalonData::AttachModuleBar(TZVImageViewList *bar)
{
    TZVdaModule::AttachModuleBar(bar);
    if (!bar || Kind() != ckCaseBook)
        return;
    bar->AddActionButton(GetModuleID(), true, viewAction_);         // when they cannot be read now, there may be some
    bar->SetButtonVisible(GetModuleID(), CountOpenTalons() > 0);
}

void TZVTalonData::Activate()
{
    TZVdaModule::Activate();
    SetMessageFlags(hfOthersNew | hfOthersUpdated | hfOthersDeleted | hfCaseBookModules | hfWhileInactive);
    ReadAutoPopup();
}

void TZVTalonData::PrivateUpdate(int value)
{
    if (value == tuSettings)
        ReadAutoPopup();
    else if (value == tuTalons && ModuleBar() && Kind() == ckCaseBook)
        ModuleBar()->SetButtonVisible(GetModuleID(), CountOpenTalons() > 0);
}

void TZVTalonData::DataRowNew(TModuleID sender)
{
    if (Kind() != ckCaseBook || sender == miTalon || sender == miContact || (sender == miDiagnose && openEditors_) || !std::exchange(dialogPending_, false))
        return;
    const QPointer alive(this);
    std::vector<ListedTalon> talons = TalonsOf(GetParty()->GetPatient().patientID);
    // Enter continues the first one, and the visit is claimed with the code of the Talon's doctor.
    std::ranges::stable_partition(talons, [this](const ListedTalon &talon) { return FrameData()->GetUser(talon.ownedBy).userID == GetParty()->workFor.userID; });
    TFormTalonPopup dialog(QApplication::activeWindow(), std::move(talons), DefaultContactType());
    dialog.setWindowTitle(dialog.windowTitle() + "   " + NameAndNumber(GetParty()->GetPatient()));      // another casebook may be in front
    const TModalResult answer = dialog.ShowModal();
    if (alive && (answer == mrOk || answer == mrYes))
        OpenTalonEditor(dialog.Contact(), answer == mrYes ? dialog.Chosen() : nullptr);
}

// The health agency would be told of a diagnosis that the patient does not have.
void TZVTalonData::DataRowUpdated(TModuleID sender, DataRowID id)
{
    if (sender == miTalon)              // maybe a colleague's
        PrivateUpdate(tuTalons);
    if (Kind() != ckCaseBook || sender != miDiagnose || !id)
        return;
    const PatientID patient = GetParty()->GetPatient().patientID;
    std::vector<ListedTalon> talons = TalonsOf(patient);
    std::erase_if(talons, &ListedTalon::IsReported);
    if (talons.empty())
        return;
    QSet<QString> gone;
    for (int version = Ask(&IDiagnose::GetDiagnosis, id)[0].Int("Version"); version > 0; --version)
        gone << Ask(&IDiagnose::GetDiagnosisVersion, id, version)[0].Text("Code").trimmed();
    for (Recordset standing = Ask(&IDiagnose::GetDiagnoses, patient, GetParty()->GetCaseBookID())[0]; !standing.Eof(); standing.Next())
        gone.remove(standing.Text("Code").trimmed());
    gone.remove({});
    QStringList told;
    for (const ListedTalon &talon : talons) {
        Recordset further = Ask(&ITalonLv::GetTalon, talon.id, FrameData()->unitID)[3];
        QStringList codes{talon.diagnoseCode.trimmed()};
        for (; !further.Eof(); further.Next())
            codes << further.Text("Code").trimmed();
        codes.removeIf([&](const QString &code) { return !gone.contains(code); });
        if (!codes.isEmpty())
            told << DateToDisplayString(false, talon.start) + ", " + codes.join(", ");
    }
    if (!told.isEmpty())
        MessageDlgDefault(tr("The diagnosis was corrected or deleted, but this Talon still has it:") + "\r\n\r\n" + told.join("\r\n"), mtWarning, mbOK);
}

#include "moc_talon_data.cpp"
