#include "allmodules.h"
#include "controls/lists/minigrids.h"
#include "core/base/dates.h"
#include "core/base/resources.h"
#include "modules/planner/minis/plannerminis.h"
#include "server/loader.h"
#include "shell/window/session.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

// A client that nobody closes in the evening.
class TestLeftOpen : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModules(); }

    void theNextDayHasItsOwnPatients_data()
    {
        QTest::addColumn<bool>("ended");
        QTest::newRow("the session goes on") << false;
        QTest::newRow("the session has ended") << true;
    }
    void theNextDayHasItsOwnPatients()
    {
        QFETCH(bool, ended);
        MainWindow client;
        const DateTime now = Now();
        LoadFiles(client.clinic.server, client.clinic.store, {ResourceFile("sample/30-history.json")});         // with a book
        SetNow(now);
        client.LogIn("anna");
        client->GetMyWorkContainer()->CloseAllPages();
        client.Open("Journal:0:0#miOverView;mcOverView;-1:Common:ovMyWorkCommon:1");
        auto *const mini = client->GetMyWorkContainer()->findChild<TfrmPlannerMiniMyWork *>();
        QVERIFY(mini);
        const auto shown = [&] {
            QStringList texts;
            for (auto *const grid : mini->findChildren<TZVCustomColorGrid *>())
                for (int row = 0; row < grid->GetRowCount(); ++row)
                    texts << grid->GetCell(1, row)->GetText() + ' ' + grid->GetCell(3, row)->GetText();
            return texts.join('|');
        };
        QVERIFY(shown().contains("Provsson, Annika"));
        SetNow(DateTime(QDate(2024, 6, 17), QTime(7, 0)));
        if (ended)
            AnswerDialog([](QWidget &dialog) {
                Type(dialog, "edtUser", "anna");
                Type(dialog, "edtPassword", "prova");
                Trigger(dialog, "btnOK");
            });
        else
            client.clinic.Run("UPDATE Session SET LastUse = ?", {Now()});
        emit client->session->tmrNotify.timeout({});
        QTRY_VERIFY2(shown().contains("Provsson, Barbro") && !shown().contains("Provsson, Annika"), qPrintable(shown()));
    }
};

TEST_CLASS(TestLeftOpen)
#include "leftopen.moc"
