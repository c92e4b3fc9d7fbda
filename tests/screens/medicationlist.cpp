#include "controls/lists/treelist.h"
#include "modules/prescriptions/aids/aid_data.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto drugs = FrameOf<TZVPrescriptionData>;
const auto aids = FrameOf<TZVAidData>;

void OpenAll(QWidget &frame)
{
    frame.findChild<TZVTreeList *>("TreeList")->FullExpand();
}

const Screen list("prescription-overview", drugs(516, "miPrescription;mcOverView;-1:", OpenAll), {1024, 600});
const Screen graph("prescription-graph", drugs(516, "miPrescription;mcOverView;-1:graph", {}), {1024, 300});
const Screen view("prescription-view", drugs(516, "miPrescription;mcView;vsView:1101:", {}), {1024, 500});
const Screen aidList("aid-overview", aids(516, "miAidProvisions;mcOverView;-1:", OpenAll), {1024, 400});
const Screen aid("aid-edit", aids(516, "miAidProvisions;mcEdit;vsEdit:1105:A", {}), {1024, 600});
const Screen provision("provision-new", aids(516, "miAidProvisions;mcNew;vsNew:-1:P", [](QWidget &frame) { Trigger(frame, "btnFree"); }), {1024, 600});
}
