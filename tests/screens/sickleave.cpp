#include "modules/sickleave/latvian/sickleavelv_data.h"
#include "modules/sickleave/swedish/sicklist_data.h"
#include "modules/sickleave/swedish/sicklist_dialogs.h"
#include "tests/screens/screens.h"

namespace {
const auto swedish = FrameOf<TZVSickListData>, latvian = FrameOf<TZVSickLeaveLvData>;

const Screen overview("sicklist-overview", swedish(514, "miSickList;mcOverView;-1:", {}), {1024, 400});
const Screen first("sicklist-edit", swedish(514, "miSickList;mcEdit;vsEdit:1801:", {}), {1024, 1100});
const Screen second("sicklist-edit2",
                    swedish(514, "miSickList;mcEdit;vsEdit:1801:",
                            [](QWidget &frame) { frame.findChild<QTabWidget *>()->setCurrentIndex(1); }),
                    {1024, 1000});
const Screen mini("sicklist-mini", swedish(514, "miSickList;mcMini;", {}), {400, 100});
const Screen settings("sicklist-settings", [] { return new TZVSickListSettingsFrame(nullptr); }, {600, 500});
const Screen extend("sicklist-extend", [] { return new TfrmExtendSettings(nullptr); });
const Screen sheets("sickleavelv-overview", latvian(517, "miSickLeaveLv;mcOverView;-1:", {}), {1024, 300});
const Screen mine("sickleavelv-mywork", latvian(0, "miSickLeaveLv;mcOverView;-1:", {}), {1024, 300});
const Screen edit("sickleavelv-edit", latvian(517, "miSickLeaveLv;mcEdit;vsEdit:1812:", {}), {1024, 1000});
const Screen view("sickleavelv-view", latvian(517, "miSickLeaveLv;mcView;vsView:1813:", {}), {1024, 400});
const Screen sheetMini("sickleavelv-mini", latvian(517, "miSickLeaveLv;mcMini;", {}), {400, 100});
}
