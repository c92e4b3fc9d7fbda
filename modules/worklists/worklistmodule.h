#pragma once
#include "controls/navigator.h"
#include "controls/style.h"
#include "framework/module.h"
#include "framework/modulemenus.h"

// A list of "My work" about the records of other modules: an overview under "Tracking", and a mini.
class WorkListModule : public TZVdaModule {
public:
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override { navigator.AddModuleItem(ngTracking, GetModuleID(), nullptr, -1, viewAction_); }
    void GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands) override
    {
        AddModuleMenuCommand(commands, TZVdaModule::tr("Overview"), mcOverView);
    }

protected:
    struct Names {
        QString caption;
        const char *icon, *action;
        QString actionCaption, hint;
    };
    WorkListModule(QObject *container, const ModuleInfo &info, const Names &names) : TZVdaModule(container, info)
    {
        SetCaption(names.caption);
        SetImage(Icon(names.icon));
        viewAction_ = AddAction(names.action, "catOverView", names.actionCaption, names.hint, Icon(names.icon), [this] { OpenFrame(mcOverView); });
        MoveMenuItemToCategory(viewAction_, mcaTracking);
        MainMenu->mnuVisa->addAction(viewAction_);
    }

private:
    TZVAction *viewAction_;
};

// To hear what is written in any open casebook.
constexpr int hfCaseBookRows = hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfAnyParty | hfCaseBookModules;
