#include "modules/lab/lab_settings.h"
#include "modules/lab/order/order_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVLabData>;
const char newOrder[] = "miLab;mcNew;vsNew:-1:";

void OpenPreView(QWidget &widget)
{
    auto &overview = static_cast<TfrmLabOrderOverView &>(widget);
    overview.TreeList->SetSelectedRow(2);
    if (overview.ZVPreViewSlide1->PreViewButton->GetMiniMized())
        overview.TogglePreView();
}

std::function<void(QWidget &)> OnTab(int tab)
{
    return [tab](QWidget &edit) {
        for (const char *const name : {"B-Hb", "fP", ""}) {
            Type(edit, "edtFind", name);
            Trigger(edit, "btnAddAna");
        }
        edit.findChild<QTabWidget *>("pgcOrder")->setCurrentIndex(tab);
    };
}

const Screen overview("lab-orders", frame(516, "miLab;mcOverView;-1:", OpenPreView), {1024, 600});
const Screen analyses("lab-order", frame(515, newOrder, OnTab(0)), {860, 560});
const Screen info("lab-order-info", frame(516, newOrder, OnTab(1)), {860, 560});
const Screen anamnesis("lab-order-anamnesis", frame(516, "miLab;mcEdit;vsEdit:1001:", OnTab(2)), {1024, 600});
const Screen copyTo("lab-order-copy", frame(516, newOrder, OnTab(3)), {1024, 600});
const Screen quick("lab-quick", frame(516, "miLab;mcEdit;vsEdit:1002:Results|True:Simple|True", {}), {860, 500});
const Screen events("lab-mini-events", frame(516, "miLab;mcMini;1", {}), {300, 100});
const Screen values("lab-mini-results", frame(516, "miLab;mcMini;2", {}), {300, 100});
const Screen counters("lab-mini-tracking", frame(0, "miLab;mcMini;", {}), {300, 100});
const Screen settings("lab-settings", InCaseBook([](OpenCaseBook &) {
    auto *const page = new TZVLabSettingsFrame(nullptr);
    page->SetModuleID(miLab);
    page->LoadSettings();
    return page;
}), {620, 500});
}
