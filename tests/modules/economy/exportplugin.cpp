#include "core/bus/bus.h"
#include "core/facade/reportplugin.h"
#include "shell/link/externalcommand.h"
#include "tests/modules/economy/ledgerdesk.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"

// The sample clinic's "Bokföring", with this test in the place of the hub.
class TestExportPlugin : public QObject {
    Q_OBJECT
private slots:
    void itsFileIsStoredOnceTheClientHasTime()
    {
        StartTestBus();
        LedgerDesk siv;
        Answers answers;
        siv.desk.Show(0, 0);
        siv.desk.clinic.Run("UPDATE TrArticle SET ArticleName = 'Intyg; [kort] #2|x:y' WHERE TrArticleID = 2");
        const Cashier anna(siv.desk.clinic, "anna", 1);
        const int summation = anna.Summation();

        QList<int> busy{2, 6};
        BusConnection hub;
        QVERIFY(hub.TakeName(bus::hub));
        hub.Publish(bus::reportPlugin, {{"ExecuteQuery", "s aGUID, s aName, s aParamList", "ay", [&](const BusCall &call) {
            call.Answer(CoReportPlugin::CreateRemote("localhost")->ExecuteQuery(anna.ticket, call.Text(0), call.Text(1), call.Text(2)).Save());
        }}});
        hub.Publish(bus::server, {{"Execute", "s Command", "i CmdResult", [&](const BusCall &call) {
            if (!busy.isEmpty())
                return call.Answer(busy.takeFirst());
            QString steps;
            call.Answer(ExternalCommand(nullptr, false).Parse(call.Text(0), steps));
            siv.desk.active->ExecuteCommand(steps.remove('#'));
        }}});

        QLibrary library(QCoreApplication::applicationDirPath() + "/bokforing.so");
        const auto form = reinterpret_cast<QWidget *(*)(QWidget *, QWidget *, int)>(library.resolve("GetWinHandle_3"));
        QWidget panel;
        const auto *const unknown = static_cast<QLabel *>(form(&panel, nullptr, summation + 1));
        QTRY_VERIFY(unknown->text().startsWith("Ingen fil skapades"));
        form(&panel, nullptr, summation);
        QTRY_COMPARE(answers.texts, QStringList{"New summation created. All files are generated. Do you want to view the summation report?"});
        QCOMPARE(siv.desk.clinic.Value("SELECT ExportFile FROM TrFileExportLog WHERE TrSummationID = ?", {summation}).toString(),
                 "Datum;Kvitto;Betalsätt;Artikel;Konto;Benämning;Belopp;Moms\r\n2024-06-14;1;1;101;;Läkarbesök;300.00;0.00\r\n"
                 "2024-06-14;2;3;103;;Intyg   kort  #2|x:y;252.50;50.50\r\n2024-06-14;3;1;104;;Provtagning;100.00;0.00\r\n"
                 "2024-06-14;4;1;104;;Provtagning;-100.00;0.00\r\n");
    }
};

TEST_CLASS(TestExportPlugin)
#include "exportplugin.moc"
