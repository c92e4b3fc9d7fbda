#include "modules/economy/module/economyza_data.h"
#include "shell/link/insconnect.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"
#include "tests/support/window/mainwindow.h"

namespace {
struct RecordingLink : TZVINSConnect {
    using TZVINSConnect::TZVINSConnect;
    void SendDataEvent(int, int module, const QString &text, int) override { sent << QString::number(module) + ' ' + text; }
    QStringList sent;
};
}

class TestEconomyZA : public QObject {
    Q_OBJECT

private slots:
    void requestsNameThePatientTheyAreAbout()
    {
        StartTestBus();
        RegisterModuleDataClass<TZVEconomyZAData>();
        MainWindow client;
        RecordingLink link(client.window);
        client.Open("Journal:7:516#");
        client.Open("Journal:7:4711#");
        QTRY_COMPARE(link.sent.value(link.sent.size() - 1), "131 0:4711");
        link.sent.clear();
        for (const char *parameters : {"", "PatientID|515:ModuleOrigin|116:AppStart|45456,375", "PatientID|515:AppStart|soon"})
            client->GetActiveContainer()->ExecuteCommand(QString("miEconomyZA;mcOverView;-1:") + parameters);
        QCOMPARE(link.sent, (QStringList{"131 3:4711", "131 1:515:116:202406130900", "131 1:515:"}));
    }
};

TEST_CLASS(TestEconomyZA)
#include "economyza.moc"
