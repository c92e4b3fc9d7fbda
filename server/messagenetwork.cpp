#include "server/messagenetwork.h"
#include "core/base/savefile.h"
#include "formats/messages/messagetext.h"
#include "formats/messages/zrkmessage.h"
#include "server/areas/documenttracking.h"
#include "server/areas/edkclient.h"
#include "server/areas/prescriptions/prescriptions.h"
#include "server/areas/sms.h"
#include "server/areas/talons.h"
#include "server/folderthread.h"
#include <fcntl.h>
#include <unistd.h>

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MessageNetwork)
};

constexpr char written[] = "Written", fetched[] = "Fetched", canceled[] = "Canceled", restored[] = "Restored";

// More than the copy of a large casebook with all its documents. Reading a file takes eight times its size, at every workstation that looks.
constexpr qint64 largestMessage = 250'000'000;

// The folders of the units that are on the network.
struct UnitFolders {
    explicit UnitFolders(Store &store) : root(SystemSetting(store, "Server").value("MessageFolder")), isOwn(root.isEmpty() && !store.Folder().isEmpty())
    {
        if (isOwn)
            root = store.Folder() + "/messages";
        if (!root.isEmpty())
            for (Recordset units = store.Read("SELECT UnitID, Eid FROM Unit WHERE Eid <> ''"); !units.Eof(); units.Next())
                if (const QString eid = units.Text("Eid"); !eid.contains('/') && !eid.startsWith('.'))
                    of[units.Get<UnitID>("UnitID")] = root + '/' + eid;
    }
    // A folder that the clinic has named is never made here: in place of a share that is missing at the moment, an empty one would tell that the
    // network has fetched all.
    void Make() const
    {
        if (isOwn)
            for (const QString &folder : of)
                for (const QString &path : {root, folder, folder + "/out", folder + "/in"})
                    QDir().mkdir(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }

    QString root;
    bool isOwn;
    QHash<UnitID, QString> of;
};

// A call that changes a Talon holds their name when it calls back a report, so whoever releases one takes the name before he locks the message.
void WaitForTalons(Store &store, int message)
{
    if (store.Value("SELECT 1 FROM MessageOut WHERE MsgOutID = ? AND MsgType = ?", {message, talonReportMessage}).isValid())
        store.Alone("Talons");
}

// A drug that is sent by itself waits on "To send" in each dosage, also in one that a colleague is storing at this moment.
void WaitForNewDosages(Store &store)
{
    store.Alone("Presc");
}

// What a message claimed that was canceled or refused can be corrected, and is claimed anew. What it answered waits again.
void ReleaseClaims(Store &store, int message)
{
    FollowAnswers(store, message);
    FollowSMS(store, message);
    ReleaseBills(store, message);
    ReleaseTalons(store, message);
}

void AddEvent(Store &store, int message, const char *code)
{
    store.Insert("MessageOutEvent", {{"MsgOutEventID", store.NextID("MsgOutEventID")}, {"MsgOutID", message}, {"Created", Now()}, {"Code", code}});
}

// False: it has left, or somebody has canceled it before.
bool Cancel(Store &store, int message)
{
    WaitForTalons(store, message);
    if (!store.Run("UPDATE MessageOut SET Canceled = 1 WHERE MsgOutID = ? AND Canceled = 0 AND AckRecv IS NULL", {message}))
        return false;
    AddEvent(store, message, canceled);
    if (!store.Value("SELECT FileID FROM MessageOut WHERE MsgOutID = ?", {message}).isValid())
        ReleaseClaims(store, message);
    return true;
}

// What a message told is with nobody, unless it leaves after all or a later one tells it (Ledger::IsToSend). What was corrected since it left is to be told anew. It
// also stands with who has sent it, unless somebody else is named. Answers the record.
DataRowID WaitToBeSent(Store &store, int message, UserDataID by = {}, QString description = Texts::tr("To %1"))
{
    const Ledger ledger(store, message);
    const Ledger::Message *const sent = ledger.Find(message);
    if (!sent || sent->tells.isEmpty())
        return {};
    const DataRowID record = ledger.Present(sent->record);
    const bool hasCome = sent->state == Ledger::HasCome;
    // A drug that was sent alone may have newer dosages by now. Nobody has them: each has a row of its own, for when the next one is deleted. So has the one that
    // was sent, unless the receiver has it as it stands.
    const bool isThere = hasCome && record > sent->record && sent->version == ledger.records.value(sent->record).version;
    const int first = sent->record.value + isThere;
    store.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy, AfterMsgOutID) SELECT r.DataRowID, ?, v.Created, ?, ? FROM DataRow r "
              "JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = 1 WHERE r.DataRowID IN ? AND r.DataRowID >= ? AND r.Deleted = 0 "
              "ON CONFLICT (DataRowID) DO UPDATE SET Description = excluded.Description, CreatedBy = COALESCE(NULLIF(?, 0), ToSend.CreatedBy), AfterMsgOutID = excluded.AfterMsgOutID "
              "WHERE ToSend.AfterMsgOutID < excluded.AfterMsgOutID",
              {description.replace("%1", sent->receiverName), by ? by : sent->by, hasCome ? message : message - 1,
               SqlValue::List(ledger.Dosages(sent->record)), first, by});
    return record;
}

// The receiver has the message, though it may have been called back. What was corrected since, or sent anew, stands on "To send", and does not leave unasked.
void HoldWhatIsNewer(Store &store, int message)
{
    const Ledger ledger(store, message);
    const Ledger::Message *const sent = ledger.Find(message);
    if (!sent)
        return;
    const QString byAnother = ledger.IsAlone(sent->record) ? Texts::tr("Previous version has been sent")
                                                           : Texts::tr("The former prescription has been sent");
    for (const Ledger::Message &next : ledger.messages)
        if (next.id > message && next.state == Ledger::Waits && ledger.Replaces(next, *sent) && Cancel(store, next.id))
            WaitToBeSent(store, next.id, {}, next.record == sent->record ? Texts::tr("To %1") : byAnother);
    // Last: the record stands with who has sent the correction. What was canceled here still counts in this ledger, for it stands there by itself.
    if (ledger.IsOutdated(*sent))
        WaitToBeSent(store, message);
}

// A folder "out". What is not found in it is not there: where the share itself is gone, it throws.
class OutFolder {
public:
    explicit OutFolder(const QString &unitFolder)
        : path_(unitFolder + "/out/"), handle_(open(QFile::encodeName(path_), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
    {
        if (handle_ < 0)
            throw Error(path_ + ": " + qt_error_string());
    }
    ~OutFolder() { close(handle_); }
    Q_DISABLE_COPY_MOVE(OutFolder)

    bool Move(const QString &from, const QString &to) const         // false: there is no such file
    {
        if (!renameat(handle_, QFile::encodeName(from), handle_, QFile::encodeName(to)))
            return true;
        if (errno != ENOENT)
            throw Error(path_ + from + ": " + qt_error_string());
        return false;
    }
    void Write(const QString &name, const QByteArray &text) const { SaveFile(path_ + name, text); }
    void Remove(const QString &name) const { QFile::remove(path_ + name); }

private:
    const QString path_;
    const int handle_;
};

// What becomes of a message follows from three facts of the store: FileID, the name of its file, while it has one; Canceled; and AckRecv, that the
// network has fetched it. Each file that is written has a name of its own, and goes one way:
//     .ID.NUMBER.part, written but not stored yet    ID.xml, offered to the network    .ID.NUMBER.back, called back
// It is removed only when the store does not name it any more. So a file that is nowhere has been fetched, wherever a program or a desk has stopped,
// and of two desks that move it one finds it.
struct Parcel {
    int message = 0;
    QString file, folder;
    bool isCanceled = false, isRefused = false;         // by the folder; its disk may be full

    QString Part() const { return QString(".%1.%2.part").arg(file).arg(message); }
    QString Offered() const { return file + ".xml"; }
    QString Back() const { return QString(".%1.%2.back").arg(file).arg(message); }

    // False: it waits, and the folder does not let it go.
    void Send(FolderThread &thread)
    {
        if (file.isEmpty() && !Write(thread))
            return;
        bool isThere = false, isBack = false;
        InFolder(thread, [&] {
            const OutFolder out(folder);
            const QString to = isCanceled ? Back() : Offered();
            isThere = out.Move(Part(), to) || out.Move(Offered(), to);
            isBack = isThere ? isCanceled : out.Move(Back(), Back());
        });
        if (isBack && isCanceled)
            TakeBack(thread);
        else if (!isThere && !isBack)
            thread.InStore(true, [&](Store &store) {
                WaitForNewDosages(store);           // it may have been called back since the outbox was read
                if (!store.Run("UPDATE MessageOut SET AckRecv = ? WHERE MsgOutID = ? AND FileID = ? AND AckRecv IS NULL", {Now(), message, file}))
                    return;
                AddEvent(store, message, fetched);
                if (store.Run("UPDATE MessageOut SET Canceled = 0 WHERE MsgOutID = ? AND Canceled = 1", {message}))         // it has left after all
                    FollowAnswers(store, message);
                if (!store.Value("SELECT AppAckError FROM MessageOut WHERE MsgOutID = ?", {message}).toBool())     // a refusal may have been read before
                    HoldWhatIsNewer(store, message);
            });
    }

private:
    void InFolder(FolderThread &thread, const std::function<void()> &work)
    {
        isRefused = true;
        thread.InFolder(work);
        isRefused = false;
    }
    // False: another desk was faster, or the message was canceled meanwhile.
    bool Write(FolderThread &thread)
    {
        const QString events = "(SELECT COUNT(*) FROM MessageOutEvent e WHERE e.MsgOutID = MessageOut.MsgOutID)";
        Recordset read;
        thread.InStore(false, [&](Store &store) { read = store.Read("SELECT Msg, " + events + " AS Events:int FROM MessageOut WHERE MsgOutID = ?", {message}); });
        file = QUuid::createUuid().toString().toUpper();
        InFolder(thread, [&] { OutFolder(folder).Write(Part(), read.Text("Msg").toUtf8()); });
        bool isFirst = false;
        thread.InStore(true, [&](Store &store) {
            // While this desk slept, the message may have been canceled, its file removed, and the message restored.
            isFirst = store.Run("UPDATE MessageOut SET FileID = ? WHERE MsgOutID = ? AND FileID IS NULL AND Canceled = 0 AND AckRecv IS NULL "
                                "AND " + events + " = ?", {file, message, read.Int("Events")});
            if (isFirst)
                AddEvent(store, message, written);
        });
        if (!isFirst)
            InFolder(thread, [&] { OutFolder(folder).Remove(Part()); });
        return isFirst;
    }
    void TakeBack(FolderThread &thread)
    {
        thread.InStore(true, [&](Store &store) {
            WaitForTalons(store, message);
            if (store.Run("UPDATE MessageOut SET FileID = NULL WHERE MsgOutID = ? AND FileID = ?", {message, file}))
                ReleaseClaims(store, message);
        });
        InFolder(thread, [&] { OutFolder(folder).Remove(Back()); });
    }
};

// A program that was stopped leaves copies of what patients are told. One that is only written may still be stored by a desk that sleeps, until its
// message has left in another file.
void RemoveLeftovers(FolderThread &thread, const QString &folder)
{
    QStringList names;
    thread.InFolder([&] { names = QDir(folder + "/out").entryList({".*.part*", ".*.back"}, QDir::Files | QDir::Hidden); });
    if (names.isEmpty())
        return;
    thread.InStore(false, [&](Store &store) {
        names.removeIf([&](const QString &name) {
            return !store.Value("SELECT 1 FROM MessageOut WHERE MsgOutID = ? AND (AckRecv IS NOT NULL OR ((? = 1 OR Canceled = 1) AND COALESCE(FileID, '') <> ?))",
                                {name.section('.', 2, 2).toInt(), name.endsWith(".back"), name.section('.', 1, 1)}).isValid();
        });
    });
    thread.InFolder([&] {
        for (const QString &name : std::as_const(names))
            OutFolder(folder).Remove(name);
    });
}

// What the lists show of a received file.
struct Arrival {
    Arrival(const QFileInfo &found, const QByteArray &bytes) : file(NameAndTime(found))
    {
        if (found.size() > largestMessage) {
            text = reason = Texts::tr("The file %1 is too large to be read (%2 MB). It lies in the message folder as %3.")
                                .arg(found.fileName()).arg(found.size() / 1'000'000).arg(file + asideEnding);
            return;
        }
        try {
            const TXMLDocument document = LoadXMLBytes(bytes);
            text = document.XML();
            const auto message = GetZRKMessage(document);
            const auto envelope = message.Envelope();
            id = envelope.Message().ID();
            from = envelope.FromSystem().ID();
            to = envelope.ToSystem().ID();
            fromName = envelope.FromSystem().Name();
            receiverName = message.Header().Receiver().Name();
            for (const TXMLItems &part : {TXMLItems(message, "Header"), TXMLItems(message.Header(), "Patient"), TXMLItems(message, "Body")})
                if (part.Count() > 1)               // all but the first, which can be about others, would be lost
                    throw Error(Texts::tr("The file holds more than one message."));
            const QString named = envelope.Message().Type();
            if (named.isEmpty())
                throw Error(Texts::tr("The envelope names no message type."));
            if (named == "ZRKReceipt") {
                const auto receipt = message.Body().ZRKReceipt();
                receiptFor = receipt.OrgMessageID().trimmed().toUpper();
                reportsError = receipt.HasChild("Error") && receipt.Error();
            }
            type = named;
        } catch (const Error &error) {
            if (text.isEmpty())
                text = QString::fromUtf8(bytes).replace(QChar(0), QChar::ReplacementCharacter);       // no store keeps that in a text
            reason = ParserReason(error.Text(), text).remove(QChar(0));
            id.clear();         // or the mended message, sent again under this id, would be taken for a repetition
            receiptFor.clear();
        }
    }

    // The time keeps two files apart that came under one name, and two workstations that set the same large file aside agree on it.
    static QString NameAndTime(const QFileInfo &found)
    {
        return found.fileName() + found.lastModified().toUTC().toString("'.'yyyyMMdd-HHmmss.zzz");
    }
    static constexpr char asideEnding[] = ".large";

    QString text, id, type, from, to, fromName, receiverName, receiptFor, reason, file;
    bool reportsError = false;
};

// The message of ours that a receipt answers; 0 unless the receipt comes from the system to which the message went.
int AnsweredMessage(Store &store, UnitID unit, const Arrival &arrival)
{
    if (arrival.receiptFor.isEmpty())
        return 0;
    const Recordset sent = store.Read("SELECT MsgOutID, Msg FROM MessageOut WHERE MsgID = ? AND UnitID = ?", {arrival.receiptFor, unit});
    return !sent.IsEmpty() && GetZRKMessage(LoadXMLText(sent.Text("Msg"))).Envelope().ToSystem().ID() == arrival.from ? sent.Int("MsgOutID") : 0;
}

void Receive(Store &store, UnitID unit, const Arrival &arrival)
{
    if (arrival.reportsError)
        WaitForNewDosages(store);
    store.Alone("Messages " + QString::number(unit.value));
    // The text is compared, too: a laboratory may send a corrected result under the number of the former one. What was rejected may be sent again, but
    // a file that the folder does not let go of has come only once.
    if (store.Value("SELECT 1 FROM MessageIn WHERE MsgID = ? AND FromEID = ? AND UnitID = ? AND Msg = ? AND (Status <> 'R' OR File = ?)",
                    {arrival.id, arrival.from, unit, arrival.text, arrival.file}).isValid())
        return;
    const int id = store.NextID("MsgInID"), answered = AnsweredMessage(store, unit, arrival);
    const AddressID sender(store.Value("SELECT AddressID FROM Address WHERE EID = ? AND EID <> ''", {arrival.from}).toInt());
    store.Insert("MessageIn", {{"MsgInID", id}, {"MsgID", arrival.id}, {"UnitID", unit}, {"Created", Now()}, {"MsgType", arrival.type},
                               {"Status", answered && !arrival.reportsError ? "P" : "U"}, {"Msg", arrival.text}, {"FromEID", arrival.from},
                               {"ToEID", arrival.to}, {"FromAddressID", sender}, {"FromSystemName", arrival.fromName},
                               {"ReceiverName", arrival.receiverName}, {"File", arrival.file}});
    if (arrival.type.isEmpty())
        AddInLog(store, id, {}, "XERR", arrival.reason);
    if (!answered)
        return;
    WaitForTalons(store, answered);
    store.Run("UPDATE MessageOut SET AppAckRecv = ?, AppAckError = ?, AppAckID = ? WHERE MsgOutID = ?", {Now(), arrival.reportsError, id, answered});
    if (!arrival.reportsError)
        return;
    WaitToBeSent(store, answered);
    ReleaseClaims(store, answered);
}

void ReceiveFrom(FolderThread &thread, UnitID unit, const QString &folder)
{
    QFileInfoList files;
    thread.InFolder([&] { files = QDir(folder).entryInfoList({"*.xml"}, QDir::Files | QDir::NoSymLinks, QDir::Time | QDir::Reversed); });
    for (const QFileInfo &found : files)
        FolderThread::Attempt([&] {
            const bool isTooLarge = found.size() > largestMessage;
            QFile file(found.filePath());
            QByteArray bytes;
            thread.InFolder([&] {
                if (!file.open(QFile::ReadOnly) || isTooLarge)
                    return;
                bytes = file.readAll();
                if (file.error() != QFile::NoError)
                    throw Error(found.filePath() + ": " + file.errorString());
            });
            if (!file.isOpen())
                return;             // another workstation was faster
            std::optional<Arrival> read;
            thread.InFolder([&] { read.emplace(found, bytes); });       // this can take long, too
            const Arrival &arrival = *read;
            thread.InStore(true, [&](Store &store) { Receive(store, unit, arrival); });
            thread.InFolder([&] {
                if (Arrival::NameAndTime(QFileInfo(found.filePath())) == arrival.file)         // the network may have put the next one there
                    isTooLarge ? file.rename(found.dir().filePath(arrival.file + Arrival::asideEnding)) : file.remove();
            });
        });
}

void Exchange(FolderThread &thread, const QSet<UnitID> &asked)
{
    std::optional<UnitFolders> folders;
    Recordset waiting;
    // Of what is to be called back, the last one comes first: what it has told, if it has left, no former one is still to tell.
    thread.InStore(false, [&](Store &store) {
        folders.emplace(store);
        waiting = store.Read("SELECT m.MsgOutID, m.UnitID, m.FileID, m.Canceled, COALESCE(p.MasterPatientID, p.PatientID) AS PersonID:int FROM MessageOut m "
                             "LEFT JOIN Patient p ON p.PatientID = m.PatientID WHERE m.AckRecv IS NULL AND (m.Canceled = 0 OR m.FileID IS NOT NULL) "
                             "ORDER BY m.Canceled DESC, m.MsgOutID * (1 - 2 * m.Canceled)" + QString(Store::allRows));
    });
    QSet<UnitID> units = asked;
    for (; !waiting.Eof(); waiting.Next())
        units << waiting.Get<UnitID>("UnitID");
    thread.InFolder([&] { folders->Make(); });
    QHash<UnitID, bool> answering;
    for (const UnitID unit : std::as_const(units)) {
        if (!folders->of.contains(unit))
            continue;
        bool &answers = answering[unit];
        thread.InFolder([&] {
            answers = std::ranges::all_of(std::array{"/out", "/in"}, [&](const char *name) {
                const QFileInfo found(folders->of[unit] + name);
                return found.isDir() && found.isReadable() && found.isWritable();       // a share in trouble can become one that is only read
            });
        });
        if (!answers)
            folders->of.remove(unit);
    }
    QSet<int> open;                 // persons about whom something is still to be called back: nothing newer leaves before
    for (waiting.First(); !waiting.Eof(); waiting.Next()) {
        const auto unit = waiting.Get<UnitID>("UnitID");
        Parcel parcel{waiting.Int("MsgOutID"), waiting.Text("FileID"), folders->of.value(unit), waiting.Bool("Canceled")};
        const int person = waiting.Int("PersonID");
        const bool isDone = !parcel.folder.isEmpty() && (parcel.isCanceled || !open.contains(person)) && FolderThread::Attempt([&] { parcel.Send(thread); });
        if (parcel.isRefused)
            answering[unit] = false;
        if (parcel.isCanceled && !isDone && person)
            open << person;
    }
    for (auto unit = answering.cbegin(); unit != answering.cend(); ++unit)
        thread.NoteAnswer(unit.key(), unit.value());
    for (const UnitID unit : asked)
        if (const QString folder = folders->of.value(unit); !folder.isEmpty()) {
            FolderThread::Attempt([&] { RemoveLeftovers(thread, folder); });
            ReceiveFrom(thread, unit, folder + "/in");
        }
}
}

void ExchangeMessages(Store &store, UnitID unit)
{
    if (!store.IsOpen())            // within a click, whose own messages leave when it has ended
        FolderThread::Of(store, Exchange).Exchange(unit);
}

void SendMessages(Store &store)
{
    ExchangeMessages(store, {});
}

DateTime FolderSilentSince(Store &store, UnitID unit)
{
    return FolderThread::Of(store, Exchange).SilentSince(unit);
}

QString WhatHasCome(const Ledger &ledger, const Ledger::Message &message)
{
    return message.state == Ledger::Refused ? Texts::tr("Refused by %1").arg(message.receiverName)
        : ledger.IsOutdated(message) ? Texts::tr("Previous version has been sent") : Texts::tr("This version has been sent");
}

void CallBack(Call &call, DataRowID record, Because why)
{
    for (Recordset waiting = call.store.Read("SELECT m.MsgOutID FROM MessageOut m WHERE m.AckRecv IS NULL AND m.Canceled = 0 AND m.MsgOutID IN "
                                             "(SELECT v.MsgOutID FROM SentVersion v WHERE v.DataRowID = ? UNION SELECT d.MsgOutID FROM Tells d WHERE d.ToldID = ?) "
                                             "ORDER BY m.MsgOutID", {record, why == Because::Changed ? record : DataRowID()}); !waiting.Eof(); waiting.Next())
        why == Because::GivenUp ? Withdraw(call, waiting.Int(0)) : SendLater(call, waiting.Int(0));
}

void SendLater(Call &call, int message)
{
    WaitToBeSent(call.store, message, call.userData);
    Withdraw(call, message);
}

void Withdraw(Call &call, int message)
{
    if (!Cancel(call.store, message))
        return;
    AddOutLog(call, message, "Stat", canceled);
    call.store.AfterCommit(SendMessages);
}

UserDataID ReleaseMessage(Call &call, int message)
{
    Store &store = call.store;
    const QString type = store.Value("SELECT MsgType FROM MessageOut WHERE MsgOutID = ? AND Canceled = 1 AND FileID IS NULL", {message}).toString();
    if (type.isEmpty())         // a colleague has restored it, or it is still to be called back
        return {};
    // A colleague who changes what the message tells has ended when this goes on, or begins when it is restored.
    if (const MedicationList *const drugs = MedicationListOf(type))
        call.Alone(drugs->entries);
    const Ledger before(store, message);
    if (const Ledger::Message *const sent = before.Find(message))
        store.Run("UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID = ?", {before.Present(sent->record)});
    if (type == collectiveBillMessage)
        throw Error(Texts::tr("A collective bill cannot be restored: its bills can be changed again. Make the collective bill of this period anew."));
    if (type == talonReportMessage)
        throw Error(Texts::tr("A Talon report cannot be restored: its Talons can be changed again. Send them anew."));
    const QString isOutdated = Texts::tr("This message cannot be restored: what it tells has been deleted, changed or sent anew since.");
    if (MedicationListOf(type)) {
        const DataRowID record = WaitToBeSent(store, message, call.userData);
        if (!Ledger(store, {record}).IsToSend(record))
            throw Error(isOutdated);
        return call.UserData(UserID(store.Value("SELECT OwnerID FROM DataRow WHERE DataRowID = ?", {record}).toInt()));
    }
    if (type == "ZRKAppointmentReminder") {         // the appointment may have been moved since, or the patient have another phone
        const QString text = store.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {message}).toString();
        const QString reminder = GetZRKMessage(LoadXMLText(text)).Body().ZRKAppointmentReminder().ID();
        if (store.Value("SELECT 1 FROM MessageOut WHERE MsgOutID > ? AND MsgType = ? AND Msg LIKE ?", {message, type, '%' + reminder + '%'}).isValid())
            throw Error(isOutdated);
    }
    const Ledger ledger(store, message);
    if (const Ledger::Message *const sent = ledger.Find(message); sent && (!ledger.Present(sent->record) || ledger.IsOutdated(*sent) || sent != &ledger.messages.back()))
        throw Error(isOutdated);
    if (!store.Run("UPDATE MessageOut SET Canceled = 0 WHERE MsgOutID = ? AND Canceled = 1 AND FileID IS NULL", {message}))
        return {};
    FollowAnswers(store, message);
    if (!FollowSMS(store, message) && type == smsMessage)
        throw Error(isOutdated);
    SendInvoiceAfterAll(store, message);
    AddEvent(store, message, restored);
    AddOutLog(call, message, "Stat", restored);
    store.AfterCommit(SendMessages);
    return {};
}

void AddInLog(Store &store, int message, UserDataID by, const QString &code, const QString &comment)
{
    store.Insert("MessageInLog", {{"MsgInLogID", store.NextID("MsgInLogID")}, {"MsgInID", message}, {"CreatedBy", by}, {"Created", Now()},
                                  {"Code", code}, {"Comment", WithoutCredentials(comment)}});
}

void AddOutLog(Call &call, int message, const QString &code, const QString &comment)
{
    call.store.Insert("MessageOutLog", {{"MsgOutLogID", call.store.NextID("MsgOutLogID")}, {"MsgOutID", message}, {"CreatedBy", call.userData},
                                        {"Created", call.now}, {"Code", code}, {"Comment", comment}});
}
