#include "controls/lists/treelist.h"
#include "modules/lab/lab_data.h"
#include "tests/screens/screens.h"

namespace {
const auto frame = FrameOf<TZVLabData>;
constexpr char results[] = "miLab;mcOverView;vsNone:-1:Results|True";

const Screen overview("lab-results", frame(516, results, {}), {1024, 400});
const Screen samples("lab-samples", frame(516, results, [](QWidget &list) { list.findChild<QRadioButton *>("rdoSample")->setChecked(true); }), {1024, 400});
const Screen order("lab-view-order", frame(516, "miLab;mcView;vsView:1001:", {}), {1024, 500});
const Screen result("lab-view-result", frame(516, "miLab;mcView;vsView:1002:", {}), {1024, 500});
const Screen picking("lab-result-new", frame(516, "miLab;mcNew;vsNew:-1:Results|True:FromOverView|True", {}), {1024, 700});
const Screen values("lab-result-edit", frame(516, "miLab;mcEdit;vsEdit:1002:Results|True", [](QWidget &editor) {
    editor.findChild<TZVTreeList *>("cxTlSample")->SetSelectedRow(1);
}), {1024, 700});
const Screen orders("lab-tracking-orders", frame(0, "miLab;mcCustom1;", {}), {1024, 500});
const Screen answers("lab-tracking-results", frame(0, "miLab;mcCustom2;", {}), {1024, 500});
}
