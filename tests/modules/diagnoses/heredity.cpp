#include "controls/secondclick.h"
#include "modules/diagnoses/heredity/heredity_edit.h"
#include "modules/diagnoses/heredity/heredity_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class TestHeredity : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVHeredityData>(); }

    // A risk is one that no relative has: each takes the other away.
    void riskAndRelatives()
    {
        CaseBooks desk;
        desk.Show(515);
        auto *const list = desk.Open<TfrmHeredityOverView>("miHeredity;mcOverView;-1:");
        auto *const edit = desk.Open<TfrmHeredityEdit>("miHeredity;mcNew;vsNew:-1:");
        auto *const other = edit->findChild<QLineEdit *>("editOther");
        const auto ticked = [&](const char *name) { return edit->findChild<QCheckBox *>(name)->isChecked(); };
        QVERIFY(Trigger(*edit, "btnAdd"));
        QVERIFY(Trigger(*edit, "cbMother") && !other->isEnabled());
        QVERIFY(Trigger(*edit, "cbOther") && Type(*edit, "editOther", "Morfar"));
        QVERIFY(Trigger(*edit, "cbRisk"));
        QVERIFY(!ticked("cbMother") && !ticked("cbOther") && !other->isEnabled());
        QVERIFY(Trigger(*edit, "cbFather") && Trigger(*edit, "cbOther"));
        QVERIFY(ticked("cbFather") && !ticked("cbRisk"));
        edit->findChild<TZVTreeList *>("TreeList")->SetSelectedRow(3);
        QVERIFY(Trigger(*edit, "btnAdd"));
        QVERIFY(!ticked("cbFather") && Trigger(*edit, "cbRisk") && Type(*edit, "memComment", "Rökare"));
        auto *const chosen = edit->findChild<TZVTreeList *>("GridView");
        QVERIFY(Trigger(*edit, "btnAdd"));              // one too many
        emit chosen->SubTreeList->RowDblClick(chosen->GetFocusedRow());
        QCOMPARE(chosen->GetRowCount(), 2);
        chosen->SetSelectedRow(0);
        QVERIFY(ticked("cbFather") && !ticked("cbRisk"));
        QVERIFY(Trigger(*edit, "btnSave"));
        const auto row = [&](int row) {
            QStringList cells;
            for (int column : {1, 2, 3, 5, 8})
                cells << (list->TreeList->GetRow(row) ? list->TreeList->GetRow(row)->GetText(column) : QString());
            return cells.join('|');
        };
        QTRY_COMPARE(row(1), "Bröstcancer||X|Morfar|");         // written before the tick at the risk was taken back
        QCOMPARE(list->TreeList->GetRow(2)->GetText(0), "Risk");
        QCOMPARE(row(3), "Högt blodtryck||||Rökare");
    }

    void aSecondEnterDoesNotAddItTwice()
    {
        const SecondClickGuard guard;
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmHeredityEdit>("miHeredity;mcNew;vsNew:-1:");
        QVERIFY(QTest::qWaitForWindowActive(edit->window()));
        edit->findChild<TZVTreeList *>("TreeList")->SubTreeList->setFocus();
        qt_handleKeyEvent(edit->window()->windowHandle(), QEvent::KeyPress, Qt::Key_Down, {});
        for (int i = 0; i < 3; ++i) {
            for (const auto kind : {QEvent::KeyPress, QEvent::KeyRelease})
                qt_handleKeyEvent(edit->window()->windowHandle(), kind, Qt::Key_Return, {}, "\r");
            QTest::qWait(100);
        }
        QCOMPARE(edit->findChild<TZVTreeList *>("GridView")->GetRowCount(), 1);
    }

    void aClickOnTheNextRowAfterEnterCounts()
    {
        const SecondClickGuard guard;
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmHeredityEdit>("miHeredity;mcNew;vsNew:-1:");
        QVERIFY(QTest::qWaitForWindowActive(edit->window()));
        QWindow *const display = edit->window()->windowHandle();
        const QAbstractItemView &offered = *edit->findChild<TZVTreeList *>("TreeList")->SubTreeList;
        for (int row = 0; row < 3; ++row) {
            const QPoint at = offered.viewport()->mapTo(edit->window(), offered.visualRect(offered.model()->index(row, 0)).center());
            const ulong time = 100'000 + 300 * row;
            qt_handleMouseEvent(display, at, display->mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress, {}, time);
            qt_handleMouseEvent(display, at, display->mapToGlobal(at), {}, Qt::LeftButton, QEvent::MouseButtonRelease, {}, time + 20);
            QTest::qSleep(2);           // a key pressed in the moment of its release is held down
            for (const auto kind : {QEvent::KeyPress, QEvent::KeyRelease})
                qt_handleKeyEvent(display, kind, Qt::Key_Return, {}, "\r");
            QCoreApplication::processEvents();
        }
        const TZVTreeList &chosen = *edit->findChild<TZVTreeList *>("GridView");
        QStringList names;
        for (int row = 0; row < chosen.GetRowCount(); ++row)
            names << chosen.GetRow(row)->GetText(0);
        QCOMPARE(names, QStringList({"Bröstcancer", "Diabetes", "Hjärtinfarkt"}));
    }

    void shownAndPrinted()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.Show(516);
        auto *const list = desk.Open<TfrmHeredityOverView>("miHeredity;mcOverView;-1:");
        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miHeredity)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miHeredity;mcMini;"))));
        mini->resize(401, 96);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        QCOMPARE(mini->findChild<TZVMiniStringGrid *>()->GetText(2, 0), "Risk");
        QCOMPARE(mini->findChild<TZVMiniStringGrid *>()->GetText(2, 1), "Father, Farbror");
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("Slaganfall") && printer.text.contains("Farbror")
                 && printer.words.contains("Hjärtinfarkt Yes Farbror"), qPrintable(printer.text));
        list->TreeList->GetRow(1)->SetChecked(true);
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("Hjärtinfarkt") && printer.text.contains("Fadern vid 61") && !printer.text.contains("Slaganfall"),
                 qPrintable(printer.text));
    }
};

TEST_CLASS(TestHeredity)
#include "heredity.moc"
