#include "server/msgout.h"
#include "core/base/moduleid.h"
#include "core/facade/communication.h"
#include "core/facade/drfacade.h"
#include "formats/messages/zrkmessage.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/run.h"

namespace {
class IParcel {
public:
    static constexpr char remoteName[] = "IParcel";
    virtual ~IParcel() = default;
};

class ParcelServer : public SendingServer<IParcel, miDocument> {
public:
    using SendingServer::SendingServer;
};
}

class TestMsgOut : public QObject {
    Q_OBJECT

private slots:
    void whoSendsWhatToWhom_data()
    {
        QTest::addColumn<int>("user");
        QTest::addColumn<int>("owner");
        QTest::addColumn<QString>("body");
        QTest::addColumn<int>("address");
        QTest::addColumn<int>("error");
        QTest::newRow("the owner") << 12 << 12 << "ZRKDocument" << 1 << -1;
        QTest::newRow("by the owner's other number") << 12 << 100012 << "ZRKDocument" << 1 << -1;
        QTest::newRow("who signs for the owner") << 14 << 12 << "ZRKDocument" << 1 << -1;
        QTest::newRow("somebody else") << 13 << 12 << "ZRKDocument" << 1 << 136;
        QTest::newRow("unknown type") << 12 << 12 << "Something" << 1 << 163;
        QTest::newRow("empty") << 12 << 12 << "" << 1 << 163;
        QTest::newRow("inactive type") << 12 << 12 << "ZRKReport" << 1 << 135;
        QTest::newRow("no address") << 12 << 12 << "ZRKDocument" << 0 << 107;
        QTest::newRow("no EID") << 12 << 12 << "ZRKDocument" << 4 << 153;
        QTest::newRow("not taken there") << 12 << 12 << "ZRKLabOrder" << 1 << 154;
    }
    void whoSendsWhatToWhom()
    {
        QFETCH(int, user);
        QFETCH(int, owner);
        QFETCH(QString, body);
        QFETCH(int, address);
        QFETCH(int, error);
        SampleClinic clinic;
        const ZRKMessage::TXMLZRKMessage document = NewZRKMessage();
        if (!body.isEmpty())
            document.Body().Child(body).Child("DocName").SetNodeText("Svar <1> & \"Åsa\"");
        const Outgoing letter{MessageBody(document.XML()), UnitID(3), AddressID(address), UserDataID(owner), PatientID(4711), 1};
        int id = 0;
        QCOMPARE(ErrorOf([&] { id = SendAlone(clinic, clinic.Open(user), letter); }), error);
        clinic.store.Begin(false);
        const Recordset rows = clinic.store.Read("SELECT * FROM MessageOut WHERE MsgOutID = ?", {id});
        clinic.store.Rollback();
        QCOMPARE(rows.RecordCount(), error == -1 ? 1 : 0);
        if (error != -1)
            return;
        const auto message = GetZRKMessage(LoadXMLText(rows.Text("Msg")));
        QCOMPARE(message.Envelope().Message().Type(), body);
        QCOMPARE(message.Envelope().Message().ID(), rows.Text("MsgID"));
        QCOMPARE(message.Envelope().FromSystem().ID(), "0000000000031");
        QCOMPARE(message.Envelope().ToSystem().ID(), "ZRK-1");
        QCOMPARE(message.Header().Patient().Name(), "Holm, Per");
        QCOMPARE(message.Header().Patient().InternalID(), 4711);
        QCOMPARE(message.Header().Sender().Name(), "Anna Berg");
        QCOMPARE(message.Header().Receiver().Name(), "Jane Smyth");
        QCOMPARE(message.Body().Child(body).Child("DocName").NodeText(), "Svar <1> & \"Åsa\"");
        QCOMPARE(rows.Get<UserID>("UserID"), UserID(12));
    }

    void theStepsCanBeTakenApart()
    {
        SampleClinic clinic;
        Call call(clinic.store, clinic.Open(13), 0, Call::Write);
        const auto body = [](const char *type) { return NewZRKMessage().Body().Child(type); };
        const auto stored = [&](const Outgoing &message) { return call.store.Read("SELECT * FROM MessageOut WHERE MsgOutID = ?", {WriteMessage(call, message)}); };

        // A colleague's, about nobody.
        const Outgoing invoice{body("ZRKDocument"), call.unit, AddressID(1), UserID(12)};
        NeedDeliverable(call, invoice);
        Recordset row = stored(invoice);
        QCOMPARE(row.Get<UserID>("UserID"), UserID(12));
        QVERIFY(row.IsNull("PatientID") && !GetZRKMessage(LoadXMLText(row.Text("Msg"))).Header().HasChild("Patient"));

        // About a newborn, who has no number yet: what stands for none must not pass for one.
        Outgoing answer = invoice;
        answer.patient = PatientID(519);
        const auto about = GetZRKMessage(LoadXMLText(stored(answer).Text("Msg"))).Header().Patient();
        QVERIFY(about.BirthDate() == "1951-06-30" && !about.HasChild("CodeNumber"));

        // Back to a system that the address book does not have.
        Outgoing receipt{.body = body("ZRKReceipt"), .unit = call.unit, .sender = call.user, .eid = "FAR-1"};
        QCOMPARE(ErrorOf([&] { NeedDeliverable(call, receipt); }), erAddressRequired);
        row = stored(receipt);
        QCOMPARE(GetZRKMessage(LoadXMLText(row.Text("Msg"))).Envelope().ToSystem().ID(), "FAR-1");
        QVERIFY(row.IsNull("ToAddressID") && !row.Bool("AppAckWanted"));
        receipt.eid.clear();
        QCOMPARE(ErrorOf([&] { WriteMessage(call, receipt); }), erAddressHasNoEID);
        QCOMPARE(ErrorOf([&] { WriteMessage(call, {body("ZRKReceipt"), UnitID(9), AddressID(1), call.user}); }), erNoAccessToUnit);
    }

    void whatIsOfferedCanBeUsed()
    {
        SampleClinic clinic;
        clinic.Run("INSERT INTO AddressMessageType (AddressID, MsgType) VALUES (4, 'ZRKLabOrder'), (1, 'ZRKLabOrder')");
        clinic.Run("UPDATE Address SET Active = 0 WHERE AddressID = 1");
        Call call(clinic.store, clinic.Open(), 0);
        const auto names = [](Recordset rows) {
            QStringList texts;
            for (; !rows.Eof(); rows.Next())
                texts << rows.Text("Name");
            return texts.join(',');
        };
        QCOMPARE(names(AddressesTaking(call.store, "ZRKLabOrder")), "North Lab,West Lab");
        QCOMPARE(names(AddressesTaking(call.store, "ZRKLabOrder", WithoutEID::Listed)), "North Lab,Old Lab,West Lab");
    }

    void sentRecordsLeaveTheList()
    {
        SampleClinic clinic;
        clinic.server.Provide<Remote<IParcel>, IParcel, ParcelServer>();
        const auto sender = std::dynamic_pointer_cast<IDRMsgOut>(Remote<IParcel>::CreateRemote("localhost"));
        const auto records = CreateDataRowFacade("{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}", "localhost");
        const Ticket anna = clinic.Open(), olof = clinic.Open(18, 4);
        Recordset rows = records->NewDataRow(anna, PatientID(4711), CaseBookID(10), UnitID(3));
        const DataRowID row = records->SaveDataRows(anna, rows);
        sender->SetToSend(anna, row, "Document to City Clinic");
        sender->SetToSend(anna, row, "Document to Smyth");
        QCOMPARE(sender->GetSentVersions(anna, row).waitsFor.value, 12);
        QCOMPARE(clinic.Value("SELECT Description FROM ToSend WHERE DataRowID = ?", {row}).toString(), "Document to Smyth");
        QCOMPARE(sender->GetSentVersions(olof, row).waitsFor.value, 0);       // the casebook is private to units
        QCOMPARE(ErrorOf([&] { sender->SetToSend(olof, row, "Mine"); }), 15);

        const ZRKMessage::TXMLZRKMessage document = NewZRKMessage();
        document.Body().ZRKDocument();
        const auto send = [&](const Ticket &ticket, PatientID about) {
            return sender->SendVersion(ticket, row, 1, document.XML(), AddressID(1), UnitID(3), about, UserID(12), 0);
        };
        QCOMPARE(ErrorOf([&] { send(anna, PatientID(514)); }), erMessageTypeNotFound);
        QCOMPARE(ErrorOf([&] { send(clinic.Login("bo"), PatientID(4711)); }), erMustBeSentByOwner);
        const int message = send(anna, PatientID(4711));
        QCOMPARE(sender->GetSentVersions(anna, row).waitsFor.value, 0);
        QCOMPARE(sender->GetSentVersions(anna, row, 1).state, Sent::thisVersion);
        QCOMPARE(sender->GetSentVersions(anna, row).time, Now());
        // Each editor says what is still to be sent, also for who may not open the module that answers here.
        clinic.Run("INSERT INTO UserModule (UserID, ModuleID) VALUES (13, ?)", {miPresc});
        const Ticket bo = clinic.Login("bo");
        sender->SetToSend(bo, row, "Not sent yet");
        QVERIFY(sender->GetSentVersions(anna, row).maySend && !sender->GetSentVersions(bo, row).maySend);
        QCOMPARE(ErrorOf([&] { sender->SetToSend(bo, row, {}); }), erMustBeSentByOwner);
        sender->SetToSend(anna, row, {});
        const Sent calledBack = sender->GetSentVersions(anna, row);
        QVERIFY(calledBack.waitsFor.value == 0 && calledBack.isCalledBack);
        // It can leave after all, and be taken back again, though it stands on no list.
        CoCommunication::CreateRemote("localhost")->RestoreOutMessage(anna, message);
        QVERIFY(sender->GetSentVersions(anna, row).maySend && !sender->GetSentVersions(bo, row).maySend);
        QCOMPARE(ErrorOf([&] { sender->SetToSend(bo, row, {}); }), erMustBeSentByOwner);
        QVERIFY(!sender->GetSentVersions(anna, row).isCalledBack);
        sender->SetToSend(anna, row, {});
        QVERIFY(sender->GetSentVersions(anna, row).isCalledBack);
        clinic.Run("UPDATE MessageOut SET Canceled = 0, AppAckError = 1");          // the receiver has refused it
        QCOMPARE(sender->GetSentVersions(anna, row).state, Sent::never);
    }

    void aQueuedRecordIsSentOnce()
    {
        SampleClinic clinic;
        clinic.server.Provide<Remote<IParcel>, IParcel, ParcelServer>();
        const DataRowID row = clinic.Add(30, {{"Text", "Nickel"}});
        const Ticket anna = clinic.Open(), siv = clinic.Open(14), bo = clinic.Login("bo");
        const auto sender = std::dynamic_pointer_cast<IDRMsgOut>(Remote<IParcel>::CreateRemote("localhost"));
        sender->SetToSend(anna, row, "Document to City Clinic");
        const ZRKMessage::TXMLZRKMessage document = NewZRKMessage();
        document.Body().ZRKDocument();
        const auto send = [&](const Ticket &ticket, int version, bool queued = true) {
            return sender->SendVersion(ticket, row, version, document.XML(), AddressID(1), UnitID(3), PatientID(4711), UserID(12), 0, queued ? 0 : -1);
        };
        // What fails leaves it waiting.
        QCOMPARE(ErrorOf([&] { send(bo, 1); }), erMustBeSentByOwner);
        QCOMPARE(send(anna, 2), 0);                 // not the version that waits
        QCOMPARE(sender->GetSentVersions(anna, row).waitsFor.value, 12);

        int sent = -1;
        if (!WhileAnotherWrites(clinic, siv, miDocument, [&](Call &call) { SetToSend(call, row, {}); }, [&] { sent = send(anna, 1); })) {
            QVERIFY(send(siv, 1) > 0);
            sent = send(anna, 1);
        }
        QCOMPARE(sent, 0);

        // While a receiver is chosen a colleague can correct and send the record: the former version would come after the new one.
        Recordset corrected = clinic.Load(30, row);
        corrected.Set("Text", "Nickel, krom");
        corrected.Post();
        CreateDataRowFacade("{91E21717-56A3-4135-8498-ED7F69027940}", "localhost")->SaveDataRows(anna, corrected);
        QCOMPARE(ErrorOf([&] { send(anna, 1, false); }), erModifyNotLastVersion);
        QVERIFY(send(anna, 2, false) > 0);

        // Who takes it back while a colleague sends it once more reads that nothing of it leaves.
        const auto takeBack = [&] { sender->SetToSend(anna, row, {}); };
        const Outgoing message{MessageBody(document.XML()), UnitID(3), AddressID(1), UserID(12), PatientID(4711)};
        if (!WhileAnotherWrites(clinic, siv, miDocument, [&](Call &call) { SendVersion(call, row, 2, message); }, takeBack))
            takeBack();
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE Canceled = 0 AND AckRecv IS NULL AND MsgOutID IN "
                              "(SELECT s.MsgOutID FROM SentVersion s WHERE s.DataRowID = ?)", {row}).toInt(), 0);
    }
};

TEST_CLASS(TestMsgOut)
#include "msgout.moc"
