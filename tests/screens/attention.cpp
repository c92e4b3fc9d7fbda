#include "modules/diagnoses/attention/attention_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVAttentionData>;

void OpenPreView(QWidget &widget)
{
    auto &overview = static_cast<TfrmAttentionOverView &>(widget);
    overview.TreeList->SetSelectedRow(2);
    if (overview.ZVPreViewSlide1->PreViewButton->GetMiniMized())
        overview.TogglePreView();
}

const Screen overview("attention-overview", frame(515, "miAttention;mcOverView;-1:", OpenPreView), {1024, 600});
const Screen newOne("attention-new", frame(516, "miAttention;mcNew;vsNew:-1:", {}), {1024, 600});
const Screen view("attention-view", frame(515, "miAttention;mcView;vsView:9001:", {}), {1024, 600});
const Screen mini("attention-mini", frame(515, "miAttention;mcMini;", {}), {380, 200});
}
