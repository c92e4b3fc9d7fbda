#include "core/facade/communication.h"
#include "core/base/moduleid.h"
#include "server/areas/prescriptions/prescriptions.h"
#include "server/areas/signlists.h"
#include "server/givendrugs.h"
#include "server/messagenetwork.h"
#include "server/msgout.h"
#include "server/people.h"
#include "formats/messages/zrkmessage.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(Communication)
};

const QStringList allStatuses{"U", "P", "R"};
const QString statusColumns = "Status, (SELECT COUNT(*) FROM MessageInLog l WHERE l.MsgInID = MessageIn.MsgInID AND l.Code = 'Stat' "
                              "AND l.Comment = 'Old value: P New value: U') AS TakenBack:int";

// False for a message that does not exist; that of another unit is refused.
bool HasMessage(Call &call, const char *direction, int message)
{
    const QVariant unit = call.store.Value(QString("SELECT UnitID FROM Message%1 WHERE Msg%1ID = ?").arg(direction), {message});
    if (unit.isValid() && UnitID(unit.toInt()) != call.unit)
        throw ServerError(erNoAccessToUnit);
    return unit.isValid();
}

void NeedMessage(Call &call, const char *direction, int message)
{
    if (!HasMessage(call, direction, message))
        throw ServerError(erNoRecordAffected, QString("Message") + direction);
}

Recordset Log(Store &store, const char *direction, int message)
{
    return store.Read(QString("SELECT Msg%1ID, Created, CreatedBy, Code, Comment FROM Message%1Log WHERE Msg%1ID = ? ORDER BY Msg%1LogID").arg(direction), {message});
}

Recordset Events(Store &store, int message)
{
    return store.Read("SELECT MsgOutID, Created, Code, Error FROM MessageOutEvent WHERE MsgOutID = ? ORDER BY MsgOutEventID", {message});
}

// Receipts go to the EID of the sending system, also when the address book does not have it. False: the message wants none.
bool SendReceipt(Call &call, int message, bool rejected, bool isRepeated)
{
    const Recordset row = call.store.Read("SELECT m.MsgID, m.Created, m.MsgType, m.Msg, m.FromEID, a.AddressID FROM MessageIn m "
                                          "LEFT JOIN Address a ON a.AddressID = m.FromAddressID AND a.EID = m.FromEID WHERE m.MsgInID = ?", {message});
    if (row.Text("MsgType").isEmpty() || row.Text("MsgType") == "ZRKReceipt" || row.Text("FromEID").isEmpty())
        return false;
    const QString asked = GetZRKMessage(LoadXMLText(row.Text("Msg"))).Envelope().Message().Attribute("Aperak").trimmed().toLower();
    if (asked != "true" && asked != "1" && asked != "-1")
        return false;
    // Somebody may have canceled the first one.
    if (isRepeated && call.store.Value("SELECT 1 FROM MessageOut WHERE UnitID = ? AND Created >= ? AND MsgType = 'ZRKReceipt' AND Canceled = 0 AND Msg LIKE ?",
                                       {call.unit, row.Date("Created"), "%<OrgMessageID>" + row.Text("MsgID") + "<%"}).isValid())
        return true;
    const auto receipt = NewZRKMessage().Body().ZRKReceipt();
    receipt.SetError(rejected);
    receipt.SetOrgMessageID(row.Text("MsgID"));
    WriteMessage(call, {.body = receipt, .unit = call.unit, .address = row.Get<AddressID>("AddressID"), .sender = call.user, .eid = row.Text("FromEID")});
    return true;
}

// How many other records that were made from the message stand at the person of this one ("=") or at others ("<>").
int OthersOfMessage(Store &store, int message, DataRowID row, const char *person)
{
    return store.Value("SELECT COUNT(*) FROM DataRow d JOIN DataRow r ON r.DataRowID <> d.DataRowID WHERE d.DataRowID = ? AND r.Deleted = 0 AND r.DataRowID IN "
                       "(SELECT o.DataRowID FROM DataRowOrigin o WHERE o.MsgInID = ? "
                       "UNION SELECT CAST(l.Comment AS INTEGER) FROM MessageInLog l WHERE l.MsgInID = ? AND l.Code = 'DRID') AND "
                           + fields::PersonOf("r") + person + fields::PersonOf("d"), {row, message, message}).toInt();
}

// The message that was filed as a record, or that brought it in the copy of a casebook. None when it also stands at somebody else: who has filed it anew
// at the right patient deletes the wrong one afterwards.
Recordset FiledAs(Store &store, DataRowID row)
{
    const Recordset message = store.Read("SELECT MsgInID, FromSystemName, FromEID FROM MessageIn WHERE Status = 'P' AND MsgInID IN "
                                         "(SELECT l.MsgInID FROM MessageInLog l WHERE l.Code = 'DRID' AND l.Comment = ? "
                                         "UNION SELECT o.MsgInID FROM DataRowOrigin o WHERE o.DataRowID = ?) ORDER BY MsgInID DESC", {QString::number(row.value), row});
    return !message.IsEmpty() && OthersOfMessage(store, message.Int("MsgInID"), row, "<>") ? Recordset(message.Fields()) : message;
}

class CommunicationServer : public ServerOf<ICommunication> {
public:
    using ServerOf::ServerOf;

    Recordset GetInbox(const Ticket &ticket, DateTime from, DateTime to, const QString &statuses) override
    {
        Exchange(ticket);
        Call call(store, ticket, miCommunication);
        return store.Read("SELECT MsgInID, Created, Status, MsgType, FromSystemName, ReceiverName, Comment FROM MessageIn "
                          "WHERE UnitID = ? AND Status IN ? AND (Status = 'U' OR Created < ? AND (Created >= ? OR EXISTS "
                          "(SELECT 1 FROM MessageInLog l WHERE l.MsgInID = MessageIn.MsgInID AND l.Code = 'Stat' AND l.Created >= ?))) ORDER BY Created, MsgInID",
                          {call.unit, SqlValue::List(statuses.split(QString(), Qt::SkipEmptyParts)), to.Day().AddDays(1), from.Day(), from.Day()});
    }
    Recordset GetInboxSummary(const Ticket &ticket) override
    {
        Exchange(ticket);
        Call call(store, ticket, miCommunication);
        return store.Read("SELECT MsgType, MIN(Created) AS FirstCreated:time, COUNT(CASE WHEN Created >= ? THEN 1 END) AS CreatedToday:int, "
                          "COUNT(*) AS CountTotal:int FROM MessageIn WHERE UnitID = ? AND Status = 'U' GROUP BY MsgType ORDER BY MsgType",
                          {call.now.Day(), call.unit});
    }
    Info GetInMessageInfo(const Ticket &ticket, int message) override
    {
        Call call(store, ticket, miCommunication);
        HasMessage(call, "In", message);
        return {store.Read("SELECT MsgInID, " + statusColumns + " FROM MessageIn WHERE MsgInID = ?", {message}), Log(store, "In", message),
                store.Value("SELECT Msg FROM MessageIn WHERE MsgInID = ?", {message}).toString()};
    }
    Recordset GetInMessages(const Ticket &ticket, const QList<int> &messages) override
    {
        Call call(store, ticket, miCommunication, Call::Write);
        QList<int> found;
        for (const int id : messages)
            if (!found.contains(id) && HasMessage(call, "In", id)) {
                found << id;
                AddInLog(store, id, call.userData, "Read");
            }
        // The messages are filed in the order in which they came. Otherwise an answer could be filed after its correction, and count as newer.
        const Recordset rows = store.Read("SELECT MsgInID, MsgID, Created, MsgType, Msg, FromEID, ToEID, FromAddressID, " + statusColumns
                                          + " FROM MessageIn WHERE MsgInID IN ? ORDER BY Created, MsgInID", {SqlValue::List(found)});
        call.Commit();
        return rows;
    }
    void AddInMessageComment(const Ticket &ticket, int message, const QString &comment) override
    {
        Call call(store, ticket, miCommunication, Call::Write);
        NeedMessage(call, "In", message);
        AddInLog(store, message, call.userData, "Comm", comment);
        store.Run("UPDATE MessageIn SET Comment = ? WHERE MsgInID = ?", {comment, message});
        call.Commit();
    }
    void AddInMessageLog(const Ticket &ticket, int message, const QString &code, const QString &text) override
    {
        Call call(store, ticket, miCommunication, Call::Write);
        NeedMessage(call, "In", message);
        AddInLog(store, message, call.userData, code, text);
        call.Commit();
    }
    void MarkImported(const Ticket &ticket, int message, const QString &status, int takenBack) override
    {
        SetStatus(ticket, message, "P", std::pair(status, takenBack));
    }
    bool SetInMessageStatus(const Ticket &ticket, int message, const QString &status) override { return SetStatus(ticket, message, status); }
    // Who deletes a record need not have the right to the inbox.
    Origin GetOrigin(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, 0);
        const Recordset message = FiledAs(store, row);
        if (message.IsEmpty())
            return {};
        DataRows(call).NeedVisible(row);
        const int id = message.Int("MsgInID");
        return {id, message.Text("FromSystemName").isEmpty() ? message.Text("FromEID") : message.Text("FromSystemName"), OthersOfMessage(store, id, row, "=")};
    }
    void ReturnMessage(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, 0, Call::Write);       // not alone: imports are it before they store a document, and this comes after one was deleted
        const Recordset gone = store.Read("SELECT JournalTypeID FROM DataRow WHERE DataRowID = ? AND Deleted = 1", {row});
        if (gone.IsEmpty())
            throw ServerError(erNoRecordAffected, "MessageIn");
        DataRows(call).NeedVisible(row);            // a colleague may have deleted it a moment ago, and not for this reason
        call.NeedWrite(gone.Get<CaseBookID>("JournalTypeID"));
        if (const Recordset message = FiledAs(store, row); !message.IsEmpty())
            WriteStatus(call, message.Int("MsgInID"), "P", "U");
        call.Commit();
    }

    Recordset GetOutbox(const Ticket &ticket, DateTime from, DateTime to) override
    {
        Exchange(ticket);
        Call call(store, ticket, miCommunication);
        return store.Read("SELECT m.MsgOutID, m.Created, m.CreatedBy, m.MsgType, m.ToAddressID, m.AckRecv, m.AppAckRecv, m.AddressName, m.AppAckWanted, "
                          "m.AppAckError, CASE WHEN m.Canceled = 1 AND m.FileID IS NULL THEN 1 ELSE 0 END AS Canceled:bool, s.DataRowID, s.Version, "
                          "m.PatientID FROM MessageOut m LEFT JOIN SentVersion s ON s.MsgOutID = m.MsgOutID WHERE m.UnitID = ? AND m.Created >= ? AND m.Created < ? "
                          "ORDER BY m.Created, m.MsgOutID", {call.unit, from.Day(), to.Day().AddDays(1)});
    }
    Recordset GetOutboxSummary(const Ticket &ticket) override
    {
        Exchange(ticket);
        Call call(store, ticket, miCommunication);
        return store.Read("SELECT m.MsgType, COUNT(*) AS NotSentTotal:int, COUNT(CASE WHEN d.UserID = ? THEN 1 END) AS NotSentUser:int, "
                          "MIN(m.Created) AS FirstCreated:time FROM MessageOut m JOIN UserData d ON d.UserDataID = m.CreatedBy "
                          "WHERE m.UnitID = ? AND m.AckRecv IS NULL AND (m.Canceled = 0 OR m.FileID IS NOT NULL) GROUP BY m.MsgType ORDER BY m.MsgType", {call.user, call.unit});
    }
    std::array<Recordset, 3> GetOutMessage(const Ticket &ticket, int message) override
    {
        Exchange(ticket);
        Call call(store, ticket, miCommunication, Call::Write);
        if (HasMessage(call, "Out", message))
            AddOutLog(call, message, "Read");
        const std::array<Recordset, 3> answer{store.Read("SELECT MsgOutID, MsgID, MsgType, Created, CreatedBy, AckRecv, AppAckRecv, AppAckWanted, "
                                                         "AppAckError, AppAckID, Msg FROM MessageOut WHERE MsgOutID = ?", {message}),
                                              Log(store, "Out", message), Events(store, message)};
        call.Commit();
        return answer;
    }
    Info GetOutMessageInfo(const Ticket &ticket, int message) override
    {
        Call call(store, ticket, miCommunication);
        HasMessage(call, "Out", message);
        return {Log(store, "Out", message), Events(store, message), store.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {message}).toString()};
    }
    void CancelOutMessage(const Ticket &ticket, int message) override
    {
        Call call(store, ticket, miCommunication, Call::Write);
        NeedMessage(call, "Out", message);
        Withdraw(call, message);
        call.Commit();
    }
    UserDataID RestoreOutMessage(const Ticket &ticket, int message) override
    {
        Call call(store, ticket, miCommunication, Call::Write);
        NeedMessage(call, "Out", message);
        const UserDataID sender = ReleaseMessage(call, message);
        call.Commit();
        return sender;
    }

    DateTime GetFolderSilence(const Ticket &ticket) override
    {
        const UnitID unit = Call(store, ticket, miCommunication).unit;
        return FolderSilentSince(store, unit);
    }

    UserID GetReceiverUserID(const Ticket &ticket, AddressID sender, const QString &receiver) override
    {
        Call call(store, ticket, miCommunication);
        const int system = store.Value("SELECT UserCodeSysID FROM Address WHERE AddressID = ?", {sender}).toInt();
        const Recordset users = system ? store.Read("SELECT OwnerID FROM Code WHERE OwnerKind = 'U' AND TermID = ? AND Code = ? AND Code <> ''",
                                                    {system, receiver.trimmed()})
                                       : store.Read("SELECT UserID FROM UserAccount WHERE UserID = ?", {receiver.toInt()});
        return UserID(users.RecordCount() == 1 ? users.Int(0) : 0);
    }
    Recordset GetDataRowInfo(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miCommunication);
        const Recordset found = store.Read("SELECT r.Deleted, r.PatientID, p.Name, r.ModuleID, r.JournalTypeID, r.UnitID, r.Private, v.OwnedBy FROM DataRow r "
                                           "JOIN Patient p ON p.PatientID = r.PatientID JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion WHERE r.DataRowID = ?", {row});
        if (!found.IsEmpty())
            DataRows(call).NeedVisible(row);
        return found;
    }

    Recordset GetOwnRowsToSend(const Ticket &ticket) override
    {
        Call call(store, ticket, miCommunication);
        return Queue(call, {"(r.OwnerID = ? OR ? = (SELECT d.UserID FROM UserData d WHERE d.UserDataID = t.CreatedBy))", {call.user, call.user}});
    }
    Recordset GetRowsToSendForOthers(const Ticket &ticket) override
    {
        Call call(store, ticket, miCommunication);
        return Queue(call, {"r.OwnerID <> ? AND EXISTS (SELECT 1 FROM SignFor s WHERE s.UserID = ? AND s.SignForID = r.OwnerID AND s.Kind = 'S' "
                           "AND (s.FromDate IS NULL OR s.FromDate <= ?) AND (s.ToDate IS NULL OR s.ToDate >= ?))",
                            {call.user, call.user, call.now.Day(), call.now.Day()}});
    }

private:
    void WriteStatus(Call &call, int message, const QString &before, const QString &status)
    {
        AddInLog(store, message, call.userData, "Stat", "Old value: " + before + " New value: " + status);
        store.Run("UPDATE MessageIn SET Status = ? WHERE MsgInID = ?", {status, message});
    }
    bool SetStatus(const Ticket &ticket, int message, const QString &status, const std::optional<std::pair<QString, int>> &known = {})
    {
        Call call(store, ticket, miCommunication, Call::Write);
        call.Alone("MessageStatus");
        NeedMessage(call, "In", message);
        if (!allStatuses.contains(status))
            throw ServerError(erNotEnoughParameters);
        const Recordset stored = store.Read("SELECT " + statusColumns + " FROM MessageIn WHERE MsgInID = ?", {message});
        const QString before = stored.Text("Status");
        if (known && known != std::pair(before, stored.Int("TakenBack")))
            throw FacadeError::RowChanged(Texts::tr("A colleague has imported or rejected this message meanwhile. Look at it before you import it."));
        if (before == "P" && status == "R")
            throw Error(Texts::tr("The message is already imported and cannot be rejected."));
        // The sender of a message that was filed at the wrong patient first has heard that it has arrived.
        const bool isConfirmed = store.Value("SELECT 1 FROM MessageInLog WHERE MsgInID = ? AND Code = 'Stat' AND Comment LIKE '%New value: P'", {message}).isValid();
        WriteStatus(call, message, before, status);
        const bool isTold = status != "U" && !isConfirmed && SendReceipt(call, message, status == "R", status == before);
        call.Commit();
        return isTold;
    }
    void Exchange(const Ticket &ticket)
    {
        const UnitID unit = Call(store, ticket, miCommunication).unit;
        ExchangeMessages(store, unit);
    }
    // Those of all units where the user works: each is sent from its own. The first condition and the sum let the stores begin with ToSend, which is
    // short, however many records a unit has. Former dosages stay there for good.
    static Recordset Queue(Call &call, const WorkCondition &whose)
    {
        const QString waiting = "r.DataRowID IN (SELECT t.DataRowID FROM ToSend t WHERE NOT " + HasNewDosage("Presc", "t") + ") AND ",
                      ofUnits = " AND r.UnitID + 0 IN (SELECT w.UnitID FROM UserUnit w JOIN Unit u ON u.UnitID = w.UnitID WHERE w.UserID = ? AND u.Active = 1)";
        Recordset rows = ReadWorkList(call, WhereUnitWrites(call, {waiting + whose.text + ofUnits, whose.values + SqlValues{call.user}}),
                                      {", t.Description, 0 AS MsgOutID:int, '' AS Open:memo, '' AS Given:memo", "JOIN ToSend t ON t.DataRowID = r.DataRowID",
                                       QString("ORDER BY r.DataRowID") + Store::allRows});
        QList<DataRowID> records;
        for (; !rows.Eof(); rows.Next())
            records << rows.Get<DataRowID>("DataRowID");
        const Ledger ledger(call.store, records);
        for (rows.First(); !rows.Eof();)
            ledger.IsToSend(rows.Get<DataRowID>("DataRowID")) ? rows.Next() : rows.Delete();
        const QSet<DataRowID> seen = GivenDrugs::SeenBy(call, ledger);
        for (rows.First(); !rows.Eof(); rows.Next()) {
            const auto record = rows.Get<DataRowID>("DataRowID");
            const GivenDrugs given(ledger, seen, record);
            rows.Set("Open", given.StillOpen().join(", "));
            rows.Set("Given", given.GivenAnyway().join(", "));
            const auto mayRead = [&](const Ledger::Message &each) { return each.record == record || seen.contains(each.record); };
            const auto isAbout = [&](const Ledger::Message &each) { return ledger.DrugOf(each.record.value) == ledger.DrugOf(record.value); };    // also by a former entry
            const auto *const last = ledger.Last(isAbout);
            if (ledger.Last([&](const auto &each) { return isAbout(each) && !mayRead(each); })          // its row names the receiver
                || (last && last->version < ledger.records.value(last->record).version && rows.Text("Description").endsWith(last->receiverName)))      // another one by now
                rows.Set("Description", QCoreApplication::translate("MessageNetwork", "Not sent yet"));
            const auto isHeardOf = [&](const Ledger::Message &each) {
                return (each.state == Ledger::Refused || each.state == Ledger::HasCome) && isAbout(each) && mayRead(each);
            };
            if (const auto *const message = ledger.Last(isHeardOf)) {
                rows.Set("MsgOutID", message->id);
                rows.Set("Description", WhatHasCome(ledger, *message));
            }
        }
        rows.AcceptChanges();
        rows.First();
        return rows;
    }
};
}

void AddCommunication(Server &server)
{
    server.Provide<CoCommunication, ICommunication, CommunicationServer>();
}
