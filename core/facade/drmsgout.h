#pragma once
#include "core/facade/types.h"

// Electronic messages made from a record. The objects of documents, lab, prescriptions, aids and sick-leave certificates answer it too:
//     std::dynamic_pointer_cast<IDRMsgOut>(CoLab::CreateRemote(host))
class IDRMsgOut {
public:
    virtual ~IDRMsgOut() = default;

    // MsgOutID, Version, MsgCreated, AckRecv, Canceled, CalledBack, in the order sent, and MayBeHeld: what waits does not leave if the receiver has got a
    // former message, also of another form with the drug, that is still to be called back. The first row, which may have no version, tells WaitsFor, on whose
    // "To send" list the record stands, MaySend, whether the caller may send it for its owner, and SentSince: these drugs have been sent in another dosage or
    // form since, and who sends them again gives them to the patient twice. Refusal: why a prescription is not sent as it stands, with the drugs.
    // SentEntries: of these, as "12,13", because of another prescription; OutdatedEntries: since the patient takes them otherwise. NeededEntries: those that stay on
    // what has been sent, since he takes them, and nothing else gives them to him. CanBePutRight: it can be sent once new dosages are typed there, and what he takes
    // no more, or gets by another one, is deleted. Open: the drugs that are still to be sent; Given: those that can wait for a renewal, and when they
    // were last prescribed so. Former: as the pharmacy goes on with them, though the medication list says otherwise now, or that prescription was deleted.
    virtual Recordset GetSentVersions(const Ticket &ticket, DataRowID row) = 0;
    // The owner is that of the record, the person is the receiver at the address or 0; answers the id of the message. "known" is below 0, or the last message of
    // which the user knew that it had left when he sent the record from the "To send" list. 0: it does not stand there any more, since a colleague has sent it;
    // or it stays there, since a colleague has changed it, or the receiver has got another message meanwhile. "again" is the SentSince that the user was told:
    // a drug that has left since is refused, or the patient would get it twice unasked.
    virtual int SendVersion(const Ticket &ticket, DataRowID row, int version, const QString &messageXml, AddressID address, UnitID unit, PatientID patient,
                            AnyUserID owner, int person, int known = -1, const QString &again = {}) = 0;
    // The record waits on the "To send" list under this description. Without one it leaves the list, and what still waits in the outbox is called back: that
    // needs the right to send for its owner.
    virtual void SetToSend(const Ticket &ticket, DataRowID row, const QString &description) = 0;
};
