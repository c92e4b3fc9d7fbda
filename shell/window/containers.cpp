#include "shell/window/containers.h"
#include "controls/popup.h"
#include "controls/secondclick.h"
#include "core/base/guarded.h"
#include "core/session/party.h"
#include "framework/customsettings.h"
#include "framework/macrocommand.h"
#include "framework/module.h"
#include "shell/link/integrationlink.h"
#include "shell/window/actions.h"
#include "shell/window/caption.h"
#include "shell/window/closecasebook.h"
#include "shell/window/commands.h"
#include "shell/window/editcommands.h"
#include "shell/window/framesetsettings.h"
#include "shell/window/fullscreen.h"
#include "shell/window/messages.h"
#include "shell/window/statusbar.h"
#include "shell/window/window.h"
#include "shell/window/workfor.h"

namespace {
class StillPicture {
public:
    explicit StillPicture(QWidget *widget) : widget_(widget) { Stop(); }
    ~StillPicture() { GoOn(); }
    void Stop() { widget_->setUpdatesEnabled(false); }
    void GoOn() { widget_->setUpdatesEnabled(true); }

private:
    QWidget *const widget_;
};

void PostAsShell(int number, const TZVParty *party = nullptr, int value = 0)
{
    PostAppMessage({.number = number, .sender = miAll, .value = value, .party = party ? party->Key() : PartyKey(),
                    .patient = party ? party->GetPatient().patientID : PatientID()});
}
}

MainContainers::MainContainers(TfrmMain &main) : main_(main) {}

MainContainers::~MainContainers()
{
    Terminate();
}

TZVFramesetContainer *MainContainers::GetContainer(int index) const
{
    return containers_.value(index);
}

bool MainContainers::FindContainer(PatientID patient, CaseBookID caseBook, int &index) const
{
    const auto found = std::ranges::find_if(containers_, [&](const TZVFramesetContainer *container) {
        return container->GetParty()->GetPatient().patientID == patient && container->GetParty()->GetCaseBookID() == caseBook;
    });
    index = found == containers_.end() ? -1 : int(found - containers_.begin());
    return index >= 0;
}

bool MainContainers::HasUnsavedChanges() const
{
    return std::ranges::any_of(containers_, &TZVFramesetContainer::HasUnsavedChanges);
}

TZVFramesetContainer *MainContainers::CreateContainer(std::unique_ptr<TZVParty> party, int &index)
{
    const int kind = containers_.isEmpty() ? ckMyWork : party && party->GetCaseBookID() == patientAdministration ? ckPatAdmin : ckCaseBook;
    std::unique_ptr<TZVFramesetContainer> made;
    guarded(this, [&] {
        const auto settings = TZVCustomSettings(main_.frameData->settings.get(), TZVFramesetSettings::path).Read<TZVFramesetSettings>();
        auto container = std::make_unique<TZVFramesetContainer>(kind, main_.form.pnlFrameset);
        TZVFramesetContainer *const self = container.get();
        main_.form.pnlFrameset->layout()->addWidget(self);
        self->SetNavigatorPanel(main_.form.pnlNavigator);
        on(self->GetNavigator(), &TZVCustomTreeNavigator::ContextPopup, main_.edit.get(), &EditCommands::PopupNavigator);
        self->SetImageViewPanel(main_.form.pnlImageView);
        self->SetModuleMenus(main_.actions->newMenu, main_.actions->overviews);
        self->SetNavigatorFontSize(settings.navigatorFontSize);
        self->SetHideCaptions(main_.fullScreen->IsOn());
        self->events = {
            .notify = [this](NotifyKind kind) { OnContainerNotify(kind); },
            .command = [this](const QString &text) { main_.ExecuteCommandText(text); },
            .showSettings = [this](TModuleID module, const QString &parameters) { main_.settings->ShowSettingsDialog(module, parameters); },
            .isActive = [this, self] { return GetActiveContainer() == self; },
            .macroChanged = [this, self] {
                if (GetActiveContainer() == self)
                    main_.statusPanels->SetMacroText(self->GetMacroName());
            },
            .chooseDate = [this] { main_.workFor->SelectDate(false); },
        };
        if (party)
            self->SetParty(std::move(party));
        made = std::move(container);
    });
    if (!made)
        return nullptr;
    index = Count();
    containers_ << made.get();
    return made.release();
}

void MainContainers::ActivateContainer(int index)
{
    if (!GetContainer(index))
        return;
    if (index != active_)
        CloseDropDowns();
    StillPicture still(main_.form.pnlWorksp);
    TZVFramesetContainer *const container = containers_[index];
    const bool switching = index != active_;
    active_ = index;
    if (index > 0)
        casebook_ = index;
    main_.form.pnlPrivate->setVisible(container->GetKind() == ckCaseBook);
    main_.form.TabPanel->SetTabIndex(index > 0);
    main_.form.TabPanel->Tabs.GetItem(1)->SetVisible(Count() > 1);
    main_.caption->UpdateWorkspaceColors();
    for (TZVFramesetContainer *const other : containers_)
        if (other != container)
            other->hide();
    main_.UpdateCaption();
    ShowPatientCount();
    const bool first = !container->IsActivated();
    if (switching)              // at once: an outside program that asks now must not get the patient before
        main_.messages->NotifyParty(IntegrationLink::siIdle, IntegrationLink::siIdle);
    if (first) {
        still.GoOn();                   // modules show what the user has to know at once
        main_.form.pnlWorksp->repaint();            // a slow server is asked behind this patient's name, not behind the former one's page
        FirstActivation(container);
        still.Stop();
    }
    main_.form.NotPrivateUnitButton->setEnabled(container->HasUnitEntries());
    main_.form.PrivateUnitButton->setEnabled(container->HasPrivateUnitEntries());
    container->setVisible(!hidden_);
    if (switching) {
        FocusActiveContainer();
        PostAsShell(amVisiblePartyChanged);
    }
    main_.settings->RefreshActionState(first);
    for (QWidget *const label : {main_.form.lblContainerName, main_.form.lblContainerText})
        label->setCursor(index > 0 ? Qt::PointingHandCursor : Qt::ArrowCursor);
}

// What is chosen in them is meant for the patient for whom they were opened. An outside program can show another one meanwhile.
void MainContainers::CloseDropDowns()
{
    QList<QPointer<TZVfrmPopUp>> open;
    for (QWidget *const window : QApplication::topLevelWidgets())
        if (window->isVisible())
            open << qobject_cast<TZVfrmPopUp *>(window);
    for (const QPointer<TZVfrmPopUp> &dropDown : open)
        if (dropDown)
            dropDown->ClosePopUp();
}

void MainContainers::FocusActiveContainer()
{
    if (TZVFramesetContainer *const container = GetActiveContainer(); container && !hidden_)
        container->TakeFocus();
}

void MainContainers::FirstActivation(TZVFramesetContainer *container)
{
    const auto settings = TZVCustomSettings(main_.frameData->settings.get(), TZVFramesetSettings::path).Read<TZVFramesetSettings>();
    container->SetTabsAtBottom(settings.tabPos == "Down");
    container->SetDropTabSplit(settings.dropTabSplit);
    container->FirstActivation();
    PostAsShell(amCaseBookOpened, container->GetParty());
}

void MainContainers::ShowPatientCount()
{
    QSet<PatientID> patients;
    for (const TZVFramesetContainer *const container : containers_.mid(1))
        patients << container->GetParty()->GetPatient().patientID;
    main_.statusPanels->SetText(TZVStatusBarPlugin::Patients, QString::number(patients.size()) + tr(" Patients"));
}

bool MainContainers::SwitchToContainer(int index, TZVMacroCommand *command)
{
    if (!GetContainer(index) || (index != active_ && GetActiveContainer() && !GetActiveContainer()->CanChangeContainer()))
        return false;
    if (command && !main_.workFor->ApplyWorkFor(index, *command))
        return false;
    const UIDisabled disabled(*main_.actions);
    ActivateContainer(index);
    return true;
}

// Closing

bool MainContainers::CanCloseContainerAt(int index)
{
    TZVFramesetContainer *const container = GetContainer(index);
    return container && (index == active_ || SwitchToContainer(index)) && container->CanCloseContainer() && !container->AskSaveEditingFrames();
}

bool MainContainers::CloseContainer(int index)
{
    if (!CanCloseContainerAt(index))
        return false;
    RemoveContainer(index);
    return true;
}

void MainContainers::RemoveContainer(int index)
{
    CloseDropDowns();
    const std::unique_ptr<TZVFramesetContainer> container(containers_[index]);
    main_.messages->NotifyParty(index == 0 ? IntegrationLink::siClose : IntegrationLink::siIdle, IntegrationLink::siClose);
    PostAsShell(amCaseBookClosed, container->GetParty(), container->GetParty()->GetCaseBookID().value);
    containers_.removeAt(index);
    active_ = -1;
    main_.form.TabPanel->Tabs.GetItem(1)->SetVisible(Count() > 1);
}

// Who stays because of the last question finds all as it was.
bool MainContainers::CloseAllContainers()
{
    if (hidden_)
        ToggleWorkspace();
    const UIDisabled disabled(*main_.actions);
    for (int i = Count() - 1; i >= 0; --i) {
        if (!CanCloseContainerAt(i))
            return false;
        active_ = -1;               // has been asked: a dictation there does not keep the user from the next one
    }
    while (Count())
        RemoveContainer(active_ = Count() - 1);         // outside programs hear whose it was
    return true;
}

void MainContainers::Terminate()
{
    active_ = casebook_ = -1;
    while (!containers_.isEmpty())
        delete containers_.takeLast();
}

bool MainContainers::CanCloseNow() const
{
    return !QApplication::activeModalWidget() && !QApplication::activePopupWidget() && main_.actions->IsUIEnabled();
}

// The handler that asks may belong to a frame of this very casebook, and so may a dialog that is open.
void MainContainers::RequestClose()
{
    const QPointer<TZVFramesetContainer> meant = GetActiveContainer();
    if (meant)
        meant->AbortMacro();
    if (std::exchange(closeRequested_, true))
        return;
    auto *const idle = new QTimer(this);
    on(idle, &QTimer::timeout, this, [=, this] {
        if (!CanCloseNow())
            return idle->start(50);
        idle->deleteLater();
        const UIDisabled disabled(*main_.actions);      // at its end the commands that have waited go on
        closeRequested_ = false;
        const int index = int(containers_.indexOf(meant));
        if (index == active_ || (index > 0 && SwitchToContainer(index)))
            CloseActiveCasebook();
    });
    idle->setSingleShot(true);
    idle->start(0);
}

void MainContainers::CloseActiveCasebook()
{
    const UIDisabled disabled(*main_.actions);
    const TZVFramesetContainer *const active = GetActiveContainer();
    if (!active || casebook_ < 1 || active_ < 1)
        return;
    QList<int> chosen;
    for (int i = 1; i < Count(); ++i)
        if (containers_[i]->GetParty()->GetPatient().patientID == active->GetParty()->GetPatient().patientID)
            chosen << i;
    if (chosen.size() > 1) {
        TfrmVerifyMultiClose dialog(&main_, containers_, chosen, active_);
        const SecondClickGuard::Unasked unasked;        // what was typed for the next patient would stand in the casebook that comes to the front
        switch (dialog.ShowModal()) {
        case mrYes: break;
        case mrNo: chosen = dialog.GetSelectedContainers(); break;
        default: return;
        }
    }
    // The first refusal stops. The user stays in that casebook; what was closed before stays closed.
    for (; !chosen.isEmpty(); chosen.removeLast())
        if (!CloseContainer(chosen.last()))
            return;
    if (Count() > 1)
        return ShowPreviousCasebook();
    casebook_ = 0;
    ActivateContainer(0);
}

// Going from one to the other

void MainContainers::ToggleMyWorkCasebook()
{
    if (Count())
        SwitchToContainer(active_ < 1 ? CurrentCasebookIndex() : 0);
}

// Backwards through the casebooks, from the first to the last.
void MainContainers::ShowPreviousCasebook()
{
    if (Count() < 2)
        return;
    SwitchToContainer(casebook_ > 1 ? std::min(casebook_, Count()) - 1 : Count() - 1);
}

void MainContainers::ToggleWorkspace()
{
    main_.fullScreen->Leave();
    hidden_ = !hidden_;
    main_.form.pnlWorksp->setVisible(!hidden_);
    main_.form.TabPanel->setVisible(!hidden_);
    main_.form.Image2->setVisible(hidden_);
    main_.UpdateCaption();
    main_.settings->RefreshActionState(false);
    if (TZVFramesetContainer *const container = GetActiveContainer())
        container->setVisible(!hidden_);
    FocusActiveContainer();
    main_.UpdateActions();
}

void MainContainers::OnContainerNotify(NotifyKind kind)
{
    switch (kind) {
    case nkStates: return main_.UpdateActions();
    case nkCaption: return main_.UpdateCaption();
    case nkNavigator:
        if (GetActiveContainer())
            GetActiveContainer()->RebuildNavigator();
        return;
    case nkMenus: return;
    case nkColours: return main_.caption->UpdateWorkspaceColors();
    case nkCloseCaseBook: return RequestClose();
    }
}

#include "moc_containers.cpp"
