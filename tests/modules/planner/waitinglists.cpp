#include "framework/errors.h"
#include "frames/patientcards.h"
#include "modules/planner/waiting/sortlist.h"
#include "modules/planner/waiting/waitingedit.h"
#include "modules/planner/waiting/waitinglist.h"
#include "modules/planner/waiting/waitingview.h"
#include "tests/modules/planner/bookingdesk.h"
#include "tests/modules/planner/chooseversion.h"
#include "tests/support/copylinks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/run/questions.h"

using namespace booking;

namespace {
const QString listCommand = "miPlanner;mcOverView;-1:OverViewType|WaitingList:WLstID|7";

// Family names, with "|" for a heading
QString Names(const TfrmplannerWaitingList *list)
{
    QStringList names;
    for (int i = 0; const TZVTreeListRow *const row = list->TreeList->GetRow(i); ++i)
        names << (row->GetRowKind() == rkGroup ? "|" : row->GetText(0).section(' ', -1));
    return names.join(' ');
}

TZVTreeListRow *Select(TfrmplannerWaitingList *list, const QString &name)
{
    for (int i = 0; TZVTreeListRow *const row = list->TreeList->GetRow(i); ++i)
        if (row->GetText(0).endsWith(name))
            return list->TreeList->SetSelectedRow(i), row;
    return nullptr;
}

TfrmPlanerWaitEdit *Press(Desk &desk, QWidget *list, const char *button)
{
    Trigger(*list, button);
    QApplication::processEvents();
    return qobject_cast<TfrmPlanerWaitEdit *>(desk.work.GetActiveFrame());
}

TfrmPatientCards &Cards(QWidget *editor) { return *editor->findChild<TfrmPatientCards *>(); }

void AddPatient(QWidget *editor, int patient)
{
    SetChoosePatients([=] { return QList{PatientID(patient)}; });
    Trigger(*editor, "btnAddPatient");
}

QString Day(int day) { return DateToDisplayString(false, June(day)); }
}

class TestWaitingLists : public QObject {
    Q_OBJECT

private slots:
    void filtersAndOrderWorkOnWhatWasReadAndAreKept()
    {
        Desk desk;
        auto *list = desk.Open<TfrmplannerWaitingList>(listCommand);
        QCOMPARE(list->windowTitle(), "Waiting list, Sjukgymnastik");
        QCOMPARE(Names(list), "| Karl Maria Hugo | Rita");
        QCOMPARE(Select(list, "Karl")->GetText(8), "-1");
        QVERIFY(Select(list, "Hugo") && !Trigger(*list, "btnOpenCaseBook"));

        const auto server = CoTmWaitList::Provide([](const QString &) -> std::shared_ptr<ITmWaitList> { throw Error("asked"); });
        list->findChild<QCheckBox *>("chkShowCalled")->setChecked(true);
        for (const int column : {3, 0, 3, 4})
            emit list->TreeList->SubTreeList->ColumnHeaderClick(column);
        const QString ascending = Names(list);
        auto *const order = list->findChild<TZVSortList *>();
        order->setCurrentRow(0);
        QTest::keyClick(order, Qt::Key_Return);
        const QString descending = Names(list);
        QTest::keyClick(order, Qt::Key_Down, Qt::ControlModifier);
        list->findChild<QComboBox *>("cmbCategory")->setCurrentText("Knä");
        RemoteClasses::Provide(ITmWaitList::remoteName, server);
        QCOMPARE(ascending, "| Karl Maria Rut Hugo | Rita");
        QCOMPARE(descending, "| Hugo Maria Rut Karl | Rita");
        QCOMPARE(Names(list), "| Karl Rut |");

        const QPointer<QObject> closed = list;
        list->CloseFrame();
        QTRY_VERIFY(!closed);
        list = desk.Open<TfrmplannerWaitingList>(listCommand);
        QCOMPARE(Names(list), "| Karl Rut |");
        QCOMPARE(list->findChild<TZVSortList *>()->GetSortText(), "DESCRIPTION ASC,PRIORITY DESC");

        // The panel is closed, and the other patients would be forgotten.
        auto *const selection = list->findChild<QLabel *>("lblSelection");
        QVERIFY(!selection->isHidden());
        QCOMPARE(selection->text(), "Category: Knä");
        list->findChild<QComboBox *>("cmbCategory")->setCurrentText("All");
        list->findChild<QCheckBox *>("chkShowCalled")->setChecked(false);
        QVERIFY(selection->isHidden());
    }

    // He may never have got the letter.
    void whoWasCalledButNotBookedIsSeenAgainWhenHisTimeIsOver()
    {
        Desk desk;
        const auto shown = [&](DateTime called, DateTime bookBefore) {
            desk.clinic.Run("UPDATE TmWItem SET Called = ?, BookBefore = ? WHERE TmWItemID = ?", {called, bookBefore, karlsPlace});
            return Names(desk.Open<TfrmplannerWaitingList>(listCommand)).contains("Karl");
        };
        QVERIFY(!shown(June(3), June(15)));
        QVERIFY(shown(June(3), June(14)));
        QVERIFY(!shown(June(15), June(14)));            // nor is he called twice by whoever works through the list
    }

    // "Call" would print the letter of the first one.
    void whoIsSelectedStaysSoWhenTheListIsSorted()
    {
        Desk desk;
        auto *const list = desk.Open<TfrmplannerWaitingList>(listCommand);
        Select(list, "Maria");
        emit list->TreeList->SubTreeList->ColumnHeaderClick(3);
        list->findChild<QCheckBox *>("chkShowCalled")->click();
        QVERIFY(list->TreeList->GetFocusedRow()->GetText(0).endsWith("Maria"));
    }

    void aNewPlaceIsCheckedStoredAndSelected()
    {
        Desk desk;
        auto *const list = desk.Open<TfrmplannerWaitingList>(listCommand);
        auto *const editor = Press(desk, list, "btnNew");
        QVERIFY(Type(*editor, "memCause", "Ont") && !Trigger(*editor, "btnSave") && editor->HasUnsavedChanges());
        AddPatient(editor, per);
        QVERIFY(Type(*editor, "edtDuration", "135") && Type(*editor, "drDateBookBefore", Day(14)));
        QVERIFY(Trigger(*editor, "chkDuration") && Trigger(*editor, "chkDuration"));          // by mistake
        Answers answers;
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"Book before has to be larger then call/reserve from."});
        QVERIFY(Type(*editor, "drDateBookBefore", Day(15)) && Trigger(*editor, "btnSave"));
        QTRY_VERIFY(list->TreeList->GetFocusedRow()->GetText(0).endsWith("Holm, Per"));
        QCOMPARE(list->TreeList->GetFocusedRow()->GetText(8), "0");
        QCOMPARE(desk.clinic.Value("SELECT Priority || Duration FROM TmWItem WHERE Created = ?", {Now()}), "N135");
    }

    void aListThatDoesNotExistIsNoOther()
    {
        Desk desk;
        auto *const editor = desk.Open<TfrmPlanerWaitEdit>("miPlanner;mcNew;vsNew:-1:EditType|eWaitingItem:PatID|512");
        auto *const list = editor->findChild<QComboBox *>("cmbWaitList");
        QTest::keyClicks(list, "Ortopedi");
        QVERIFY_THROWS_EXCEPTION(std::exception, editor->Save());
        QTest::keyClick(list, Qt::Key_Delete);
        const Answers answers;
        QVERIFY(!editor->Save());
        QCOMPARE(answers.texts, QStringList{"Waitinglist is missing"});
    }

    void aMacroBooksNobodyAndPutsNobodyOnTheList()
    {
        Desk desk;
        QVERIFY(desk.Open<TfrmPlanerWaitEdit>("miPlanner;mcNew;vsNew:-1:EditType|eWaitingItem:WLstID|7:PatID|512"));
        QCOMPARE(desk.active->GetLayoutCommand(false, false), "miPlanner;mcNew;vsNew:-1:EditType|eWaitingItem");
        desk.active->CloseAllPages();
        QVERIFY(desk.New(desk.Request(June(19, 15))));
        QCOMPARE(desk.active->GetLayoutCommand(false, false), "miPlanner;mcNew;vsNew:-1:EditType|ePlannerItem");
    }

    void whoComesOntoAPlaceHasNotBeenCalled()
    {
        Desk desk;
        desk.clinic.Run("UPDATE TmWItem SET Called = WaitedSince WHERE TmWItemID = ?", {karlsPlace});
        auto *const editor = desk.Open<TfrmPlanerWaitEdit>("miPlanner;mcEdit;vsEdit:-1:EditType|eWaitingItem:TmWaitingID|" + karlsPlace);
        auto *const called = editor->findChild<QCheckBox *>("chkCalled");
        QVERIFY(called->isChecked());
        AddPatient(editor, per);
        QVERIFY(!called->isChecked());
    }

    void aTickThatWasOnlyTriedChangesNothing()
    {
        Desk desk;
        desk.clinic.Run("UPDATE TmWItem SET Duration = 60, Called = WaitedSince WHERE TmWItemID = ?", {karlsPlace});
        auto *const editor = desk.Open<TfrmPlanerWaitEdit>("miPlanner;mcEdit;vsEdit:-1:EditType|eWaitingItem:TmWaitingID|" + karlsPlace);
        const auto clickBoth = [&] {
            for (const char *const tick : {"chkCalled", "chkDuration"})
                editor->findChild<QCheckBox *>(tick)->click();
        };
        clickBoth();
        clickBoth();
        QVERIFY(editor->Save());
        Recordset stored = GetWaitingItem(karlsPlace).items;
        QVERIFY(stored.Int("Duration") == 60 && stored.Date("Called") == stored.Date("WaitedSince"));
        clickBoth();
        QVERIFY(editor->Save());
        stored = GetWaitingItem(karlsPlace).items;
        QVERIFY(stored.IsNull("Duration") && stored.IsNull("Called"));
    }

    void anEditorKeepsToItsOwnPlace()
    {
        Desk desk;
        desk.clinic.Run("UPDATE TmWItem SET Duration = 240, WaitedSince = NULL, Called = WaitedSince WHERE TmWItemID = ?", {karlsPlace});
        const QString edit = "miPlanner;mcEdit;vsEdit:-1:EditType|eWaitingItem:TmWaitingID|", create = "miPlanner;mcNew;vsNew:-1:EditType|eWaitingItem:PatID|";
        auto *const editor = desk.Open<TfrmPlanerWaitEdit>(edit + karlsPlace);
        QVERIFY(!editor->HasUnsavedChanges());
        auto *const fresh = desk.Open<TfrmPlanerWaitEdit>(create + "512");
        QVERIFY(desk.Open<TfrmPlanerWaitEdit>(create + "513") != fresh);
        QVERIFY(Cards(fresh).Count() == 1 && Cards(editor).Count() == 1);
        auto *const onList = desk.Open<TfrmPlanerWaitEdit>(create + "514:WLstID|7");
        QVERIFY(desk.Open<TfrmPlanerWaitEdit>(create + "514:WLstID|7") == onList && desk.Open<TfrmPlanerWaitEdit>(create + "514:WLstID|9") != onList);
        QVERIFY(desk.Open<TfrmPlanerWaitEdit>(edit + QString(karlsPlace).replace("1}", "2}")) != editor);
        QCOMPARE(desk.Open<TfrmPlanerWaitEdit>(edit + karlsPlace.toLower()), editor);

        Answers answers{mrNo, mrYes, mrYes, mrYes};
        QVERIFY(Type(*editor, "cmbWaitList", "Operation"));
        QCOMPARE(editor->findChild<QComboBox *>("cmbWaitList")->currentText(), "Sjukgymnastik");
        QVERIFY(Type(*editor, "cmbWaitList", "Operation") && Type(*editor, "cmbWaitList", "Sjukgymnastik"));
        QCOMPARE(editor->findChild<QComboBox *>("cmbCategory")->currentText(), "Knä");
        QVERIFY(Type(*editor, "cmbWaitList", "Operation"));
        AddPatient(editor, maria);
        QVERIFY(editor->Save());
        const PlannerRows stored = GetWaitingItem(karlsPlace);
        QCOMPARE(stored.items.Text("TmWaitListID") + stored.items.Text("Description") + ' ' + stored.items.Text("Duration"), "9 Multiple patients 240");
        QVERIFY(stored.items.IsNull("WaitedSince") && stored.items.IsNull("Called") && stored.patients.RecordCount() == 2);
    }

    void linksAreThoseOfThePatient()
    {
        Desk desk;
        const auto copy = [&](int patient, int record) {
            CopyLinks({{CaseBookID(7), DataRowID(record), PatientID(patient), miWarning}});
            return desk.Open<TfrmPlanerWaitEdit>(QString("miPlanner;mcNew;vsNew:-1:EditType|eWaitingItem:WLstID|7:PatID|%1:PasteLink").arg(patient));
        };
        auto *const editor = copy(per, 801);
        QVERIFY(copy(514, 3003) != editor);
        QVERIFY(editor->Save());
        const QString id = desk.clinic.Value("SELECT TmWItemID FROM TmWItem WHERE Created = ?", {Now()}).toString();
        const QPointer<QObject> closed = editor;
        editor->CloseFrame();
        QTRY_VERIFY(!closed);
        QVERIFY(desk.Open<TfrmPlanerWaitEdit>("miPlanner;mcEdit;vsEdit:-1:EditType|eWaitingItem:TmWaitingID|" + id)->Save());
        const Recordset links = GetWaitingItem(id).links;
        QCOMPARE(links.RecordCount(), 1);
        QCOMPARE(links.Int("DataRowID"), 801);
    }

    void aCasebookIsThatOfWhoIsListed()
    {
        Desk desk;
        auto *const list = desk.Open<TfrmplannerWaitingList>(listCommand);
        Select(list, "Karl");
        PlannerRows rows = GetWaitingItem(karlsPlace);
        rows.patients.Set("PatientID", olle);           // a colleague has given his place away
        SaveWaitingItem(rows);
        QString opened;
        list->owner.executeCommand = [&](QObject *, const QString &command) { opened = command; };
        QVERIFY(Trigger(*list, "btnOpenCaseBook"));
        QVERIFY2(opened.startsWith("Journal:-1:516"), qPrintable(opened));
    }

    void onlyAPrintedLetterCalls()
    {
        Desk desk;
        TestPrinter printer;
        auto *const list = desk.Open<TfrmplannerWaitingList>(listCommand);
        Select(list, "Hugo");
        QString named;
        AnswerDialog([&](QWidget &dialog) {
            for (const QLabel *const label : dialog.findChildren<QLabel *>())
                named += label->text();
            dialog.close();
        });
        QVERIFY(Trigger(*list, "btnCall"));
        QVERIFY2(named.contains("Ek, "), qPrintable(named));
        QCOMPARE(Names(list), "| Karl Maria Hugo | Rita");
        TestPrinter::Confirm();
        QVERIFY(Trigger(*list, "btnCall"));
        QCOMPARE(printer.jobs, 2);
        QCOMPARE(Names(list), "| Karl Maria | Rita");
        QVERIFY(!Trigger(*list, "btnCall"));            // nobody has chosen the first patient

        desk.clinic.Run("UPDATE TmWItemPatient SET PatientID = ? WHERE TmWItemID = ?", {olle, karlsPlace});
        Select(list, "Karl");
        const Answers told;
        QVERIFY(Trigger(*list, "btnCall"));
        QCOMPARE(told.texts, QStringList{"You can't call Lund, Olle. The patient is registered as deceased."});
        QVERIFY(printer.jobs == 2 && GetWaitingItem(karlsPlace).items.IsNull("Called"));

        // Nor is a letter sent to who was taken off the list at another desk.
        Select(list, "Maria");
        const QString marias = desk.clinic.Value("SELECT TmWItemID FROM TmWItemPatient WHERE PatientID = ? ORDER BY TmWItemVersion DESC", {maria}).toString();
        DeleteWaitingItem(marias, GetWaitingItem(marias).items.Int("TmWItemVersion"));
        QVERIFY(Trigger(*list, "btnCall"));
        QVERIFY2(told.texts.value(1).contains("has been changed by"), qPrintable(told.texts.join('|')));
        QVERIFY(printer.jobs == 2 && !Names(list).contains("Maria"));

        // Who is called and still listed stays selected.
        list->ToggleSlidePanel();
        QVERIFY(Trigger(*list, "chkShowCalled"));
        Select(list, "Rita");
        TestPrinter::Confirm();
        QVERIFY(Trigger(*list, "btnCall") && printer.jobs == 3);
        QCoreApplication::processEvents();
        QVERIFY(list->TreeList->GetFocusedRow() && list->TreeList->GetFocusedRow()->GetText(0).contains("Rita"));
    }

    // The record knows nothing of these letters: the user has to.
    void aLetterThatCallsNobodyIsTold()
    {
        Desk desk;
        TestPrinter printer;
        auto *const list = desk.Open<TfrmplannerWaitingList>(listCommand);
        const Answers told;
        Select(list, "Hugo");
        const auto print = Printers().print;
        Printers().print = [&](const TppPrinterSetup &setup, const std::vector<Page> &pages) {
            if (printer.jobs)
                throw Error("no paper");
            print(setup, pages);
        };
        TestPrinter::Confirm();
        QVERIFY(Trigger(*list, "btnCall"));
        QVERIFY2(told.texts.value(0).contains("Destroy the letters") && told.texts[0].count("T022 Ek, ") == 1, qPrintable(told.texts.join('|')));
        // Another desk calls the next one at the same time.
        Printers().print = [&](const TppPrinterSetup &setup, const std::vector<Page> &pages) {
            PlannerRows theirs = GetWaitingItem(desk.clinic.Value("SELECT TmWItemID FROM TmWItemPatient WHERE PatientID = ?", {maria}).toString());
            theirs.items.Set("Called", Today());
            theirs.items.Post();
            SaveWaitingItem(theirs);
            print(setup, pages);
        };
        Select(list, "Maria");
        TestPrinter::Confirm();
        QVERIFY(Trigger(*list, "btnCall"));
        QVERIFY2(told.texts.last().endsWith("Destroy the letter.") && !Names(list).contains("Maria"), qPrintable(told.texts.join('|')));
        Printers().print = print;

        desk.clinic.Run("CREATE TRIGGER full BEFORE INSERT ON TmWItem BEGIN SELECT RAISE(ABORT, 'full'); END");
        Select(list, "Karl");
        TestPrinter::Confirm();
        QVERIFY(Trigger(*list, "btnCall"));
        QVERIFY2(told.texts.join('|').contains("could not be marked as called"), qPrintable(told.texts.join('|')));
        QVERIFY(printer.jobs == 3 && GetWaitingItem(karlsPlace).items.IsNull("Called"));
    }

    void theListIsPrintedUnlessPlacesAreTicked()
    {
        Desk desk;
        TestPrinter printer;
        auto *const list = desk.Open<TfrmplannerWaitingList>(listCommand);
        TestPrinter::Confirm();
        desk.clinic.Run("UPDATE TmWItemPatient SET PatientID = 519 WHERE PatientID = 520");
        list->Print();
        QVERIFY(printer.words.contains("Karl") && printer.words.contains("19940107-T066 Nilsson, Maria") && printer.words.contains("1951-06-30 Persson, Karl"));
        Select(list, "Karl");
        list->TreeList->GetFocusedRow()->SetChecked(true);
        Select(list, "Maria");
        TestPrinter::Confirm();
        list->Print();
        QVERIFY(printer.words.contains("Karl") && !printer.words.contains("Maria"));
    }

    void aBookedOrDeletedPlaceLeavesTheList()
    {
        Desk desk;
        auto *const list = desk.Open<TfrmplannerWaitingList>(listCommand);
        Select(list, "Maria");
        Answers answers{mrOk, mrOk};        // Anna has a patient just now
        Press(desk, list, "btnBook");
        QVERIFY(Trigger(*desk.work.GetActiveFrame(), "btnSave"));
        QTRY_COMPARE(Names(list), "| Karl Hugo | Rita");
        QVERIFY(!list->findChild<QAction *>("btnDelete")->isEnabled());        // nobody has taken her place
        QCOMPARE(desk.Booked().Text("Why"), "Ont i ländryggen");

        SaveWaitingItem(GetWaitingItem(karlsPlace));        // a colleague, whose change is not deleted unseen
        InstallErrorHandler();
        Answers overtaken{mrOk, mrOk};
        QVERIFY(Select(list, "Karl") && Trigger(*list, "btnDelete"));
        QVERIFY(overtaken.texts.value(1).startsWith("Somebody else"));
        list->Refresh();
        QCOMPARE(Names(list), "| Karl Hugo | Rita");

        Answers deleting{mrCancel, mrOk};
        for (const char *name : {"Karl", "Hugo", "Rita"})
            Select(list, name)->SetChecked(true);
        QVERIFY(Trigger(*list, "btnDelete") && Trigger(*list, "btnDelete"));
        QCOMPARE(Questions(deleting), QStringList(2, "Do you want to delete 3 registrations?"));
        QCOMPARE(Names(list), "| |");
    }

    void aPlaceThatIsNotBookedAfterAllIsListed()
    {
        Desk desk;
        desk.clinic.Run("UPDATE TmWItem SET Booked = 1, Called = WaitedSince WHERE TmWItemID = ?", {karlsPlace});
        auto *const list = desk.Open<TfrmplannerWaitingList>(listCommand);
        QCOMPARE(Names(list), "| Maria Hugo | Rita");
        auto *const editor = desk.Open<TfrmPlanerWaitEdit>("miPlanner;mcEdit;vsEdit:-1:EditType|eWaitingItem:TmWaitingID|" + karlsPlace);
        QVERIFY(Trigger(*editor, "chkBooked") && Trigger(*editor, "btnSave"));
        QTRY_COMPARE(Names(list), "| Karl Maria Hugo | Rita");
    }

    void theListsAreThoseOfTheUnit()
    {
        Desk desk("bo");
        QCOMPARE(TZVplannerData::GetWaitListName(7), "Sjukgymnastik");
        desk.session.unitID = UnitID(4);        // an outside program has changed it
        QVERIFY(TZVplannerData::GetWaitListName(7).isEmpty());
        desk.work.RebuildNavigator();
        const QList<QAction *> offered = desk.Module().GetMainMenu(ckMyWork)->mnuVisa->findChild<QMenu *>("WaitList1")->actions();
        QVERIFY(offered.size() == 1 && offered[0]->text() == "Samtal");
    }

    void patientsAreListedAsTheyAreToday()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Patient SET Name = 'Aaltonen, Rita', Deceased = 1 WHERE Name = 'Alm, Rita'");
        desk.clinic.Run("UPDATE Patient SET Deceased = 1 WHERE PatientID = 519");       // registered again without papers: he is Karl
        for (const char *const dead : {"20000101-T108 Aaltonen, Rita [Deceased]", "19510630-T055 Persson, Karl [Deceased]"})
            QVERIFY(Select(desk.Open<TfrmplannerWaitingList>(listCommand), dead));
    }

    void aTypedNumberChoosesItsPatientOrNobody()
    {
        Desk desk;
        auto *const list = desk.Open<TfrmplannerWaitingList>(listCommand);
        QTest::keyClicks(list->TreeList->SubTreeList, "19940107T066");
        QCOMPARE(list->TreeList->GetRow(list->TreeList->GetSelectedRow())->GetText(0), "19940107-T066 Nilsson, Maria");
        QTest::keyClicks(list->TreeList->SubTreeList, "7");
        QVERIFY(list->TreeList->GetSelectedRow() < 0 && !Trigger(*list, "btnOpenCaseBook"));
    }

    void onlyTheNewestVersionIsWorkedWith()
    {
        Desk desk;
        SaveWaitingItem(GetWaitingItem(karlsPlace));
        auto *const view = desk.Open<TfrmPlannerWaitingView>("miPlanner;mcView;vsView:-1:ViewType|vWaitingItem:TmWaitingID|" + karlsPlace);
        for (const int version : {1, 2}) {
            ChooseVersion(*view, version);
            for (const char *button : {"btnEdit", "btnBook", "btnCall"})
                QTRY_COMPARE(view->findChild<QAction *>(button)->isEnabled(), version == 2);
        }
    }
};

TEST_CLASS(TestWaitingLists)
#include "waitinglists.moc"
