#include "server/messagenetwork.h"
#include "formats/messages/messagetext.h"
#include "formats/messages/zrkmessage.h"
#include "server/areas/edkclient.h"
#include "server/areas/prescriptions/prescriptions.h"
#include "server/areas/talons.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MessageNetwork)
};

constexpr char written[] = "Written", fetched[] = "Fetched", canceled[] = "Canceled", restored[] = "Restored";
constexpr char waiting[] = "m.AckRecv IS NULL AND m.Canceled = 0";

class Transaction {
public:
    Transaction(Store &store, Call::Kind kind) : store_(store) { store.Begin(kind == Call::Write); }
    ~Transaction() { store_.Rollback(); }
    Q_DISABLE_COPY_MOVE(Transaction)

private:
    Store &store_;
};

// More than the copy of a large casebook with all its documents. Reading a file takes eight times its size, at every workstation that looks.
constexpr qint64 largestMessage = 250'000'000;

// One workstation at a time moves the files of a unit.
QString LockOf(UnitID unit)
{
    return "Messages " + QString::number(unit.value);
}

// Empty when the unit is not on the network. On a clinic's own server the folders are made by whoever installs the network's program.
QString UnitFolder(Store &store, UnitID unit)
{
    const bool isLocal = !store.Folder().isEmpty();
    QString root = SystemSetting(store, "Server").value("MessageFolder"), own;
    if (root.isEmpty() && isLocal)
        root = store.Folder() + "/messages";
    if (root.isEmpty())
        return {};
    for (Recordset units = store.Read("SELECT UnitID, Eid FROM Unit WHERE (Active = 1 OR UnitID = ?) AND Eid <> ''", {unit}); !units.Eof(); units.Next()) {
        const QString eid = units.Text("Eid"), folder = root + '/' + eid;
        if (eid.contains('/') || eid.startsWith('.'))
            continue;
        if (isLocal)
            for (const QString &path : {root, folder, folder + "/out", folder + "/in"})
                QDir().mkdir(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        if (units.Get<UnitID>("UnitID") == unit)
            own = folder;
    }
    return own;
}

// What a message claimed that was canceled or refused can be corrected, and is claimed anew.
void ReleaseClaims(Store &store, int message)
{
    ReleaseBills(store, message);
    // Its name of Alone comes after that of the messages, and whoever calls back several would go on with those of another unit.
    if (store.Value("SELECT 1 FROM MessageOut WHERE MsgOutID = ? AND MsgType = ?", {message, talonReportMessage}).isValid())
        ReleaseTalons(store, message);
}

void AddEvent(Store &store, int message, const char *code)
{
    store.Insert("MessageOutEvent", {{"MsgOutEventID", store.NextID("MsgOutEventID")}, {"MsgOutID", message}, {"Created", Now()}, {"Code", code}});
}

// A message that is not sent yet, and its file. The message is stored as "Written" while the file still has a name that the network does
// not take, and the file gets such a name again before the message is stored as "Canceled": wherever the program stops, no message leaves
// twice, and none counts as sent that never left.
class Parcel {
public:
    Parcel(Store &store, const QString &unitFolder, int id) : store_(store), id_(id), folder_(unitFolder.isEmpty() ? QString() : unitFolder + "/out/")
    {
        const QString guid = store.Value(QString("SELECT m.MsgID FROM MessageOut m WHERE m.MsgOutID = ? AND ") + waiting, {id}).toString();
        waits = !guid.isEmpty();
        isWritten = store.Value("SELECT Code FROM MessageOutEvent WHERE MsgOutID = ? ORDER BY MsgOutEventID DESC LIMIT 1", {id}).toString() == written;
        file_ = folder_ + guid + ".xml";
        held_ = folder_ + '.' + guid + ".part";
    }

    bool waits, isWritten;

    bool CanLook() const        // a folder that cannot be read proves nothing
    {
        const QFileInfo folder(folder_);
        return !folder_.isEmpty() && folder.isDir() && folder.isReadable() && folder.isExecutable();
    }
    bool IsOffered() const { return QFile::exists(file_); }
    bool IsGone() const { return isWritten && !QFile::exists(held_) && !IsOffered() && CanLook(); }

    // Takes one step. True: call it again when this step is stored.
    bool Step()
    {
        if (!waits || !CanLook())
            return false;
        if (!isWritten) {
            Write();
            return true;
        }
        if (IsGone())
            NoteFetched();
        else
            QFile::rename(held_, file_);
        return false;
    }
    void NoteFetched()
    {
        AddEvent(store_, id_, fetched);
        store_.Run("UPDATE MessageOut SET AckRecv = ? WHERE MsgOutID = ?", {Now(), id_});
    }
    bool Hold() { return !isWritten || (CanLook() && (QFile::exists(held_) || QDir().rename(file_, held_))); }
    QString HeldFile() const { return folder_.isEmpty() ? QString() : held_; }

private:
    void Write()
    {
        const QByteArray text = store_.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {id_}).toString().toUtf8();
        QSaveFile file(held_);
        if (!file.open(QFile::WriteOnly) || file.write(text) != text.size() || !file.commit())
            throw Error(held_ + ": " + file.errorString());
        AddEvent(store_, id_, written);
    }

    Store &store_;
    const int id_;
    const QString folder_;
    QString file_, held_;
};

// What the lists show of a received file.
struct Arrival {
    explicit Arrival(const QFileInfo &tooLarge)
        : text(Texts::tr("The file %1 is too large to be read (%2 MB). It lies in the message folder as %3.")
                   .arg(tooLarge.fileName()).arg(tooLarge.size() / 1'000'000).arg(AsideName(tooLarge))), reason(text) {}
    explicit Arrival(const QByteArray &bytes)
    {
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

    // The time in the name keeps two large files apart that came under one name, and two workstations that set the same file aside agree on it.
    static QString AsideName(const QFileInfo &tooLarge)
    {
        return tooLarge.fileName() + tooLarge.lastModified().toUTC().toString("'.'yyyyMMdd-HHmmss'.large'");
    }

    QString text, id, type, from, to, fromName, receiverName, receiptFor, reason;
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
    const Transaction transaction(store, Call::Write);
    store.Alone(LockOf(unit));
    // The text is compared, too: a laboratory may send a corrected result under the number of the former one.
    if (store.Value("SELECT 1 FROM MessageIn WHERE MsgID = ? AND FromEID = ? AND UnitID = ? AND Msg = ?", {arrival.id, arrival.from, unit, arrival.text}).isValid())
        return;
    const int id = store.NextID("MsgInID"), answered = AnsweredMessage(store, unit, arrival);
    const AddressID sender(store.Value("SELECT AddressID FROM Address WHERE EID = ? AND EID <> ''", {arrival.from}).toInt());
    store.Insert("MessageIn", {{"MsgInID", id}, {"MsgID", arrival.id}, {"UnitID", unit}, {"Created", Now()}, {"MsgType", arrival.type},
                               {"Status", arrival.type.isEmpty() ? "R" : answered ? "P" : "U"}, {"Msg", arrival.text}, {"FromEID", arrival.from},
                               {"ToEID", arrival.to}, {"FromAddressID", sender}, {"FromSystemName", arrival.fromName},
                               {"ReceiverName", arrival.receiverName}});
    if (arrival.type.isEmpty())
        AddInLog(store, id, {}, "XERR", arrival.reason);
    if (answered)
        store.Run("UPDATE MessageOut SET AppAckRecv = ?, AppAckError = ?, AppAckID = ? WHERE MsgOutID = ?", {Now(), arrival.reportsError, id, answered});
    if (answered && arrival.reportsError)
        ReleaseClaims(store, answered);
    store.Commit();
}

// "told" is what all messages about the patient of one message (?) tell: the records that were sent and the drugs of forms, in the versions that
// were sent, and as version 0 the former dosages of a Drug. Drug is 0 for the record of a form, and -1 for a drug that is on no medication list.
QString WhatIsTold(const MedicationList *drugs)
{
    return "WITH RECURSIVE sent AS (SELECT s.MsgOutID, s.DataRowID, s.Version FROM MessageOut m CROSS JOIN Patient p CROSS JOIN Patient d CROSS JOIN DataRow r "
           "CROSS JOIN SentVersion s WHERE m.MsgOutID = ? AND p.PatientID = m.PatientID AND (d.PatientID IN (p.PatientID, p.MasterPatientID) "
           "OR d.MasterPatientID IN (p.PatientID, p.MasterPatientID)) AND r.PatientID = d.PatientID AND s.DataRowID = r.DataRowID), "
           "told(MsgOutID, DataRowID, Version, Drug) AS (SELECT g.MsgOutID, g.DataRowID, g.Version, " + QString(drugs && !drugs->lines ? "g.DataRowID" : "0")
           + " FROM sent g " + (drugs ? drugs->ToldDrugs() : QString()) + ") ";
}

// One file that cannot be moved does not hold up the others.
void Attempt(const std::function<void()> &work) noexcept
{
    try {
        work();
    } catch (const std::exception &error) {
        qWarning("Message network: %s", error.what());
    }
}
}

void ExchangeMessages(Store &store, UnitID unit) noexcept
{
    if (store.IsOpen())         // within a click, whose own messages leave when it has ended
        return;
    QString folder;
    QList<int> due;
    Attempt([&] {
        const Transaction transaction(store, Call::Read);
        if (folder = UnitFolder(store, unit); folder.isEmpty())
            return;
        Recordset rows = store.Read(QString("SELECT m.MsgOutID FROM MessageOut m WHERE m.UnitID = ? AND %1 ORDER BY m.MsgOutID").arg(waiting), {unit});
        for (; !rows.Eof(); rows.Next())
            if (const Parcel parcel(store, folder, rows.Int(0)); parcel.CanLook() && !(parcel.isWritten && parcel.IsOffered()))
                due << rows.Int(0);
    });
    for (const int id : due)
        Attempt([&] {
            for (bool more = true; more;) {
                const Transaction transaction(store, Call::Write);
                store.Alone(LockOf(unit));
                more = Parcel(store, folder, id).Step();
                store.Commit();
            }
        });
    if (folder.isEmpty())
        return;
    for (const QFileInfo &found : QDir(folder + "/in").entryInfoList({"*.xml"}, QDir::Files | QDir::NoSymLinks, QDir::Time | QDir::Reversed))
        Attempt([&] {
            if (found.size() > largestMessage) {
                Receive(store, unit, Arrival(found));
                QFile::rename(found.filePath(), found.dir().filePath(Arrival::AsideName(found)));
                return;
            }
            QFile file(found.filePath());
            if (!file.open(QFile::ReadOnly))
                return;         // another workstation was faster
            const QByteArray bytes = file.readAll();
            if (file.error() != QFile::NoError)
                throw Error(found.filePath() + ": " + file.errorString());
            Receive(store, unit, Arrival(bytes));
            file.remove();
        });
}

void WithdrawReplaced(Call &call, int message, const MedicationList &drugs)
{
    // "alike" is what both this message and a waiting one tell: the same form, or drugs in any dosage. Without a form that tells another drug as well the
    // patient could miss that one.
    for (Recordset others = call.store.Read("SELECT x.MsgOutID FROM MessageOut x WHERE x.MsgOutID IN (" + WhatIsTold(&drugs)
                                            + ", alike AS (SELECT DISTINCT o.MsgOutID, o.Drug FROM told t CROSS JOIN told o CROSS JOIN MessageOut m WHERE t.MsgOutID = ? "
                                            "AND o.DataRowID = t.DataRowID AND m.MsgOutID = o.MsgOutID AND m.MsgOutID <> t.MsgOutID AND " + waiting
                                            + ") SELECT a.MsgOutID FROM alike a WHERE a.Drug = 0 OR NOT EXISTS (SELECT 1 FROM told o WHERE o.MsgOutID = a.MsgOutID "
                                            "AND o.Drug <> 0 AND o.Drug NOT IN (SELECT b.Drug FROM alike b WHERE b.MsgOutID = a.MsgOutID))) ORDER BY x.UnitID, x.MsgOutID",
                                            {message, message}); !others.Eof(); others.Next())
        Withdraw(call, others.Int(0));          // out of reach: it leaves as well
}

void WithdrawMessage(Call &call, int message)
{
    if (!Withdraw(call, message))
        throw Error(Texts::tr("The message cannot be canceled now: its file in the message folder is out of reach."));
}

bool Withdraw(Call &call, int message)
{
    const UnitID unit(call.store.Value("SELECT UnitID FROM MessageOut WHERE MsgOutID = ?", {message}).toInt());
    call.Alone(LockOf(unit));
    Parcel parcel(call.store, UnitFolder(call.store, unit), message);
    if (!parcel.waits)
        return true;
    if (!parcel.Hold()) {
        const bool isGone = parcel.IsGone();
        if (isGone)
            parcel.NoteFetched();
        return isGone;
    }
    AddEvent(call.store, message, canceled);
    AddOutLog(call, message, "Stat", canceled);
    call.store.Run("UPDATE MessageOut SET Canceled = 1 WHERE MsgOutID = ?", {message});
    ReleaseClaims(call.store, message);
    call.store.AfterCommit([&store = call.store, unit, message, file = parcel.HeldFile()] {
        Attempt([&] {
            const Transaction transaction(store, Call::Write);
            store.Alone(LockOf(unit));
            if (!file.isEmpty() && !Parcel(store, {}, message).waits)       // unless a colleague has restored the message meanwhile
                QFile::remove(file);
        });
    });
    return true;
}

void ReleaseMessage(Call &call, int message)
{
    const QString type = call.store.Value("SELECT MsgType FROM MessageOut WHERE MsgOutID = ? AND Canceled = 1", {message}).toString();
    if (type.isEmpty())         // a colleague has restored it
        return;
    const MedicationList *const drugs = MedicationListOf(type);
    if (drugs)
        call.Alone(drugs->entries);
    // A colleague who changes what the message tells has ended when this goes on, or begins when it is restored.
    const char *const records = "(SELECT s.DataRowID FROM SentVersion s WHERE s.MsgOutID = ?)";
    call.store.Run(QString("UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID IN ") + records, {message});
    call.Alone(LockOf(call.unit));
    // A collective bill that was canceled by an earlier version of the program still has its bills, and can leave after all.
    if (type == collectiveBillMessage && !call.store.Value("SELECT 1 FROM EDkCollectiveBill c WHERE c.MsgOutID = ?", {message}).isValid())
        throw Error(Texts::tr("A collective bill cannot be restored: its bills can be changed again. Make the collective bill of this period anew."));
    if (type == talonReportMessage)
        throw Error(Texts::tr("A Talon report cannot be restored: its Talons can be changed again. Send them anew."));
    if (call.store.Value(WhatIsTold(drugs) + "SELECT 1 FROM told t CROSS JOIN DataRow q WHERE t.MsgOutID = ? AND t.Version > 0 AND q.DataRowID = t.DataRowID "
                         "AND (q.Deleted = 1 OR q.LastVersion > t.Version" + (drugs ? " OR " + drugs->HasNewDosage("q.DataRowID") : QString()) + ')',
                         {message, message}).isValid())
        throw Error(Texts::tr("This message cannot be restored: what it tells has been deleted or changed since."));
    // The patient could fetch the drug twice. A prescription that had left before this one was written is what the user has renewed or sent anew.
    if (drugs && call.store.Value(WhatIsTold(drugs) + "SELECT 1 FROM told t CROSS JOIN told o CROSS JOIN MessageOut n WHERE t.MsgOutID = ? "
                                  "AND o.DataRowID = t.DataRowID AND o.MsgOutID <> t.MsgOutID AND n.MsgOutID = o.MsgOutID AND n.Canceled = 0 AND n.AppAckError = 0 "
                                  "AND (n.AckRecv IS NULL OR (SELECT MAX(e.MsgOutEventID) FROM MessageOutEvent e WHERE e.MsgOutID = n.MsgOutID) "
                                  "> (SELECT MIN(e.MsgOutEventID) FROM MessageOutEvent e WHERE e.MsgOutID = t.MsgOutID))", {message, message}).isValid())
        throw Error(Texts::tr("This message cannot be restored: another one sends a drug that it tells. If it tells others as well, prescribe these anew."));
    if (!call.store.Run("UPDATE MessageOut SET Canceled = 0 WHERE MsgOutID = ? AND Canceled = 1", {message}))
        return;
    call.store.Run(QString("DELETE FROM ToSend WHERE DataRowID IN ") + records, {message});
    SendInvoiceAfterAll(call.store, message);
    AddEvent(call.store, message, restored);
    AddOutLog(call, message, "Stat", restored);
    call.store.AfterCommit([&store = call.store, unit = call.unit] { ExchangeMessages(store, unit); });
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
