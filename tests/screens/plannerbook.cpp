#include "controls/previewslide.h"
#include "modules/planner/overview/planneroverview.h"
#include "modules/planner/overview/resourceselect.h"
#include "modules/planner/overview/smalldialogs.h"
#include "tests/screens/screens.h"

namespace {
std::function<QWidget *()> Book(const char *view, const QStringList &others, bool preview)
{
    return FrameOf<TZVplannerData>(0, "miPlanner;mcOverView;-1:", [=](QWidget &frame) {
        auto &book = static_cast<TfrmplannerOverView &>(frame);
        book.ZVSlidePanel->SetPanelState(spFixed);
        book.findChild<QAction *>("actNext")->trigger();
        book.findChild<QAction *>("actNext")->trigger();
        auto *const list = book.findChild<QListWidget *>("cxLstAvailResources");
        for (const QString &name : others) {
            list->setCurrentItem(list->findItems(name, Qt::MatchStartsWith).value(0));
            book.findChild<QPushButton *>("btnSelect")->click();
        }
        book.findChild<QAction *>(view)->trigger();
        book.CurrentPlanner()->SelectItemByID("{0000000A-0000-4000-8000-000000000003}");
        book.ZVPreViewSlide1->PreViewButton->SetMiniMized(!preview);
    });
}

const Screen day("planner-day", Book("actSetPlannerDay", {"Bo Strand", "Karin Ek"}, false), {1024, 640});
const Screen week("planner-week", Book("actSetPlannerWeek", {}, true), {1024, 640});
const Screen month("planner-month", Book("actSetPlannerMonth", {}, true), {1024, 640});
const Screen freeSlots("planner-freeslots", Book("actSetPlannerFreeSlots", {"Bo Strand"}, false), {1024, 640});
const Screen reasons("planner-reasons", InCaseBook([](OpenCaseBook &) { return new TfrmCancelList(nullptr); }));
const Screen saveView("planner-saveview", [] { return new TSaveNamedPlannerViewDlg(nullptr); });
const Screen block("planner-override", [] {
    auto *const dialog = new TFormTemplateOverride(nullptr);
    dialog->SetHeaderRow("Norra enheten : Berg, Anna");
    dialog->SetStart({QDate(2024, 6, 19), QTime(9, 0)});
    return dialog;
});
const Screen participants("planner-participants", [] { return new TfrmSelectResources(nullptr); });
}
