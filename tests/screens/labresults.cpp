#include "modules/lab/lab_data.h"
#include "tests/screens/screens.h"

namespace {
const auto frame = FrameOf<TZVLabData>;
constexpr char results[] = "miLab;mcOverView;vsNone:-1:Results|True";

const Screen overview("lab-results", frame(516, results, {}), {1024, 400});
const Screen samples("lab-samples", frame(516, results, [](QWidget &list) { list.findChild<QRadioButton *>("rdoSample")->setChecked(true); }), {1024, 400});
const Screen order("lab-view-order", frame(516, "miLab;mcView;vsView:1001:", {}), {1024, 500});
const Screen result("lab-view-result", frame(516, "miLab;mcView;vsView:1002:", {}), {1024, 500});
const Screen orders("lab-tracking-orders", frame(0, "miLab;mcCustom1;", {}), {1024, 500});
const Screen answers("lab-tracking-results", frame(0, "miLab;mcCustom2;", {}), {1024, 500});
}
