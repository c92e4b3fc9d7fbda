#include "modules/diagnoses/heredity/heredity_edit.h"
#include "modules/diagnoses/heredity/heredity_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto frame = FrameOf<TZVHeredityData>;

void ChooseOne(QWidget &editor)
{
    for (const char *const name : {"btnAdd", "cbMother", "cbOther"})
        Trigger(editor, name);
    Type(editor, "editOther", "Mormor");
}

const Screen overview("heredity-overview", frame(516, "miHeredity;mcOverView;-1:", {}), {1024, 600});
const Screen newOnes("heredity-new", frame(516, "miHeredity;mcNew;vsNew:-1:", ChooseOne), {1024, 600});
const Screen view("heredity-view", frame(516, "miHeredity;mcView;vsView:1521:", {}), {1024, 600});
}
