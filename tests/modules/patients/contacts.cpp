#include "controls/popup.h"
#include "formats/messages/modulemessage.h"
#include "frames/contactlist.h"
#include "modules/patients/contact/contact_edit.h"
#include "modules/patients/contact/contact_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/lostanswer.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
const char overview[] = "miContact;mcOverView;-1:", newOne[] = "miContact;mcNew;vsNew:-1:";

QStringList Rows(const TZVTreeList &list, int column = 0)
{
    QStringList texts;
    for (int i = 0; i < list.GetRowCount(); ++i)
        texts << list.GetRow(i)->GetText(column);
    return texts;
}

void Choose(QWidget &window, const QString &type)
{
    TZVTreeList &list = *window.findChild<TZVTreeList *>("cxTLContacts");
    list.SetSelectedRow(list.FindRow(0, type));
}

// In the list of the reminder; until Enter or Esc the user is only looking for it.
void PassBy(QWidget &reminder, const QString &type)
{
    reminder.findChild<TZVEditDropDown *>()->DropDown();
    Choose(reminder, type);
}

void Leave(QWidget &reminder, Qt::Key key)
{
    QTest::keyClick(reminder.findChild<TZVTreeList *>("cxTLContacts")->SubTreeList, key);
}

void Take(QWidget &reminder, const QString &type)
{
    PassBy(reminder, type);
    Leave(reminder, Qt::Key_Return);
}

// The shown casebook's, if there is one.
TZVContactNew *Reminder(const CaseBooks &desk)
{
    const auto all = desk.active->findChildren<TZVContactNew *>();
    const auto shown = std::ranges::find_if(all, &QWidget::isVisible);
    return shown == all.end() ? nullptr : *shown;
}

void Tell(const CaseBooks &desk, AppMessageNumber message, TModuleID sender = miAll)
{
    const TZVParty &party = *desk.active->GetParty();
    PostAppMessage({.number = message, .sender = sender, .party = party.Key(), .patient = party.GetPatient().patientID});
    QApplication::processEvents();
}

// Another module of the shown casebook has stored a record.
TZVContactNew *SaveRecord(const CaseBooks &desk)
{
    Tell(desk, amDataRowNew, miWarning);
    return Reminder(desk);
}
}

class TestContacts : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVKontaktData>(); }

    void favouritesStandFirst()
    {
        CaseBooks desk;
        desk.Show(4711, 23);
        auto *const list = desk.Open<TfrmKontaktOverView>(overview);
        QString announced;
        list->Events().SetOnNewWithData([&](TModuleID, const QString &text) { announced = text; });
        auto *edit = desk.Open<TfrmKontaktEdit>(newOne);
        const auto &types = *edit->findChild<TZvFrameContacts *>();
        QCOMPARE(Rows(*types.cxTLContacts).join('|'), "Favorites|Besök|All|Besök|Telefon|Brev");
        {
            Answers answers;
            QVERIFY(Type(*edit, "memComment", "Ringer i morgon") && !edit->Save());
            QCOMPARE(answers.texts, QStringList("No contact type is selected"));
        }
        Choose(*edit, "Telefon");
        QVERIFY(Trigger(*edit, "cbxRemember") && Trigger(*edit, "btnSign"));
        QTRY_COMPARE(Rows(*list->TreeList, 1).first(), "Telefon");
        QVERIFY(list->TreeList->GetRow(0)->GetText(0).endsWith("08:05"));           // this casebook counts the time
        const auto told = GetZRKModuleMessage(LoadXMLText(announced));
        QVERIFY(told.Header().Signed() && told.Module().Contact().Items(0).Comment() == "Ringer i morgon");
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Contact c JOIN DataRowVersion v ON v.DataRowID = c.DataRowID "
                                   "WHERE c.TermID = 1202 AND v.SignedBy = 100012").toInt(), 1);

        // The next one begins with it; who cancels that with the tick set wants no standard any more.
        edit = desk.Open<TfrmKontaktEdit>(newOne);
        QVERIFY(edit->findChild<TZvFrameContacts *>()->GetSelectedName() == "Telefon" && edit->HasUnsavedChanges());
        Answers answers{mrYes};
        QVERIFY(Trigger(*edit, "cbxRemember") && Trigger(*edit, "btnAvbryt"));
        QVERIFY(!TZVContactSettings::Load().defaultContact);
    }

    void aTypeThatIsNotOfferedAnyMoreStays()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE TermUse SET Active = 0 WHERE TermID = 1203");
        desk.Show(4711);
        auto *const edit = desk.Open<TfrmKontaktEdit>("miContact;mcEdit;vsEdit:803:");
        QCOMPARE(Rows(*edit->findChild<TZVTreeList *>("cxTLContacts")).join('|'), "Brev|Besök|Telefon");
        QVERIFY(!edit->HasUnsavedChanges() && Type(*edit, "memComment", "Kallelse") && Trigger(*edit, "btnSave"));
        QCOMPARE(desk.clinic.Load(60, DataRowID(803)).Text("Name") + desk.clinic.Load(60, DataRowID(803)).Text("Comment"), "BrevKallelse");
    }

    void severalAreDeletedAndPrinted()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const list = desk.Open<TfrmKontaktOverView>(overview);
        QCOMPARE(Rows(*list->TreeList, 1).join('|'), "Brev|Telefon|Besök");
        list->findChild<QRadioButton *>("rdoAscending")->click();
        QCOMPARE(Rows(*list->TreeList, 1).join('|'), "Besök|Telefon|Brev");
        QCOMPARE(list->TreeList->GetRow(1)->GetText(5), "Mamman ringer: febern är borta. Han går till skolan i morgon.");
        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("Hosta sedan") && printer.text.indexOf("Brev") > printer.text.indexOf("Hosta sedan"), qPrintable(printer.text));
        for (int i = 0; i < 3; ++i)
            list->TreeList->GetRow(i)->SetChecked(true);
        Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList("Do you want to delete 3 registrations?"));
        QCOMPARE(list->TreeList->GetRowCount(), 0);
    }

    void anotherRecordAsksForAContactOnce()
    {
        CaseBooks desk;
        desk.Show(516);
        QVERIFY(SaveRecord(desk) && Trigger(*Reminder(desk), "btnCancel"));
        QVERIFY(!SaveRecord(desk));                     // the user has declined
        desk.active->GetParty()->SetDate(DateTime(QDate(2024, 6, 14)));
        Tell(desk, amDateChanged);
        QVERIFY(SaveRecord(desk) && !Trigger(*Reminder(desk), "btnSave"));
        Take(*Reminder(desk), "Besök");
        QVERIFY(Type(*Reminder(desk), "memComment", "Hosta") && Trigger(*Reminder(desk), "btnSave"));
        QVERIFY(!SaveRecord(desk));
        QCOMPARE(desk.clinic.Value("SELECT Comment FROM Contact c JOIN DataRowVersion v ON v.DataRowID = c.DataRowID "
                                   "WHERE v.DataDate LIKE '2024-06-14%' AND v.SignedBy IS NULL").toString(), "Hosta");

        desk.Show(516);                                 // opened again: the server knows of it, but not of today's
        desk.active->GetParty()->SetDate(DateTime(QDate(2024, 6, 14)));
        QVERIFY(!SaveRecord(desk));
        desk.Show(514);
        TZVKontaktSettingsFrame page(nullptr);
        page.SetModuleID(miContact);
        page.LoadSettings();
        QVERIFY(Trigger(page, "chkContact"));
        page.SaveSettings();
        QVERIFY(!SaveRecord(desk));
        desk.Show(514, 23);                             // this casebook wants it from everybody
        QVERIFY(SaveRecord(desk));
    }

    void whoWritesOnDoesNotGetIntoTheReminder()
    {
        CaseBooks desk;
        desk.Show(516);
        TZVContactSettings::SetDefaultContact(TermID(1202));
        QWidget *const list = desk.Open<TfrmKontaktOverView>(overview)->TreeList->SubTreeList;
        desk.window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&desk.window));
        list->setFocus();
        QVERIFY(SaveRecord(desk) && list->hasFocus());
        TZVContactNew &reminder = *Reminder(desk);
        const auto press = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(QApplication::focusWidget(), key, modifiers); };
        press(Qt::Key_G, Qt::AltModifier);              // "Sign"
        QTest::qWait(150);                              // a button pressed by the keyboard stays down for 100 ms
        QVERIFY(reminder.isVisible());
        for (int field = 0; field < 50; ++field) {
            QVERIFY(FocusNextField(&desk.window, true));
            QVERIFY(!reminder.isAncestorOf(QApplication::focusWidget()));
        }

        // Who has clicked into it has it for himself, and goes on where he was when he has answered.
        list->setFocus();
        reminder.findChild<QWidget *>("memComment")->setFocus();
        for (int field = 0; field < 10; ++field) {
            press(Qt::Key_Tab);
            QVERIFY(reminder.isAncestorOf(QApplication::focusWidget()));
        }
        press(Qt::Key_G, Qt::AltModifier);
        QTRY_VERIFY(!Reminder(desk) && list->hasFocus());
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Contact c JOIN DataRowVersion v ON v.DataRowID = c.DataRowID JOIN DataRow r ON r.DataRowID = c.DataRowID "
                                   "WHERE r.PatientID = 516 AND v.SignedBy = 100012").toInt(), 1);
    }

    void theReminderGoesWithItsReason_data()
    {
        QTest::addColumn<std::function<void(CaseBooks &)>>("change");
        const auto add = [](const char *name, const std::function<void(CaseBooks &)> &change) { QTest::newRow(name) << change; };
        add("entered in the editor", [](CaseBooks &desk) {
            Take(*Reminder(desk), "Brev");              // it would be a second one
            auto *const edit = desk.Open<TfrmKontaktEdit>(newOne);
            Choose(*edit, "Brev");
            QVERIFY(Trigger(*edit, "btnSave"));
            QApplication::processEvents();
        });
        add("entered by a colleague", [](CaseBooks &desk) {
            Take(*Reminder(desk), "Besök");
            desk.clinic.Run("UPDATE DataRowVersion SET DataDate = ? WHERE DataRowID = 801", {desk.active->GetParty()->GetDate()});
            Tell(desk, amDataRowUpdated, miContact);
        });
        add("another date", [](CaseBooks &desk) { Tell(desk, amDateChanged); });
        add("for another person", [](CaseBooks &desk) { Tell(desk, amWorkForChanged); });
    }
    void theReminderGoesWithItsReason()
    {
        QFETCH(std::function<void(CaseBooks &)>, change);
        CaseBooks desk;
        desk.Show(4711);
        QVERIFY(SaveRecord(desk));
        change(desk);
        QVERIFY(!Reminder(desk));
    }

    void whatIsWrittenInTheReminderGoesOnlyWhenTheUserSaysSo()
    {
        CaseBooks desk;
        desk.Show(516);
        QVERIFY(SaveRecord(desk));
        Answers answers{mrNo, mrCancel, mrYes, mrOk, mrYes};
        QVERIFY(!desk.active->AskSaveEditingFrames() && answers.texts.isEmpty());
        QVERIFY(Type(*Reminder(desk), "memComment", "Ringer i morgon") && desk.active->HasUnsavedChanges());
        Tell(desk, amDateChanged);
        QTest::keyClick(Reminder(desk), Qt::Key_Escape);
        QVERIFY(desk.active->AskSaveEditingFrames() && Reminder(desk));
        QVERIFY(desk.active->AskSaveEditingFrames() && answers.texts.last() == "No contact type is selected");
        Take(*Reminder(desk), "Telefon");
        QVERIFY(!desk.active->AskSaveEditingFrames() && !desk.active->HasUnsavedChanges());
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Contact WHERE Comment = 'Ringer i morgon'").toInt(), 1);
    }

    // Who writes a note takes the list below it for a part of the note, and saves only that.
    void closingAsksForTheContactThatSomebodyHasChosen_data()
    {
        QTest::addColumn<int>("standard");
        QTest::addColumn<std::function<void(QWidget &)>>("work");
        QTest::addColumn<QString>("stored");            // nothing when it is not asked for
        const auto write = [](const char *text) { return [=](QWidget &reminder) { QVERIFY(Type(reminder, "memComment", text)); }; };
        const auto emptied = [=](QWidget &reminder) { write("Ringer")(reminder), write("")(reminder); };
        const auto passed = [](QWidget &reminder) { PassBy(reminder, "Telefon"), Leave(reminder, Qt::Key_Escape); };
        const auto taken = [](const char *type) { return [=](QWidget &reminder) { Take(reminder, type); }; };
        const auto add = [](const char *name, int standard, const QList<std::function<void(QWidget &)>> &steps, const char *stored) {
            QTest::newRow(name) << standard << std::function([=](QWidget &reminder) { for (const auto &step : steps) step(reminder); }) << stored;
        };
        constexpr int visit = 1201;
        add("the standard is only proposed", visit, {}, "");
        add("a comment is deleted again", visit, {emptied}, "");
        add("left by Esc", visit, {passed, emptied}, "");
        add("left by Esc, without a standard", 0, {passed, emptied}, "");
        add("chosen", 0, {taken("Telefon")}, "Telefon:");
        add("chosen by Tab", 0, {[](QWidget &reminder) { PassBy(reminder, "Telefon"), Leave(reminder, Qt::Key_Tab); }}, "Telefon:");
        add("the standard is chosen", visit, {taken("Besök")}, "Besök:");
        add("chosen, and the comment deleted", visit, {taken("Telefon"), emptied}, "Telefon:");
        add("chosen, and another one passed", 0, {taken("Brev"), passed}, "Brev:");
        add("chosen anew", visit, {taken("Telefon"), taken("Brev"), write("Kallelse")}, "Brev:Kallelse");
        add("only a comment", visit, {passed, write("Hosta")}, "Besök:Hosta");
    }
    void closingAsksForTheContactThatSomebodyHasChosen()
    {
        QFETCH(int, standard);
        QFETCH(std::function<void(QWidget &)>, work);
        QFETCH(QString, stored);
        CaseBooks desk;
        desk.Show(516);
        TZVContactSettings::SetDefaultContact(TermID(standard));
        QVERIFY(SaveRecord(desk));
        work(*Reminder(desk));
        QCOMPARE(desk.active->HasUnsavedChanges(), !stored.isEmpty());
        const Answers answers{mrYes};
        QVERIFY(!desk.active->AskSaveEditingFrames());
        QCOMPARE(desk.clinic.Value("SELECT GROUP_CONCAT(c.Name || ':' || COALESCE(c.Comment, '')) FROM Contact c JOIN DataRow r ON r.DataRowID = c.DataRowID "
                                   "WHERE r.PatientID = 516").toString(), stored);
    }

    // The strip stands below the note like a part of it. What was chosen for one day may not wait there for the next one.
    void whatIsChosenIsStoredWithTheRecordBesideIt()
    {
        CaseBooks desk;
        const auto stored = [&] {
            return desk.clinic.Value("SELECT GROUP_CONCAT(c.Name || ':' || COALESCE(c.Comment, '')) FROM Contact c JOIN DataRow r ON r.DataRowID = c.DataRowID "
                                     "WHERE r.PatientID = 516").toString();
        };
        desk.Show(516);
        TZVContactSettings::SetDefaultContact(TermID(1201));
        QVERIFY(SaveRecord(desk) && SaveRecord(desk) && stored().isEmpty());            // the standard is only proposed
        PassBy(*Reminder(desk), "Brev");
        Leave(*Reminder(desk), Qt::Key_Escape);
        QVERIFY(SaveRecord(desk) && stored().isEmpty());
        Take(*Reminder(desk), "Telefon");
        QVERIFY(Type(*Reminder(desk), "memComment", "Ringer"));
        const Answers answers;
        {
            const BrokenLine line(1);
            QVERIFY(SaveRecord(desk) && desk.active->HasUnsavedChanges() && answers.texts.isEmpty());
            QVERIFY(Reminder(desk)->findChild<QLabel *>("lblState")->text().endsWith("is not saved yet"));
        }
        QVERIFY(!SaveRecord(desk) && !desk.active->HasUnsavedChanges());
        QCOMPARE(stored(), "Telefon:Ringer");
        desk.Show(514);
        QVERIFY(SaveRecord(desk) && Type(*Reminder(desk), "memComment", "Hosta") && !SaveRecord(desk));         // the standard is what he comments
        QCOMPARE(desk.clinic.Value("SELECT Name FROM Contact WHERE Comment = 'Hosta'").toString(), "Besök");
    }

    // Who chooses it only after saving his note, and goes to another day, has chosen it for the note.
    void whatWasChosenForAStoredRecordKeepsItsDay_data()
    {
        QTest::addColumn<bool>("isPrivate");
        QTest::addColumn<std::function<void(CaseBooks &)>>("goOn");         // when the server answers again
        const auto add = [](const char *name, bool isPrivate, const std::function<void(CaseBooks &)> &goOn) { QTest::newRow(name) << isPrivate << goOn; };
        const auto chooseDate = [](CaseBooks &desk) { Tell(desk, amDateChanged); };
        add("private", true, chooseDate);
        add("before a private one", false, chooseDate);
        add("stored with the next note", true, [](CaseBooks &desk) { QVERIFY(SaveRecord(desk) && !desk.active->HasUnsavedChanges()); });
        add("saved there", true, [](CaseBooks &desk) { QVERIFY(Trigger(*Reminder(desk), "btnSave")); });
        add("beside a contact of the other day", true, [](CaseBooks &desk) {
            auto *const edit = desk.Open<TfrmKontaktEdit>(newOne);
            Choose(*edit, "Brev");
            QVERIFY(Trigger(*edit, "btnSave"));
            QApplication::processEvents();
            QVERIFY(Reminder(desk) && Trigger(*Reminder(desk), "btnSave"));
            desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID IN (SELECT DataRowID FROM Contact WHERE Name = 'Brev')");
            Tell(desk, amDataRowDeleted, miContact);
        });
    }
    void whatWasChosenForAStoredRecordKeepsItsDay()
    {
        QFETCH(bool, isPrivate);
        QFETCH(std::function<void(CaseBooks &)>, goOn);
        CaseBooks desk;
        TZVParty &party = *desk.Show(516).GetParty();
        const UserDataID anna = party.workFor.userDataID, bo(100013);
        party.SetDate(DateTime(QDate(2024, 6, 14)));
        party.isPrivate = isPrivate;
        QVERIFY(SaveRecord(desk));
        Take(*Reminder(desk), "Telefon");
        party.isPrivate = !isPrivate;
        party.workFor = desk.session.GetUser(bo);
        party.SetDate(DateTime(QDate(2024, 6, 15)));
        QString told;
        desk.Open<TfrmKontaktOverView>(overview)->Events().SetOnNewWithData([&](TModuleID, const QString &text) { told = text; });
        {
            const BrokenLine line(1);
            Tell(desk, amWorkForChanged);
            QVERIFY(Reminder(desk) && desk.active->HasUnsavedChanges());
            QCOMPARE(Reminder(desk)->findChild<QLabel *>("lblState")->text(), "The contact of 2024-06-14 is not saved yet");
        }
        goOn(desk);
        const auto stored = [&](const char *type) {
            return desk.clinic.Value("SELECT v.OwnedBy || ' ' || v.DataDate || ' ' || r.Private FROM Contact c JOIN DataRowVersion v ON v.DataRowID = c.DataRowID "
                                     "JOIN DataRow r ON r.DataRowID = c.DataRowID WHERE r.PatientID = 516 AND r.Deleted = 0 AND c.Name = ?", {type}).toString();
        };
        QCOMPARE(stored("Telefon"), QString("%1 2024-06-14T00:00:00.000 1").arg(anna.value));       // in doubt other units do not see it

        // The other day has a reminder of its own.
        QVERIFY(SaveRecord(desk) && !desk.active->HasUnsavedChanges());
        const auto header = GetZRKModuleMessage(LoadXMLText(told)).Header();
        QVERIFY(header.DataDate().startsWith("2024-06-14") && header.OwnedBy().Name() == desk.session.user.name);
        Take(*Reminder(desk), "Besök");
        QVERIFY(!SaveRecord(desk));
        QCOMPARE(stored("Besök"), QString("%1 2024-06-15T00:00:00.000 %2").arg(bo.value).arg(!isPrivate));
    }

    // The contact was stored, but the line broke before the server could say so.
    void whatIsStoredWithoutAnAnswerIsNotStoredTwice_data()
    {
        QTest::addColumn<std::function<void(CaseBooks &)>>("goOn");
        QTest::addColumn<bool>("isSigned");
        const auto press = [](const char *button) { return std::function([=](CaseBooks &desk) { QVERIFY(Trigger(*Reminder(desk), button)); }); };
        QTest::newRow("the next record") << std::function([](CaseBooks &desk) { SaveRecord(desk); }) << false;
        QTest::newRow("another date") << std::function([](CaseBooks &desk) {
            desk.active->GetParty()->SetDate(DateTime(QDate(2024, 6, 14)));
            Tell(desk, amDateChanged);
        }) << false;
        QTest::newRow("Save") << press("btnSave") << false;
        QTest::newRow("Sign") << press("btnSign") << true;
    }
    void whatIsStoredWithoutAnAnswerIsNotStoredTwice()
    {
        QFETCH(std::function<void(CaseBooks &)>, goOn);
        QFETCH(bool, isSigned);
        for (const bool isTimed : {false, true}) {
            CaseBooks desk;
            desk.Show(516, isTimed ? 23 : 7);
            QVERIFY(SaveRecord(desk));
            if (isTimed) {              // begun for another day, and chosen before the first record of this one
                QVERIFY(Type(*Reminder(desk), "memComment", "Ringer"));
                Tell(desk, amDateChanged);
            }
            Take(*Reminder(desk), "Telefon");
            {
                const LostAnswer line("{EC51CFA8-A810-4622-B451-3F9AFE60BA02}");
                QVERIFY(SaveRecord(desk) && desk.active->HasUnsavedChanges());
            }
            goOn(desk);
            QVERIFY(!Reminder(desk) && !desk.active->HasUnsavedChanges());
            QCOMPARE(desk.clinic.Value("SELECT COUNT(*) || ' ' || COUNT(v.SignedBy) FROM Contact c JOIN DataRowVersion v ON v.DataRowID = c.DataRowID "
                                       "JOIN DataRow r ON r.DataRowID = c.DataRowID WHERE r.PatientID = 516").toString(), QString("1 %1").arg(isSigned));
        }
    }

    void twoCallsOfADayAreTwoContacts()
    {
        CaseBooks desk;
        desk.Show(516);
        QVERIFY(SaveRecord(desk));
        Take(*Reminder(desk), "Telefon");
        QVERIFY(Type(*Reminder(desk), "memComment", "Ringer"));
        auto *const edit = desk.Open<TfrmKontaktEdit>(newOne);
        Choose(*edit, "Telefon");
        QVERIFY(Type(*edit, "memComment", "Ringer") && Trigger(*edit, "btnSave"));
        QApplication::processEvents();
        QVERIFY(Reminder(desk) && Trigger(*Reminder(desk), "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Contact WHERE Comment = 'Ringer'").toInt(), 2);
    }

    void whatIsTypedAfterTheTypeIsItsComment()
    {
        CaseBooks desk;
        desk.Show(516);
        desk.window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&desk.window) && SaveRecord(desk));
        Take(*Reminder(desk), "Telefon");
        QTest::keyClicks(QApplication::focusWidget(), "Ringer i morgon");
        QVERIFY(Reminder(desk) && Reminder(desk)->GetComment() == "Ringer i morgon");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_S, Qt::AltModifier);
        QTRY_VERIFY(!Reminder(desk));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Contact WHERE Comment = 'Ringer i morgon'").toInt(), 1);
    }

    // In the reminder, Alt+S and Alt+G are not meant for the record that is still being written beside it.
    void theRecordBesideTheReminderDoesNotHearItsKeys()
    {
        CaseBooks desk;
        desk.Show(516);
        const QPointer edit = desk.Open<TfrmKontaktEdit>(newOne);
        Choose(*edit, "Brev");
        desk.window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&desk.window) && SaveRecord(desk));
        QWidget *const comment = Reminder(desk)->findChild<QWidget *>("memComment");
        comment->setFocus();
        for (const Qt::Key letter : {Qt::Key_S, Qt::Key_G}) {
            QTest::keyClick(comment, letter, Qt::AltModifier);
            QTest::qWait(150);
            QVERIFY(edit && edit->HasUnsavedChanges() && comment->hasFocus());
        }
        edit->setFocus();
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_S, Qt::AltModifier);
        QTRY_VERIFY(desk.active->GetFrames().isEmpty());
    }

    // A colleague may have deleted what is shown there: the next words are still meant for the reminder.
    void aPageThatClosesByItselfLeavesTheReminderTheFocus()
    {
        CaseBooks desk;
        desk.Show(516);
        desk.Open<TfrmKontaktOverView>(overview);
        auto *const edit = desk.Open<TfrmKontaktEdit>(newOne);
        desk.window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&desk.window) && SaveRecord(desk));
        QWidget *const comment = Reminder(desk)->findChild<QWidget *>("memComment");
        comment->setFocus();
        edit->owner.close();
        QVERIFY(desk.active->GetFrames().size() == 1 && comment->hasFocus());
    }

    void whoGivesUpItsCommentIsBackWhereHeWas()
    {
        CaseBooks desk;
        desk.Show(516);
        QWidget *const list = desk.Open<TfrmKontaktOverView>(overview)->TreeList->SubTreeList;
        desk.window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&desk.window));
        list->setFocus();
        QVERIFY(SaveRecord(desk));
        Reminder(desk)->findChild<QWidget *>("memComment")->setFocus();
        QVERIFY(Type(*Reminder(desk), "memComment", "Ringer"));
        const Answers answers{mrYes};
        QApplication::setActiveWindow(nullptr);         // as long as the question is closing, no window is
        QVERIFY(Trigger(*Reminder(desk), "btnCancel") && !Reminder(desk));
        QApplication::setActiveWindow(&desk.window);
        QVERIFY(list->hasFocus());
    }

    void aContactThatIsDeletedIsAskedForAgain()
    {
        CaseBooks desk;
        desk.Show(516);
        QVERIFY(SaveRecord(desk));
        Take(*Reminder(desk), "Telefon");
        QVERIFY(Trigger(*Reminder(desk), "btnSave") && !Reminder(desk));
        auto *const list = desk.Open<TfrmKontaktOverView>(overview);
        QTest::qWait(1);                                // what the new page changes has happened
        QVERIFY(!Reminder(desk));
        list->TreeList->SetSelectedRow(0);
        const Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QTRY_VERIFY(Reminder(desk));
    }

    // A secretary cannot sign for the doctor: the contact must not be lost.
    void aRefusedSignatureKeepsTheReminder()
    {
        CaseBooks desk({}, "siv");
        desk.Show(516);
        desk.active->GetParty()->workFor = desk.session.GetUser(UserDataID(100012));
        QStringList errors;
        SetErrorHandler([&](QObject *, std::exception_ptr error) {
            try { std::rethrow_exception(error); } catch (const FacadeError &refused) { errors << QString::number(refused.Number()); }
        });
        TZVContactSettings::SetDefaultContact(TermID(1202));
        QVERIFY(SaveRecord(desk));
        TZVContactNew &reminder = *Reminder(desk);
        QVERIFY(Trigger(reminder, "btnSign") && reminder.isVisible() && desk.active->HasUnsavedChanges());          // closing asks for it
        QVERIFY(Type(reminder, "memComment", "Recept förnyat") && Trigger(reminder, "btnSave"));
        SetErrorHandler({});
        QCOMPARE(errors, QStringList("8"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Contact WHERE Comment = 'Recept förnyat'").toInt(), 1);
    }
};

TEST_CLASS(TestContacts)
#include "contacts.moc"
