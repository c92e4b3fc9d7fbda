#include "shell/window/caption.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/session/colours.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/module.h"
#include "shell/window/containers.h"
#include "shell/window/fullscreen.h"
#include "shell/window/statusbar.h"
#include "shell/window/window.h"
#include "shell/window/workfor.h"

namespace {
QString DateText(const TZVParty &party)
{
    const bool withTime = party.IsTimeSet();            // the next record gets it, too
    return party.GetDate().Day() == Today() && !withTime ? QString() : "  [" + DateToDisplayString(withTime, party.GetDate()) + ']';
}
}

MainCaption::MainCaption(TfrmMain &main) : main_(main)
{
    main.form.TabPanel->Tabs.Add(tr("My work"))->SetCaption(tr("My work"), Icon("patient"));
    main.form.TabPanel->Tabs.Add(tr("Casebook"))->SetCaption(tr("Casebook"), Icon("casebook"));
    main.form.TabPanel->Tabs.GetItem(1)->SetVisible(false);
    for (int i = 0; i < 2; ++i)
        on(main.form.TabPanel->Tabs.GetItem(i), &QAbstractButton::clicked, this, [this, i] {
            if (i != main_.form.TabPanel->GetTabIndex())
                main_.SwitchToContainer(i == 0 ? 0 : main_.containers->CurrentCasebookIndex());
        });
    main.form.SlidNavigator->installEventFilter(this);
}

bool MainCaption::eventFilter(QObject *, QEvent *e)
{
    if (e->type() == QEvent::Resize)
        LayoutPersonPanel();
    return false;
}

void MainCaption::UpdateCaption()
{
    const TZVFramesetContainer *const container = main_.GetActiveContainer();
    if (!container)
        return;
    const TZVParty &party = *container->GetParty();
    const TZVPerson &user = main_.frameData->user;
    QString title = tr("ZRK:") + user.name, name, text, place;
    if (container->GetKind() == ckMyWork) {
        name = user.name;
        text = user.title.isEmpty() ? QString() : user.title + ' ';
        if (party.workFor.userID != user.userID)
            text += " (" + tr("for ") + party.workFor.name + (party.workFor.title.isEmpty() ? QString() : ", " + party.workFor.title) + ')';
        text += DateText(party);
        place = main_.frameData->unitName;
        main_.statusPanels->SetText(TZVStatusBarPlugin::CaseBook, {});
    } else {
        const TZVPatient &patient = party.GetPatient();
        title += "  " + patient.name;
        name = GetPatientDisplayName(patient);
        if (patient.deceased)
            text = tr("Patient deceased %s").replace("%s", DateToDisplayString(false, patient.deceasedDate));
        else
            text = patient.GetCodeNumberText() + ' ' + patient.GetAgeText() + DateText(party);
        place = main_.frameData->GetCaseBookName(party.GetCaseBookID()).trimmed();
        main_.statusPanels->SetText(TZVStatusBarPlugin::CaseBook, place);
    }
    // Whether what is written now is hidden from other units, also when that was chosen for this casebook only.
    main_.form.imgPrivate->setVisible(container->GetKind() != ckMyWork && party.isPrivate);
    main_.form.lblContainerName->setText(name);
    main_.form.lblContainerText->setText(text);
    main_.form.lblWrap->setText(place);
    main_.statusPanels->SetMacroText(container->GetMacroName());
    main_.workFor->UpdateDropDown();
    main_.fullScreen->UpdateCaption();
    LayoutPersonPanel();
    main_.setWindowTitle(main_.containers->IsWorkspaceHidden() ? tr("ZRK") : title);
}

void MainCaption::UpdateWorkspaceColors()
{
    const TZVFramesetContainer *const container = main_.GetActiveContainer();
    const int kind = container ? container->GetKind() : int(ckMyWork);
    main_.form.TabPanel->Tabs.GetItem(1)->SetCaption(kind == ckPatAdmin ? tr("Patient") : tr("Casebook"));
    main_.form.TabPanel->SetUseWindowColor(main_.frameData && main_.frameData->Colors().GetColorSchema() == csWindow);
    for (int i = 0; i < 2; ++i) {
        const ColourScheme::Workspace &own = Look().workspaces[i ? std::max(kind, int(ckCaseBook)) - 1 : 0];
        main_.form.TabPanel->Tabs.GetItem(i)->SetColor(own.tab);
        main_.form.TabPanel->Tabs.GetItem(i)->SetTextColor(own.title);
    }
    SetWorkspace(main_.form.pnlWorksp, kind);
    QPalette palette;
    palette.setColor(QPalette::WindowText, TitleColor(main_.form.pnlWorksp));
    main_.form.lblContainerName->setPalette(palette);
    main_.form.lblWrap->setPalette(palette);
    for (TZVFramesetContainer *const one : main_.containers->GetContainers())
        one->GetNavigator()->SetTextColor(Look().workspaces[one->GetKind() - 1].title);
}

void MainCaption::ApplyColours()
{
    SetLook(main_.frameData->Colors().Scheme());
    UpdateWorkspaceColors();
    PostAppMessage({.number = amColoursChanged, .sender = miAll});
}

// The name stands over the container, the casebook over the navigator.
void MainCaption::LayoutPersonPanel()
{
    main_.form.lblWrap->setFixedWidth(std::max(main_.form.SlidNavigator->width(), 120));
}

#include "moc_caption.cpp"
