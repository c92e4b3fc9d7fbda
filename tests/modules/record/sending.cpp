#include "modules/record/sending.h"
#include "formats/messages/zrkmessage.h"
#include "frames/outputs.h"
#include "server/msgout.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
class ILetters {
public:
    static constexpr char remoteName[] = "ILetters";
    virtual ~ILetters() = default;
};

class LetterServer : public SendingServer<ILetters, miDocument> {
public:
    using SendingServer::SendingServer;
};
}

class TestSending : public QObject {
    Q_OBJECT

private slots:
    void aRecordIsSentQueuedOrRefused_data()
    {
        QTest::addColumn<QString>("user");
        QTest::addColumn<int>("address");
        QTest::addColumn<bool>("confirms");
        QTest::addColumn<QString>("outcome");
        QTest::newRow("by its owner") << "anna" << 1 << false << "true, sent 1, waiting 0, outbox told 1: ";
        QTest::newRow("confirmed") << "anna" << 1 << true << "true, sent 1, waiting 0, outbox told 1: The message waits in the outbox.";
        QTest::newRow("by another") << "bo" << 1 << false << "true, sent 0, waiting 1, outbox told 0: ";
        QTest::newRow("by another, confirmed") << "bo" << 1 << true << "true, sent 0, waiting 1, outbox told 0: Message added to \"To send\" list.";
        QTest::newRow("to who takes none") << "anna" << 2 << true << "error 154, sent 0, waiting 0, outbox told 0: ";
    }
    void aRecordIsSentQueuedOrRefused()
    {
        QFETCH(QString, user);
        QFETCH(int, address);
        QFETCH(bool, confirms);
        SampleClinic clinic;
        clinic.server.Provide<Remote<ILetters>, ILetters, LetterServer>();
        const DataRowID row = clinic.Add(30, {{"Text", "Nickel"}});
        const Recordset record = clinic.Load(30, row);
        const SampleSession session(clinic, user);
        TZVCommunicationSettings{.confOutBox = confirms, .confToSend = confirms}.Save();
        const auto server = std::dynamic_pointer_cast<IDRMsgOut>(Remote<ILetters>::CreateRemote("localhost"));
        const ZRKMessage::TXMLZRKMessage message = NewZRKMessage();
        message.Body().Child("ZRKDocument").Child("DocName").SetNodeText("Brev");
        QObject outBox;
        int told = 0;
        connect(AppMessages::Instance(), &AppMessages::Received, &outBox, [&](const AppMessage &m) { told += m.number == amNotifyCode && m.value == 2026; });
        Answers answers;
        bool sent = false;
        const int error = ErrorOf([&] {
            sent = SendCommunicationMessage(*server, record, message.XML(), AddressID(address), "Brev till");
        });
        QCoreApplication::processEvents();
        QTEST(QString("%1, sent %2, waiting %3, outbox told %4: %5").arg(error < 0 ? QVariant(sent).toString() : QString("error %1").arg(error))
                  .arg(int(GetSent(row, 1).state == Sent::thisVersion)).arg(int(bool(GetSent(row).waitsFor)))
                  .arg(told).arg(answers.texts.join('|')), "outcome");
    }
};

TEST_CLASS(TestSending)
#include "sending.moc"
