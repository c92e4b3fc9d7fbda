#include "modules/drawing_dictation/drawing/draw_overview.h"
#include "modules/drawing_dictation/drawing/draw_settings.h"
#include "tests/screens/screens.h"
#include "tests/support/drawdesk.h"

namespace {
const auto frame = FrameOf<TZVDrawData>;

void OpenPreView(QWidget &widget)
{
    auto &overview = static_cast<TfrmDrawOverView &>(widget);
    if (overview.ZVPreViewSlide1->PreViewButton->GetMiniMized())
        overview.TogglePreView();
}

void ShowNeedles(QWidget &editor)
{
    editor.findChild<QTabWidget *>("cxPageObjects")->setCurrentIndex(2);
    editor.findChild<QCheckBox *>("cxCheckLargeNeedles")->setChecked(true);
}

std::function<QWidget *()> Settings(int subPage)
{
    return [subPage] {
        struct Holder : QWidget { CaseBooks desk; };
        auto *const holder = new Holder;
        auto *const page = new TZVDrawSettingsFrame(holder);
        (new QVBoxLayout(holder))->addWidget(page);
        page->LoadSettings();
        page->ShowPage(subPage);
        return holder;
    };
}

const Screen overview("drawing-overview", frame(516, "miDraw;mcOverView;-1:", OpenPreView), {1024, 600});
const Screen newOne("drawing-new", frame(516, "miDraw;mcNew;vsNew:-1:", {}), {1024, 600});
const Screen edit("drawing-edit", frame(516, "miDraw;mcEdit;vsEdit:2101:", ShowNeedles), {1024, 650});
const Screen view("drawing-view", frame(516, "miDraw;mcView;vsView:2101:", {}), {1024, 600});
const Screen mini("drawing-mini", frame(516, "miDraw;mcMini;", {}), {300, 100});
const Screen general("drawing-settings", Settings(0), {560, 480});
const Screen treatments("drawing-settings-treatments", Settings(1), {560, 480});
const Screen needles("drawing-settings-needles", Settings(2), {560, 480});
}
