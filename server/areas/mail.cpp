#include "core/facade/mail.h"
#include "core/base/moduleid.h"
#include "server/links.h"
#include "server/people.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {
    {"MailFolder", {Key(Int("FolderID")), Text("FolderName", 50), Ref(Int("Owner"), "UserAccount")}, {"Owner"}},
    {"Mail",
     {Key(Int("MailID")), Ref(Int("Owner"), "UserAccount"), Ref(OrNull(Int("Sender")), "UserAccount"), Text("SenderAsText", 60), Text("ReceiverAsText", 60),
      Text("Subject", 50), Memo("Body"), Time("SendDate"), Time("ReadDate"), Time("CreatedDate"), Text("Importance", 1), Bool("ReturnReceipt"),
      Bool("Notified"), Ref(OrNull(Int("PatientID")), "Patient"), Ref(OrNull(Int("FolderID")), "MailFolder"), Text("Location", 1), Int("RowVersion")},
     {"Owner, Location", "Owner, Notified", "Owner, ReadDate", "FolderID"}},
    {"MailReceiver", {Key(Ref(Int("MailID"), "Mail")), Key(Ref(Int("Receiver"), "UserAccount"))}},
};

constexpr char inbox[] = "I", draft[] = "D", sent[] = "S", inFolder[] = "F";
// What the user has sent himself is stored as read.
const QString unread = " FROM Mail m WHERE m.Owner = ? AND m.ReadDate IS NULL AND m.Location <> 'D' AND (m.PatientID = ? OR ? <= 0)";

// What all copies of a message have in common.
struct Letter {
    int source = 0;                     // the stored message from which the letter was written
    bool isDraft = false;               // the letter was a draft when it was opened
    int version = 0;
    QString subject, body, importance = "N", receiverText;
    bool wantsReceipt = false;
    PatientID patient;
    Recordset links;
    QList<UserID> receivers;
};

Recordset NewRowsOf(const Recordset &rows)
{
    Recordset fresh(rows.Fields());
    for (int row = 0; row < rows.RowCount(); ++row)
        if (rows.State(row) == RowState::New)
            fresh.AddRow(ValuesOfRow(rows, row));
    return fresh;
}

Letter LetterOf(Store &store, const Recordset &mail, const Recordset &links, Recordset receivers)
{
    if (mail.RowCount() != 1 || mail.State(0) == RowState::Deleted)
        throw ServerError(erMultipleMails);
    const auto value = [&](QStringView name) { return mail.ValueAt(0, mail.Field(name)); };
    Letter letter{.source = mail.State(0) == RowState::New ? 0 : value(u"MailID").toInt(), .subject = value(u"Subject").toString(),
                  .body = value(u"Body").toString(), .receiverText = value(u"ReceiverAsText").toString(), .wantsReceipt = value(u"ReturnReceipt").toBool(),
                  .patient = PatientID(std::max(value(u"PatientID").toInt(), 0)), .links = links};
    letter.isDraft = letter.source && value(u"Location").toString() == draft;
    letter.version = value(u"RowVersion").toInt();
    if (const QString importance = value(u"Importance").toString(); importance == "H" || importance == "L")
        letter.importance = importance;
    for (receivers.First(); !receivers.Eof(); receivers.Next()) {
        const auto user = receivers.Get<UserID>("Receiver");
        if (!store.Value("SELECT 1 FROM UserAccount WHERE UserID = ?", {user}).isValid())
            throw ServerError(erUserNotFound);
        if (!letter.receivers.contains(user))
            letter.receivers << user;
    }
    // A link opens its record in the casebook of the message's patient.
    for (letter.links.First(); !letter.links.Eof(); letter.links.Next())
        if (const auto row = letter.links.Get<DataRowID>("DataRowID"))
            if (store.Value("SELECT PatientID FROM DataRow WHERE DataRowID = ?", {row}).toInt() != letter.patient.value)
                throw ServerError(erWrongLinkedDataRow);
    return letter;
}

void Remove(Store &store, int mail)
{
    DeleteLinks(store, {lkMail, mail});
    store.Run("DELETE FROM MailReceiver WHERE MailID = ?", {mail});
    store.Run("DELETE FROM Mail WHERE MailID = ?", {mail});
}

void WriteCopy(Call &call, int id, const Letter &letter, UserID owner, const char *location)
{
    Store &store = call.store;
    store.Insert("Mail", {{"MailID", id}, {"Owner", owner}, {"Sender", call.user}, {"SenderAsText", FindUser(store, call.user, "d.Name").Text("Name")},
                          {"ReceiverAsText", letter.receiverText}, {"Subject", letter.subject}, {"Body", letter.body}, {"SendDate", call.now},
                          {"ReadDate", location == sent ? call.now : EmptyDate}, {"CreatedDate", call.now}, {"Importance", letter.importance},
                          {"ReturnReceipt", letter.wantsReceipt}, {"Notified", location != inbox}, {"PatientID", letter.patient}, {"Location", location}});
    ReplaceLinks(store, {lkMail, id}, letter.links);
    for (const UserID receiver : letter.receivers)
        store.Insert("MailReceiver", {{"MailID", id}, {"Receiver", receiver}});
}

// A user can be logged in at several workstations; one at a time changes the mailbox.
struct MailboxCall : Call {
    MailboxCall(Store &store, const Ticket &ticket) : Call(store, ticket, miMail, Write) { Alone("Mail " + QString::number(user.value)); }
};

// The row with this id; throws when it belongs to another user. Empty when there is none.
Recordset Own(Call &call, const QString &select, int id)
{
    const Recordset row = call.store.Read(select, {id});
    if (!row.IsEmpty() && row.Get<UserID>("Owner") != call.user)
        throw ServerError(erWrongUser);
    return row;
}

Recordset OwnMail(Call &call, int id) { return Own(call, "SELECT m.* FROM Mail m WHERE m.MailID = ?", id); }
Recordset OwnFolder(Call &call, int id) { return Own(call, "SELECT f.* FROM MailFolder f WHERE f.FolderID = ?", id); }

// Whether the stored draft is still the one that was opened: another workstation may have replaced or sent it meanwhile.
bool IsStill(const Letter &letter, const Recordset &stored)
{
    return stored.Text("Location") == draft && stored.Int("RowVersion") == letter.version;
}

// Refuses receivers who have left, or have no right to messages: they never open their mailbox, and the sender would believe that they did.
void NeedReaders(Call &call, const QList<UserID> &receivers)
{
    QStringList names;
    for (const UserID receiver : receivers)
        if (!call.store.Value("SELECT 1 FROM UserAccount a WHERE a.UserID = ? AND a.Active = 1 AND EXISTS (SELECT 1 FROM UserUnit w WHERE w.UserID = a.UserID) "
                              "AND (NOT EXISTS (SELECT 1 FROM UserModule m WHERE m.UserID = a.UserID) "
                              "OR EXISTS (SELECT 1 FROM UserModule m WHERE m.UserID = a.UserID AND m.ModuleID = ?))", {receiver, miMail}).isValid())
            names << FindUser(call.store, receiver, "d.Name").Text("Name");
    if (!names.isEmpty())
        throw FacadeError(erUserNotFound, QCoreApplication::translate("MailServer", "%1 cannot read messages here, so nothing was sent. Choose somebody else as receiver.")
                                              .arg(names.join(", ")));
}

class MailServer : public ServerOf<IMail> {
public:
    using ServerOf::ServerOf;

    Message NewMail(const Ticket &ticket) override { return GetMail(ticket, 0); }
    Message GetMail(const Ticket &ticket, int mail) override
    {
        Call call(store, ticket, miMail);
        return {OwnMail(call, mail), ReadLinks(store, {lkMail, mail}, "MailID"),
                store.Read("SELECT r.MailID, r.Receiver FROM MailReceiver r WHERE r.MailID = ? ORDER BY r.Receiver", {mail})};
    }
    void SendMail(const Ticket &ticket, const Recordset &mail, const Recordset &links, const Recordset &receivers) override
    {
        MailboxCall call(store, ticket);
        const Letter letter = LetterOf(store, mail, NewRowsOf(links), NewRowsOf(receivers));
        const Recordset before = OwnMail(call, letter.source);
        if (letter.isDraft && !IsStill(letter, before))
            throw FacadeError::RowChanged(QCoreApplication::translate("MailServer", "This draft has been sent, changed or deleted since you opened it, "
                "so nothing was sent now. \"Save as draft\" keeps what you have written."));
        if (letter.receivers.isEmpty())
            throw ServerError(erMailReceiverRequired);
        NeedReaders(call, letter.receivers);
        int id = store.NextID("MailID", int(letter.receivers.size()) + 1);
        WriteCopy(call, id, letter, call.user, sent);
        for (const UserID receiver : letter.receivers)
            WriteCopy(call, ++id, letter, receiver, inbox);
        if (letter.isDraft)
            Remove(store, letter.source);
        call.Commit();
    }
    void SaveDraft(const Ticket &ticket, const Recordset &mail, const Recordset &links, const Recordset &receivers) override
    {
        MailboxCall call(store, ticket);
        const Letter letter = LetterOf(store, mail, NewRowsOf(links), NewRowsOf(receivers));
        OwnMail(call, letter.source);
        WriteCopy(call, store.NextID("MailID"), letter, call.user, draft);
        call.Commit();
    }
    void UpdateDraft(const Ticket &ticket, const Recordset &mail, const Recordset &links, const Recordset &receivers) override
    {
        MailboxCall call(store, ticket);
        const Letter letter = LetterOf(store, mail, links, receivers);
        const Recordset before = OwnMail(call, letter.source);
        if (!IsStill(letter, before))
            throw ServerError(erNewMailNotSupported);
        Remove(store, letter.source);
        WriteCopy(call, letter.source, letter, call.user, draft);
        store.Run("UPDATE Mail SET CreatedDate = ?, RowVersion = ? WHERE MailID = ?", {before.Date("CreatedDate"), letter.version + 1, letter.source});
        call.Commit();
    }
    void DeleteMail(const Ticket &ticket, int mail) override
    {
        MailboxCall call(store, ticket);
        OwnMail(call, mail);
        Remove(store, mail);
        call.Commit();
    }
    void MarkRead(const Ticket &ticket, int mail, const QString &receiptSubject, const QString &receiptText) override
    {
        MailboxCall call(store, ticket);
        const Recordset row = OwnMail(call, mail);
        if (row.IsEmpty() || !row.IsNull("ReadDate"))
            return;
        if (const auto sender = row.Get<UserID>("Sender"); sender && row.Bool("ReturnReceipt") && row.Text("Location") != draft)
            WriteCopy(call, store.NextID("MailID"),
                      {.subject = receiptSubject, .body = receiptText, .receiverText = row.Text("SenderAsText"), .patient = row.Get<PatientID>("PatientID"),
                       .receivers = {sender}}, sender, inbox);
        store.Run("UPDATE Mail SET ReadDate = ?, Notified = 1 WHERE MailID = ?", {call.now, mail});      // what was read is no news
        call.Commit();
    }

    Recordset GetSentMails(const Ticket &ticket, UserID user) override { return Listed(ticket, user, {sent}); }
    Recordset GetReceivedMails(const Ticket &ticket, UserID user) override { return Listed(ticket, user, {inbox, draft, inFolder}); }
    int GetUnreadCount(const Ticket &ticket, UserID user, PatientID patient) override
    {
        return OfUser(ticket, user, "SELECT COUNT(*) AS Unread:int" + unread, {patient, patient}).Int(0);
    }
    Recordset GetUnreadMails(const Ticket &ticket, UserID user, PatientID patient) override
    {
        return OfUser(ticket, user, "SELECT m.MailID, m.Sender, m.Importance, m.SendDate, m.Subject, m.CreatedDate" + unread + " ORDER BY m.MailID DESC",
                      {patient, patient});
    }
    Recordset GetNewMails(const Ticket &ticket, int) override
    {
        MailboxCall call(store, ticket);
        // Every desk at which the user is logged in announces a message: the user may have left the one that announced it first.
        const int before = store.Value("SELECT HeardMail FROM Session WHERE SessionID = ?", {call.sessionID}).toInt();
        int heard = before ? before : std::max(1, store.Value("SELECT MAX(m.MailID)" + unread, {call.user, 0, 0}).toInt());
        const Recordset fresh = store.Read("SELECT m.MailID, m.PatientID, m.Importance" + unread + " AND (m.Notified = 0 OR m.MailID > ?) ORDER BY m.MailID",
                                           {call.user, 0, 0, heard});
        // Only these messages are marked: others that arrive meanwhile are announced the next time.
        for (Recordset row = fresh; !row.Eof(); row.Next()) {
            store.Run("UPDATE Mail SET Notified = 1 WHERE MailID = ?", {row.Int("MailID")});
            heard = std::max(heard, row.Int("MailID"));
        }
        if (heard != before)
            store.Run("UPDATE Session SET HeardMail = ? WHERE SessionID = ?", {heard, call.sessionID});
        call.Commit();
        return fresh;
    }

    Recordset NewFolder(const Ticket &ticket) override { return GetFolder(ticket, 0); }
    Recordset GetFolder(const Ticket &ticket, int folder) override
    {
        Call call(store, ticket, miMail);
        return OwnFolder(call, folder);
    }
    Recordset GetFolders(const Ticket &ticket, UserID user) override
    {
        return Alphabetical(OfUser(ticket, user, "SELECT f.* FROM MailFolder f WHERE f.Owner = ? ORDER BY f.FolderID", {}), "FolderName");
    }
    int SaveFolder(const Ticket &ticket, const Recordset &folders) override
    {
        MailboxCall call(store, ticket);
        for (int row = 0; row < folders.RowCount(); ++row) {
            const int id = folders.ValueAt(row, folders.Field(u"FolderID")).toInt();
            if (folders.State(row) != RowState::New)
                OwnFolder(call, id);
            if (folders.State(row) == RowState::Deleted && store.Value("SELECT 1 FROM Mail WHERE FolderID = ?", {id}).isValid())
                throw ServerError(erNoRecordAffected);
        }
        const int id = store.Apply("MailFolder", folders, {{"Owner", call.user}}).id;
        call.Commit();
        return id;
    }
    void MoveToFolder(const Ticket &ticket, const Recordset &moves) override
    {
        MailboxCall call(store, ticket);
        Recordset move = moves;
        for (move.First(); !move.Eof(); move.Next()) {
            const Recordset mail = OwnMail(call, move.Int("MailID"));
            if (OwnFolder(call, move.Int("FolderID")).IsEmpty())
                throw ServerError(erNoRecordAffected);
            // A draft counts as read when it is moved into a folder, where drafts look like received messages. Unread ones are counted, and may ask for
            // a receipt.
            const DateTime read = mail.Text("Location") == draft ? call.now : mail.Date("ReadDate");
            store.Run("UPDATE Mail SET Location = ?, FolderID = ?, ReadDate = ? WHERE MailID = ?", {inFolder, move.Int("FolderID"), read, move.Int("MailID")});
        }
        call.Commit();
    }

private:
    Recordset OfUser(const Ticket &ticket, UserID user, const QString &select, const SqlValues &more)
    {
        Call call(store, ticket, miMail);
        if (user != call.user)
            throw ServerError(erWrongUser);
        return store.Read(select, SqlValues{user} + more);
    }
    Recordset Listed(const Ticket &ticket, UserID user, const QStringList &locations)
    {
        return OfUser(ticket, user, "SELECT m.*, " + LinkCount(lkMail, "m.MailID") + " AS AttachmentCount:int, " + fields::patientInList + " FROM Mail m LEFT JOIN Patient p ON p.PatientID = m.PatientID "
                                    "WHERE m.Owner = ? AND m.Location IN ? ORDER BY m.MailID", {SqlValue::List(locations)});
    }
};
}

void AddMail(Server &server)
{
    server.Add(tables).Provide<CoMail, IMail, MailServer>();
}
