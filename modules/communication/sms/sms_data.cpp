#include "modules/communication/sms/sms_data.h"
#include "controls/sethead.h"
#include "core/base/momenttext.h"
#include "core/session/ask.h"
#include "modules/communication/emptysettings.h"
#include "modules/communication/sms/sms_edit.h"
#include "modules/communication/sms/sms_overview.h"

TZVSMSData::TZVSMSData(QObject *container) : PersonalModule(container, module, ngCommunication, mcaCommunication)
{
    SetCaption(tr("SMS"));
    SetImage(Icon("sms"));
    newAction = AddAction("act0FNewSMS", "catNew", tr("SMS"), tr("SMS"), Icon("sms", "newoverlay"), [this] { OpenFrame(mcNew, vsNew); });
    viewAction = AddAction("act0FViewSMS", "catOverView", tr("SMS"), tr("SMS"), Icon("sms"), [this] { OpenFrame(mcOverView); });
    AddAction("act4CSendToSMS", {}, tr("New SMS"), {}, Icon("sms"), [this] { OpenFrame(mcEdit, vsNew, DataRowID(-1), SentLinks()); });
}

QString TZVSMSData::ReceiverText(const SMSRow &sms)
{
    if (sms.receiver == toAddressPerson)
        return tr("Address/Person") + ", " + sms.description;
    if (sms.receiver == toOther)
        return sms.description.isEmpty() ? tr("Other") : tr("Other") + ", " + sms.description;
    return sms.description;
}

QString TZVSMSData::FormatPatientText(const SMSRow &sms)
{
    return sms.patientID ? sms.NumberText() + ' ' + sms.patientName : QString();
}

Recordset TZVSMSData::FillPreview(TfrmPreViewRich &preview, const QString &id)
{
    const WaitCursor wait;
    const Recordset row = Ask(&ISMS::GetSMS, id);
    if (row.IsEmpty()) {
        preview.ClearPreview();
        return row;
    }
    const auto sms = FromRow<SMSRow>(row);
    preview.BeginUpdate();
    const auto end = qScopeGuard([&] { preview.EndUpdate(); });
    SetHead(*preview.Head, Icon("sms"), {tr("SMS"), {}});
    preview.AddTextRow(tr("Created") + ':', MomentText(sms.created));
    preview.AddTextRow(tr("To") + ':', ReceiverText(sms));
    preview.AddTextRow(tr("Phone number") + ':', sms.phoneNumber);
    if (sms.patientID)
        preview.AddTextRow(tr("Regarding patient") + ':', FormatPatientText(sms));
    preview.AddTextRow(tr("SMS") + ':', sms.text);
    if (!sms.comment.isEmpty())
        preview.AddTextRow(tr("Comment") + ':', sms.comment);
    return row;
}

QWidget *TZVSMSData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmSMSMini(parent);
    case mcSettings: return new EmptySettingsPage(parent, tr("SMS"), 132004);
    case mcOverView: return new TfrmSMSOverView(parent, IsMyWork());
    case mcNew: case mcEdit: return new TfrmSMSEdit(parent);
    case mcView: return new TfrmSMSView(parent);
    case mcPreView: {
        auto preview = std::make_unique<TfrmPreViewRich>(parent);
        FillPreview(*preview, command.param.params.GetItemValuePart(0));
        return preview.release();
    }
    default: return nullptr;
    }
}

#include "moc_sms_data.cpp"
