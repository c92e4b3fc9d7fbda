#pragma once
#include "controls/navigator.h"
#include "core/session/party.h"
#include "framework/module.h"
#include "framework/modulemenus.h"

// What mail and SMS share: they stand under "Communication" in "My work", and under "Other" where a patient is open.
class PersonalMessageModule : public TZVdaModule {
public:
    bool IsMyWork() const { return GetParty()->GetContainerKind() == ckMyWork; }
    PatientID Patient() const { return IsMyWork() ? PatientID(-1) : GetParty()->GetPatient().patientID; }

    ModuleMenu *GetMainMenu(int containerKind) override
    {
        MainMenu->mnuCreate->addAction(newAction);
        MainMenu->mnuVisa->addAction(viewAction);
        for (QAction *const action : {newAction, viewAction})
            MoveMenuItemToCategory(action, containerKind == ckMyWork ? mcaCommunication : mcaOther);
        return MainMenu;
    }
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override
    {
        navigator.AddModuleItem(IsMyWork() ? ngCommunication : ngOther, GetModuleID(), newAction, -1, viewAction);
    }

protected:
    using TZVdaModule::TZVdaModule;

    TZVAction *newAction = nullptr, *viewAction = nullptr;
};
