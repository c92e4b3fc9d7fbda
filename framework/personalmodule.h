#pragma once
#include "controls/navigator.h"
#include "core/session/party.h"
#include "framework/module.h"
#include "framework/modulemenus.h"

// What mail, SMS and tasks share: they are the user's own, and stand under "Other" where a patient is open.
class PersonalModule : public TZVdaModule {
public:
    bool IsMyWork() const { return GetParty()->GetContainerKind() == ckMyWork; }
    PatientID Patient() const { return IsMyWork() ? PatientID() : GetParty()->GetPatient().patientID; }

    ModuleMenu *GetMainMenu(int containerKind) override
    {
        MainMenu->mnuCreate->addAction(newAction);
        MainMenu->mnuVisa->addAction(viewAction);
        for (QAction *const action : {newAction, viewAction})
            MoveMenuItemToCategory(action, containerKind == ckMyWork ? category_ : mcaOther);
        return MainMenu;
    }
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override
    {
        navigator.AddModuleItem(IsMyWork() ? group_ : ngOther, GetModuleID(), newAction, -1, viewAction);
    }

protected:
    // Group and submenu of "My work"
    PersonalModule(QObject *container, const ModuleInfo &info, NavigatorGroup group, MenuCategory category = {})
        : TZVdaModule(container, info), group_(group), category_(category) {}

    TZVAction *newAction = nullptr, *viewAction = nullptr;

private:
    const NavigatorGroup group_;
    const MenuCategory category_;
};
