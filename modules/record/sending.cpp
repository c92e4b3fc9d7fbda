#include "modules/record/sending.h"
#include "core/base/messages.h"
#include "core/base/msgdialogs.h"
#include "core/facade/errors.h"
#include "core/session/framedata.h"
#include "frames/outputs.h"
#include "framework/modulesettings.h"

TZVCommunicationSettings TZVCommunicationSettings::Load()
{
    return ModuleSettings(miCommunication).Read<TZVCommunicationSettings>();
}

void TZVCommunicationSettings::Save() const
{
    ModuleSettings(miCommunication).Write(*this);
}

bool SendCommunicationMessage(IDRMsgOut &msgOut, const Ticket &ticket, DataRowID row, int version, const QString &messageXml, AddressID address,
                              UnitID unit, PatientID patient, AnyUserID owner, int person, const QString &description)
{
    const auto settings = TZVCommunicationSettings::Load();
    QueuedSending *const queued = QueuedSending::current_ && QueuedSending::current_->row_ == row ? QueuedSending::current_ : nullptr;
    if (queued && queued->version_ != version)
        throw ServerError(erModifyNotLastVersion);
    try {
        if (!msgOut.SendVersion(ticket, row, version, messageXml, address, unit, patient, owner, person, queued)) {
            queued->left_ = true;
            return false;
        }
    } catch (const FacadeError &error) {
        if (error.Number() != erMustBeSentByOwner)
            throw;
        msgOut.AddToSendList(ticket, row, description);
        if (settings.confToSend)
            MessageDlgDefault(QCoreApplication::translate("Sending", "Message added to \"To send\" list."), mtInformation, mbOK);
        return false;
    }
    PostAppMessage({.number = amNotifyCode, .value = ncOutBoxChanged});
    if (settings.confOutBox)
        MessageDlgDefault(HasLeft(row) ? QCoreApplication::translate("Sending", "Message has been sent.")
                                       : QCoreApplication::translate("Sending", "The message waits in the outbox."), mtInformation, mbOK);
    return true;
}
