#include "core/session/party.h"
#include "shell/caption.h"
#include "shell/statusbar.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

class TestCasebooks : public QObject {
    Q_OBJECT

private slots:
    void logsInAndOpensCasebooks()
    {
        MainWindow client;
        const auto panel = [&](TZVStatusBarPlugin::Panel panel) { return client->statusPanels->GetText(panel); };
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg");
        QCOMPARE(panel(TZVStatusBarPlugin::Unit), "Norra enheten");
        QCOMPARE(panel(TZVStatusBarPlugin::Patients), "0 Patients");
        QCOMPARE(panel(TZVStatusBarPlugin::Host), "localhost");
        QVERIFY(!client->form.TabPanel->Tabs.GetItem(1)->GetVisible());

        client.Open("Journal:7:4711#");
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QCOMPARE(panel(TZVStatusBarPlugin::Patients), "1 Patients");
        QCOMPARE(panel(TZVStatusBarPlugin::CaseBook), "Allmän");
        QVERIFY(client->form.TabPanel->Tabs.GetItem(1)->GetVisible());

        QVERIFY(client->SwitchToContainer(0));
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg");
        client.Open("Journal:7:4711#");
        QCOMPARE(client->containers->Count(), 2);
    }
};

TEST_CLASS(TestCasebooks)
#include "casebooks.moc"
