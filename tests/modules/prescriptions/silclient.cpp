#include "tests/support/run/run.h"
#include "tests/support/silthread.h"
#include "tests/support/window/window.h"
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>

namespace {
QByteArray Envelope(const QByteArray &body)
{
    return "<e:Envelope xmlns:e='http://schemas.xmlsoap.org/soap/envelope/' xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance'>"
           "<e:Header><a/></e:Header><e:Body>" + body + "</e:Body></e:Envelope>";
}

template<class T> T ResultOf(const QByteArray &envelope)
{
    T result{};
    soap::Read(ReadSoapMessage(envelope).children.at(0), result);
    return result;
}
}

class TestSilClient : public QObject {
    Q_OBJECT

private slots:
    void theProgramAnswers()
    {
        QProcess program;
        program.start(QCoreApplication::applicationDirPath() + "/zrk-sil", {"0"});
        const auto stop = qScopeGuard([&] { program.kill(), program.waitForFinished(); });
        QVERIFY(program.waitForReadyRead());
        const SilClient sil = GetSilDB2(false, "http://" + QString(program.readLine()).trimmed().section(' ', -1));
        QCOMPARE(sil->getApiVersion()->minor, 7);
        QCOMPARE(sil->getDrugsByDistributedDrugTradeName("dol%", true, -1).value(0).strengthText, "500 mg");
        QCOMPARE(sil->getDrugArticlesByNplId("N013", true, -1).value(1).lfnPriceAupPrescription, 1234.56f);
        QCOMPARE(sil->getNoneDrugArticlesByArticleName("när%", true).value(0).articleName, "Näringsdryck");
        QCOMPARE(sil->getInteractionsByDrugIdAgainstList("D001", {"D002", "D003"}).value(0).drugIds, (QStringList{"D003", "D001"}));
        QVERIFY(!sil->getDrugByDrugId("<&\x01", false, -1));
    }

    void readsReferencesAndNil()
    {
        const auto parts = ResultOf<QList<sil::InteractingPart>>(Envelope(
            "<r><return href='#list'/></r>"
            "<multiRef id='list'><item href='#a'/><item xsi:nil='true'/><item><name href='#text'/><drugIds xsi:nil='1'/></item></multiRef>"
            "<multiRef id='a'><drugIds><i>1</i><i href='#text'/></drugIds><name>A</name><later>x</later></multiRef>"
            "<multiRef id='text'>b &amp; <![CDATA[<c>]]></multiRef>"));
        QCOMPARE(parts.size(), 2);
        QCOMPARE(parts[0].drugIds, (QStringList{"1", "b & <c>"}));
        QCOMPARE(parts[1].name_, "b & <c>");
        QVERIFY(WriteSoapMessage({.name = "r", .children = {soap::Write("in0", parts[0])}}, sil::Namespaces()).contains(">A</name>"));
    }

    void refusesWhatCannotBeRead_data()
    {
        QTest::addColumn<QByteArray>("answer");
        QByteArray doubling = "<r><return href='#0'/></r><m id='28'/>";
        for (int i = 0; i < 28; ++i)
            doubling += QString("<m id='%1'><a href='#%2'/><a href='#%2'/></m>").arg(i).arg(i + 1).toUtf8();
        QTest::newRow("cut") << Envelope("<r><return><major>2</major></return></r>").chopped(20);
        QTest::newRow("web page") << QByteArray("<html><body>Log in</body></html>");
        QTest::newRow("entities") << "<!DOCTYPE a [<!ENTITY b '2'>]>" + Envelope("<r><return><major>&b;</major></return></r>");
        QTest::newRow("deep") << Envelope(QByteArray("<a>").repeated(100000) + QByteArray("</a>").repeated(100000));
        QTest::newRow("circle") << Envelope("<r><return href='#a'/></r><m id='a' href='#a'/>");
        QTest::newRow("doubling") << Envelope(doubling);
        QTest::newRow("dangling") << Envelope("<r><return href='#a'/></r>");
        QTest::newRow("no number") << Envelope("<r><return><major>two</major></return></r>");
    }
    void refusesWhatCannotBeRead()
    {
        QFETCH(QByteArray, answer);
        QVERIFY_THROWS_EXCEPTION(SoapTransportError, ResultOf<sil::ApiVersion>(answer));
    }

    void tellsFailuresApart()
    {
        SilThread service;
        const SilClient sil = GetSilDB2(false, service.address);
        QVERIFY_THROWS_EXCEPTION(SoapFault, sil->getCountries());
        service.OnCall = [](const SoapValue &) { throw SilException(17, "No data"); };
        try {
            sil->getApiVersion();
            QFAIL("The refusal was lost");
        } catch (const SilException &refusal) {
            QCOMPARE(refusal.errorCode, 17);
            QCOMPARE(refusal.errorMsg, "No data");
        }
        service.Stop();
        QVERIFY_THROWS_EXCEPTION(SoapTransportError, sil->getApiVersion());
    }

    void aRefusedCertificateIsTold()
    {
        QTemporaryDir folder;
        const QString key = folder.filePath("key"), certificate = folder.filePath("certificate");
        QCOMPARE(QProcess::execute("openssl", {"req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=127.0.0.1", "-keyout", key, "-out", certificate}), 0);
        QFile keyFile(key);
        QVERIFY(keyFile.open(QIODevice::ReadOnly));
        QSslConfiguration own;
        own.setPrivateKey(QSslKey(&keyFile, QSsl::Rsa));
        own.setLocalCertificateChain(QSslCertificate::fromPath(certificate));
        QThread thread;
        QSslServer service;
        service.setSslConfiguration(own);
        QVERIFY(service.listen(QHostAddress::LocalHost));
        const QString address = QString("https://127.0.0.1:%1").arg(service.serverPort());
        service.moveToThread(&thread);
        thread.start();
        const auto stop = qScopeGuard([&] {
            QMetaObject::invokeMethod(&service, [&] { service.close(), service.moveToThread(qApp->thread()); }, Qt::BlockingQueuedConnection);
            thread.quit();
            thread.wait();
        });
        try {
            SilDB2(address).getApiVersion();
            QFAIL("it was trusted");
        } catch (const SoapTransportError &error) {
            QVERIFY2(error.Text().contains("certificate is refused"), error.what());
        }
    }

    void aSilentServiceIsGivenUpWithoutLettingEventsIn()
    {
        QTcpServer silent;
        QVERIFY(silent.listen(QHostAddress::LocalHost));
        SilDB2 sil(QString("http://127.0.0.1:%1").arg(silent.serverPort()));
        sil.timeLimit = std::chrono::milliseconds(100);
        QTimer click;
        click.setSingleShot(true);
        click.start(0);
        QVERIFY_THROWS_EXCEPTION(SoapTransportError, sil.getApiVersion());
        QVERIFY(click.isActive());
    }

    void theUserGivesUpAServiceThatNeverAnswers()
    {
        QTcpServer silent;
        QVERIFY(silent.listen(QHostAddress::LocalHost));
        const SilDB2 sil(QString("http://127.0.0.1:%1").arg(silent.serverPort()));
        AnswerDialog([](QWidget &dialog) {
            auto *const cancel = dialog.findChild<QPushButton *>();
            QTest::keyClick(cancel, Qt::Key_Return);
            QVERIFY(dialog.isVisible());
            cancel->click();
        });
        QElapsedTimer time;
        time.start();
        QVERIFY_THROWS_EXCEPTION(SoapTransportError, sil.getApiVersion());
        QVERIFY(time.elapsed() < 10'000);
        const QTcpSocket *const call = silent.nextPendingConnection();
        QTRY_VERIFY(call && call->state() == QAbstractSocket::UnconnectedState);
    }
};

TEST_CLASS(TestSilClient)
#include "silclient.moc"
