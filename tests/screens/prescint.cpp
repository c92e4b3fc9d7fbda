#include "tests/screens/screens.h"
#include "tests/support/prescint.h"

namespace {
const auto drugs = FrameOf<TZVPrescData>;

const Screen list("presc-overview", drugs(517, prescIntOverview, [](QWidget &frame) { frame.findChild<TZVTreeList *>()->FullExpand(); }), {1024, 600});
const Screen graph("presc-graph", drugs(517, "miPresc;mcOverView;-1:graph", {}), {1024, 300});
const Screen view("presc-view", drugs(517, "miPresc;mcView;vsView:1251:", {}), {1024, 400});
const Screen search("presc-search", drugs(517, newPrescInt, [](QWidget &editor) { SearchRegister(editor, "prov"); }), {1024, 600});
const Screen line("presc-new", drugs(514, newPrescInt, [](QWidget &editor) { PrescribeArticle(editor, "Penprov"); }), {1024, 600});
const Screen edit("presc-edit", drugs(517, "miPresc;mcEdit;vsEdit:1251:Edit", {}), {1024, 600});
const Screen dosage("presc-dosage", drugs(517, "miPresc;mcEdit;vsNew:1254:DoseCh", {}), {1024, 400});
}
