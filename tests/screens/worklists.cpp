#include "modules/worklists/attestation/attestation_data.h"
#include "modules/worklists/drafts/draft_data.h"
#include "modules/worklists/todo/todo_overview.h"
#include "modules/worklists/tracking/docwatch_data.h"
#include "modules/worklists/webbrowser/webbrowser_settings.h"
#include "tests/screens/screens.h"

namespace {
const auto tasks = FrameOf<TZVToDoData>, attestation = FrameOf<TZVAttestationData>, tracking = FrameOf<TZVDocWatchData>;

const Screen overview("todo-overview", tasks(0, "miToDo;mcOverView;-1:", {}), {1024, 400});
const Screen edit("todo-edit", tasks(0, "miToDo;mcEdit;vsEdit:1:", {}), {1024, 700});
const Screen mini("todo-mini", tasks(0, "miToDo;mcMini;1", {}), {380, 90});
const Screen settings("todo-settings", [] { return new TZVToDoSettingsFrame(nullptr); }, {600, 400});
const Screen toSign("attestation-overview", attestation(0, "miAttestation;mcOverView;-1:", {}), {1024, 500});
const Screen counts("attestation-mini", attestation(0, "miAttestation;mcMini;", {}), {380, 200});
const Screen drafts("draft-mini", FrameOf<TZVDraftData>(0, "miDraft;mcMini;", {}), {300, 60});
const Screen status("docwatch-overview", tracking(0, "miDocWatch;mcOverView;-1:Status|True", {}), {1024, 400});
const Screen watched("docwatch-mini", tracking(0, "miDocWatch;mcMini;Watch", {}), {300, 100});
const Screen outstanding("docwatch-statusmini", tracking(0, "miDocWatch;mcMini;Status", {}), {300, 100});
const Screen links("webbrowser-settings", [] { return new TZVWebBrowser_SettingsFrame(nullptr); }, {600, 300});
}
