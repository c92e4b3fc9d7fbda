#include "modules/communication/messages/communication_data.h"
#include "modules/communication/messages/communication_settings.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto messages = FrameOf<TZVCommunicationData>;
QString Incoming(TViewState state, const char *ids) { return TZVCommunicationData::InMessageCommand(state, ids); }

const Screen inbox("messages-inbox", messages(0, "miCommunication;mcOverView;-1:Inbox", {}), {1024, 400});
const Screen outbox("messages-outbox", messages(0, "miCommunication;mcOverView;-1:Outbox", {}), {1024, 400});
const Screen mini("messages-mini", messages(0, "miCommunication;mcMini;Inbox", {}), {320, 100});
const Screen toSend("messages-tosend-mini", messages(0, "miCommunication;mcMini;ToSend", {}), {320, 100});
const Screen sent("messages-outgoing", messages(0, "miCommunication;mcView;vsView:1402:", {}), {1024, 600});
const Screen envelope("messages-envelope", [] { return messages(0, Incoming(vsView, "1403"), {})(); }, {1024, 700});
const Screen document("messages-document", [] {
    AnswerDialog([](QWidget &rejected) { rejected.close(); });         // 1402 has no specimen
    return messages(0, Incoming(vsNew, "1403;1402;1401"), {})();
}, {1024, 700});
const Screen addresses("messages-addresses", [] { return messages(0, Incoming(vsNew, "1405"), {})(); }, {1024, 700});
const Screen settings("messages-settings", [] { return new TZVCommunicationSettingsFrame; }, {600, 440});
}
