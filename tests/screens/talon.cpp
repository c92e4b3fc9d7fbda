#include "modules/national_billing/talon/talon_settings.h"
#include "tests/screens/screens.h"
#include "tests/support/run/answers.h"

namespace {
const auto talon = FrameOf<TZVTalonData>;

const Screen overview("talon-overview", talon(517, "miTalon;mcOverView;-1:", {}), {1024, 300});
const Screen unit("talon-mywork", talon(0, "miTalon;mcOverView;-1:", {}), {1024, 300});
const Screen view("talon-view", talon(517, "miTalon;mcView;vsView:-1:TALONGUID|{0000001A-0000-4000-8000-000000000003}", {}), {1024, 400});
const Screen edit("talon-edit", [] {
    const Answers noPatientInfo{mrNo};
    return talon(517, "miTalon;mcEdit;vsEdit:-1:TALONGUID|{0000001A-0000-4000-8000-000000000003}", {})();
}, {1024, 620});
const Screen mini("talon-mini", talon(517, "miTalon;mcMini;", {}), {400, 100});
const Screen settings("talon-settings", [] { return new TZVTalonSettingsFrame(nullptr); }, {600, 400});
const Screen popup("talon-dialog", [] { return new TFormTalonPopup(nullptr, {{.start = DateTime(QDate(2024, 6, 6)), .diagnoseCode = "I10"}}, 0); });
const Screen manipulations("talon-manipulations", [] { return new TFormSelectManipulations(nullptr); });
}
