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

// Every pen style and pattern, and the cursor of the needle.
void DrawSamples(QWidget &editor)
{
    editor.findChild<QListWidget *>("lstImages")->setCurrentRow(2);
    Trigger(editor, "btnAdd");
    TFrameDrawImage &canvas = *static_cast<TfrmDrawEdit &>(editor).Canvas();
    TDrawGraphicSettings settings;
    const auto add = [&](std::unique_ptr<TDrawGraphic> graphic, QPointF size) {
        graphic->MoveLastPoint(graphic->startPoint + size);
        canvas.AddGraphic(std::move(graphic));
    };
    for (int i = 0; i < 12; ++i) {
        settings.tool = i < 8 ? dtArrow : dtEllipse;
        settings.penStyle = i % 4;
        settings.penWidth = i < 4 ? 2 : 10;
        add(std::make_unique<TDrawPen>(QPointF(10 + 54 * i, 10), settings), {40, 80});
    }
    settings.tool = dtAreaRectangle;
    for (int x = 10; const TZVNameArray &pattern : DrawTypes::AreaPatterns()) {
        settings.areaPattern = pattern.value;
        add(std::make_unique<TDrawArea>(QPointF(std::exchange(x, x + 46), 320), settings), {40, 40});
    }
    auto *const cursor = new QLabel(canvas.Image);
    cursor->setPixmap(TDrawNeedle({512, 168}, settings, canvas.Points()).MakeCursor().pixmap());
    cursor->move(512, 140);
    cursor->show();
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
const Screen samples("drawing-samples", frame(516, "miDraw;mcNew;vsNew:-1:", DrawSamples), {1100, 600});
const Screen templates("drawing-templates", InCaseBook([](OpenCaseBook &) { return new TDrawTemplateEdit(nullptr, CaseBookID(7), {}); }));
const Screen view("drawing-view", frame(516, "miDraw;mcView;vsView:2101:", {}), {1024, 600});
const Screen mini("drawing-mini", frame(516, "miDraw;mcMini;", {}), {300, 100});
const Screen general("drawing-settings", Settings(0), {560, 480});
const Screen treatments("drawing-settings-treatments", Settings(1), {560, 480});
const Screen needles("drawing-settings-needles", Settings(2), {560, 480});
}
