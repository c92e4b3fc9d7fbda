#pragma once
#include "core/facade/types.h"

// Electronic messages made from a record. The objects of documents, lab, prescriptions, aids and sick-leave certificates answer it too:
//     std::dynamic_pointer_cast<IDRMsgOut>(CoLab::CreateRemote(host))
class IDRMsgOut {
public:
    virtual ~IDRMsgOut() = default;

    virtual Recordset GetSentVersions(const Ticket &ticket, DataRowID row) = 0;             // Version, MsgCreated, AckRecv, Canceled, CalledBack; in the order sent
    // The owner is that of the record, the person is the receiver at the address or 0; answers the id of the message. A queued record is sent only while it
    // still waits on the "To send" list. 0: a colleague has sent it at the same moment.
    virtual int SendVersion(const Ticket &ticket, DataRowID row, int version, const QString &messageXml, AddressID address, UnitID unit, PatientID patient,
                            AnyUserID owner, int person, bool queued) = 0;
    // The record waits on the "To send" list under this description. Without one it leaves the list: that needs the right to send for its owner.
    virtual void SetToSend(const Ticket &ticket, DataRowID row, const QString &description) = 0;
    virtual Recordset GetPendingMessages(const Ticket &ticket, DataRowID row) = 0;          // DataRowID, Description, Created, OwnerID, MaySend
};
