#include "core/base/cpscrypto.h"
#include "core/base/error.h"
#include "tests/support/run/run.h"

class TestCpsCrypto : public QObject {
    Q_OBJECT

private slots:
    // The expected texts come from the command "openssl enc".
    void outsideServicesCanReadIt_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QByteArray>("encrypted");
        QTest::newRow("nothing") << QByteArray() << QByteArray();
        QTest::newRow("a whole block") << QByteArray("0123456789abcdef") << QByteArray("Gk1xDVheDUebSEhYQHiOiA==");
        QTest::newRow("half a block") << QByteArray("<Info><UnitId>å</UnitId></Info>") << QByteArray("/vyMjoSWyQYkOW2NziZm6xvscshZZ4w9mJpLlMVT7kA=");
    }
    void outsideServicesCanReadIt()
    {
        QFETCH(QByteArray, text);
        QTEST(CPSEncryptText(text, "AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8gISIjJCUmJygpKissLS4v"), "encrypted");
    }

    void aShortTicketIsNoKey() { QVERIFY_THROWS_EXCEPTION(Error, CPSEncryptText("text", "AAECAwQFBgcICQoLDA0ODw==")); }
};

TEST_CLASS(TestCpsCrypto)
#include "cpscrypto.moc"
