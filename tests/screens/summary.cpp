#include "modules/diagnoses/summary/summary_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/run/run.h"

namespace {
const auto frame = FrameOf<TZVSummaryData>;

const Screen overview("summary-overview", frame(516, "miSummary;mcOverView;-1:", [](QWidget &) { QTest::qWait(300); }), {1024, 600});
const Screen edit("summary-edit", frame(516, "miSummary;mcEdit;vsEdit:9101:", {}), {1024, 600});
const Screen mini("summary-mini", frame(516, "miSummary;mcMini;", {}), {300, 100});
}
