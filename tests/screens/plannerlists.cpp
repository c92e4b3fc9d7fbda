#include "modules/planner/planner_data.h"
#include "modules/planner/settings/plannersettingspage.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"

namespace {
const auto frame = FrameOf<TZVplannerData>;
const QString karlsPlace = "TmWaitingID|{0000000C-0000-4000-8000-000000000001}";

void OpenAll(QWidget &widget)
{
    auto &list = static_cast<TZVFrame &>(widget);
    list.ToggleSlidePanel();
    list.TogglePreView();
}

std::function<void(QWidget &)> AnnasCycle(int page)
{
    return [page](QWidget &widget) {
        auto *const people = widget.findChild<QListWidget *>("cxLstAvailResources");
        people->setCurrentRow(0);
        emit people->itemClicked(people->item(0));
        widget.findChild<QListWidget *>("ListView1")->setCurrentRow(0);
        widget.findChild<QTabWidget *>("PageControl1")->setCurrentIndex(page);
    };
}

std::function<QWidget *()> Settings(int index)
{
    return [index] {
        struct Holder : QWidget { CaseBooks desk; };
        RegisterModuleDataClass<TZVplannerData>();
        auto *const holder = new Holder;
        holder->desk.Show(0, 0);
        auto *const page = new TZVplannerSettingsFrame(holder);
        (new QVBoxLayout(holder))->addWidget(page);
        page->LoadSettings();
        page->ShowPage(index);
        return holder;
    };
}

const QString templatesCommand = "miPlanner;mcOverView;-1:OverViewType|TemplatesEdit";
const Screen reception("reception", frame(0, "miPlanner;mcOverView;-1:OverViewType|Reception", OpenAll), {1024, 600});
const Screen waiting("waiting-list", frame(0, "miPlanner;mcOverView;-1:OverViewType|WaitingList:WLstID|7", OpenAll), {1024, 600});
const Screen place("waiting-edit", frame(0, "miPlanner;mcEdit;vsEdit:-1:EditType|eWaitingItem:" + karlsPlace, {}), {1024, 600});
const Screen view("waiting-view", frame(0, "miPlanner;mcView;vsView:-1:ViewType|vWaitingItem:" + karlsPlace, {}), {1024, 600});
const Screen patient("patient-appointments", frame(516, "miPlanner;mcOverView;-1:", OpenAll), {1024, 600});
const Screen templates("templates", frame(0, templatesCommand, AnnasCycle(0)), {1024, 600});
const Screen month("templates-month", frame(0, templatesCommand, AnnasCycle(1)), {1024, 600});
const Screen settings("planner-settings", Settings(0)), appearance("planner-appearance", Settings(1));
}
