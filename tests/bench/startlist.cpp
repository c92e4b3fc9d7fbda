#include "core/base/files.h"
#include "modules/diagnoses/diagnosis/diagnosis_data.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "shell/window/startlist.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

// How long the user waits in the morning for what he left open: it should be 12 seconds at most.
class BenchStartList : public QObject {
    Q_OBJECT

private slots:
    void loginDialog()              // 300 ms
    {
        QBENCHMARK {
            QProcess client;
            client.start(QCoreApplication::applicationDirPath() + "/ZRK", {});
            // What the display without a screen says of each window that opens.
            for (QByteArray said; !said.contains("propagateSizeHints"); said += client.readAllStandardError())
                QVERIFY((client.setReadChannel(QProcess::StandardError), client.waitForReadyRead(10000)));
            client.kill();
            client.waitForFinished();
        }
    }

    void fifteenCasebooks()
    {
        RegisterModuleDataClass<TZVWarningData>();
        RegisterModuleDataClass<TZVDiagnoseData>();
        QByteArray lines;
        for (const int patient : {514, 516, 4711})
            for (const int type : {7, 9, 10, 12, 23})
                lines += QString("Journal:%1:%2#NoPopUp#miWarning;mcOverView;-1:#miDiagnose;mcOverView;-1:\r\n").arg(type).arg(patient).toUtf8();
        QDir().mkpath(GetUserDataFolder());
        QFile file(GetUserDataFolder() + "auto.run");
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(lines);
        file.close();
        QBENCHMARK_ONCE {
            MainWindow client;
            QTRY_COMPARE_WITH_TIMEOUT(client->containers->Count(), 16, 60000);
            QTRY_COMPARE(client->GetActiveContainer()->PageCount(), 2);
        }
    }
};

TEST_CLASS(BenchStartList)
#include "startlist.moc"
