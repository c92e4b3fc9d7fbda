#include "allmodules.h"
#include "controls/lists/treelist.h"
#include "framework/customsettings.h"
#include "modules/journal/keywordedit.h"
#include "modules/national_billing/talon/talon_data.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

// A note that is saved only by the question whether to save it.
class TestLeaving : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModules(); }

    void theVisitGetsItsContact_data()
    {
        QTest::addColumn<std::function<void(MainWindow &)>>("leave");
        const auto row = [](const char *name, std::function<void(MainWindow &)> leave) { QTest::newRow(name) << leave; };
        row("close the casebook", [](MainWindow &client) { client->containers->CloseActiveCasebook(); });
        row("log out", [](MainWindow &client) { QVERIFY(client->containers->CloseAllContainers()); });
        row("transcribe for another day", [](MainWindow &client) { client.Open("Journal:7:516#WorkFor:100012:45450:Silent#"); });
    }
    void theVisitGetsItsContact()
    {
        QFETCH(std::function<void(MainWindow &)>, leave);
        MainWindow client;
        client.Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:");
        QTest::keyClicks(client->GetActiveContainer()->GetActiveFrame()->findChild<TZVKeyWordRVEdit *>()->RichViewEdit, "Hosta");
        client.popUps = true;
        AnswerDialog([](QWidget &reminder) {
            TZVTreeList &types = *reminder.findChild<TZVTreeList *>("cxTLContacts");
            types.SetSelectedRow(types.FindRow(0, "Telefon"));
            Trigger(reminder, "btnSave");
        });
        const Answers answers{mrYes, mrOk};
        leave(client);
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM Contact c JOIN DataRowVersion v ON v.DataRowID = c.DataRowID JOIN DataRow r ON r.DataRowID = c.DataRowID"
                                     " WHERE r.PatientID = 516 AND v.DataDate LIKE '2024-06-15%' AND c.Name = 'Telefon'").toInt(), 1);
    }

    void aTalonThatIsWantedForItKeepsTheCasebookOpen()
    {
        MainWindow client;
        TZVCustomSettings(client->frameData->settings.get(), ModuleSettingsPath(miTalon)).Write(TZVTalonSettings{.autoPopup = true});
        client.Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:");
        QTest::keyClicks(client->GetActiveContainer()->GetActiveFrame()->findChild<TZVKeyWordRVEdit *>()->RichViewEdit, "Hosta");
        AnswerDialog([](QWidget &talon) { static_cast<TZVStoredPosForm &>(talon).OKButton()->click(); });
        const Answers answers{mrYes};
        QVERIFY(!client->containers->CloseAllContainers());
        QCOMPARE(client->GetActiveContainer()->GetActiveFrame()->GetModuleID(), miTalon);
    }
};

TEST_CLASS(TestLeaving)
#include "leaving.moc"
