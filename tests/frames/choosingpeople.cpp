#include "controls/addresscards.h"
#include "core/base/guarded.h"
#include "frames/patientcards.h"
#include "frames/propertydialog.h"
#include "frames/selectusers.h"
#include "tests/support/clinic/opencasebook.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class TestChoosingPeople : public QObject {
    Q_OBJECT

private slots:
    void patientsComeAndGo()
    {
        OpenCaseBook book;
        Answers answers;
        TfrmPatientCards cards;
        auto *const card = cards.findChild<TZVPatientAddressCard *>();
        QStringList events;
        for (const auto &[signal, name] : {std::pair(&TfrmPatientCards::OnPatientAdded, "added"), {&TfrmPatientCards::OnPatientRemoved, "removed"},
                                           {&TfrmPatientCards::OnPatientShown, "shown"}, {&TfrmPatientCards::OnPatientClicked, "clicked"},
                                           {&TfrmPatientCards::OnEntryDropped, "dropped"}})
            on(&cards, signal, this, [&, name](PatientID patient) { events << QString("%1 %2").arg(name).arg(patient.value); });
        SetChoosePatients([] { return QList{PatientID(516), PatientID(518)}; });
        const auto reset = qScopeGuard([] { SetChoosePatients({}); });
        cards.show();

        QVERIFY(!Trigger(cards, "btnAddPatient"));
        cards.SetEditable(true);
        QVERIFY(!Trigger(cards, "btnRemove"));
        QCOMPARE(cards.AddPatient(PatientID(516)), 0);
        QCOMPARE(cards.AddPatient(PatientID(999999)), -1);
        QCOMPARE(card->GetPatientName(), "Persson, Karl");
        QVERIFY(Trigger(cards, "btnAddPatient"));       // one of them is there already, the other has died
        QVERIFY(cards.HasSeveralPatients());
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY(answers.texts.first().startsWith(cards.GetPatientName(1)));
        QCOMPARE(events, (QStringList{"shown 516", "shown 518", "added 518"}));

        events.clear();
        auto *const list = cards.findChild<QListWidget *>();
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualItemRect(list->item(1)).center());
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->viewport()->rect().bottomLeft());
        QVERIFY(Trigger(cards, "btnRemove"));
        QCOMPARE(events, (QStringList{"clicked 518", "removed 518", "removed -1", "shown -1"}));
        QCOMPARE(card->GetPatientID(), PatientID(516));         // the only one

        events.clear();
        cards.BeginSilent();
        cards.AddPatient(PatientID(518), "Somebody");
        cards.EndSilent();
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(cards.GetPatientName(cards.IndexOfPatient(PatientID(518))), "Somebody");
        cards.SetCanAdd(false);
        QVERIFY(!Trigger(cards, "btnAddPatient"));
        cards.Clear();
        QCOMPARE(events, (QStringList{"shown -1", "dropped 516", "dropped 518", "removed -1", "shown -1"}));
    }

    void usersAreSelectedFromSeveralUnits()
    {
        OpenCaseBook book;
        Answers answers;
        TframeSelectUsers frame;
        frame.OnlyUserUnits = false;
        frame.SelectMessage = "The receiver %s is already in the list";
        frame.OnFillUsers = [](TframeSelectUsers &users) { users.AddExtraItem("Room 4", 12).imageIndex = -1; };
        frame.SetSelectedUsers({{"Olof Ström", UserID(18)}});
        frame.AddSelectedExtra("Room 5", 18);           // the number of a user, but no user
        frame.show();
        frame.Prepare();
        auto *const users = frame.findChild<QListWidget *>("lbUsers");
        auto *const units = frame.findChild<QComboBox *>("cmbUnits");
        QCOMPARE(units->currentText(), "Norra enheten");
        QCOMPARE(users->item(0)->text(), "Room 4");
        const auto select = [&](const QString &name) {
            users->setCurrentItem(users->findItems(name, Qt::MatchExactly).value(0));
            return Trigger(frame, "btnSelect");
        };
        QVERIFY(select("Anna Berg"));
        QVERIFY(select("Room 4"));
        units->setCurrentText("Södra enheten");
        QVERIFY(!select("Olof Ström"));
        QTest::keyClick(users, Qt::Key_Return);
        QCOMPARE(answers.texts, QStringList{"The receiver Olof Ström is already in the list"});
        frame.Prepare();                                // shown again
        QCOMPARE(users->currentItem()->text(), "Room 4");
        QCOMPARE(Names(frame), (QStringList{"0 18 Olof Ström", "1 18 Room 5", "0 12 Anna Berg", "1 12 Room 4"}));

        auto *const selected = frame.findChild<QListWidget *>("lbSelected");
        selected->setCurrentRow(1);
        QVERIFY(Trigger(frame, "btnUnselect"));
        QCOMPARE(selected->currentRow(), 1);
        frame.SetEditable(false);
        QVERIFY(!Trigger(frame, "btnUnselectAll") && !select("Bo Strand"));
        frame.SetEditable(true);
        QVERIFY(Trigger(frame, "btnUnselectAll"));
        QVERIFY(frame.GetSelectedUsers().isEmpty());

        frame.SetMultiSelect(false);
        frame.SetShowUnits(false);
        for (int i = 0; i < 2; ++i)
            QCOMPARE(Names(frame), QStringList{"0 13 Bo Strand"});
        book.session.ticket = {};
        QVERIFY_THROWS_EXCEPTION(std::exception, frame.Prepare());
        QVERIFY(frame.GetSelectedUsers().isEmpty() && !users->count());
    }

    void propertiesAreSplitAtTheFirstSign()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TfrmProperty dialog;
        dialog.SetProperties({"Name=a=b", "<b>alone</b>"});
        auto *const list = dialog.findChild<QTreeWidget *>();
        QCOMPARE(list->topLevelItem(0)->text(1), "a=b");
        QCOMPARE(list->topLevelItem(1)->text(0), "<b>alone</b>");
    }

private:
    static QStringList Names(const TframeSelectUsers &frame)
    {
        QStringList names;
        for (const TZVSelectItem &item : frame.GetSelectedUsers())
            names << QString("%1 %2 %3").arg(item.kind).arg(item.value).arg(item.name);
        return names;
    }
};

TEST_CLASS(TestChoosingPeople)
#include "choosingpeople.moc"
