#include "controls/lists/minigrids.h"
#include "controls/navigator.h"
#include "core/facade/diagnose.h"
#include "modules/diagnoses/diagnosis/diagnosis_data.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "shell/overviews/overviewmodule.h"
#include "shell/overviews/overviewpanel.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
QString Heads(MainWindow &client)
{
    QStringList texts;
    for (const TZVPanel *const panel : client->GetActiveContainer()->GetActiveFrame()->findChildren<TZVPanel *>())
        texts << panel->GetText();
    return texts.join('|');
}

QString PageCaption(MainWindow &client)
{
    const TZVFrame *const frame = client->GetActiveContainer()->GetActiveFrame();
    return frame ? frame->windowTitle() : QString();
}

QString Offered(MainWindow &client)
{
    QStringList overviews;
    for (QTreeWidgetItemIterator at(client->GetActiveContainer()->GetNavigator()); *at; ++at)
        if (const auto *const item = static_cast<TZVNavigatorItem *>(*at); item->GetModuleID() == miOverView)
            overviews << item->GetCaption();
    return overviews.join('|');
}
}

class TestOverviews : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVOverWiev>();
        RegisterModuleDataClass<TZVDiagnoseData>();
        RegisterModuleDataClass<TZVWarningData>();
    }

    // What a unit has chosen as start macro.
    void myWorkBeginsWithAnOverview()
    {
        MainWindow client;
        QTRY_COMPARE(PageCaption(client), "Overview: Min dag");
        QVERIFY(Heads(client).startsWith("The module is not enabled!|"));
        QCOMPARE(Offered(client), "Min dag");
    }

    void eachUnitHasItsOwn()
    {
        MainWindow client("bo");
        QCOMPARE(Offered(client), "Min dag");
        client->GetMyWorkContainer()->CloseAllPages();
        client->frameData->unitID = UnitID(4);
        client->GetMyWorkContainer()->RebuildNavigator();
        QCOMPARE(Offered(client), "");
        Answers answers;
        client.Open("Journal:0:0#miOverView;mcOverView;-1:Common:ovMyWorkCommon:1");
        QCOMPARE(answers.texts, QStringList("No permission to view the overview"));
    }

    void showsWhatTheModulesHave()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        QCOMPARE(Offered(client), "Patienten");
        auto *const item = client->GetActiveContainer()->GetNavigator()->FindNode(ngCommonOverviews)->child(0);
        static_cast<TZVNavigatorItem *>(item)->ExecuteMainAction();
        QCOMPARE(PageCaption(client), "Overview: Patienten");
        QCOMPARE(Heads(client), "Casebook note: The module is not enabled!|Warnings|Diagnosis|Prescription (SV): The module is not enabled!");
        TZVPanel *const panel = client->GetActiveContainer()->GetActiveFrame()->findChildren<TZVPanel *>()[2];
        const auto contact = [&] { return panel->findChildren<TZVMiniStringGrid *>().last(); };
        QVERIFY(contact()->GetText(2, 0).startsWith("Övre luftvägsinfektion"));
        const int width = panel->width();
        client->resize(1480, 800);
        QTRY_VERIFY(panel->width() > width + 90);               // its half

        client.clinic.Add(20, {{"Code", "J20.9"}, {"Name", "Akut bronkit"}}, 516);
        QVERIFY(Trigger(client.window, "act00Refresh"));
        QVERIFY(contact()->GetText(2, 1).startsWith("Akut bronkit"));

        QTest::mouseClick(panel, Qt::LeftButton, {}, {60, 10});                 // the head
        QTRY_COMPARE(PageCaption(client), "Diagnoses");
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetPatient().patientID, PatientID(516));
    }

    void longWarningsAreSeenWhole()
    {
        MainWindow client;
        client->resize(1366, 768);
        client.Open("Journal:7:516#miOverView;mcOverView;-1:Common:ovJournal:2");
        TZVPanel *const panel = client->GetActiveContainer()->GetActiveFrame()->findChildren<TZVPanel *>()[1];
        QCOMPARE(panel->GetText(), "Warnings");
        const int drawn = panel->height();
        const QLabel *more = nullptr;
        for (const QLabel *const label : panel->findChildren<QLabel *>())
            more = label->text() == "more..." ? label : more;
        QStringList texts;
        qsizetype whole = 0;
        // What is seen ends with a text, and says so when it is not the last one.
        const auto isSound = [&] {
            auto &grid = *panel->findChild<TZVMiniStringGrid *>();
            QString seen;
            for (int row = 0; row < (more->isVisible() ? more->y() / 16 : grid.GetRowCount()); ++row)
                seen += grid.GetText(2, row) + ' ';
            whole = seen.count("klorhexidin!");
            return seen.simplified() == texts.mid(0, whole).join(' ') && more->isVisible() == (whole < texts.size());
        };
        for (int count = 1; count <= 12; ++count) {
            texts.prepend(QString("%1. Tål ").arg(count) + QString("lokalbedövning och latex, ").repeated(6) + "men inte klorhexidin!");
            client.clinic.Add(30, {{"DataDate", QVariant::fromValue(Today().AddDays(count - 20))}, {"Text", texts.first()}}, 516);
            QVERIFY(Trigger(client.window, "act00Refresh"));
            // Up to eight the diagnoses below give way.
            QTRY_VERIFY2(isSound() && (count > 8 || whole == count), qPrintable(QString("%1 of %2").arg(whole).arg(count)));
            QVERIFY(count != 8 || panel->height() > drawn);
        }
        QVERIFY(whole < 12);
    }

    void isNotShownWhereItIsNotOffered_data()
    {
        QTest::addColumn<QString>("command");
        QTest::newRow("other type of casebook") << "Journal:12:516#miOverView;mcOverView;-1:Common:ovJournal:2";
        QTest::newRow("other kind of container") << "Journal:7:516#miOverView;mcOverView;-1:Common:ovMyWorkCommon:1";
        QTest::newRow("other overview") << "Journal:7:516#miOverView;mcOverView;-1:Common:ovJournal:1";
    }
    void isNotShownWhereItIsNotOffered()
    {
        QFETCH(QString, command);
        MainWindow client;
        Answers answers;
        client.Open(command);
        QTRY_COMPARE(answers.texts, QStringList("No permission to view the overview"));
        QCOMPARE(PageCaption(client), "Overview");
        QCOMPARE(Heads(client), "");
    }

    void privateOverviewsAreTheUsersOwn()
    {
        MainWindow client("olof");                      // his unit has no overviews
        QCOMPARE(Offered(client), "");
        {
            Answers answers;
            client.Open("Journal:0:0#miOverView;mcOverView;-1:Common:ovMyWorkCommon:1");
            QCOMPARE(answers.texts, QStringList("No permission to view the overview"));
            client->GetActiveContainer()->CloseAllPages();
        }
        const int number = SaveUserOverview(ovMyWork, "Start & sen", -1, "0;0;0;0#800;600#0;0;1#0;10;30;200;100;0;0;0;0;0;;0#", "ovMyWork");
        TZVOverWiev *const module = static_cast<TZVOverWiev *>(client->GetMyWorkContainer()->FindModule(miOverView));
        module->PrivateUpdate(TZVOverWiev::PrivateChanged | TZVOverWiev::OfCaseBooks);
        QCOMPARE(Offered(client), "");
        module->PrivateUpdate(TZVOverWiev::PrivateChanged | TZVOverWiev::OfMyWork);
        QCOMPARE(Offered(client), "Start & sen");
        const QString command = QString("miOverView;mcOverView;-1:user:ovMyWork:%1").arg(number);
        QCOMPARE(module->GetCaption(command), "Overviews-Start & sen");
        client.Open("Journal:0:0#" + command);
        QTRY_COMPARE(PageCaption(client), "Overview: Start & sen");
        QCOMPARE(Heads(client), "No module assigned!");
        TZVOpenModuleCommandList commands;
        module->GetModuleCommands(ckMyWork, myWork, commands);
        QCOMPARE(commands.Count(), 1);
        QCOMPARE(commands.GetItem(0).caption + ' ' + commands.GetItem(0).command.param.GetText(),
                 QString("Overview-Start & sen -1:user:ovMyWork:%1").arg(number));
    }
};

TEST_CLASS(TestOverviews)
#include "overviews.moc"
