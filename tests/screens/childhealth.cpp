#include "modules/child_health/childcare/childcare_data.h"
#include "modules/child_health/development/childdevelop_data.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto development = FrameOf<TZVChildDevelopData>, care = FrameOf<TZVChildCareData>;

void ChooseOldest(QWidget &editor)
{
    Type(editor, "cmbExamination", "5-6 år");
    Trigger(editor, "btnDefault");
}

const Screen table("childdevelop-table", development(513, "miChildDevelop;mcOverView;-1:", {}), {1024, 600});
const Screen newOne("childdevelop-new", development(512, "miChildDevelop;mcNew;vsNew:-1:", ChooseOldest), {1024, 700});
const Screen view("childdevelop-view", development(513, "miChildDevelop;mcView;vsView:2202:", {}), {1024, 600});
const Screen overview("childcare-overview", care(513, "miChildCare;mcOverView;-1:", {}), {1024, 600});
const Screen children("childcare-children", care(0, "miChildCare;mcOverView;-1:", {}), {1024, 600});
const Screen centre("childcare-centre", care(513, "miChildCare;mcEdit;vsEdit:-1:CCGUID|{22000000-0000-0000-0000-000000000003}", {}), {1024, 600});
const Screen admission("childcare-admission", care(513, "miChildCare;mcCustom1;vsEdit:-1:CCGUID|{22000000-0000-0000-0000-000000000011}", {}), {1024, 600});
const Screen period("childcare-period", care(513, "miChildCare;mcCustom2;vsNew:-1:", {}), {1024, 600});
}
