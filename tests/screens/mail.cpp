#include "modules/communication/mail/mail_settings.h"
#include "modules/communication/sms/sms_data.h"
#include "tests/screens/screens.h"

namespace {
const auto mail = FrameOf<TZVMailData>, sms = FrameOf<TZVSMSData>;

const Screen mailbox("mail-overview", mail(0, "miMail;mcOverView;-1:", {}), {1024, 400});
const Screen reply("mail-edit", mail(0, "miMail;mcEdit;vsEdit:3:reAll", {}), {1024, 600});
const Screen mini("mail-mini", mail(0, "miMail;mcMini;", {}), {380, 100});
const Screen settings("mail-settings", [] { return new TZVMailSettingsFrame(nullptr); }, {600, 450});
const Screen sound("mail-sound", [] { return new TfrmSelMailSound(nullptr, "MailBeep"); }, {420, 260});
const Screen smsList("sms-overview", sms(0, "miSMS;mcOverView;-1:", {}), {1024, 400});
const Screen smsEdit("sms-edit", sms(4711, "miSMS;mcNew;vsNew:-1:", {}), {1024, 640});
const Screen smsView("sms-view", sms(515, "miSMS;mcView;vsView:-1:SMSGUID|{14000000-0000-4000-8000-000000000002}", {}), {1024, 300});
const Screen smsMini("sms-mini", sms(0, "miSMS;mcMini;", {}), {540, 100});
}
