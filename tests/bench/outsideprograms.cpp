#include "extcommon/extcommon.h"
#include "extcommon/virtualfunction.h"
#include "intsrv/datapars.h"
#include "tests/intsrv/desktop.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"
#include <csignal>

class BenchOutsidePrograms : public QObject {
    Q_OBJECT

    QHash<QString, QString> variables_;

    void Run(QString text)
    {
        struct NoHub : IZRKServer {
            QString Parse(const QString &text) override { return text; }
            int Execute(const QString &) override { return 0; }
            bool ZRKConnected() override { return false; }
            Recordset ExecuteQuery(const QString &, const QString &, const QString &) override { return {}; }
        } hub;
        QVERIFY(RunPrograms(text, {{}, hub, false, variables_}));
        QVERIFY(!text.contains("/*"));
    }

private slots:
    void initTestCase() { StartTestBus(); }

    void templateOf200KB()          // 50 ms
    {
        QString text;
        for (int i = 0; i < 300; ++i)
            text += QString(650, 'x') + (i % 2 ? "<#PATIENT_NAME>" : QString("<#TAG%1>").arg(i));
        const QString state = TZVXMLParty().GetXML();
        QBENCHMARK {
            TdaDataPars data;
            QVERIFY(data.LoadState(state));
            QVERIFY(!data.Parse(text).contains("<#"));
        }
    }

    void eventsToManyListeners()    // 1 s
    {
        Desktop desk;
        std::vector<std::unique_ptr<QProcess>> listeners;
        for (int i = 0; i < 20; ++i) {
            listeners.push_back(std::make_unique<QProcess>());
            listeners.back()->start(QCoreApplication::applicationDirPath() + "/listen");
        }
        QTRY_COMPARE(desk.Text("lblNumClients"), "20 Clients connected");
        kill(pid_t(listeners[0]->processId()), SIGSTOP);        // nobody waits for one that does not listen
        QBENCHMARK_ONCE {
            for (int i = 0; i < 1000; ++i)
                desk.connection.Send(bus::hub, bus::mainServer, "ChangeData", {3, i});
            for (size_t i = 1; i < listeners.size(); ++i) {
                QByteArray heard;
                while (heard.count('\n') < 1000) {
                    QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 10);
                    heard += listeners[i]->readAll();
                }
            }
        }
        for (const auto &listener : listeners) {
            listener->kill();
            listener->waitForFinished();
        }
    }

    void programThatIsAwaited()     // 200 ms from its end to what follows; "true" ends at once
    {
        Desktop desk;
        TfrmExtCommon runner(true);
        const Answers answers;
        desk.clinic.Run("UPDATE ExtModule SET Template = ? WHERE ExtModuleID = 6",
                        {"<ZRKINSCOMDOC><EXECUTE><EXECUTENAME>true</EXECUTENAME><SHOWCMD>0</SHOWCMD></EXECUTE>"
                         "<FINALIZE>/*ZRK_ALERT(Klart)*/</FINALIZE></ZRKINSCOMDOC>"});
        desk.SendState();
        QBENCHMARK_ONCE {
            desk.connection.Call(bus::hub, bus::mainServer, "Execute", {6, QString(), 0});
            while (answers.texts.isEmpty())
                QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
        QCOMPARE(answers.texts, QStringList{"Klart"});
    }

    void thousandPrograms()         // 0.5 s
    {
        QString text;
        for (int i = 0; i < 1000; ++i)
            text += QString("Some text of the template /*ZRK_STRINGREPLACE(a%1|a|ZRK_HTTPENCODE(b))*/\n").arg(i);
        QBENCHMARK {
            Run(text);
        }
    }

    void thousandRounds()           // 0.2 s
    {
        QString calls = "ZRK_ADDINTEGERTO_VARIABLE(n|1)";
        for (int i = 1; i < 10; ++i)
            calls += QString("|ZRK_STRINGREPLACE(a%1|a|b)").arg(i);
        QBENCHMARK {
            variables_["n"] = "0";
            Run("/*ZRK_REPEAT(" + calls + ")*/");
            QCOMPARE(variables_["n"], "1001");
        }
    }
};

TEST_CLASS(BenchOutsidePrograms)
#include "outsideprograms.moc"
