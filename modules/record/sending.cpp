#include "modules/record/sending.h"
#include "core/base/dates.h"
#include "core/base/messages.h"
#include "core/base/msgdialogs.h"
#include "core/facade/errors.h"
#include "core/session/framedata.h"
#include "frames/drugnews.h"
#include "framework/modulesettings.h"

TZVCommunicationSettings TZVCommunicationSettings::Load()
{
    return ModuleSettings(miCommunication).Read<TZVCommunicationSettings>();
}

void TZVCommunicationSettings::Save() const
{
    ModuleSettings(miCommunication).Write(*this);
}

QString DoubtOfPregnancy(Recordset attentions)
{
    const DateTime since = attentions.Locate("Category", QVariant("P")) ? attentions.Date("Since") : Today();        // the newest comes first
    return since >= Today().AddMonths(-10) ? QString()
                                           : QCoreApplication::translate("Sending", "The order says that the patient is pregnant, and the attention "
                                                                                    "\"Pregnancy\" is of %1").arg(DateToDisplayString(false, since));
}

bool IsStillPregnant(Recordset attentions)
{
    const QString doubt = DoubtOfPregnancy(attentions);
    return doubt.isEmpty()
           || MessageDlgHelp(doubt + QCoreApplication::translate("Sending", ". Is that still so?\r\n\r\nIf not, correct both first."), mtWarning, mbYes | mbNo,
                             {}, mbNo) == mrYes;
}

bool SendCommunicationMessage(IDRMsgOut &msgOut, const Recordset &record, const QString &messageXml, AddressID address, const QString &description, int person)
{
    const Ticket &ticket = FrameData()->ticket;
    const auto row = record.Get<DataRowID>("DataRowID");
    const auto settings = TZVCommunicationSettings::Load();
    const QueuedSending *const queued = QueuedSending::current && QueuedSending::current->row == row ? QueuedSending::current : nullptr;
    const int version = queued ? queued->version : record.Int("Version");
    try {
        if (!msgOut.SendVersion(ticket, row, version, messageXml, address, record.Get<UnitID>("UnitID"), record.Get<PatientID>("PatientID"),
                                record.Get<UserDataID>("OwnedBy"), person, queued ? queued->known : -1, queued ? queued->again : QString())) {
            const Sent sent = GetSent(row, version);
            const QString has = sent.state == Sent::thisVersion
                                    ? QCoreApplication::translate("Sending", "This has been sent meanwhile, so it has not been sent again.")
                                : sent.lastLeft > queued->known || (!sent.waitsFor && sent.IsToLeave())
                                    ? QCoreApplication::translate("Sending", "Another version has been sent meanwhile, so this one has not been.")
                                : sent.waitsFor
                                    ? QCoreApplication::translate("Sending", "A colleague has changed this meanwhile, so it was not sent. "
                                                                             "Read it before you send it.")
                                : !sent.refusal.isEmpty() ? sent.refusal        // its only drug was stopped
                                                          : QCoreApplication::translate("Sending", "Datarow removed from to send list");
            MessageDlgDefault(DrugNews::WhoSends(sent, has), mtWarning, mbOK);
            return true;
        }
    } catch (const FacadeError &error) {
        if (error.Number() != erMustBeSentByOwner)
            throw;
        const bool stoodThere = queued && queued->isFromList;       // and says why: the receiver may have the previous version
        if (!stoodThere)
            msgOut.SetToSend(ticket, row, description);
        const QString added = settings.confToSend && !stoodThere ? QCoreApplication::translate("Sending", "Message added to \"To send\" list.") : QString();
        // Whoever corrects what waits there, or tries to send it, has to know who does.
        if (const QString text = version > 1 || stoodThere ? DrugNews::WhoSends(GetSent(row), added) : added; !text.isEmpty())
            MessageDlgDefault(text, mtInformation, mbOK);
        return true;
    } catch (const Error &refusal) {        // of this record; the user can go on with others
        const Sent sent = GetSent(row, version);
        const bool isForAll = !sent.refusal.isEmpty() || !sent.sentSince.isEmpty();         // else this receiver alone does not get it
        MessageDlgDefault(isForAll && !(sent.open + sent.given).isEmpty() ? DrugNews::WhoSends(sent, refusal.Text()) : refusal.Text(), mtWarning, mbOK);
        return false;
    }
    PostAppMessage({.number = amNotifyCode, .value = ncOutBoxChanged});
    const Sent sent = GetSent(row, version);
    if (sent.mayBeHeld)
        MessageDlgDefault(QCoreApplication::translate("Sending", "The message folder does not answer. The former message is called back as soon as it does. "
                                                                 "If it has been sent already, what is new waits on the \"To send\" list."), mtWarning, mbOK);
    else if (const QString text = StateText(sent, QCoreApplication::translate("Sending", "Message has been sent.")); settings.confOutBox && !text.isEmpty())
        MessageDlgDefault(text, mtInformation, mbOK);
    return true;
}
