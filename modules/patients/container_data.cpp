#include "modules/patients/container_data.h"
#include "controls/layout.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/session/likeness.h"
#include "core/session/party.h"
#include "core/session/toolbuttons.h"
#include "framework/modulemenus.h"
#include "modules/patients/container_overview.h"
#include "modules/patients/container_tab.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/refresh.h"
#include "shell/patients/openpatients.h"
#include "shell/printing/reportmanager.h"

TZVPatientPropertyData::TZVPatientPropertyData(QObject *container)
    : TZVdaModule(container, module), view_(AddAction("act07ViewPatientProperty", "catOverView", tr("Patient attributes"),
                                                      tr("Patient attributes"), Icon("patientdata"),
                                                      [this] { OpenFrame(mcOverView); }))
{
    SetCaption(tr("Patient attributes"));
    SetImage(Icon("patientdata"));
    MainMenu->mnuVisa->addAction(view_);
}

QWidget *TZVPatientPropertyData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcOverView: return new TfrmPatientPropertyOverView(parent);
    case mcNew: case mcEdit: return new TfrmPatientPropertyEdit(parent);
    default: return nullptr;
    }
}

ModuleMenu *TZVPatientPropertyData::GetMainMenu(int containerKind)
{
    if (containerKind == ckCaseBook)
        MoveMenuItemToCategory(view_, mcaPatAdm);
    return MainMenu;
}

void TZVPatientPropertyData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngPatient, GetModuleID(), nullptr, -1, view_);
}

bool TZVPatientPropertyData::PrintPatientCard()
{
    TZVReportManager manager(GetParty(), "Patient_Card");
    QWidget owner;                                      // of what the modules add
    for (TZVdaModule *const module : GetParty()->GetModules())
        if (module->GetModuleFlags() & mfPatAttributes)
            module->CreateModuleFrame(&owner, TZVOpenModuleCommand(module->GetModuleID(), mcPatAttribPrint), &manager);
    return manager.Execute();
}

static void ShowStoredPatients()
{
    ReadOpenPatients();
    for (TZVdaModule *const module : FrameData()->GetFirstContainerModules().mid(0, 1))
        module->NotifyContainer(nfContainer | nfMainWindow, nkCaption);
}

TfrmPatientPropertyEdit::TfrmPatientPropertyEdit(QWidget *parent) : TZVToolFrame(parent), tab_(new TfrmPatientPropertyTab)
{
    using namespace ui;
    setWindowTitle(tr("New Patient attributes"));
    QAction *const btnAvbryt = action("btnAvbryt", tr("Cancel"), "close"), *const btnSave = action("btnSave", tr("&Save"), "save"),
                  *const btnUpdate = action("btnUpdate", tr("Update"), "import"), *const btnRefrech = action("btnRefrech", tr("Reload current tab"), "refresh");
    SetToolTag(btnSave, ttSave);
    setLayout(areas(toolBar({btnAvbryt, btnSave, btnUpdate, btnRefrech}), tab_));
    on(btnAvbryt, &QAction::triggered, this, &TfrmPatientPropertyEdit::CloseFrame);
    on(btnSave, &QAction::triggered, this, [this] {
        if (Save())
            CloseFrame();
    });
    on(btnUpdate, &QAction::triggered, this, &TfrmPatientPropertyEdit::UpdateFromRegister);
    on(btnRefrech, &QAction::triggered, this, &TfrmPatientPropertyEdit::Refresh);
    on(tab_, &TfrmPatientPropertyTab::OnChange, this, [this] { tab_->IsModified() ? DataChanged() : DataSaved(); });
    on(tab_, &TfrmPatientPropertyTab::OnPageSelected, this, [this](int topic) { helpContext = topic; });
}

void TfrmPatientPropertyEdit::InitFrame()
{
    TZVToolFrame::InitFrame();
    if (viewState == vsEdit)
        setWindowTitle(tr("Edit Patient attributes"));
    updateAvailable_ = IsOnlineRegisterEnabled();
    tab_->SetPatientID(GetParty()->GetPatient().patientID);
    tab_->BuildPages(GetParty()->GetModules(), TZVModuleParamCommand(GetCommandParams()));
    UpdateButtons();
}

// All pages are edited in one frame, whichever of them a command asks for.
bool TfrmPatientPropertyEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    const bool isShown = command.GetViewState() == viewState;
    if (isShown)
        tab_->ShowPageOf(command);
    return isShown;
}

void TfrmPatientPropertyEdit::UpdateButtons()
{
    GetParty()->UpdateEditToolBarEx(ToolBar(), HasUnsavedChanges(), true, GetModuleID(), viewState);
    SetCanRefresh(!HasUnsavedChanges());        // that of the whole window: what is typed here goes only by the button of this page
    // An update reads all pages again.
    findChild<QAction *>("btnUpdate")->setEnabled(updateAvailable_ && GetParty()->GetPatient().codeNumberType == "C" && !HasUnsavedChanges());
}

void TfrmPatientPropertyEdit::DataChanged()
{
    TZVToolFrame::DataChanged();
    UpdateButtons();
}

void TfrmPatientPropertyEdit::DataSaved()
{
    TZVToolFrame::DataSaved();
    UpdateButtons();
}

bool TfrmPatientPropertyEdit::Save()
{
    TZVToolFrame::Save();
    if (!tab_->SaveAll())
        return false;
    ShowStoredPatients();
    DataSaved();
    return true;
}

void TfrmPatientPropertyEdit::Refresh()
{
    TZVToolFrame::Refresh();
    tab_->ReloadCurrentTab();
}

// All that is ticked would make the casebook that of somebody else.
static bool IsAboutHim(const PatientAttributes::TXMLPatientAttributes &data, PatientID patient)
{
    return !data || IsTakenFor(PersonIn(data), patient, TfrmPatientPropertyEdit::tr("The new data are of %1.\nThe patient here is %2.\nIs this the same person?"));
}

void TfrmPatientPropertyEdit::UpdateFromRegister()
{
    const TZVPatient &patient = GetParty()->GetPatient();
    const auto data = GetPatientAttributesFromServer(patient.codeNumber);
    if (!IsAboutHim(data, patient.patientID))
        return;
    TRefreshUserData dialog(this, patient.patientID, data);
    if (dialog.exec() != QDialog::Accepted)
        return;
    tab_->PatientData = dialog.GetPatientAttributes();
    tab_->ReloadAllPages();
}

TfrmPatSetContainer_EditModal::TfrmPatSetContainer_EditModal(const PatientAttributes::TXMLPatientAttributes &data, PatientID patient)
    : TZVStoredPosForm(nullptr, "frmPatSetContainer_EditModal"), tab_(new TfrmPatientPropertyTab), isNew_(!patient)
{
    using namespace ui;
    setWindowTitle(tr("Register new patient"));
    setLayout(column(tab_, ButtonRow({.onOK = [this] { return tab_->SaveAll(); }, .onHelp = [this] { tab_->ShowHelp(); },
                                      .okName = "btnOk", .cancelName = "brnCancel"})));
    OKButton()->setEnabled(false);
    on(tab_, &TfrmPatientPropertyTab::OnChange, this, [this] { OKButton()->setEnabled(tab_->IsModified()); });
    if (!PositionRestored())
        resize(800, 640);
    tab_->SetPatientID(patient);
    tab_->PatientData = data;
    tab_->BuildPages(FrameData()->GetFirstContainerModules());      // they belong to no patient
}

PatientID TfrmPatSetContainer_EditModal::GetPatientID() const
{
    return tab_->GetPatientID();
}

void TfrmPatSetContainer_EditModal::reject()
{
    const QString question = isNew_ ? tr("New registration of patient. Do you want to close without saving?")
        : tr("Updating of patient data. Do you want to close without saving?");
    if (tab_->IsModified() && MessageDlgHelp(question, mtWarning, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    tab_->CancelAll();
    QDialog::reject();
}

static bool Edit(const PatientAttributes::TXMLPatientAttributes &data, PatientID &patient)
{
    TfrmPatSetContainer_EditModal dialog(data, patient);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    patient = dialog.GetPatientID();
    ShowStoredPatients();
    return true;
}

bool RegisterNewPatient(const PatientAttributes::TXMLPatientAttributes &data, PatientID &patient)
{
    patient = {};
    AddInternalFamilyDoctorIDs(data);
    return Edit(data, patient);
}

bool UpdatePatient(const PatientAttributes::TXMLPatientAttributes &data, PatientID &patient)
{
    if (!IsAboutHim(data, patient))
        return false;
    TRefreshUserData dialog(nullptr, patient, data);
    return dialog.exec() == QDialog::Accepted && Edit(dialog.GetPatientAttributes(), patient);
}

#include "moc_container_data.cpp"
