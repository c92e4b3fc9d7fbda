#include "core/base/moduleid.h"
#include "core/facade/communication.h"
#include "core/facade/document.h"
#include "core/facade/drfacade.h"
#include "core/facade/drmsgout.h"
#include "core/facade/prescriptions/presc.h"
#include "core/facade/prescriptions/prescdk.h"
#include "core/facade/prescriptions/prescsv.h"
#include "formats/messages/messagetext.h"
#include "server/folderthread.h"
#include "server/messagenetwork.h"
#include "server/msgout.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/messagefolders.h"
#include "tests/support/pauseddesk.h"
#include "tests/support/run/run.h"
#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace {
const UnitID north(3);

struct Office : SampleClinic {
    MessageFolders network{*this};
    const Ticket anna = Open();
    const std::shared_ptr<ICommunication> messages = CoCommunication::CreateRemote("localhost");
    const std::shared_ptr<IDRMsgOut> sender = std::dynamic_pointer_cast<IDRMsgOut>(CoDocument::CreateRemote("localhost"));

    static QString Text(const char *type)
    {
        const auto message = NewZRKMessage();
        message.Body().Child(type).Child("Name").SetNodeText("Åter");
        return message.XML();
    }
    int Send(UnitID from = north)
    {
        return SendAlone(*this, anna, {MessageBody(Text("ZRKDocument")), from, AddressID(1), UserID(12), PatientID(515)});
    }
    int SendRecord(DataRowID row, const char *type = "ZRKDocument", UnitID from = north, int known = -1, AddressID pharmacy = AddressID(7))
    {
        const int version = Value("SELECT LastVersion FROM DataRow WHERE DataRowID = ?", {row}).toInt();
        return sender->SendVersion(anna, row, version, Text(type), type == QString("ZRKDocument") ? AddressID(1) : pharmacy, from, PatientID(515), UserID(12), 0, known);
    }
    void Change(int recordClass, DataRowID row, const std::function<void(DataRows &rows, const RecordClass &type, Recordset &row)> &work)
    {
        const RecordClass &type = server.Class(recordClass);
        Recordset loaded = Load(recordClass, row);
        Call call(store, anna, type.Module(), Call::Write);
        DataRows rows(call);
        work(rows, type, loaded);
        call.Commit();
    }
    void Correct(DataRowID warning)
    {
        Change(rcWarning, warning, [](DataRows &rows, const RecordClass &type, Recordset &row) {
            row.Set("Text", row.Text("Text") + ", krom");
            rows.Save(type, row);
        });
    }
    DataRowID WriteForm(int forms, DataRowID entry, DataRowID beside = {})
    {
        const RecordClass &type = server.Class(forms);
        Call call(store, anna, type.Module(), Call::Write);
        DataRows rows(call);
        Recordset form = rows.New(type, PatientID(515), CaseBookID(7), north);
        form.Set("DeliveryType", "E");
        QList<Recordset> lines = rows.Children(type, form);
        for (const DataRowID drug : {entry, beside})
            if (drug) {
                lines[0].Append();
                lines[0].Set("SortOrder", lines[0].RecordCount());
                lines[0].Set("PrescDataRowID", drug.value);
                CopyFieldValues(lines[0], rows.Get(server.Class(forms == rcPrescSVForm ? rcPrescSV : rcPrescDk), drug), {"Name", "Dosage"});
                lines[0].Post();
            }
        const DataRowID written = rows.Save(type, form, lines);
        call.Commit();
        return written;
    }
    // Sends a drug of the medication list, or a new form with it.
    int Prescribe(int forms, DataRowID entry, DataRowID beside = {})
    {
        return SendRecord(forms ? WriteForm(forms, entry, beside) : entry, MessageType(forms));
    }
    static const char *MessageType(int forms) { return forms == rcPrescSVForm ? "ZRKPrescriptionSv" : forms ? "ZRKPrescriptionDk" : "ZRKPrescriptionInt"; }
    QString File(int id) { return Value("SELECT FileID FROM MessageOut WHERE MsgOutID = ?", {id}).toString() + ".xml"; }
    void Refuse(int id)
    {
        const auto sent = GetZRKMessage(LoadXMLText(Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {id}).toString())).Envelope();
        network.Deliver(MessageFolders::Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>" + sent.Message().ID() + "</OrgMessageID>", {}, sent.ToSystem().ID()));
        Today();                        // which reads it
    }
    Recordset Sent(int id) { return messages->GetOutMessage(anna, id)[0]; }
    Recordset Today() { return messages->GetInbox(anna, Now(), Now(), "UPR"); }
    Recordset Newest()
    {
        Recordset rows = Today();
        rows.Last();
        return rows;
    }
};

constexpr struct {
    int entries, forms;
} prescriptions[] = {{rcPresc, 0}, {rcPrescSV, rcPrescSVForm}, {rcPrescDk, rcPrescDkSet}};

Operations Messages()
{
    using I = ICommunication;
    Operations all;
    all.Add<I>(miCommunication, &I::GetInbox, &I::AddInMessageComment, &I::GetInMessageInfo, &I::GetInMessages, &I::SetInMessageStatus,
               &I::AddInMessageLog, &I::GetOutbox, &I::GetOutMessage, &I::GetOutMessageInfo,
               &I::GetReceiverUserID, &I::GetDataRowInfo, &I::GetOwnRowsToSend, &I::GetRowsToSendForOthers, &I::GetOutboxSummary,
               &I::CancelOutMessage, &I::RestoreOutMessage, &I::GetFolderSilence, &I::GetInboxSummary, &I::MarkImported);
    all.Add<I>(0, &I::GetOrigin, &I::ReturnMessage);
    return all;
}
}

class TestMessageServer : public QObject {
    Q_OBJECT

private slots:
    void rights()
    {
        QCOMPARE(UnguardedOperations(Messages), "");
        const auto hide = [](SampleClinic &clinic) {
            const QList<DataRowID> rows = AddHiddenRecords(clinic, {rcWarning}, {{"Text", "Hidden"}});
            for (const DataRowID row : rows)
                clinic.Run("INSERT INTO ToSend (DataRowID, CreatedBy) VALUES (?, 100018)", {row});
            return rows;
        };
        QCOMPARE(LeakingOperations(Messages, hide), "");

        // Bo works at both units, but sees the messages of the one where he is logged in.
        Office office;
        ICommunication &m = *office.messages;
        const Ticket bo = office.Open(13, 4);
        const QList<std::function<void()>> foreign{
            [&] { m.GetInMessages(bo, {1401}); }, [&] { m.GetInMessageInfo(bo, 1401); },
            [&] { m.AddInMessageComment(bo, 1401, "x"); }, [&] { m.AddInMessageLog(bo, 1401, "DRID", "1"); }, [&] { m.SetInMessageStatus(bo, 1401, "R"); },
            [&] { m.GetOutMessage(bo, 1401); }, [&] { m.GetOutMessageInfo(bo, 1401); }, [&] { m.CancelOutMessage(bo, 1401); },
            [&] { m.RestoreOutMessage(bo, 1401); }, [&] { m.MarkImported(bo, 1401, "U", 0); }};
        for (const auto &work : foreign)
            QCOMPARE(ErrorOf(work), erNoAccessToUnit);
    }

    void aMessageLeavesOnceAndCanBeHeldUntilThen()
    {
        Office office;
        const int id = office.Send();
        QCOMPARE(office.network.Out().entryList(QDir::Files | QDir::Hidden), QStringList(office.File(id)));
        QCOMPARE(office.messages->GetOutboxSummary(office.anna).Int("NotSentUser"), 1);
        office.messages->CancelOutMessage(office.anna, id);
        QVERIFY(office.Sent(id).IsNull("AckRecv"));
        QCOMPARE(office.network.Waiting(), 0);
        QVERIFY(office.messages->GetOutboxSummary(office.anna).IsEmpty());
        office.messages->RestoreOutMessage(office.anna, id);

        // Out of reach is not fetched. Whether it could be called back is known later, and nothing newer of this patient leaves before.
        QVERIFY(office.network.SetSilent(true) && office.Sent(id).IsNull("AckRecv"));
        QCOMPARE(office.messages->GetFolderSilence(office.anna), Now());
        office.messages->CancelOutMessage(office.anna, id);
        const int later = office.Send();
        QCOMPARE(office.messages->GetOutboxSummary(office.anna).Int("NotSentTotal"), 2);
        office.messages->RestoreOutMessage(office.anna, id);            // is not known to be canceled
        QVERIFY(office.network.SetSilent(false));

        QCOMPARE(QString::fromUtf8(office.network.Fetch()), office.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {id}).toString());
        QVERIFY(office.Sent(later).IsNull("AckRecv") && office.messages->GetFolderSilence(office.anna).IsEmpty());
        QCOMPARE(office.Value("SELECT Canceled FROM MessageOut WHERE MsgOutID = ?", {id}).toInt(), 0);
        QCOMPARE(office.Sent(id).Date("AckRecv"), Now());
        QVERIFY(office.Sent(later).IsNull("AckRecv"));
        QCOMPARE(office.network.Waiting(), 1);

        // It can be read, but takes nothing, as on a full disk.
        const QString back = '.' + office.File(later).replace("xml", QString::number(later) + ".back");
        QVERIFY(office.network.Out().mkpath(back + "/full"));
        office.messages->CancelOutMessage(office.anna, later);
        QCOMPARE(office.messages->GetFolderSilence(office.anna), Now());
        QVERIFY(QDir(office.network.Out().filePath(back)).removeRecursively());
        office.Today();
        QVERIFY(office.messages->GetFolderSilence(office.anna).IsEmpty());
        QCOMPARE(office.network.Waiting(), 0);
    }

    // Wherever a desk stops, and whatever another one does meanwhile
    void aMessageThatWasLeftHalfWayLeavesOnce()
    {
        Office office;
        const QDir out = office.network.Out();
        const auto name = [&](int id, const char *end) { return '.' + office.File(id).replace("xml", QString::number(id) + end); };
        const int offered = office.Send(), stopped = office.Send();
        QVERIFY(QFile::rename(out.filePath(office.File(offered)), out.filePath(name(offered, ".part"))));           // stopped before it was offered
        office.Run("UPDATE MessageOut SET Canceled = 1 WHERE MsgOutID = ?", {stopped});
        QVERIFY(QFile::rename(out.filePath(office.File(stopped)), out.filePath(name(stopped, ".back"))));           // before it was noted as called back
        QVERIFY(office.Sent(offered).IsNull("AckRecv") && office.Sent(stopped).IsNull("AckRecv"));
        QCOMPARE(out.entryList(QDir::Files | QDir::Hidden), QStringList(office.File(offered)));
        QVERIFY(office.Value("SELECT FileID FROM MessageOut WHERE MsgOutID = ?", {stopped}).isNull());

        // Copies that nobody needs any more. What is only written may be about to be stored at another desk.
        const QString written = QString(".NEW.%1.part").arg(offered);
        for (const QString &left : {written, written + ".Xy12ab", QString(".OLD.%1.back").arg(stopped), QString(".NEW.%1.part").arg(stopped)})
            QVERIFY(QFile(out.filePath(left)).open(QFile::WriteOnly));
        office.Today();
        QCOMPARE(office.network.Waiting(), 3);
        office.network.Fetch();
        office.Today();
        QCOMPARE(office.network.Waiting(), 0);

        // Several desks write, offer and call back the same messages at once.
        QList<int> messages;
        std::vector<std::future<void>> desks;
        for (int desk = 0; desk < 3; ++desk)
            desks.push_back(std::async(std::launch::async, [&] {
                const auto own = office.copy.Open();
                for (int round = 0; round < 20; ++round)
                    ExchangeMessages(*own, north);
            }));
        int fetched = 0;
        for (int i = 0; i < 20; ++i) {
            messages << office.Send();
            if (i % 3 == 1)
                office.messages->CancelOutMessage(office.anna, messages.last());
            if (i % 6 == 1)
                office.messages->RestoreOutMessage(office.anna, messages.last());
            if (i % 4 == 0)
                fetched += !office.network.Fetch().isEmpty();
        }
        for (std::future<void> &desk : desks)
            desk.get();
        office.Sent(offered);
        const int left = office.Value("SELECT COUNT(*) FROM MessageOut WHERE AckRecv IS NOT NULL AND MsgOutID >= ?", {messages[0]}).toInt();
        QCOMPARE(left, fetched);
        QCOMPARE(office.network.Waiting(), office.Value("SELECT COUNT(*) FROM MessageOut WHERE AckRecv IS NULL AND Canceled = 0").toInt());
    }

    void theNextMessageOfTheSameNameIsReadToo()
    {
        Office office;
        const auto deliver = [file = office.network.In().filePath("answer.xml")] {
            QThread::msleep(20);
            QFile answer(file);
            QVERIFY(answer.open(QFile::WriteOnly) && answer.write(MessageFolders::Message("ZRKDocument", {})) > 0);
        };
        deliver();
        const auto desk = office.copy.Open();
        desk->onNewStatement = [&](Store &, const QString &statement, const SqlValues &, const Store::Origin &) {
            if (statement.startsWith("INSERT INTO MessageIn "))
                deliver();              // while the first one is being stored
        };
        const int before = office.Today().RecordCount();
        deliver();
        ExchangeMessages(*desk, north);
        QCOMPARE(office.Today().RecordCount(), before + 2);
        const DateTime yesterday = Now().AddDays(-1);
        QCOMPARE(office.messages->GetInbox(office.anna, yesterday, yesterday, "U").RecordCount(), office.messages->GetInbox(office.anna, Now(), Now(), "U").RecordCount());
    }

    void aFolderThatHangsStopsNobody()
    {
        Office office;
        const DataRowID row = office.Add(rcWarning, {{"Text", "Nickel"}}, 515);
        const int before = office.SendRecord(row);
        office.network.Deliver(MessageFolders::Message("ZRKDocument", {}));
        const int hanging = open(QFile::encodeName(office.network.In().filePath(office.network.In().entryList(QDir::Files)[0])), O_RDWR | O_CLOEXEC);
        signal(SIGIO, SIG_IGN);
        QCOMPARE(fcntl(hanging, F_SETLEASE, F_WRLCK), 0);       // who opens the file waits until this is taken back
        const QScopedValueRollback patience(FolderThread::patience, std::chrono::milliseconds(2000));
        QElapsedTimer time;
        time.start();
        const auto look = [&] {
            office.Today();
            office.messages->GetOutboxSummary(office.anna);
        };
        look();
        QVERIFY(time.elapsed() < 2500);
        QCOMPARE(office.messages->GetFolderSilence(office.anna), Now());
        time.start();
        const Ticket siv = office.Open(15);
        for (int i = 0; i < 10; ++i)
            look();
        office.messages->CancelOutMessage(office.anna, before);
        const int later = office.Send();
        QVERIFY2(time.elapsed() < 1500, qPrintable(QString::number(time.elapsed())));
        QCOMPARE(office.network.Waiting(), 1);
        time.start();
        {
            const auto desk = office.copy.Open();
            ExchangeMessages(*desk, north);
        }           // ends while its folder hangs, too
        QVERIFY2(time.elapsed() < 2500, qPrintable(QString::number(time.elapsed())));
        fcntl(hanging, F_SETLEASE, F_UNLCK);
        close(hanging);
        FolderThread::patience = std::chrono::seconds(20);
        look();
        QCOMPARE(office.network.Out().entryList(QDir::Files | QDir::Hidden), QStringList(office.File(later)));
        QVERIFY(office.messages->GetFolderSilence(office.anna).IsEmpty());
    }

    void aFileThatTakesLongToReadStopsNobody()
    {
        Office office;
        const int before = office.Today().RecordCount();
        office.network.Deliver(MessageFolders::Message("ZRKDocument", {}).replace("</ZRKMessage>", QByteArray("<a/>").repeated(1'000'000) + "</ZRKMessage>"));
        const QScopedValueRollback patience(FolderThread::patience, std::chrono::milliseconds(200));
        QElapsedTimer time;
        time.start();
        office.Today();
        QVERIFY(!office.messages->GetFolderSilence(office.anna).IsEmpty());
        {
            const auto desk = office.copy.Open();
            ExchangeMessages(*desk, north);
        }
        QVERIFY2(time.elapsed() < 1000, qPrintable(QString::number(time.elapsed())));
        QTRY_COMPARE_WITH_TIMEOUT(office.Today().RecordCount(), before + 1, 60000);
        QVERIFY(office.messages->GetFolderSilence(office.anna).IsEmpty());
    }

    // The network could take what was stopped, until somebody happens to look.
    void whatIsToBeCalledBackDoesNotWaitForTheNextClick()
    {
        Office office;
        const int id = office.Send();
        const QScopedValueRollback patience(FolderThread::patience, std::chrono::milliseconds(100));
        QVERIFY(office.network.SetSilent(true));
        office.messages->CancelOutMessage(office.anna, id);
        QVERIFY(office.network.SetSilent(false));
        QTRY_COMPARE(office.network.Waiting(), 0);
    }

    void whoSentTheCorrectionFindsItOnHisList()
    {
        Office office;
        const Ticket karin = office.Login("karin");
        const DataRowID row = office.Add(rcWarning, {{"Text", "Nickel"}}, 515);
        office.SendRecord(row);
        QVERIFY(office.network.SetSilent(true));
        office.Correct(row);
        QVERIFY(office.sender->SendVersion(karin, row, 2, Office::Text("ZRKDocument"), AddressID(1), north, PatientID(515), UserID(12), 0, -1));
        QVERIFY(!office.network.Fetch().isEmpty());
        QVERIFY(office.network.SetSilent(false));
        office.Today();
        QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).RecordCount(), 1);
        QCOMPARE(office.messages->GetOwnRowsToSend(karin).RecordCount(), 1);
    }

    // Else it would wait until he is at the other unit again, and his list say that there is nothing.
    void whatWaitsAtHisOtherUnitIsOnHisListToo()
    {
        Office office;
        const DataRowID row = office.Add(rcWarning, {{"Text", "Nickel"}}, 515);
        office.sender->SetToSend(office.anna, row, "Not sent yet");
        office.Run("INSERT INTO UserUnit (UserID, UnitID) VALUES (12, 4)");
        const Ticket south = office.Open(12, 4);
        QCOMPARE(office.messages->GetOwnRowsToSend(south).Get<DataRowID>("DataRowID"), row);
        QVERIFY(office.sender->SendVersion(south, row, 1, Office::Text("ZRKDocument"), AddressID(1), north, PatientID(515), UserID(12), 0, -1));
        QVERIFY(!office.network.Fetch().isEmpty() && office.messages->GetOwnRowsToSend(south).IsEmpty());
    }

    void whatIsDeletedDoesNotLeave()
    {
        Office office;
        office.Run("INSERT INTO UserUnit (UserID, UnitID) VALUES (12, 4)");
        const DataRowID row = office.Add(rcWarning, {{"Text", "Nickel"}}, 515);
        QList<int> messages;
        for (const UnitID unit : {UnitID(4), north, UnitID(4)}) {
            messages << office.SendRecord(row, "ZRKDocument", unit);
            if (messages.size() == 1)
                office.network.Fetch(MessageFolders::south);
        }
        const int other = office.Send();
        Recordset rows = office.Load(rcWarning, row);
        rows.Delete();
        // By a colleague who is logged in at another unit
        const auto warnings = CreateDataRowFacade("{91E21717-56A3-4135-8498-ED7F69027940}", "localhost");
        warnings->SaveDataRows(office.Open(13, 4), rows);
        QCOMPARE(office.network.Out().entryList(QDir::Files | QDir::Hidden), QStringList(office.File(other)));
        QCOMPARE(office.network.Waiting(MessageFolders::south), 0);
        QCOMPARE(office.Value("SELECT COUNT(*) FROM MessageOut WHERE Canceled = 1 AND MsgOutID IN ?", {SqlValue::List(messages)}).toInt(), 2);
        QVERIFY(!office.Value("SELECT AckRecv FROM MessageOut WHERE MsgOutID = ?", {messages[0]}).isNull());        // that one had left
        QVERIFY_THROWS_EXCEPTION(Error, office.messages->RestoreOutMessage(office.anna, messages[1]));
        QCOMPARE(office.Value("SELECT Canceled FROM MessageOut WHERE MsgOutID = ?", {messages[1]}).toInt(), 1);
    }

    void aCorrectionLeavesInPlaceOfWhatStillWaits()
    {
        Office office;
        const DataRowID row = office.Add(rcWarning, {{"Text", "Nickel"}}, 515);
        QList<int> messages;
        const auto send = [&] { messages << office.SendRecord(row); };
        const auto sendFromList = [&] { messages << office.SendRecord(row, "ZRKDocument", north, office.messages->GetOwnRowsToSend(office.anna).Int("MsgOutID")); };
        const auto correct = [&] { office.Correct(row); };
        const auto waiting = [&] { return office.network.Out().entryList(QDir::Files | QDir::Hidden); };
        send();
        office.network.Fetch();
        correct();
        QCOMPARE(office.SendRecord(row, "ZRKDocument", north, 0), 0);         // who has corrected it did not know that it had been fetched
        QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Text("Description"), "Previous version has been sent");
        sendFromList();
        send();             // once more, as it is
        QVERIFY(office.Sent(messages[0]).Date("AckRecv") == Now() && waiting().size() == 1);
        correct();
        send();
        QCOMPARE(waiting(), QStringList(office.File(messages[3])));

        // Out of reach it may be fetched. Then the receiver has a version that nobody knew of when the next one was sent.
        for (const auto &[isFetched, isCorrected] : {std::pair(false, true), {true, false}, {true, true}}) {
            if (isFetched)
                send();
            QVERIFY(office.network.SetSilent(true));
            if (isCorrected)
                correct();
            QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Text("Description"), isCorrected ? "Previous version has been sent" : "");
            send();
            QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty() && isFetched == !(isFetched ? office.network.Fetch() : QByteArray()).isEmpty());
            QVERIFY(office.network.SetSilent(false) && office.Sent(messages.last()).IsNull("AckRecv"));
            QCOMPARE(waiting(), isFetched ? QStringList() : QStringList(office.File(messages.last())));
            QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Text("Description"), !isFetched ? "" : isCorrected ? "Previous version has been sent" : "This version has been sent");
        }
        send();             // by who has read that
        QCOMPARE(waiting(), QStringList(office.File(messages.last())));

        // Who takes it off the list meanwhile believes that nobody gets it.
        QVERIFY(office.network.SetSilent(true));
        correct();
        office.sender->SetToSend(office.anna, row, {});
        QVERIFY(!office.network.Fetch().isEmpty() && office.network.SetSilent(false) && !office.Sent(messages.last()).IsNull("AckRecv"));
        QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Text("Description"), "Previous version has been sent");
        sendFromList();

        // What the list says is true of the version that stands there now.
        QVERIFY(!office.network.Fetch().isEmpty() && !office.Sent(messages.last()).IsNull("AckRecv"));
        const auto queue = [&](const char *receiver) {
            office.sender->SetToSend(office.anna, row, receiver);
            return office.messages->GetOwnRowsToSend(office.anna).Text("Description");
        };
        QCOMPARE(queue("To City Clinic"), "This version has been sent");
        correct();
        QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Text("Description"), "Previous version has been sent");
        sendFromList();
        const QString sent = GetZRKMessage(LoadXMLBytes(office.network.Fetch())).Envelope().Message().ID();
        office.network.Deliver(MessageFolders::Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>" + sent + "</OrgMessageID>"));
        office.messages->GetInbox(office.anna, Now(), Now(), "U");
        correct();
        QCOMPARE(queue("To City Clinic"), "Refused by City Clinic");
        sendFromList();

        // A store that fails does, and says why.
        office.Run("INSERT INTO MessageOutLog (MsgOutLogID, MsgOutID) SELECT MAX(MsgOutLogID) + 1, MAX(MsgOutID) FROM MessageOutLog");
        QVERIFY_THROWS_EXCEPTION(FacadeError, send());
    }

    // A waiting prescription says what the medication list says, or does not leave. What is still to be told stands on "To send".
    void whatIsChangedDoesNotLeaveAsItWas()
    {
        for (const auto &[entries, forms] : prescriptions)
            for (const char *const change : {"Comment", "Edit", "Change dosage", "Discontinue", "Delete"})
                for (const auto &[hasLeft, isKnown] : {std::pair(false, true), {true, false}, {true, true}})
                    for (const bool hasOther : {false, true}) {
                        if (hasOther && !forms)
                            continue;
                        Office office;
                        const auto add = [&](const char *dosage, DataRowID former = {}) {
                            return office.Add(entries, {{"Name", "Penprov"}, {"Dosage", dosage}, {"ChangesDataRowID", former ? former.value : QVariant()}}, 515);
                        };
                        const DataRowID entry = add("1x1"), other = add("1x2");
                        const int message = office.Prescribe(forms, entry, hasOther ? other : DataRowID());
                        const auto stop = [&](DataRowID drug) {
                            office.Change(entries, drug, [&](DataRows &rows, const RecordClass &type, Recordset &row) {
                                if (*change == 'D' && change[1] == 'i')
                                    return rows.Cancel(type, drug, 1, UserID(12), Now(), {});
                                *change == 'C' ? row.Set("Comment", "Ring") : *change == 'E' ? row.Set("Dosage", "1x3") : row.Delete();
                                rows.Save(type, row);
                            });
                        };
                        if (hasLeft)
                            office.network.Fetch();
                        if (isKnown)
                            office.Sent(message);
                        change == QString("Change dosage") ? void(add("1x3", entry)) : stop(entry);
                        const QString place = QString("%1 %2 %3 %4 %5").arg(entries).arg(change).arg(hasLeft).arg(isKnown).arg(hasOther);
                        const bool goesOn = forms && change == QString("Comment"), isCorrected = !goesOn && *change != 'D';
                        const bool isTaken = *change != 'D' || hasOther;
                        const bool waits = hasLeft ? isCorrected && !isKnown : !goesOn && isTaken;
                        QVERIFY2(office.network.Waiting() == (!hasLeft && goesOn), qPrintable(place));
                        QCOMPARE(office.Sent(message).IsNull("AckRecv"), !hasLeft);
                        const QString listed = office.messages->GetOwnRowsToSend(office.anna).Text("Description");
                        QVERIFY2(waits == !listed.isEmpty() && (!hasLeft || !waits || listed == "Previous version has been sent"), qPrintable(place + listed));
                        if (hasOther && !hasLeft && *change == 'D') {           // nothing is left to be told
                            stop(other);
                            QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty());
                        }
                    }
    }

    // The pharmacy knows nothing of comments: if the form stood on "To send" again, the patient could fetch the drug twice.
    void aCommentCorrectsNoPrescription()
    {
        for (const auto &[entries, forms] : prescriptions)
            for (const char *const field : {"Comment", "Dosage"}) {
                if (!forms)
                    continue;
                Office office;
                const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515), other = office.Add(entries, {{"Name", "Kodprov"}}, 515);
                const int message = office.Prescribe(forms, drug, other);
                QVERIFY(office.network.SetSilent(true));
                office.Change(entries, drug, [&](DataRows &rows, const RecordClass &type, Recordset &row) {
                    row.Set(field, "1x3");
                    rows.Save(type, row);
                });
                office.Change(entries, other, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Cancel(type, other, 1, UserID(12), Now(), {}); });
                QVERIFY(!office.network.Fetch().isEmpty() && office.network.SetSilent(false) && !office.Sent(message).IsNull("AckRecv"));
                const auto listed = [&] { return office.messages->GetOwnRowsToSend(office.anna).RecordCount(); };
                QCOMPARE(listed(), *field == 'D' ? 1 : 0);
                office.Add(entries, {{"Name", "Penprov"}, {"Dosage", "1x4"}, {"ChangesDataRowID", drug.value}}, 515);         // by who knows what the pharmacy has
                QCOMPARE(listed(), *field == 'D' ? 1 : 0);
            }
    }

    // The pharmacy has the form, and Penprov is to go out otherwise, when the other drug ends.
    void howADrugIsDeliveredIsStillToBeSent()
    {
        for (const auto &[field, value] : {std::pair("DeliveryCode", QVariant("P")), {"DeliveryLocationType", "O"}, {"DoseSchemeCopy", true}}) {
            Office office;
            const DataRowID drug = office.Add(rcPrescDk, {{"Name", "Penprov"}}, 515), other = office.Add(rcPrescDk, {{"Name", "Kodprov"}}, 515);
            const DataRowID form = office.WriteForm(rcPrescDkSet, drug, other);
            office.SendRecord(form, Office::MessageType(rcPrescDkSet));
            QVERIFY(!office.network.Fetch().isEmpty());
            office.Change(rcPrescDkSet, form, [&](DataRows &rows, const RecordClass &type, Recordset &row) {
                const QList<Recordset> lines = rows.Children(type, row);
                row.Set(field, value);
                rows.Save(type, row, lines);
            });
            office.sender->SetToSend(office.anna, form, "Prescription");
            office.Change(rcPrescDk, other, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Cancel(type, other, 1, UserID(12), Now(), {}); });
            QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Text("Open"), "Penprov");
        }
    }

    // The dosage reads as before, but the drug was the wrong one.
    void whatWaitsIsNamedAsTheListHasItNow()
    {
        for (const auto &[entries, forms] : prescriptions) {
            Office office;
            const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515);
            const int message = office.Prescribe(forms, drug, drug);
            office.Change(entries, drug, [&](DataRows &rows, const RecordClass &type, Recordset &row) {
                row.Set("Name", "Kodprov");
                rows.Save(type, row);
            });
            QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Text("Open"), "Kodprov");
            const DataRowID record(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt());
            if (forms)
                QVERIFY_THROWS_EXCEPTION(Error, office.SendRecord(record, Office::MessageType(forms)));
        }
    }

    // An older entry has the tick alone, and its form the words.
    void aDrugThatIsTakenDailyNowDoesNotLeaveAsOneForWhenItIsNecessary()
    {
        Office office;
        const DataRowID drug = office.Add(rcPrescSV, {{"Name", "Penprov"}, {"Dosage", "1x1"}, {"WhenNecessary", true}}, 515);
        office.Prescribe(rcPrescSVForm, drug);
        QCOMPARE(office.network.Waiting(), 1);
        office.Change(rcPrescSV, drug, [&](DataRows &rows, const RecordClass &type, Recordset &row) {
            row.Set("WhenNecessary", false);
            rows.Save(type, row);
        });
        QCOMPARE(office.network.Waiting(), 0);

        // The pharmacy goes on with one for when it is necessary, though the dosage reads the same. A plain renewal has nothing beside it.
        for (const auto &[entries, forms, isDaily] : {std::tuple(rcPresc, 0, true), {rcPresc, 0, false}, {rcPrescSV, rcPrescSVForm, false}}) {
            QVariantMap entry{{"Name", "Kodprov"}, {"Dosage", "1x1"}, {"WhenNecessary", true}};
            const DataRowID former = office.Add(entries, entry, 515);
            office.Prescribe(forms, former);
            office.network.Fetch();
            office.Today();
            entry.insert({{"WhenNecessary", !isDaily}, {"ChangesDataRowID", former.value}});
            const int message = office.Prescribe(forms, office.Add(entries, entry, 515));
            office.network.Fetch();
            const DataRowID sent(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt());
            QCOMPARE(office.sender->GetSentVersions(office.anna, sent).former.there.join('\n'), isDaily ? "Kodprov (2024-06-15, Apoteket Norr, 1x1 when necessary)" : "");
        }

        // Nor is it another dose when the list has got the words since.
        const DataRowID worded = office.Add(rcPrescSV, {{"Name", "Penprov"}, {"Dosage", "1x1"}, {"WhenNecessary", true}}, 515);
        office.Prescribe(rcPrescSVForm, worded);
        office.network.Fetch();
        office.Today();
        office.Change(rcPrescSV, worded, [&](DataRows &rows, const RecordClass &type, Recordset &row) {
            row.Set("Dosage", TellWhenNecessary("1x1", true));
            rows.Save(type, row);
        });
        const auto former = [&] { return office.sender->GetSentDrug(office.anna, worded).former.there.join('\n'); };
        QCOMPARE(former(), "");

        // Whoever telephones the pharmacy says it, though the short dosage of the form leaves it out.
        office.Run("UPDATE PrescSVFormLine SET ShortDosage = '1x1', Dosage = ? WHERE PrescDataRowID = ?", {TellWhenNecessary("1x1", true), worded});
        office.Change(rcPrescSV, worded, [&](DataRows &rows, const RecordClass &type, Recordset &row) {
            row.Set("Dosage", "1x2");
            rows.Save(type, row);
        });
        QCOMPARE(former(), "Penprov (2024-06-15, Apoteket Norr, 1x1 when necessary)");
    }

    // The patient could fetch the drug twice.
    void whatIsSentAnewLeavesOnce()
    {
        for (const auto &[entries, forms] : prescriptions) {
            Office office;
            const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}}, 515), other = office.Add(entries, {{"Name", "Kodprov"}}, 515);
            const int first = office.Prescribe(forms, drug, other), second = office.Prescribe(forms, drug);
            QCOMPARE(office.network.Out().entryList(QDir::Files | QDir::Hidden), QStringList(office.File(second)));
            const Recordset waits = office.messages->GetOwnRowsToSend(office.anna);
            QCOMPARE(waits.RecordCount(), forms ? 1 : 0);
            if (!forms)
                continue;
            const auto send = [&] {
                return office.sender->SendVersion(office.anna, waits.Get<DataRowID>("DataRowID"), waits.Int("Version"),
                                                  Office::Text(Office::MessageType(forms)), AddressID(7), north, PatientID(515),
                                                  UserID(12), 0, 0);
            };
            QVERIFY_THROWS_EXCEPTION(Error, send());            // with the drug that has been sent in the second one
            office.messages->CancelOutMessage(office.anna, second);
            QVERIFY(send() > first);
            QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty());

            // The clock of the desk that sends the drug in another one is behind.
            office.sender->SetToSend(office.anna, waits.Get<DataRowID>("DataRowID"), "Not sent yet");
            SetNow(Now().AddMinutes(-5));
            office.Prescribe(forms, drug);
            QVERIFY_THROWS_EXCEPTION(Error, send());

            // A colleague sends an older form while the new one is still to leave.
            const DataRowID older = office.WriteForm(forms, other), newer = office.WriteForm(forms, other);
            office.sender->SetToSend(office.anna, newer, "Not sent yet");
            QVERIFY(office.SendRecord(older, Office::MessageType(forms)));
            QVERIFY_THROWS_EXCEPTION(Error, office.SendRecord(newer, Office::MessageType(forms)));
            const auto isListed = [&] { return office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", newer.value); };
            QVERIFY(!isListed());
            office.Run("UPDATE ToSend SET AfterMsgOutID = NULL");           // by an older program: what has been told since is not known
            QVERIFY(isListed());

            // One that nobody had asked for is sent after a newer one.
            const DataRowID kept = office.WriteForm(forms, other);
            QVERIFY(office.SendRecord(office.WriteForm(forms, other), Office::MessageType(forms)));
            QVERIFY_THROWS_EXCEPTION(Error, office.SendRecord(kept, Office::MessageType(forms)));

            // One was called back, and a colleague sends an older one.
            const DataRowID early = office.WriteForm(forms, other), late = office.WriteForm(forms, other);
            office.messages->CancelOutMessage(office.anna, office.SendRecord(late, Office::MessageType(forms)));
            QVERIFY(office.SendRecord(early, Office::MessageType(forms)));
            QVERIFY_THROWS_EXCEPTION(Error, office.SendRecord(late, Office::MessageType(forms)));
        }
    }

    // The secretary asks for a renewal while the former one waits in the outbox, and that leaves before the doctor sends the renewal.
    void whatHasLeftSinceItsRenewalWasAskedForIsNamed()
    {
        for (const auto &[entries, forms] : prescriptions)
            for (const bool leavesFirst : {true, false}) {
                if (!forms)             // the next dosage takes the place of the former one there
                    continue;
                Office office;
                const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}}, 515), other = office.Add(entries, {{"Name", "Kodprov"}}, 515);
                office.Prescribe(forms, drug, other);
                const DataRowID renewal = office.WriteForm(forms, drug, other);
                for (const bool asks : {!leavesFirst, leavesFirst}) {
                    asks ? office.sender->SetToSend(office.anna, renewal, "Prescription") : void(office.network.Fetch());
                    office.Today();
                    SetNow(Now().AddMinutes(1));
                }
                QCOMPARE(office.sender->GetSentVersions(office.anna, renewal).sentSince, leavesFirst ? "" : "Kodprov, Penprov");
            }
    }

    // One drug of a renewal has reached the pharmacy by the former prescription. When the other one leaves by itself, or is stopped, the renewal has nothing to say.
    void aRenewalIsNoLongerToSendWhenThePharmacyHasEachOfItsDrugs()
    {
        for (const auto &[entries, forms] : prescriptions)
            for (const auto &[beside, isStopped] : {std::pair("Kodprov", false), {"Kodprov", true}, {"Penprov", false}}) {
                if (!forms)
                    continue;
                Office office;
                const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515), other = office.Add(entries, {{"Name", beside}}, 515);
                office.Prescribe(forms, drug, other);
                QVERIFY(office.network.SetSilent(true));
                const DataRowID next = office.Add(entries, {{"Name", "Penprov"}, {"Dosage", "1x2"}, {"ChangesDataRowID", drug.value}}, 515);
                office.Prescribe(forms, next, other);
                SetNow(Now().AddMinutes(1));
                QVERIFY(!office.network.Fetch().isEmpty() && office.network.SetSilent(false));
                office.Today();
                const auto open = [&] {
                    QStringList drugs;
                    for (Recordset each = office.messages->GetOwnRowsToSend(office.anna); !each.Eof(); each.Next())
                        drugs << each.Text("Open");
                    return drugs;
                };
                QVERIFY(!open().isEmpty() && open().count("Penprov") == open().size());
                const int alone = isStopped ? 0 : office.Prescribe(forms, next);
                if (isStopped)
                    office.Change(entries, next, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Cancel(type, next, 1, UserID(12), Now(), {}); });
                QCOMPARE(open(), QStringList());
                if (!alone)
                    continue;
                office.messages->CancelOutMessage(office.anna, alone);
                QVERIFY(open().contains("Penprov"));
            }
    }

    // The message folder answers while the user chooses the pharmacy. Nothing had left when he was told, nor when somebody took the renewal off "To send".
    void whatLeavesWhileItsRenewalIsBeingSentDoesNotLeaveTwice()
    {
        for (const auto &[entries, forms] : prescriptions)
            for (const bool isTakenOff : {false, true}) {
                Office office;
                const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}}, 515);
                office.Prescribe(forms, drug);
                QVERIFY(office.network.SetSilent(true));
                const DataRowID renewal = forms ? office.WriteForm(forms, drug) : office.Add(entries, {{"Name", "Penprov"}, {"ChangesDataRowID", drug.value}}, 515);
                office.sender->SetToSend(office.anna, renewal, "Not sent yet");
                const auto since = [&] { return office.sender->GetSentVersions(office.anna, renewal).sentSince; };
                QCOMPARE(since(), "");
                if (isTakenOff)
                    office.sender->SetToSend(office.anna, renewal, {});
                SetNow(Now().AddMinutes(1));
                QVERIFY(!office.network.Fetch().isEmpty() && office.network.SetSilent(false));
                if (isTakenOff) {
                    office.Today();                 // puts it back on the list
                    for (const char *const asks : {"Not sent yet", "", "Not sent yet"}) {
                        office.sender->SetToSend(office.anna, renewal, asks);
                        QCOMPARE(since(), "Penprov");
                    }
                }
                QVERIFY_THROWS_EXCEPTION(Error, office.SendRecord(renewal, Office::MessageType(forms), north, 0));
                QVERIFY(!office.network.Waiting() && office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", renewal.value));
                QCOMPARE(since(), "Penprov");
                QVERIFY(office.sender->SendVersion(office.anna, renewal, 1, Office::Text(Office::MessageType(forms)), AddressID(7), north, PatientID(515), UserID(12), 0, 0, since()));
            }
    }

    // Without forms: who has deleted the new one knows that somebody must call there.
    void aDrugThatIsSentAloneLeavesAgainWhenTheNewDosageWasDeleted()
    {
        Office office;
        const DataRowID drug = office.Add(rcPresc, {{"Name", "Penprov"}}, 515);
        const auto sentSince = [&] { return office.sender->GetSentVersions(office.anna, drug).sentSince; };
        const auto send = [&](DataRowID entry) {
            office.Prescribe(0, entry);
            QVERIFY(!office.network.Fetch().isEmpty());
            office.Today();
        };
        send(drug);
        const DataRowID next = office.Add(rcPresc, {{"Name", "Penprov"}, {"ChangesDataRowID", drug.value}}, 515);
        send(next);
        QCOMPARE(office.sender->GetSentVersions(office.anna, drug).refusal, "Penprov has another form, strength or dosage now. The prescription is not sent.");
        office.Change(rcPresc, next, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Delete(type, next, 1); });
        QCOMPARE(sentSince(), "");
        send(drug);
    }

    // It was called back for the new one, or had only stood on "To send", and no pharmacy has ever had it.
    void aFormerDosageIsToBeSentAgainWhenTheNewOneWasDeleted()
    {
        for (const auto &[dosage, hasWaited] : {std::pair("1x1", false), {"1x2", false}, {"1x2", true}}) {
            Office office;
            DataRowID drug = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515);
            office.Prescribe(0, drug);
            if (hasWaited)
                drug = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x3"}, {"ChangesDataRowID", drug.value}}, 515);
            const DataRowID next = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", dosage}, {"ChangesDataRowID", drug.value}}, 515);
            office.Prescribe(0, next);
            QVERIFY(!office.network.Fetch().isEmpty());
            office.Today();
            QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty() && !office.network.Waiting());
            office.Change(rcPresc, next, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Delete(type, next, 1); });
            QVERIFY(office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", drug.value));
        }
    }

    // A drug that is sent by itself comes back as it was: on the list when that had still to be sent, though the pharmacy has an older dosage.
    void aFormerDosageIsToBeSentOnlyWhenItWasBefore()
    {
        for (const bool waited : {true, false})
            for (const bool hasLeft : {true, false}) {
                Office office;
                const auto then = [&](DataRowID former, const char *dosage) {
                    return office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", dosage}, {"ChangesDataRowID", former ? QVariant(former.value) : QVariant()}}, 515);
                };
                const DataRowID first = then({}, "1x2");
                office.Prescribe(0, first);
                if (hasLeft)            // else it is called back for the next one
                    office.network.Fetch();
                office.Today();
                const DataRowID drug = then(first, "1x3");
                office.sender->SetToSend(office.anna, drug, waited ? "Not sent yet" : "");         // it was printed
                const DataRowID next = then(drug, "1x4");
                office.Prescribe(0, next);
                QVERIFY(!office.network.Fetch().isEmpty());
                office.Today();
                QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty());
                office.Change(rcPresc, next, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Delete(type, next, 1); });
                QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", drug.value), waited);
                QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).RecordCount(), int(waited));
            }
    }

    void thePharmacyOfADosageThatHeMayNotReadIsNotNamed()
    {
        for (const bool isRefused : {true, false}) {
            Office office;
            const DataRowID first = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515);
            const int message = office.SendRecord(first, Office::MessageType(0), north, -1, AddressID(8));
            if (isRefused) {
                office.network.Fetch();
                office.Refuse(message);
            }
            office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x2"}, {"ChangesDataRowID", first.value}}, 515);
            const auto queued = [&] { return office.messages->GetOwnRowsToSend(office.anna).Text("Description"); };
            QCOMPARE(queued(), isRefused ? "Refused by Apoteket Söder" : "To Apoteket Söder");
            office.Run("UPDATE DataRow SET Private = 1, UnitID = 4, OwnerID = 15 WHERE DataRowID = ?", {first});
            QCOMPARE(queued(), "Not sent yet");
        }
    }

    // The dosage was changed twice when it turns out who has the first one. Then the changes are taken back, one by one.
    void eachDosageIsToBeSentAsLongAsNoPharmacyHasIt_data()
    {
        QTest::addColumn<QString>("what");
        QTest::addColumn<QStringList>("listed");
        QTest::newRow("refused") << "FR" << QStringList{"1x3", "1x2", "1x1"};
        QTest::newRow("left after all") << "SF" << QStringList{"1x3", "1x2", ""};
        QTest::newRow("canceled, and restored") << "C" << QStringList{"1x3", "1x2", "1x1"};
    }
    void eachDosageIsToBeSentAsLongAsNoPharmacyHasIt()
    {
        QFETCH(QString, what);
        QFETCH(QStringList, listed);
        Office office;
        QList dosages{office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515)};
        const int sent = office.Prescribe(0, dosages[0]);
        if (what == "C")
            office.messages->CancelOutMessage(office.anna, sent);
        QVERIFY(what != "FR" || !office.network.Fetch().isEmpty());
        QVERIFY(what != "SF" || office.network.SetSilent(true));
        office.Today();
        for (const char *const next : {"1x2", "1x3"})
            dosages << office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", next}, {"ChangesDataRowID", dosages.last().value}}, 515);
        QVERIFY(what != "SF" || (!office.network.Fetch().isEmpty() && office.network.SetSilent(false)));
        if (what == "C")
            office.messages->RestoreOutMessage(office.anna, sent);
        if (what == "FR")
            office.Refuse(sent);
        office.Today();
        for (const QString &expected : listed) {
            const Recordset list = office.messages->GetOwnRowsToSend(office.anna);
            QCOMPARE(list.IsEmpty() ? QString() : office.Load(rcPresc, list.Get<DataRowID>("DataRowID")).Text("Dosage"), expected);
            QVERIFY(list.RecordCount() <= 1);
            office.Change(rcPresc, dosages.last(), [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Delete(type, dosages.takeLast(), 1); });
        }
    }

    // The pharmacy goes on with the former dosage, which nobody wants to be sent.
    void aDeletedDosageThatIsRefusedOrRestoredAsksForNoOther()
    {
        for (const bool isRefused : {true, false}) {
            Office office;
            const DataRowID drug = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515);
            office.Prescribe(0, drug);
            QVERIFY(!office.network.Fetch().isEmpty());
            office.Today();
            const DataRowID next = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x2"}, {"ChangesDataRowID", drug.value}}, 515);
            const int sent = office.Prescribe(0, next);
            isRefused ? void(office.network.Fetch()) : office.messages->CancelOutMessage(office.anna, sent);
            office.Today();
            office.Change(rcPresc, next, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Delete(type, next, 1); });
            if (isRefused)
                office.Refuse(sent);
            else
                QVERIFY_THROWS_EXCEPTION(Error, office.messages->RestoreOutMessage(office.anna, sent));
            QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty());
        }
    }

    // On PostgreSQL
    void aDosageThatAColleagueIsStoringIsToBeSentToo()
    {
        // The former one is refused, restored, or has left after all: the folder was silent, or a desk had read the outbox before it was to be called back.
        for (const QChar what : {'R', 'C', 'S', 'D'}) {
            Office office;
            const int first = office.Send();
            DataRowID former = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515), next;
            const int sent = office.Prescribe(0, former);
            if (what == 'C')
                office.messages->CancelOutMessage(office.anna, sent);
            if (what == 'S') {
                QVERIFY(office.network.SetSilent(true));
                former = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x2"}, {"ChangesDataRowID", former.value}}, 515);
            }
            while (!office.network.Fetch().isEmpty()) {}
            std::optional<PausedDesk> desk;
            if (what == 'D' && qgetenv("ZRK_TEST_STORE") == "postgres") {
                desk.emplace(office, office.anna, first);
                former = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x2"}, {"ChangesDataRowID", former.value}}, 515);
            } else
                office.Today();
            const RecordClass &type = office.server.Class(rcPresc);
            const auto change = [&](Call &call) {
                call.Alone(type.table);
                DataRows rows(call);
                Recordset row = rows.New(type, PatientID(515), CaseBookID(7), north);
                row.Set("Name", "Penprov");
                row.Set("Dosage", "1x3");
                row.Set("ChangesDataRowID", former.value);
                row.Post();
                next = rows.Save(type, row);
            };
            const bool areTwo = WhileAnotherWrites(office, office.Login("karin"), type.Module(), change, [&] {
                if (what == 'C')
                    office.messages->RestoreOutMessage(office.anna, sent);
                else if (what == 'D')
                    desk->GoOn(sent);
                else
                    what == 'R' ? office.Refuse(sent) : void(office.network.SetSilent(false));
                office.Today();
            });
            office.Today();
            QVERIFY2(!areTwo || office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", next.value), qPrintable(QString(what)));
        }
    }

    void whatStoodThereWithItsNewDosageAloneComesBackAfterAnUpdate()
    {
        for (const bool isThere : {false, true}) {
            Office office;
            const DataRowID drug = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515);
            office.Prescribe(0, drug);
            if (isThere)
                office.network.Fetch();
            office.Today();
            const DataRowID next = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x2"}, {"ChangesDataRowID", drug.value}}, 515);
            office.sender->SetToSend(office.anna, next, "Not sent yet");
            office.Run("DELETE FROM ToSend WHERE DataRowID = ?", {drug});
            office.Run("DELETE FROM SchemaStep WHERE Area = 'Presc'");
            office.copy.Open();
            office.Change(rcPresc, next, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Delete(type, next, 1); });
            QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", drug.value), !isThere);
        }
    }

    // The pharmacy has it as it was before somebody corrected it.
    void aCorrectedDosageIsToBeSentWhenTheNextOneIsDeleted()
    {
        for (const bool isChanged : {false, true}) {
            Office office;
            const DataRowID drug = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515);
            office.Prescribe(0, drug);
            QVERIFY(office.network.SetSilent(true));
            office.Today();
            office.Change(rcPresc, drug, [&](DataRows &rows, const RecordClass &type, Recordset &row) {
                row.Set("Dosage", "2x1");
                rows.Save(type, row);
            });
            const DataRowID next = isChanged ? office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x3"}, {"ChangesDataRowID", drug.value}}, 515) : DataRowID();
            QVERIFY(!office.network.Fetch().isEmpty() && office.network.SetSilent(false));
            office.Today();
            if (isChanged)
                office.Change(rcPresc, next, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Delete(type, next, 1); });
            QVERIFY2(office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", drug.value), isChanged ? "changed" : "only corrected");
        }
    }

    // A drug that is sent by itself goes on in its new dosage.
    void theNewDosageIsTypedOnFormsOnly()
    {
        for (const auto &[entries, forms] : prescriptions) {
            Office office;
            const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515);
            office.Prescribe(forms, drug);
            office.Add(entries, {{"Name", "Penprov"}, {"Dosage", "1x2"}, {"ChangesDataRowID", drug.value}}, 515);
            const DataRowID sent(office.Value("SELECT MAX(DataRowID) FROM SentVersion").toInt());
            QCOMPARE(office.sender->GetSentVersions(office.anna, sent).canBePutRight, forms != 0);
        }
    }

    // A renewal that is on its way, or still to be sent, is another prescription than the one that the pharmacy has.
    void aCorrectionTakesThePlaceOfItsOwnFormerVersionAlone()
    {
        for (const auto &[entries, forms] : prescriptions) {
            if (!forms)
                continue;
            Office office;
            const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}}, 515);
            const auto take = [&](int message) {
                return QFile::remove(office.network.Out().filePath(office.File(message))) && !office.Sent(message).IsNull("AckRecv");
            };
            const auto record = [&](int message) { return DataRowID(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt()); };
            const auto send = [&](int former, AddressID pharmacy = AddressID(7)) {
                return office.SendRecord(record(former), Office::MessageType(forms), north, -1, pharmacy);
            };
            const int first = office.Prescribe(forms, drug);
            QVERIFY(take(first));
            const int renewal = office.Prescribe(forms, drug);
            QVERIFY_THROWS_EXCEPTION(Error, send(first, AddressID(8)));           // which has nothing to correct
            SetNow(Now().AddMinutes(-5));           // at a desk whose clock is behind
            const int correction = send(first);
            QCOMPARE(office.network.Waiting(), 2);
            QVERIFY(take(renewal));
            QCOMPARE(office.network.Waiting(), 1);
            QVERIFY(take(correction) && office.messages->GetOwnRowsToSend(office.anna).IsEmpty());

            SetNow(Now().AddMinutes(10));           // all that has left so far is older than the next renewal
            const int next = office.Prescribe(forms, drug);
            office.messages->CancelOutMessage(office.anna, next);
            office.messages->RestoreOutMessage(office.anna, next);
            QVERIFY(take(send(first)));
            const Recordset open = office.messages->GetOwnRowsToSend(office.anna);
            QVERIFY(open.RecordCount() == 1 && open.Text("Open") == "Penprov");
            send(next);
            QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty());

            // Nor does a renewal take the place of a correction: the pharmacy would keep the wrong dose.
            const int last = send(first);
            office.Prescribe(forms, drug);
            QVERIFY(office.network.Waiting() == 2 && take(last));
            const QString refused = office.Value("SELECT MsgID FROM MessageOut WHERE MsgOutID = ?", {last}).toString();
            office.network.Deliver(MessageFolders::Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>" + refused + "</OrgMessageID>", {},
                                                           office.Value("SELECT EID FROM Address WHERE AddressID = 7").toString()));
            QVERIFY(office.Sent(last).Bool("AppAckError"));
            const Recordset list = office.messages->GetOwnRowsToSend(office.anna);
            QVERIFY(list.RecordCount() == 1 && list.Get<DataRowID>("DataRowID") == record(first));

            // Another one brings the drug, but this one gives no more than the pharmacy has by it, so nobody is asked.
            for (const bool hasLeft : {false, true}) {
                QCOMPARE(!hasLeft || !office.network.Fetch().isEmpty(), true);
                office.Today();
                QCOMPARE(office.sender->GetSentVersions(office.anna, record(first)).sentSince, "");
            }

            // At a pharmacy that did not have it yet a form is no correction: the renewal that waits has nothing to tell any more.
            const DataRowID other = office.Add(entries, {{"Name", "Kodprov"}}, 515);
            const int there = office.Prescribe(forms, other);
            QVERIFY(take(there));
            const int waiting = office.Prescribe(forms, other);
            office.messages->CancelOutMessage(office.anna, waiting);
            office.messages->RestoreOutMessage(office.anna, waiting);
            const auto isListed = [&] { return office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", record(waiting).value); };
            QVERIFY(isListed());
            send(there, AddressID(8));
            QVERIFY(!isListed());
        }
    }

    // A form that is sent again takes the place of the former one at the pharmacy. A drug that is sent by itself the patient gets once more.
    void whatIsSentAgainByItselfIsGivenToday()
    {
        Office office;
        const DataRowID drug = office.Add(rcPresc, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515);
        const int first = office.Prescribe(0, drug);
        office.network.Fetch();
        office.Today();
        office.Run("UPDATE SentVersion SET MsgCreated = ?", {::Today().AddDays(-300)});
        office.Run("UPDATE MessageOut SET AckRecv = ?", {::Today().AddDays(-300)});
        QVERIFY(office.SendRecord(drug, Office::MessageType(0)) > first);
        office.network.Fetch();
        office.Today();
        const SentDrug sent = office.sender->GetSentDrug(office.anna, drug);
        QVERIFY(sent.givenBeside >= ::Today());
    }

    // Who stops a drug or changes its dosage telephones the pharmacy, or does not.
    void whatThePharmacyHasOfADrug()
    {
        // Prescribe and send; Write it on paper; Fetch; Refuse what was fetched last; Cancel what was sent last; the folder falls Silent, or answers; a new Dosage;
        // Stop: 'T'.
        // 'X' deletes what was sent last. "-" takes the drug off that form, "A" sends that again, and "B" to another pharmacy. Then: the pharmacy goes on with a
        // Former one; he gets it as he takes it, also By another one; it May still leave, is Called back, is on Paper, is to be Sent by so many records. Behind "|": where there are no forms.
        // 'E' deletes the entry in its present dosage, and "K" corrects it; "Q" asks for what was sent last once more, and "U" takes the first one off "To send". Then:
        // what stands there, of forms with "|" between; a drug that is sent by itself stands there once.
        // 'N' writes the same dosage anew, and "H" hides what was sent first in another unit. Then: what the pharmacy goes on with beside what was sent last.
        // 'V': what was prescribed until then has expired.
        constexpr struct {
            const char *steps, *answer, *listed = nullptr, *former = nullptr;
        } stories[] = {{"", ""}, {"P", ""}, {"PT", "C"}, {"PST", "M"}, {"PFT", "F"}, {"PFR", "S"}, {"PFP", "B"}, {"PFPC", "BC"},
                       {"PFPST", "FM"}, {"PFPFR", "BS"}, {"PFD", "F"}, {"PFDPT", "FC"}, {"PFDPF", "FB"}, {"PSDPT", "MC"},
                       {"PFX", "FB|F"}, {"PX", ""}, {"PSX", "M"}, {"PF-", "B"}, {"PF-PFAF", "B"}, {"PF-PFBF", "B"}, {"WPT", "CP"},
                       {"PFRPFR", "S", "Refused by Apoteket Norr"}, {"PFRPF", "B", ""}, {"PD", "CS", "To Apoteket Norr"}, {"PDE", "CS", "To Apoteket Norr"},
                       {"PDPE", "CS", "To Apoteket Norr"}, {"PFRDUE", "|S"}, {"PFRDPFRE", "S", "Refused by Apoteket Norr"},
                       {"PFQD", "FS", "Previous version has been sent"}, {"PPFRT", "", ""}, {"PDPFRT", ""}, {"PDPFRE", "S"},
                       {"PFQDPFE", nullptr, "This version has been sent|Previous version has been sent"},
                       {"PFKDPE", "FCS|FS", "Previous version has been sent|To Apoteket Norr"}, {"PDPFEUQ", nullptr, "Previous version has been sent"},
                       {"WPSDPFS", nullptr, "The former prescription has been sent"},
                       {"PFDP", nullptr, nullptr, "Penprov"}, {"PFDPC", nullptr, nullptr, "Penprov"}, {"PFDPFR", nullptr, nullptr, "Penprov"},
                       {"PFKNPC", nullptr, nullptr, "Penprov"}, {"PFNPC", nullptr, nullptr, ""}, {"PDP", nullptr, nullptr, ""}, {"PFRDPC", nullptr, nullptr, ""},
                       {"PFDPCE", nullptr, nullptr, ""}, {"PFDPCT", nullptr, nullptr, ""}, {"PFDPCH", nullptr, nullptr, ""},
                       {"PQ", nullptr, "Not sent yet"}, {"PFK", nullptr, nullptr, "Penprov"}, {"PF-PFAFD", "F"}, {"PF-PFBFD", "F"},
                       {"W", "B"}, {"WD", "P"}, {"WT", "P"}, {"WDPF", "BP"}, {"WKPFD", "FP"}, {"WDPE", "BC"}, {"WVD", ""}, {"PFVD", ""}, {"PFVT", ""}, {"PFV", ""},
                       {"PVT", "C"}, {"PFDPFVD", ""}, {"PFRV", "S"}, {"PFKPF", "FB|B"},
                       {"PCWT", "P"}, {"PSKFSPF", "FB|B", ""}, {"PFKDPEP", nullptr, ""}, {"PSPH", ""}, {"PFQA", "B"}, {"PFDDPE", "FCS|F"}, {"PFKP", "F"}};
        for (const auto &[entries, forms] : prescriptions) {
            Office office;
            for (const auto &[steps, answer, expected, former] : stories) {
                if ((!forms && strpbrk(steps, "-W")) || (forms != rcPrescSVForm && strchr(steps, 'V')))
                    continue;
                office.Run("DELETE FROM ToSend");
                const DataRowID first = office.Add(entries, {{"Name", "Penprov"}, {"Dosage", "1x1"}}, 515);
                DataRowID drug = first, form;
                int last = 0;
                QString fetched, pharmacy;
                for (const char step : std::string_view(steps)) {
                    SetNow(DateTime(Now().Value() + 1 / 86400.0));
                    switch (step) {
                    case 'P': last = office.Prescribe(forms, drug); break;
                    case 'F': {
                        const auto sent = GetZRKMessage(LoadXMLBytes(office.network.Fetch())).Envelope();
                        std::tie(fetched, pharmacy) = std::tuple(sent.Message().ID(), sent.ToSystem().ID());
                        break;
                    }
                    case 'R':
                        office.network.Deliver(MessageFolders::Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>" + fetched + "</OrgMessageID>", {}, pharmacy));
                        office.Today();         // which reads it
                        break;
                    case 'C': office.messages->CancelOutMessage(office.anna, last); break;
                    case '-':
                        form = DataRowID(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {last}).toInt());
                        office.Change(forms, form, [](DataRows &rows, const RecordClass &type, Recordset &row) {
                            row.Set("PrescribersComment", "Utan Penprov");
                            rows.Save(type, row);
                        });
                        office.Run(QString("UPDATE %1 SET PrescDataRowID = NULL WHERE Version = 2").arg(office.server.Class(forms).children[0].name));
                        break;
                    case 'A':
                    case 'B':
                        last = office.SendRecord(form, Office::MessageType(forms), north, last, AddressID(step == 'A' ? 7 : 8));
                        break;
                    case 'W':
                        office.Run(QString("INSERT INTO %1 (DataRowID, Version, SortOrder, Name, Dosage, PrescDataRowID) VALUES (?, 1, 1, 'Penprov', '1x1', ?)")
                                       .arg(office.server.Class(forms).children[0].name), {office.Add(forms, {{"DeliveryType", "P"}}, 515), drug});
                        break;
                    case 'V': office.Run("UPDATE PrescSVFormLine SET ValidPeriod = ?", {SqlValue::Of(Day("ValidPeriod"), QVariant::fromValue(::Today().AddDays(-1)))}); break;
                    case 'X':
                        form = DataRowID(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {last}).toInt());
                        office.Change(forms ? forms : entries, form, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Delete(type, form, 1); });
                        break;
                    case 'E': {
                        const DataRowID former(office.Load(entries, drug).Int("ChangesDataRowID"));
                        office.Change(entries, drug, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Delete(type, drug, 1); });
                        drug = former;
                        break;
                    }
                    case 'Q':
                        office.Today();
                        form = forms ? DataRowID(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {last}).toInt()) : drug;
                        office.sender->SetToSend(office.anna, form, "Not sent yet");
                        break;
                    case 'U': office.sender->SetToSend(office.anna, office.messages->GetOwnRowsToSend(office.anna).Get<DataRowID>("DataRowID"), {}); break;
                    case 'S': QVERIFY(office.network.SetSilent(!office.network.IsSilent())); break;
                    case 'K':
                        office.Change(entries, drug, [](DataRows &rows, const RecordClass &list, Recordset &row) {
                            row.Set("Dosage", "1x3");
                            rows.Save(list, row);
                        });
                        break;
                    case 'D':
                        office.Today();         // he knows what has left
                        drug = office.Add(entries, {{"Name", "Penprov"}, {"Dosage", "1x2"}, {"ChangesDataRowID", drug.value}}, 515);
                        break;
                    case 'N':
                        drug = office.Add(entries, {{"Name", "Penprov"}, {"Dosage", office.Load(entries, drug).Text("Dosage")}, {"ChangesDataRowID", drug.value}}, 515);
                        break;
                    case 'H':
                        office.Run("UPDATE DataRow SET Private = 1, UnitID = 4, OwnerID = 15 WHERE DataRowID = (SELECT MIN(DataRowID) FROM SentVersion WHERE DataRowID >= ?)",
                                   {first});
                        break;
                    default: office.Change(entries, drug, [&](DataRows &rows, const RecordClass &list, Recordset &) { rows.Cancel(list, drug, 1, UserID(12), Now(), {}); });
                    }
                }
                const auto ask = [&](const Ticket &ticket) {
                    const SentDrug sent = office.sender->GetSentDrug(ticket, drug);
                    return QString((sent.former.there + sent.former.toBeCorrected).isEmpty() ? "" : "F") + (sent.givenBeside.IsEmpty() ? "" : "B") + (sent.mayStillLeave ? "M" : "")
                           + (sent.isCalledBack ? "C" : "") + (sent.former.onPaper.isEmpty() ? "" : "P") + QString("S").repeated(sent.toSend.size());
                };
                const QString due = QString(answer).section('|', forms ? 0 : -1, forms ? 0 : -1);
                QVERIFY2(!answer || ask(office.anna) == due, qPrintable(QString("%1 %2: %3 in place of %4").arg(entries).arg(steps, ask(office.anna), due)));
                QStringList listed;
                for (Recordset each = office.messages->GetOwnRowsToSend(office.anna); !each.Eof(); each.Next())
                    listed << each.Text("Description");
                listed.removeDuplicates();
                QVERIFY2(!expected || (forms ? listed.join('|') == expected : listed.size() < 2 && QString(expected).split('|').contains(listed.value(0))),
                         qPrintable(QString("%1 %2: %3").arg(entries).arg(steps, listed.join('|'))));
                if (former)
                    QCOMPARE(steps + office.sender->GetSentVersions(office.anna, DataRowID(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {last}).toInt())).former.there.join('\n').section(" (", 0, 0), steps + QString(former));
                office.Run("UPDATE DataRow SET Private = 1, UnitID = 3, OwnerID = 12 WHERE PatientID = 515");
                QCOMPARE(ask(office.Open(13, 4)), "");          // another unit may not read it
                QVERIFY(!office.network.IsSilent() || office.network.SetSilent(false));
                office.Today();
                office.network.Fetch();
            }
        }
    }

    // The receiver seemed to have the former version, and refuses it when the new one does not leave any more, or before. Else nobody has to tell him, nor when
    // somebody who knew of the refusal has taken the record itself off the list.
    void aRefusalPutsBackWhatTheLastMessageToldThatLeft()
    {
        constexpr struct {
            const char *step;
            bool isToBeSent;
        } steps[] = {{"Untick", true}, {"Cancel", true}, {"", false}, {"Fetch", false}, {"Discontinue", false}, {"Delete", false}};
        for (const auto &[entries, forms] : prescriptions) {
            Office office;
            for (const auto &[step, isToBeSent] : steps)
                for (const auto &[isRenewed, isRefusedFirst] : {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
                    if (isRenewed && !forms)            // in a form of its own, or as the next version of the same record
                        continue;
                    const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}}, 515);
                    const char *const type = Office::MessageType(forms);
                    const int first = office.Prescribe(forms, drug);
                    const auto record = [&](int message) { return DataRowID(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt()); };
                    const auto sent = GetZRKMessage(LoadXMLBytes(office.network.Fetch())).Envelope();
                    QVERIFY(!office.Sent(first).IsNull("AckRecv"));
                    const int second = isRenewed ? office.Prescribe(forms, drug) : office.SendRecord(record(first), type);
                    const auto refuse = [&] {
                        office.network.Deliver(MessageFolders::Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>" + sent.Message().ID() + "</OrgMessageID>", {},
                                                                       sent.ToSystem().ID()));
                        QVERIFY(office.Sent(first).Bool("AppAckError"));
                    };
                    if (isRefusedFirst) {
                        refuse();
                        QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty());
                    }
                    const QString what = step;
                    if (what == "Untick")
                        office.sender->SetToSend(office.anna, record(second), {});
                    else if (what == "Cancel")
                        office.messages->CancelOutMessage(office.anna, second);
                    else if (what == "Fetch")
                        QVERIFY(!office.network.Fetch().isEmpty() && !office.Sent(second).IsNull("AckRecv"));
                    else if (!what.isEmpty())
                        office.Change(entries, drug, [&](DataRows &rows, const RecordClass &list, Recordset &row) {
                            if (what == "Discontinue")
                                return rows.Cancel(list, drug, 1, UserID(12), Now(), {});
                            row.Delete();
                            rows.Save(list, row);
                        });
                    if (!isRefusedFirst)
                        refuse();
                    const Recordset waits = office.messages->GetOwnRowsToSend(office.anna);
                    const QString place = QString("%1 %2 %3 %4: %5").arg(entries).arg(step).arg(isRenewed).arg(isRefusedFirst).arg(waits.Text("Description"));
                    const bool isListed = isToBeSent && (what != "Untick" || isRenewed || !isRefusedFirst);
                    QVERIFY2(waits.RecordCount() == isListed && waits.Text("Description").startsWith("Refused by") == isListed, qPrintable(place));
                    QVERIFY2(!isListed || waits.Get<DataRowID>("DataRowID") == record(first), qPrintable(place));
                    office.Run("DELETE FROM ToSend");
                    while (!office.network.Fetch().isEmpty())
                        continue;
                }
        }
    }

    // Else "Send" refuses it, and nobody can take it off the list sensibly.
    void aFormStandsThereForTheDrugsThatItHasNow()
    {
        for (const auto &[entries, forms] : prescriptions) {
            if (!forms)
                continue;
            Office office;
            for (const char *const step : {"Discontinue", "Send elsewhere", "Replace"}) {
                const auto add = [&](const char *name) { return office.Add(entries, {{"Name", name}}, 515); };
                const DataRowID drug = add("Penprov"), other = add("Kodprov");
                const auto fetch = [&](int message) {
                    const auto sent = GetZRKMessage(LoadXMLBytes(office.network.Fetch())).Envelope();
                    office.Sent(message);           // who corrects it knows that it has left
                    return sent;
                };
                const int first = office.Prescribe(forms, drug, other);
                fetch(first);
                const DataRowID form(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {first}).toInt());
                const auto write = [&](DataRowID former, DataRowID next) {
                    office.Change(forms, form, [&](DataRows &rows, const RecordClass &type, Recordset &row) {
                        QList<Recordset> lines = rows.Children(type, row);
                        QVERIFY(lines[0].Locate("PrescDataRowID", former.value));
                        if (next) {
                            lines[0].Edit();
                            lines[0].Set("PrescDataRowID", next.value);
                            lines[0].Post();
                        } else {
                            lines[0].Delete();
                        }
                        rows.Save(type, row, lines);
                    });
                };
                office.Change(entries, other, [&](DataRows &rows, const RecordClass &list, Recordset &) { rows.Cancel(list, other, 1, UserID(12), Now(), {}); });
                write(other, {});
                const char *const type = Office::MessageType(forms);
                const int second = office.SendRecord(form, type);
                const auto sent = fetch(second);
                const bool isReplaced = *step == 'R';
                if (isReplaced)
                    write(drug, add("Warprov"));
                else if (*step == 'S')
                    office.Prescribe(forms, drug);
                else
                    office.Change(entries, drug, [&](DataRows &rows, const RecordClass &list, Recordset &) { rows.Cancel(list, drug, 1, UserID(12), Now(), {}); });
                office.network.Deliver(MessageFolders::Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>" + sent.Message().ID() + "</OrgMessageID>", {},
                                                               sent.ToSystem().ID()));
                QVERIFY(office.Sent(second).Bool("AppAckError"));
                QVERIFY2(office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", form.value) == (*step != 'D'), step);
                while (!office.network.Fetch().isEmpty())
                    continue;
            }

            // Who has asked for it has to see that it does not leave, since the dosage is another one now.
            for (const bool isStopped : {false, true}) {
                office.Run("DELETE FROM ToSend");
                const DataRowID drug = office.Add(entries, {{"Name", "Kardprov"}, {"Dosage", "1x1"}}, 515);
                const int message = office.Prescribe(forms, drug);
                office.messages->CancelOutMessage(office.anna, message);
                const DataRowID asked(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt());
                office.sender->SetToSend(office.anna, asked, "Form");
                if (isStopped)
                    office.Change(entries, drug, [&](DataRows &rows, const RecordClass &list, Recordset &) { rows.Cancel(list, drug, 1, UserID(12), Now(), {}); });
                const DataRowID now = isStopped ? drug : office.Add(entries, {{"Name", "Kardprov"}, {"Dosage", "1x2"}, {"ChangesDataRowID", drug.value}}, 515);
                QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).IsEmpty(), isStopped);
                if (isStopped)
                    continue;
                const int another = office.Prescribe(forms, now);
                QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty());
                if (forms)
                    try {       // the pharmacy would have the drug twice
                        office.SendRecord(asked, Office::MessageType(forms), north, 0);
                        QFAIL("It was sent.");
                    } catch (const Error &error) {
                        QVERIFY2(error.Text().contains("is already in another prescription"), qPrintable(error.Text()));
                    }
                office.messages->CancelOutMessage(office.anna, another);
                QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).RecordCount(), 1);
            }
        }
    }

    // Nobody has looked into the folder since the pharmacy has fetched the former one.
    void aRenewalIsNotHeldForWhatLeftLongAgo()
    {
        for (const auto &[entries, forms] : prescriptions) {
            Office office;
            const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}}, 515);
            office.Prescribe(forms, drug);
            QVERIFY(!office.network.Fetch().isEmpty());
            const int renewal = office.Prescribe(forms, drug);
            QCOMPARE(office.network.Out().entryList(QDir::Files | QDir::Hidden), QStringList(office.File(renewal)));
            QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty());
        }
    }

    // While the folder is silent the pharmacy may take the former one. Who has sent the drug anew has to know that his message does not leave then.
    void whatMayBeHeldIsKnownWhenItIsSent()
    {
        for (const auto &[entries, forms] : prescriptions)
            for (const auto &[isRenewed, isWritten] : {std::pair(true, true), {true, false}, {false, true}}) {
                Office office;
                const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}}, 515), other = office.Add(entries, {{"Name", "Kodprov"}}, 515);
                const auto mayBeHeld = [&](int message) {
                    const DataRowID told(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt());
                    return office.sender->GetSentVersions(office.anna, told).mayBeHeld;
                };
                if (!isWritten)
                    QVERIFY(office.network.SetSilent(true));
                const int first = office.Prescribe(forms, drug);
                QVERIFY(!mayBeHeld(first) && office.network.SetSilent(true) == isWritten);
                office.Prescribe(forms, isRenewed ? drug : other);
                const int last = office.Prescribe(forms, isRenewed ? drug : other, other);
                const QString place = QString("%1 %2 %3").arg(entries).arg(isRenewed).arg(isWritten);
                QVERIFY2(mayBeHeld(last) == (isRenewed && isWritten), qPrintable(place));
                QVERIFY(office.network.Fetch().isEmpty() != isWritten && office.network.SetSilent(false));
                QCOMPARE(office.Sent(first).IsNull("AckRecv"), !isWritten);
                const bool isHeld = office.Value("SELECT Canceled FROM MessageOut WHERE MsgOutID = ?", {last}).toBool();
                QVERIFY2(isHeld == (isRenewed && isWritten) && !mayBeHeld(last), qPrintable(place));
            }
    }

    void whatIsRestoredIsStillTrue()
    {
        Office office;
        const auto cancel = [&](int message) { office.messages->CancelOutMessage(office.anna, message); };
        const auto restore = [&](int message) { return office.messages->RestoreOutMessage(office.anna, message); };
        const DataRowID letter = office.Add(rcWarning, {{"Text", "Nickel"}}, 515);
        const int first = office.SendRecord(letter);
        cancel(first);
        QVERIFY(!restore(first) && office.network.Waiting() == 1);
        const int again = office.SendRecord(letter);
        QVERIFY_THROWS_EXCEPTION(Error, restore(first));
        cancel(again);
        office.Correct(letter);
        QVERIFY_THROWS_EXCEPTION(Error, restore(again));
        QCOMPARE(office.network.Waiting(), 0);

        // What the patient takes now stands on the medication list.
        for (const auto &[entries, forms] : prescriptions) {
            const DataRowID drug = office.Add(entries, {{"Name", "Penprov"}}, 515);
            const int message = office.Prescribe(forms, drug);
            cancel(message);
            QCOMPARE(restore(message), UserDataID(100012));
            QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).RecordCount(), 1);
            office.Change(entries, drug, [&](DataRows &rows, const RecordClass &type, Recordset &) { rows.Cancel(type, drug, 1, UserID(12), Now(), {}); });
            QVERIFY(office.messages->GetOwnRowsToSend(office.anna).IsEmpty());
            QVERIFY_THROWS_EXCEPTION(Error, restore(message));
            QCOMPARE(office.network.Waiting(), 0);
            // Only a pharmacy must not get it any more.
            const int letter = office.SendRecord(DataRowID(office.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt()));
            QVERIFY(letter && office.network.Waiting() == 1);
            cancel(letter);
        }
    }

    void ofTwoDesksTheSecondSeesWhatTheFirstHasDone()
    {
        Office office;
        const DataRowID drug = office.Add(rcPresc, {{"Name", "Penprov"}}, 515);
        const auto send = [&] {
            office.sender->SendVersion(office.anna, drug, 1, Office::Text("ZRKPrescriptionInt"), AddressID(7), north, PatientID(515), UserID(12), 0);
        };
        const auto remove = [&] {
            office.Change(rcPresc, drug, [](DataRows &rows, const RecordClass &type, Recordset &row) {
                row.Delete();
                rows.Save(type, row);
            });
        };
        for (const auto &[second, waiting] : {std::pair(std::function<void()>(send), 1), {remove, 0}}) {
            const auto first = [&](Call &call) {
                SendVersion(call, drug, 1, {MessageBody(Office::Text("ZRKPrescriptionInt")), north, AddressID(8), UserID(12), PatientID(515)});
            };
            if (!WhileAnotherWrites(office, office.Open(), miDocument, first, second)) {
                send();
                second();
            }
            QCOMPARE(office.network.Waiting(), waiting);
        }
        QCOMPARE(ErrorOf(send), erModifyNotLastVersion);            // by whoever still has the deleted one open

        const auto correct = [&](Call &call, DataRowID id) {
            const RecordClass &type = office.server.Class(rcWarning);
            DataRows rows(call);
            Recordset row = rows.Get(type, id);
            row.Set("Text", "Krom");
            rows.Save(type, row);
        };
        const DataRowID corrected = office.Add(rcWarning, {{"Text", "Nickel"}}, 515);
        const int message = office.SendRecord(corrected);
        office.messages->CancelOutMessage(office.anna, message);
        WhileAnotherWrites(office, office.Open(), miWarning, [&](Call &call) { correct(call, corrected); },
                           [&] { QVERIFY_THROWS_EXCEPTION(Error, office.messages->RestoreOutMessage(office.anna, message)); });

        // One sends a record, and the other corrects it
        const Outgoing letter{MessageBody(Office::Text("ZRKDocument")), north, AddressID(1), UserID(12), PatientID(515)};
        const int waiting = office.network.Waiting();
        for (const bool sendsFirst : {true, false}) {
            const DataRowID id = office.Add(rcWarning, {{"Text", "Nickel"}}, 515);
            const auto step = [&](Call &call, bool sends) { sends ? void(SendVersion(call, id, 1, letter)) : correct(call, id); };
            int refusal = -1;
            if (!WhileAnotherWrites(office, office.Open(), miWarning, [&](Call &call) { step(call, sendsFirst); }, [&] {
                    refusal = ErrorOf([&] {
                        Call call(office.store, office.anna, miWarning, Call::Write);
                        step(call, !sendsFirst);
                        call.Commit();
                    });
                }))
                break;
            QCOMPARE(refusal, sendsFirst ? -1 : int(erModifyNotLastVersion));
            QCOMPARE(office.network.Waiting(), waiting);
            QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Locate("DataRowID", id.value), sendsFirst);
        }

        // Canceled just now, while another desk still shows it as canceled before
        const int report = office.Send();
        office.Run("UPDATE MessageOut SET MsgType = 'ZRKTalonLvReport' WHERE MsgOutID = ?", {report});
        if (WhileAnotherWrites(office, office.Open(), miCommunication, [&](Call &call) { Withdraw(call, report); },
                               [&] { office.messages->RestoreOutMessage(office.anna, report); }))
            QCOMPARE(office.Value("SELECT Canceled FROM MessageOut WHERE MsgOutID = ?", {report}).toInt(), 1);
    }

    void filesComeInOnce()
    {
        Office office;
        const int before = office.Today().RecordCount();
        const QByteArray letter = MessageFolders::Message("ZRKDocument", "<DocName>Åter</DocName>");
        for (const QByteArray &text : {letter, letter, QByteArray(letter).replace("ZRK-1", "FAR-1")})
            office.network.Deliver(text);
        QCOMPARE(office.Today().RecordCount(), before + 2);
        QVERIFY(office.network.In().isEmpty());
        office.network.Deliver(QByteArray(letter).replace("Åter", "Rättat"));          // the sender gave it the former number
        QCOMPARE(office.Today().RecordCount(), before + 3);
        QCOMPARE(office.messages->GetInMessages(office.anna, {1401, 1402}).Int("MsgInID"), 1402);        // the list has the newest first
        QCOMPARE(office.Value("SELECT COUNT(*) FROM MessageIn WHERE Msg LIKE '%Åter</DocName>%' AND FromSystemName = 'Sjöstaden' AND Status = 'U' "
                              "AND (FromAddressID = 1 AND FromEID = 'ZRK-1' OR FromAddressID IS NULL AND FromEID = 'FAR-1')").toInt(), 2);

        const QByteArray two = QByteArray(letter).replace("</Body>", "</Body><Header/><Body/>");
        for (const QByteArray &text : {letter.left(200), letter + letter, two, QString(letter).toLatin1(), QByteArray("\0\xff<", 3), QByteArray(), QByteArray("<Other/>"),
                                       QByteArray("<a>").repeated(100000), QByteArray("<ZRKMessage>\n<AuthentTicket>secret&</AuthentTicket>")}) {
            const int count = office.Today().RecordCount();
            office.network.Deliver(text);
            const Recordset row = office.Newest();
            QCOMPARE(row.RecordCount(), count + 1);
            QCOMPARE(row.Text("Status") + row.Text("MsgType"), "U");           // somebody has to ask the sender
            const Recordset log = std::get<1>(office.messages->GetInMessageInfo(office.anna, row.Int("MsgInID")));
            QCOMPARE(log.Text("Code"), "XERR");
            QVERIFY(!log.Text("Comment").isEmpty() && !log.Text("Comment").contains("secret"));
        }
        QCOMPARE(WithoutCredentials("<ZRKAuthentTicket><z:AuthentTicket a='1'>s</z:AuthentTicket><AuthentTicket/>x<AuthentTicket>cut"),
                 "<ZRKAuthentTicket><z:AuthentTicket a='1'></z:AuthentTicket><AuthentTicket/>x<AuthentTicket>");
    }

    // It would store them in a form that the updated one misreads.
    void anOlderProgramLeavesMessagesToTheUpdatedOne()
    {
        Office office;
        const DataRowID row = office.Add(rcWarning, {{"Text", "Nickel"}}, 515);
        office.Today();
        static constexpr SchemaStep later[] = {{"Communication", 999, [](Store &) {}}};
        Server updated;
        updated.Add(later);
        const auto desk = OpenTestStore(office.copy.Name(), updated.Tables());
        office.network.Deliver(MessageFolders::Message("ZRKDocument", {}));
        QCOMPARE(ErrorOf([&] { office.SendRecord(row); }), erVersionsDiffer);
        QVERIFY(!office.network.In().isEmpty());
        ExchangeMessages(*desk, north);
        QVERIFY(office.network.In().isEmpty());
    }

    // A share that may be read but not changed has the same files at each look.
    void whatWasRejectedMayComeAgain()
    {
        Office office;
        const int before = office.Today().RecordCount();
        for (const QByteArray &text : {MessageFolders::Message("ZRKDocument", "<DocName>Åter</DocName>"), QByteArray("<")}) {
            const auto look = [&](const char *name, int minute) {
                QFile file(office.network.In().filePath(name));
                if (!file.open(QFile::WriteOnly) || file.write(text) != text.size() || !file.flush()
                    || !file.setFileTime(QDateTime(QDate(2024, 6, 14), QTime(8, minute)), QFile::FileModificationTime))
                    return -1;
                file.close();
                return office.Today().RecordCount() - before;
            };
            const int first = look("a.xml", 1);
            QCOMPARE(look("b.xml", 1), first);          // it still waits
            office.messages->SetInMessageStatus(office.anna, office.Newest().Int("MsgInID"), "R");
            QCOMPARE(look("a.xml", 1), first);
            QCOMPARE(look("a.xml", 2), first + 1);
            office.messages->SetInMessageStatus(office.anna, office.Newest().Int("MsgInID"), "R");
            for (const int minute : {1, 2})
                QCOMPARE(look("a.xml", minute), first + 1);
        }
    }

    // Also the next one, which the sender gives the same name.
    void aHugeFileIsPutAside()
    {
        Office office;
        const int before = office.Today().RecordCount();
        office.network.Deliver(MessageFolders::Message("ZRKDocument", "<DocName>Åter</DocName>"));
        for (int files = 1; files <= 2; ++files) {
            QFile file(office.network.In().filePath("big.xml"));
            QVERIFY(file.open(QFile::WriteOnly) && file.resize(3'000'000'000));           // takes no room
            QVERIFY(file.setFileTime(QDateTime(QDate(2024, 6, 14), QTime(8, files)), QFile::FileModificationTime));
            file.close();
            for (int look = 0; look < 2; ++look)
                QCOMPARE(office.Today().RecordCount(), before + 1 + files);
            const QStringList aside = office.network.In().entryList(QDir::Files);
            QCOMPARE(aside.size(), files);
            for (const QString &name : aside)
                QCOMPARE(office.Value("SELECT COUNT(*) FROM MessageIn WHERE Status = 'U' AND Msg LIKE '%" + name + ".'").toInt(), 1);
        }
        QVERIFY(office.network.In().entryList({"*.xml"}).isEmpty());
    }

    void ofTwoWhoImportAtOnceOneGoesAhead()
    {
        Office office;
        std::promise<void> written;
        auto first = std::async(std::launch::async, [&] {
            const auto own = office.copy.Open();
            Call call(*own, office.anna, miCommunication, Call::Write);
            call.Alone("MessageStatus");
            own->Run("UPDATE MessageIn SET Status = 'P' WHERE MsgInID = 1401");
            written.set_value();
            QThread::msleep(300);
            call.Commit();
        });
        QVERIFY(written.get_future().wait_for(std::chrono::seconds(10)) == std::future_status::ready);
        QVERIFY_THROWS_EXCEPTION(FacadeError, office.messages->MarkImported(office.anna, 1401, "U", 0));
        first.get();
        office.messages->MarkImported(office.anna, 1401, "P", 0);       // "Import anyway"
    }

    void receipts()
    {
        Office office;
        office.Run("INSERT INTO SentVersion (DataRowID, Version, MsgOutID) VALUES (904, 1, 1401)");
        office.Run("INSERT INTO Tells (ToldID, MsgOutID) VALUES (904, 1401)");
        const QString answer = "<Error>true</Error><OrgMessageID>" + office.Sent(1401).Text("MsgID").toLower() + "</OrgMessageID>";
        office.network.Deliver(MessageFolders::Message("ZRKReceipt", answer, {}, "ZRK-2"));       // the order went to ZRK-3
        QVERIFY(office.Sent(1401).IsNull("AppAckRecv"));
        office.network.Deliver(MessageFolders::Message("ZRKReceipt", answer, {}, "ZRK-3"));
        const Recordset order = office.Sent(1401);
        QVERIFY(!order.IsNull("AppAckRecv") && order.Bool("AppAckError"));
        QCOMPARE(order.Int("AppAckID"), office.Newest().Int("MsgInID"));
        QCOMPARE(office.Newest().Text("Status"), "U");          // somebody has to see it
        office.Run("UPDATE MessageOut SET AckRecv = NULL, FileID = 'FETCHED' WHERE MsgOutID = 1401");      // the refusal came before somebody had looked into "out"
        QVERIFY(!office.Sent(1401).IsNull("AckRecv"));
        QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Text("Description"), "Refused by West Lab");

        office.messages->SetInMessageStatus(office.anna, 1404, "P");      // asked for none
        office.network.Deliver(MessageFolders::Message("ZRKDocument", {}, {}, "FAR-1", true));
        const int id = office.Newest().Int("MsgInID");
        for (const char *status : {"R", "P"}) {
            QVERIFY(office.messages->SetInMessageStatus(office.anna, id, status));
            QCOMPARE(office.messages->SetInMessageStatus(office.anna, id, status), *status == 'R');         // he has heard it
            QCOMPARE(office.network.Waiting(), 1);
            if (*status == 'R') {       // again, since the receipt was canceled
                office.messages->CancelOutMessage(office.anna, office.Value("SELECT MAX(MsgOutID) FROM MessageOut").toInt());
                QVERIFY(office.messages->SetInMessageStatus(office.anna, id, status));
                QCOMPARE(office.network.Waiting(), 1);
            }
            const auto receipt = GetZRKMessage(LoadXMLBytes(office.network.Fetch()));
            QCOMPARE(receipt.Envelope().ToSystem().ID(), "FAR-1");
            QCOMPARE(receipt.Body().ZRKReceipt().OrgMessageID(), office.messages->GetInMessages(office.anna, {id}).Text("MsgID"));
            QCOMPARE(receipt.Body().ZRKReceipt().Error(), *status == 'R');
        }
        QVERIFY_THROWS_EXCEPTION(Error, office.messages->SetInMessageStatus(office.anna, id, "R"));
    }

    void whatStoodAtTheWrongPatientWaitsAgain()
    {
        Office office;
        office.network.Deliver(MessageFolders::Message("ZRKDocument", {}, {}, "FAR-1", true));
        const int id = office.Newest().Int("MsgInID");
        const DataRowID record(904);
        const auto sender = [&] { return std::get<1>(office.messages->GetOrigin(office.anna, record)); };
        QCOMPARE(sender(), "");
        office.messages->MarkImported(office.anna, id, "U", 0);
        office.messages->AddInMessageLog(office.anna, id, "DRID", QString::number(record.value));
        QVERIFY(!office.network.Fetch().isEmpty());
        QCOMPARE(sender(), "Sjöstaden");
        office.messages->AddInMessageLog(office.anna, id, "DRID", "1005");          // filed anew at the right patient, before this one is deleted
        QCOMPARE(sender(), "");
        office.Run("UPDATE Patient SET MasterPatientID = 515 WHERE PatientID = 516");
        QCOMPARE(sender(), "Sjöstaden");            // both are one person: it was filed twice at the wrong one, and whoever deletes both is asked
        office.Run("DELETE FROM MessageInLog WHERE Code = 'DRID' AND Comment <> '904'");
        QVERIFY_THROWS_EXCEPTION(FacadeError, office.messages->ReturnMessage(office.anna, record));         // it stands there still
        office.Run("UPDATE DataRowVersion SET CreatedBy = (SELECT MAX(UserDataID) FROM UserData WHERE UserID = 14) WHERE DataRowID = 904");      // a colleague filed it
        office.Change(rcDocument, record, [](DataRows &rows, const RecordClass &type, Recordset &row) {
            row.Delete();
            rows.Save(type, row);
        });
        const Ticket colleague = office.Open(14);
        office.Run("UPDATE UnitJournalType SET AccessType = AccessType - 2");        // may only read
        QVERIFY_THROWS_EXCEPTION(FacadeError, office.messages->ReturnMessage(colleague, record));
        office.Run("UPDATE UnitJournalType SET AccessType = AccessType + 2");
        office.messages->ReturnMessage(colleague, record);      // both were deleting it, and only the second knows that it is another patient's
        QCOMPARE(office.Newest().Text("Status"), "U");
        QVERIFY_THROWS_EXCEPTION(FacadeError, office.messages->MarkImported(office.anna, id, "U", 0));       // by who knows it from before
        office.messages->MarkImported(office.anna, id, "U", 1);
        QCOMPARE(office.network.Waiting(), 0);
    }

    void answersFindTheirReader()
    {
        Office office;
        for (const char *code : {"12", "9000012"}) {
            const QString sender = GetZRKMessage(LoadXMLText(office.Sent(office.Send()).Text("Msg"))).Header().Sender().ID();
            QCOMPARE(sender, code);
            QCOMPARE(office.messages->GetReceiverUserID(office.anna, AddressID(1), sender), UserID(12));
            office.Run("UPDATE Address SET UserCodeSysID = 801 WHERE AddressID = 1");
        }
        QCOMPARE(office.messages->GetReceiverUserID(office.anna, AddressID(1), "12"), UserID(0));
    }

    void whoFindsWhatInTheQueue()
    {
        Office office;
        const Ticket siv = office.Open(15), karin = office.Open(14);
        office.sender->SetToSend(siv, DataRowID(904), "Remiss");
        QCOMPARE(office.messages->GetOwnRowsToSend(office.anna).Text("PatientName"), "Nilsson, Maria");
        QCOMPARE(office.messages->GetRowsToSendForOthers(karin).Int("DataRowID"), 904);
        QVERIFY(office.messages->GetOwnRowsToSend(karin).IsEmpty() && office.messages->GetRowsToSendForOthers(siv).IsEmpty());
        QCOMPARE(office.messages->GetOwnRowsToSend(siv).Int("DataRowID"), 904);         // she sees that it has not left
        office.Run("UPDATE UnitJournalType SET AccessType = 1 WHERE UnitID = 4 AND JournalTypeID = 7");
        QCOMPARE(ErrorOf([&] { office.sender->SetToSend(office.Open(18, 4), DataRowID(904), "Elsewhere"); }), erNoWriteAccess);
    }
};

TEST_CLASS(TestMessageServer)
#include "messageserver.moc"
