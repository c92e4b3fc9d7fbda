#include "modules/drawing_dictation/dictation/dictate_overview.h"
#include "tests/screens/screens.h"

namespace {
const auto dictation = FrameOf<TZVDictateData>;

const Screen overview("dictation-overview", dictation(516, "miDictate;mcOverView;-1:", {}), {1024, 300});
const Screen unit("dictation-mywork", dictation(0, "miDictate;mcOverView;-1:", {}), {1024, 300});
const Screen edit("dictation-edit", dictation(516, "miDictate;mcEdit;vsEdit:2111:", {}), {1024, 600});
const Screen view("dictation-view", dictation(516, "miDictate;mcView;vsView:2111:", {}), {1024, 350});
const Screen mini("dictation-mini", dictation(516, "miDictate;mcMini;", {}), {410, 90});
}
