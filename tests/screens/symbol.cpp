#include "modules/diagnoses/symbol/symbol_edit.h"
#include "modules/diagnoses/symbol/symbol_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVSymbolData>;

void ChooseTwo(QWidget &editor)
{
    for (int row : {3, 4}) {
        editor.findChild<TZVTreeList *>("cxSymbollistGrid")->SetSelectedRow(row);
        Trigger(editor, "btnAdd");
    }
}

const Screen overview("symbol-overview", frame(517, "miSymbol;mcOverView;-1:", {}), {1024, 400});
const Screen newOnes("symbol-new", frame(517, "miSymbol;mcNew;vsNew:-1:", ChooseTwo), {1024, 600});
const Screen edit("symbol-edit", frame(517, "miSymbol;mcEdit;vsEdit:1531:", {}), {1024, 400});
const Screen mini("symbol-mini", frame(517, "miSymbol;mcMini;", {}), {401, 96});
}
