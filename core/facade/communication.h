#pragma once
#include "core/facade/remote.h"

// The electronic messages of the session's unit, and its records that wait to be sent. The last day of a range counts whole.
// [inLog] = MsgInID, Created, CreatedBy, Code, Comment      [outLog] = the same with MsgOutID      [events] = MsgOutID, Created, Code, Error
// [queue] = DataRowID, Version, ModuleID, DataDate, JournalTypeName, PatientName, CodeNumber, BirthDate, CodeNumberType, PatientID,
//     JournalTypeID, OwnedBy, UnitID, CreatedBy, Created, SignedBy, FirstSignedVersion, Description, MsgOutID (the last to reach the receiver),
//     Open, Given (as of IDRMsgOut)
// Statuses are letters: "U" unprocessed, "P" processed, "R" rejected. TakenBack tells how often a message waited again after it was filed.
class ICommunication {
public:
    static constexpr char remoteName[] = "ICommunication";
    virtual ~ICommunication() = default;

    using Info = std::tuple<Recordset, Recordset, QString>;
    using Origin = std::tuple<int, QString, int>;

    // MsgInID, Created, Status, MsgType, FromSystemName, ReceiverName, Comment. "from" leaves out only what was processed or rejected before.
    virtual Recordset GetInbox(const Ticket &ticket, DateTime from, DateTime to, const QString &statuses) = 0;
    virtual void AddInMessageComment(const Ticket &ticket, int message, const QString &comment) = 0;
    virtual Info GetInMessageInfo(const Ticket &ticket, int message) = 0;                   // MsgInID, Status, TakenBack; [inLog]; the XML text
    // MsgInID, MsgID, Created, MsgType, Msg, FromEID, ToEID, FromAddressID, Status, TakenBack, oldest first. Logged as read.
    virtual Recordset GetInMessages(const Ticket &ticket, const QList<int> &messages) = 0;
    // Marks the message as processed. Refused when it is no longer as known, since a colleague was faster.
    virtual void MarkImported(const Ticket &ticket, int message, const QString &status, int takenBack) = 0;
    // Sends the receipt that the message has asked for, once. Answers of a rejected one whether the sender is told. A message that has been filed cannot
    // be rejected any more.
    virtual bool SetInMessageStatus(const Ticket &ticket, int message, const QString &status) = 0;
    // The message from which the record was made, and the system that has sent it; 0 for any other record. Then how many other
    // records that it brought stand here.
    virtual Origin GetOrigin(const Ticket &ticket, DataRowID row) = 0;
    // The record stood at the wrong patient, and has just been deleted: its message waits again.
    virtual void ReturnMessage(const Ticket &ticket, DataRowID row) = 0;
    virtual void AddInMessageLog(const Ticket &ticket, int message, const QString &code, const QString &text) = 0;
    // MsgOutID, Created, CreatedBy, MsgType, ToAddressID, AckRecv, AppAckRecv, AddressName, AppAckWanted, AppAckError, Canceled;
    // DataRowID and Version of the record that it tells; PatientID
    virtual Recordset GetOutbox(const Ticket &ticket, DateTime from, DateTime to) = 0;
    // MsgOutID, MsgID, MsgType, Created, CreatedBy, AckRecv, AppAckRecv, AppAckWanted, AppAckError, AppAckID, Msg; [outLog]; [events]. Logged as read.
    virtual std::array<Recordset, 3> GetOutMessage(const Ticket &ticket, int message) = 0;
    virtual Info GetOutMessageInfo(const Ticket &ticket, int message) = 0;                  // [outLog]; [events]; the XML text
    virtual UserID GetReceiverUserID(const Ticket &ticket, AddressID sender, const QString &receiver) = 0;      // 0: nobody
    virtual Recordset GetDataRowInfo(const Ticket &ticket, DataRowID row) = 0; // Deleted, PatientID, Name, ModuleID, JournalTypeID, UnitID, Private, OwnedBy
    virtual Recordset GetOwnRowsToSend(const Ticket &ticket) = 0;                           // [queue] of the user, and of what he has changed for others
    virtual Recordset GetRowsToSendForOthers(const Ticket &ticket) = 0;                     // [queue] of the colleagues for whom the user may sign
    virtual Recordset GetOutboxSummary(const Ticket &ticket) = 0;                            // MsgType, NotSentTotal, NotSentUser, FirstCreated
    virtual void CancelOutMessage(const Ticket &ticket, int message) = 0;                   // not one that the network has fetched
    virtual DateTime GetFolderSilence(const Ticket &ticket) = 0;                            // since when the message folder has not answered, or empty
    // It leaves after all. A prescription goes on the "To send" list of the user who is answered: the medication list may have changed.
    virtual UserDataID RestoreOutMessage(const Ticket &ticket, int message) = 0;
    virtual Recordset GetInboxSummary(const Ticket &ticket) = 0;                            // MsgType, FirstCreated, CreatedToday, CountTotal; unprocessed
};

using CoCommunication = Remote<ICommunication>;
