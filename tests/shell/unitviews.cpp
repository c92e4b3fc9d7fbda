#include "shell/window/unitviews.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

class TestUnitViews : public QObject {
    Q_OBJECT

private:
    static void Tick(TZVDropDownButton *button, const QString &unit)
    {
        button->DropDown();
        auto *const list = button->GetPopUp()->findChild<QListWidget *>();
        for (QListWidgetItem *const line : list ? list->findItems(unit, Qt::MatchExactly) : QList<QListWidgetItem *>())
            line->setCheckState(Qt::Checked);
        button->GetPopUp()->ClosePopUp(mrOk);
    }

private slots:
    void privateEntriesNeedAReason()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        TZVDropDownButton *const button = client->form.PrivateUnitButton;
        QVERIFY(button->isEnabled());
        TZVParty &party = *client->GetActiveContainer()->GetParty();
        client.clinic.Run("DELETE FROM UnitAccessLog");

        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "brnCancel"); });
        Tick(button, "Södra enheten");
        QVERIFY(party.privateUnits.isEmpty());
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM UnitAccessLog").toInt(), 0);

        AnswerDialog([](QWidget &dialog) {
            QVERIFY(!Trigger(dialog, "btnOK"));
            QVERIFY(!Type(dialog, "memComment", "x"));
            Trigger(dialog, "rdoEmergensy");
            QVERIFY(Type(dialog, "memComment", "Unconscious"));
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        Tick(button, "Södra enheten");
        QCOMPARE(party.privateUnits, QList<UnitID>{UnitID(4)});
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM UnitAccessLog WHERE UnitID IS NULL AND PrivateAccessType = 'E' "
                                     "AND Description = 'Unconscious'").toInt(), 1);
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM UnitAccessLog WHERE UnitID = 4").toInt(), 1);
        Tick(button, "Norra enheten");              // he is not asked again
        QCOMPARE(party.privateUnits, QList<UnitID>{UnitID(4)});
    }
};

TEST_CLASS(TestUnitViews)
#include "unitviews.moc"
