#include "core/base/moduleid.h"
#include "core/base/resources.h"
#include "core/facade/communication.h"
#include "core/facade/cps.h"
#include "core/facade/editpatient.h"
#include "core/facade/planner/tmclient.h"
#include "core/facade/sms.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/mailing.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/run.h"

namespace {
constexpr UserID annaID(12), boID(13), karinID(14);
constexpr int karlsOrder = 1005;
constexpr char sentSMS[] = "{14000000-0000-4000-8000-000000000001}", draftSMS[] = "{14000000-0000-4000-8000-000000000002}";

struct Post : SampleClinic {
    const Ticket anna = Login("anna"), bo = Login("bo", 3), karin = Login("karin");
    const std::shared_ptr<IMail> mail = CoMail::CreateRemote("localhost");
    const std::shared_ptr<ISMS> sms = CoSMS::CreateRemote("localhost");

    int Newest(UserID owner) { return Value("SELECT MAX(MailID) FROM Mail WHERE Owner = ?", {owner}).toInt(); }
    int Folder(const Ticket &by)
    {
        Recordset folder = mail->NewFolder(by);
        folder.Set("FolderName", "Lab");
        folder.Post();
        return mail->SaveFolder(by, folder);
    }
    void Move(const Ticket &by, int id, int folder)
    {
        Recordset moves({{"MailID", FieldType::Integer}, {"FolderID", FieldType::Integer}});
        moves.AddRow({id, folder});
        mail->MoveToFolder(by, moves);
    }
    void TakeSMS() { Run("INSERT INTO AddressMessageType (AddressID, MsgType) VALUES (1301, 'ZRKSMS')"); }
};

// Runs the SMS service's program with a daemon that only notes what it is given.
struct Gateway {
    QTemporaryDir bin;
    QString out;

    QString Run(bool daemonWorks = true)
    {
        QFile daemon(bin.filePath("gammu-smsd-inject")), noted(bin.filePath("noted"));
        noted.remove();
        daemon.open(QFile::WriteOnly);
        daemon.write(daemonWorks ? "#!/bin/sh\n{ printf '%s ' \"$2\"; cat; echo; } >>\"${0%/*}/noted\"\n" : "#!/bin/sh\nexit 1\n");
        daemon.close();
        daemon.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        QProcess service;
        service.start("env", {"PATH=" + bin.path() + ":/usr/bin:/bin", ResourceFile("sample") + "/../../modules/communication/sms/zrk-sms", out});
        service.waitForFinished();
        return service.exitCode() ? "failed" : noted.open(QFile::ReadOnly) ? noted.readAll().trimmed() : "";
    }
};
}

class TestMailServer : public QObject {
    Q_OBJECT

private slots:
    void everyOperationIsGuarded()
    {
        QCOMPARE(UnguardedOperations([] {
            using M = IMail;
            using S = ISMS;
            Operations all;
            all.Add<M>(miMail, &M::NewMail, &M::GetMail, &M::SendMail, &M::SaveDraft, &M::UpdateDraft, &M::DeleteMail, &M::MarkRead, &M::GetSentMails,
                       &M::GetReceivedMails, &M::GetUnreadCount, &M::GetUnreadMails, &M::GetNewMails, &M::NewFolder, &M::GetFolder, &M::GetFolders,
                       &M::SaveFolder, &M::MoveToFolder);
            all.Add<S>(miSMS, &S::NewSMS, &S::GetSMS, &S::GetSMSList, &S::GetPatientSMSList, &S::SaveSMS,
                       &S::GetSMSListByDate);
            all.Add<ICPS>(miCPS, &ICPS::GetServiceURL);
            return all;
        }), "");
    }

    void aMailboxIsItsOwnersAlone()
    {
        Post c;
        const int annas = c.Folder(c.anna);
        const auto read = c.mail->GetMail(c.anna, 1);
        Recordset folder = c.mail->GetFolder(c.anna, annas);
        folder.Delete();
        const QList<std::function<void()>> attempts{
            [&] { c.mail->GetMail(c.bo, 1); }, [&] { c.mail->DeleteMail(c.bo, 1); }, [&] { c.mail->MarkRead(c.bo, 1, {}, {}); },
            [&] { c.mail->GetReceivedMails(c.bo, annaID); }, [&] { c.mail->GetSentMails(c.bo, annaID); }, [&] { c.mail->GetUnreadMails(c.bo, annaID, {}); },
            [&] { c.mail->GetUnreadCount(c.bo, annaID, {}); }, [&] { c.mail->GetFolders(c.bo, annaID); }, [&] { c.mail->GetFolder(c.bo, annas); },
            [&] { c.mail->SaveFolder(c.bo, folder); }, [&] { c.Move(c.bo, 2, annas); }, [&] { c.Move(c.bo, 1, c.Folder(c.bo)); },
            [&] { c.mail->SendMail(c.bo, read[0], read[1], read[2]); }, [&] { c.mail->UpdateDraft(c.bo, read[0], read[1], read[2]); }};
        for (const auto &attempt : attempts)
            QCOMPARE(ErrorOf(attempt), erWrongUser);

        SendMailAs(c.bo, {14}, {{"Sender", 12}, {"SenderAsText", "Anna Berg"}, {"ReadDate", QVariant::fromValue(Now())}, {"Notified", true},
                                {"Location", "S"}});
        const Recordset got = c.mail->GetReceivedMails(c.karin, karinID);
        QCOMPARE(got.Text("Sender") + got.Text("SenderAsText") + got.Text("Location") + got.Text("ReadDate"), "13Bo StrandI");
    }

    void eachReceiverHearsOnceAndAnswersWithOneReceipt()
    {
        Post c;
        SendMailAs(c.anna, {13, 14, 13}, {{"PatientID", 516}, {"ReturnReceipt", true}}, karlsOrder);
        const int bos = c.Newest(boID);
        const auto [mail, links, receivers] = c.mail->GetMail(c.bo, bos);
        QCOMPARE(links.Int("DataRowID"), karlsOrder);
        QCOMPARE(receivers.RecordCount(), 2);
        QCOMPARE(c.mail->GetNewMails(c.bo, 0).RecordCount(), 1);
        QCOMPARE(c.mail->GetNewMails(c.bo, 0).RecordCount(), 0);
        QCOMPARE(c.mail->GetNewMails(c.anna, 0).RecordCount(), 0);
        c.Move(c.bo, bos, c.Folder(c.bo));
        for (const auto &[patient, count] : {std::pair{-1, 1}, {0, 1}, {516, 1}, {515, 0}})
            QCOMPARE(c.mail->GetUnreadCount(c.bo, boID, PatientID(patient)), count);

        for (int i = 0; i < 2; ++i)
            c.mail->MarkRead(c.bo, bos, "Receipt:Provsvar", "Read");
        QCOMPARE(c.mail->GetUnreadCount(c.anna, annaID, {}), 1);
        QCOMPARE(c.mail->GetUnreadCount(c.karin, karinID, {}), 1);
        c.mail->MarkRead(c.anna, c.Newest(annaID), "Receipt:Receipt:Provsvar", "Read");
        QCOMPARE(c.mail->GetUnreadCount(c.bo, boID, {}), 0);

        QCOMPARE(ErrorOf([&] { SendMailAs(c.anna, {}); }), erMailReceiverRequired);
        QCOMPARE(ErrorOf([&] { SendMailAs(c.anna, {13}, {{"PatientID", 515}}, karlsOrder); }), erWrongLinkedDataRow);
    }

    void onlyADraftIsReplacedOrGoesWhenItIsSent()
    {
        Post c;
        const auto written = WrittenMail(c.anna, {13}, {{"ReturnReceipt", true}});
        c.mail->SaveDraft(c.anna, written[0], written[1], written[2]);
        const int draft = c.Newest(annaID);
        QCOMPARE(c.mail->GetUnreadCount(c.anna, annaID, {}) + c.mail->GetUnreadCount(c.bo, boID, {}), 0);
        auto stored = c.mail->GetMail(c.anna, draft);
        stored[0].Set("Subject", "Ändrat");
        stored[0].Post();
        c.mail->UpdateDraft(c.anna, stored[0], stored[1], stored[2]);
        QCOMPARE(c.mail->GetMail(c.anna, draft)[0].Text("Subject"), "Ändrat");
        // Another workstation still has it as it was.
        const auto sendOld = [&] { c.mail->SendMail(c.anna, stored[0], stored[1], written[2]); };
        QVERIFY_THROWS_EXCEPTION(FacadeError, sendOld());
        QCOMPARE(ErrorOf([&] { c.mail->UpdateDraft(c.anna, stored[0], stored[1], stored[2]); }), erNewMailNotSupported);
        stored = c.mail->GetMail(c.anna, draft);
        sendOld();
        QVERIFY(c.mail->GetMail(c.anna, draft)[0].IsEmpty());
        QVERIFY_THROWS_EXCEPTION(FacadeError, sendOld());
        QCOMPARE(c.mail->GetReceivedMails(c.bo, boID).RecordCount(), 1);

        const auto received = c.mail->GetMail(c.anna, 1);
        QCOMPARE(ErrorOf([&] { c.mail->UpdateDraft(c.anna, received[0], received[1], received[2]); }), erNewMailNotSupported);
        QCOMPARE(ErrorOf([&] { c.mail->SendMail(c.anna, received[0], received[1], received[2]); }), erMailReceiverRequired);
    }

    void nothingIsSentToAMailboxThatNobodyOpens()
    {
        Post c;
        const auto send = [&] { SendMailAs(c.anna, {13, 14}); };
        for (const char *leaving : {"UPDATE UserAccount SET Active = 0 WHERE UserID = 14", "INSERT INTO UserModule (UserID, ModuleID) VALUES (14, 5)"}) {
            c.Run(leaving);
            QCOMPARE(ErrorOf(send), erUserNotFound);
            c.Run("UPDATE UserAccount SET Active = 1 WHERE UserID = 14");
        }
        QCOMPARE(c.mail->GetReceivedMails(c.bo, boID).RecordCount(), 0);
        c.Run("INSERT INTO UserModule (UserID, ModuleID) VALUES (14, 107)");
        send();
        QCOMPARE(c.mail->GetUnreadCount(c.karin, karinID, {}), 1);
    }

    void eachDeskHearsOfAMessageOnce()
    {
        Post c;
        SendMailAs(c.anna, {13});
        const auto heard = [&](const Ticket &desk) { return c.mail->GetNewMails(desk, 0).RecordCount(); };
        const Ticket other = c.Login("bo", 3);
        QCOMPARE((QList{heard(c.bo), heard(other), heard(c.bo)}), (QList{1, 0, 0}));        // it came before the second login, which shows it as unread
        SendMailAs(c.anna, {13});
        QCOMPARE((QList{heard(c.bo), heard(other), heard(c.bo), heard(other)}), (QList{1, 1, 0, 0}));
        SendMailAs(c.anna, {13});
        QCOMPARE(heard(c.bo), 1);
        c.mail->MarkRead(c.bo, c.Newest(boID), {}, {});
        QCOMPARE(heard(other), 0);
    }

    void anSMSStaysWithItsUnitAndWriterAndLeavesOnce()
    {
        Post c;
        const MessageFolders network(c);
        Recordset draft = c.sms->GetSMS(c.anna, draftSMS);
        QCOMPARE(c.sms->GetSMSList(c.karin, 0).RecordCount(), 2);
        const Ticket south = c.Login("bo", 4);
        QVERIFY(c.sms->GetSMS(south, draftSMS).IsEmpty() && c.sms->GetPatientSMSList(south, PatientID(515), 0).IsEmpty());
        Recordset deleted = c.sms->GetSMS(c.karin, sentSMS);
        deleted.Delete();
        QCOMPARE(ErrorOf([&] { c.sms->SaveSMS(c.karin, deleted, ISMS::Keep); }), erOthersSMS);
        QCOMPARE(ErrorOf([&] { c.sms->SaveSMS(c.karin, draft, ISMS::Send); }), erOthersSMS);
        QCOMPARE(c.sms->GetSMSListByDate(c.anna, draft.Date("Created"), draft.Date("Created")).RecordCount(), 1);
        QCOMPARE(c.sms->GetSMSList(c.anna, 1).Text("ID"), draftSMS);

        c.TakeSMS();
        draft.Set("PhoneNumber", "Lisa: +46 (0)70-174 06 42 (jobb)");
        draft.Post();
        // Canceled in the outbox it is none that was sent; once it is written anew, the former text does not come back.
        const auto outbox = CoCommunication::CreateRemote("localhost");
        const auto newest = [&] { return c.Value("SELECT MAX(MsgOutID) FROM MessageOut").toInt(); };
        const auto isSent = [&] { return c.sms->GetSMS(c.anna, draftSMS).Bool("Sent"); };
        c.sms->SaveSMS(c.anna, draft, ISMS::Send);
        const int first = newest();
        for (const bool isCanceled : {true, false, true}) {
            isCanceled ? outbox->CancelOutMessage(c.anna, first) : void(outbox->RestoreOutMessage(c.anna, first));
            QCOMPARE(isSent(), !isCanceled);
        }
        c.sms->SaveSMS(c.anna, draft, ISMS::Send);
        QVERIFY_THROWS_EXCEPTION(Error, outbox->RestoreOutMessage(c.anna, first));
        QVERIFY(isSent());
        QVERIFY_THROWS_EXCEPTION(Error, c.sms->SaveSMS(c.anna, draft, ISMS::Send));
        QCOMPARE(network.Waiting(), 1);
        Gateway gateway{.out = network.Out().path()};
        QCOMPARE(gateway.Run(false), "failed");
        QCOMPARE(gateway.Run(), "+46701740642 Ring oss så bokar vi ett återbesök. /Norra enheten");
        QCOMPARE(network.Waiting(), 0);
        QVERIFY(!c.Value("SELECT Msg FROM MessageOut WHERE MsgType = 'ZRKSMS'").toString().contains("Nilsson"));

        // What was written to the wrong number is deleted while it still waits.
        Recordset wrong = c.sms->NewSMS(c.anna);
        wrong.Append();
        wrong.Set("PhoneNumber", "070-174 06 43");
        wrong.Set("SMS", "Ring oss");
        wrong.Post();
        c.sms->SaveSMS(c.anna, wrong, ISMS::Send);
        QCOMPARE(network.Waiting(), 1);
        wrong = c.sms->GetSMS(c.anna, c.Value("SELECT ID FROM SMS WHERE MsgOutID = ?", {newest()}).toString());
        wrong.Delete();
        c.sms->SaveSMS(c.anna, wrong, ISMS::Keep);
        QCOMPARE(network.Waiting(), 0);

        // Karl has another phone since it was canceled, and a stranger may have his former one.
        Recordset karls = c.sms->NewSMS(c.anna);
        AddRow(karls, {{"PatientID", 516}, {"ReceiverType", 0}, {"PhoneNumber", c.Value("SELECT MobilePhone FROM Patient WHERE PatientID = 516")}, {"SMS", "Ring oss"}});
        c.sms->SaveSMS(c.anna, karls, ISMS::Send);
        const int former = newest();
        outbox->CancelOutMessage(c.anna, former);
        const auto patients = CoEditPatient::CreateRemote("localhost");
        Recordset karl = patients->GetPatient(c.anna, PatientID(516));
        karl.Set("MobilePhone", "070-174 06 99");
        karl.Post();
        patients->SavePatient(c.anna, karl);
        QVERIFY_THROWS_EXCEPTION(Error, outbox->RestoreOutMessage(c.anna, former));
        QCOMPARE(network.Waiting(), 0);
    }

    void aReminderGoesOutOnItsDayUnlessItWasWithdrawn()
    {
        Post c;
        const MessageFolders network(c);
        Gateway gateway{.out = network.Out().path()};
        const auto planner = CoTmClient::CreateRemote("localhost");
        QString phone = "070-174 06 43 / 070-174 06 44";
        const auto save = [&](std::array<Recordset, 3> rows, DateTime start, DateTime notify) {
            rows[0].Set("UnitID", 3);
            rows[0].Set("UserID", 12);
            rows[0].Set("AppStart", start);
            rows[0].Set("AppStop", DateTime(start.ToQDate(), QTime(10, 0)));
            rows[0].Post();
            rows[1].Set("PatientID", 516);
            rows[1].Set("SMSReminderID", "{11111111-0000-4000-8000-00000000000A}");
            rows[1].Set("SMSPhoneNumber", phone);
            rows[1].Set("SMSNotifyDate", notify);
            rows[1].Post();
            return planner->SaveItem(c.anna, rows[0], rows[1], rows[2], {});
        };
        // The service goes by the machine's clock.
        const auto day = [](int number) { return DateTime(QDate(2190, 6, number), QTime(9, 0)); };
        const QString id = save(planner->BlankItem(c.anna), day(20), day(19));
        QCOMPARE(gateway.Run(), "");
        QCOMPARE(network.Waiting(), 1);
        save(planner->GetItem(c.anna, id), day(21), Now());
        save(planner->GetItem(c.anna, id), day(22), Now());
        const QString sent = gateway.Run();
        QVERIFY2(sent.startsWith("0701740643 Reminder:") && sent.contains("22") && !sent.contains('\n'), qPrintable(sent));
        QCOMPARE(network.Waiting(), 0);

        phone = "20 12 34 56 / 30 12 34 56";
        save(planner->GetItem(c.anna, id), day(23), Now());
        QVERIFY(gateway.Run().startsWith("20123456 "));

        // Canceled, and the appointment moved: the former day does not come back, nor a former phone.
        save(planner->GetItem(c.anna, id), day(24), day(23));
        const auto outbox = CoCommunication::CreateRemote("localhost");
        const int former = c.Value("SELECT MAX(MsgOutID) FROM MessageOut").toInt();
        outbox->CancelOutMessage(c.anna, former);
        outbox->RestoreOutMessage(c.anna, former);
        outbox->CancelOutMessage(c.anna, former);
        save(planner->GetItem(c.anna, id), day(25), day(23));
        QVERIFY_THROWS_EXCEPTION(Error, outbox->RestoreOutMessage(c.anna, former));
    }
};

TEST_CLASS(TestMailServer)
#include "mailserver.moc"
