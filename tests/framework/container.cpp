#include "controls/popup.h"
#include "core/base/guarded.h"
#include "framework/macrostore.h"
#include "tests/framework/workspace.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
using Lab = NumberedModule<miLab, mfMyWork | mfCaseBook>;
using Warning = NumberedModule<miWarning, mfCaseBook>;
using Mail = NumberedModule<miMail, mfMyWork>;
using Address = NumberedModule<miAddress, mfCaseBook | mfPatAdmin>;
using Skeleton = NumberedModule<miNone, mfCaseBook>;

TestFrame *Active(const TZVFramesetContainer *container) { return static_cast<TestFrame *>(container->GetActiveFrame()); }

QStringList Titles(const TZVFramesetContainer *container)
{
    QStringList titles;
    for (const TZVFrame *frame : container->GetFrames())
        titles << frame->windowTitle();
    return titles;
}
}

class TestContainer : public QObject {
    Q_OBJECT

    std::unique_ptr<Workspace> all_;
    int errors_ = 0;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<Skeleton>();
        RegisterModuleDataClass<Lab>();
        RegisterModuleDataClass<Warning>();
        RegisterModuleDataClass<Mail>();
        RegisterModuleDataClass<Address>();
    }
    void init()
    {
        errors_ = 0;
        SetErrorHandler([this](QObject *, std::exception_ptr) { ++errors_; });
        TestModule::refusing = TestModule::failing = 0;
        all_ = std::make_unique<Workspace>();
    }
    void cleanup()
    {
        all_.reset();
        SetErrorHandler({});
    }

    void modulesComeToLife()
    {
        // "My work" holds casebook modules too, for their settings and pictures, but without menus and pop-ups.
        auto *const myWork = all_->Add(ckMyWork);
        all_->Show(myWork);
        QCOMPARE(TestModule::log, QStringList({"activate miLab", "activate miWarning", "activate miMail", "activate miAddress",
                                               "opened miLab 1", "opened miMail 1"}));
        QCOMPARE(Workspace::Captions(all_->newMenu), QStringList({"miLab", "miMail"}));
        QVERIFY(!myWork->GetNavigator()->FindNode(ngCasebook));

        TestModule::log.clear();
        TestModule::failing = miLab;
        auto *const caseBook = all_->Add(ckCaseBook, 514, true);
        all_->Show(caseBook);
        QCOMPARE(TestModule::log, QStringList({"activate miLab", "activate miWarning", "activate miAddress",
                                               "opened miLab 0", "opened miWarning 0", "opened miAddress 0"}));
        QCOMPARE(errors_, 1);
        QCOMPARE(Workspace::Captions(all_->overviews), QStringList({"miLab", "miWarning", "miAddress"}));
        QVERIFY(!caseBook->GetNavigator()->FindNode(ngCasebook)->isHidden());
        QVERIFY(caseBook->GetNavigator()->FindNode(ngOther)->isHidden());
        QVERIFY(caseBook->GetNavigatorText().contains("\r\nTrue - act07View - miLab\r\n"));

        all_->Show(myWork);
        QCOMPARE(Workspace::Captions(all_->newMenu), QStringList({"miLab", "miMail"}));
        QVERIFY(!caseBook->GetNavigator()->isVisible() && myWork->GetNavigator()->isVisible());
    }

    void rightsAndTheUserHideModules()
    {
        all_->sessionFacade->modules.AddRow({int(miLab)});
        all_->sessionFacade->modules.AddRow({int(miWarning)});
        all_->rights.Load("localhost", Ticket("secret"), {});
        all_->session.settings->GetItem("dbUser\\Module\\Frameset\\HidedModules")->SetValue("3");
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        QCOMPARE(container->GetDataModules().size(), 2);
        QCOMPARE(Workspace::Captions(all_->newMenu), QStringList("miLab"));
        QVERIFY(container->FindModule(miWarning));      // the casebook that is read needs its entries
        QVERIFY(!container->FindModule(miNone));
    }

    void commandsOpenFrames()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        container->ExecuteCommand("miLab;mcOverView;-1:a&b");
        container->ExecuteCommand("miLab;mcNew;vsNew:-1:");
        QCOMPARE(container->PageCount(), 2);
        QCOMPARE(QApplication::focusWidget(), Active(container)->edit);
        // The same again comes to the front; New and Edit are one editor.
        container->ExecuteCommand("miLab;mcOverView;-1:a&b");
        QCOMPARE(Active(container)->frameKind, mcOverView);
        QCOMPARE(container->GetTabControl()->tabText(0), "-1:a&&b");
        container->ExecuteCommand("miLab;mcEdit;vsNew:-1:");
        QCOMPARE(container->PageCount(), 2);

        // No page is left behind by a pop-up, by a frame that finds nothing to show, or by one that fails.
        container->ExecuteCommand("miLab;mcPopUp;-1:");
        container->ExecuteCommand("miLab;mcOverView;-1:nothing");
        QVERIFY_THROWS_EXCEPTION(std::runtime_error, container->ExecuteCommand("miLab;mcOverView;-1:broken"));
        container->ExecuteCommand("miMail;mcOverView;-1:");
        container->ExecuteCommand("");
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCOMPARE(container->PageCount(), 2);
        QCOMPARE(container->findChildren<TZVFrame *>().size(), 2);

        // Another casebook is the main window's business.
        Active(container)->ExecuteCommand("Close#Journal:5:514#NoMacro#miLab;mcOverView;-1:");
        QCOMPARE(container->PageCount(), 1);
        QTRY_COMPARE(all_->commands, QStringList("Journal:5:514#NoMacro#miLab;mcOverView;-1:"));

        auto *const myWork = all_->Add(ckMyWork);
        all_->Show(myWork);
        myWork->ExecuteCommand("miWarning;mcOverView;-1:");
        QCOMPARE(myWork->PageCount(), 0);
        myWork->ExecuteCommand("miMail;mcOverView;-1:");
        QCOMPARE(myWork->PageCount(), 1);
    }

    void aFrameWithUnsavedTextIsNotClosedByACommand()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        container->ExecuteCommand("miLab;mcNew;vsNew:-1:");
        QTest::keyClicks(Active(container)->edit, "text");
        Answers answers{mrNo, mrYes};
        Active(container)->ExecuteCommand("Close#miLab;mcOverView;-1:");
        QCOMPARE(Titles(container), QStringList("vsNew:-1:"));
        QCOMPARE(container->GetTabControl()->tabIcon(0).name(), "dot");
        container->GetTabControl()->tabCloseRequested(0);
        QCOMPARE(container->PageCount(), 0);
        QVERIFY(!container->GetTabControl()->isVisible());
        QCOMPARE(answers.texts.size(), 2);
    }

    void closingAnEditorLeadsBackToTheList()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        for (const char *command : {"miLab;mcOverView;-1:list", "miWarning;mcOverView;-1:", "miLab;mcOverView;-1:list", "miLab;mcNew;vsNew:-1:"})
            container->ExecuteCommand(command);
        TestFrame *const editor = Active(container);
        QVERIFY(editor->HasFocus());
        editor->CloseFrame();
        QCOMPARE(Active(container)->windowTitle(), "-1:list");
        QCOMPARE(QApplication::focusWidget(), Active(container)->edit);
        QVERIFY(Active(container)->HasFocus());
        while (container->PageCount())
            Active(container)->CloseFrame();
        QCOMPARE(QApplication::focusWidget(), container->GetNavigator());
    }

    // Alt+S works from there too, and what is saved can lead to a question.
    void aDialogOutlivesTheFrameWhoseDropDownWasOpen()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        container->ExecuteCommand("miLab;mcNew;vsNew:-1:");
        auto *const dropDown = TZVfrmPopUp::CreatePopUp(Active(container)->edit);
        dropDown->PopUp({}, 0);
        QTRY_COMPARE(QApplication::activeWindow(), dropDown);
        const QPointer<TZVFrame> frame = Active(container);
        frame->CloseFrame();
        QPointer dialog = new QDialog(QApplication::activeWindow());
        QTRY_VERIFY(!frame);
        QVERIFY(dialog);
        delete dialog;
    }

    // The same module lives in both containers, with the same shortcut.
    void shortcutsBelongToTheShownContainer()
    {
        auto *const one = all_->Add(ckCaseBook), *const two = all_->Add(ckCaseBook, 4711);
        for (TZVFramesetContainer *const container : {one, two}) {
            all_->Show(container);
            static_cast<TestModule *>(container->FindModule(miLab))->create->setShortcut(QKeySequence("Ctrl+L"));
        }
        for (TZVFramesetContainer *const container : {one, two}) {
            all_->Show(container);
            all_->window.setFocus();
            QTest::keyClick(&all_->window, Qt::Key_L, Qt::ControlModifier);
        }
        QCOMPARE(one->PageCount(), 1);
        QCOMPARE(two->PageCount(), 1);
    }

    void recordsAreCopiedForTheSamePatientOnly()
    {
        auto *const from = all_->Add(ckCaseBook), *const same = all_->Add(ckCaseBook), *const other = all_->Add(ckCaseBook, 4711);
        for (TZVFramesetContainer *const container : {from, same, other}) {
            all_->Show(container);
            container->ExecuteCommand("miLab;mcOverView;-1:");
        }
        QVERIFY(!Active(from)->ClipboardHasOwnDataRow());
        Active(from)->ClipboardCopy();
        QVERIFY(Active(same)->ClipboardHasOwnDataRow());
        QVERIFY(!Active(other)->ClipboardHasOwnDataRow());
        Active(same)->ClipboardPaste();
        Active(other)->ClipboardPaste();
        QCOMPARE(Active(same)->pasted, 1);
        QCOMPARE(Active(other)->pasted, 0);
    }

    void myWorkStartsItsDefaultMacro()
    {
        all_->session.unitID = UnitID(3);
        {
            TMactoListCommand macros;
            macros.AddMacro(true, "Morning", "miLab;mcOverView;-1:one#miMail;mcOverView;-1:two", "{1}", ckMyWork);
            macros.SetDefaultMacro(true, UnitID(3), "{1}");
            macros.Save();
        }
        auto *const myWork = all_->Add(ckMyWork);
        all_->Show(myWork);
        QCOMPARE(myWork->GetMacroName(), "Morning");
        QTRY_COMPARE(Titles(myWork), QStringList({"-1:one", "-1:two"}));
    }

    void otherUnitsAreShownUntilTheCasebookCloses()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        QVERIFY(container->HasUnitEntries() && !container->HasPrivateUnitEntries());
        QVERIFY(container->GetParty()->units.isEmpty());
        container->GetParty()->units << UnitID(6);
        container->SaveCaseBookUnitPrivacy();
        QCOMPARE(all_->frameSet->views.RecordCount(), 1);
        all_->shown = nullptr;
        all_->containers.clear();
        QCOMPARE(all_->frameSet->calls["CloseCasebook"], 1);
    }

    void aMacroOpensSplitsAndHalts()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        QStringList names;
        container->events.macroChanged = [&] { names << container->GetMacroName(); };
        container->StartMacroSteps({"MacroName=Round", "MacroID={1}", "MacroStartIndex=1", "skipped", "miLab;mcOverView;-1:one", "SplitH",
                                    "miWarning;mcOverView;-1:two", "miReport;mcOverView;-1:not allowed", "miLab;mcOverView;-1:three", "Halt",
                                    "miLab;mcOverView;-1:four", "Tab;0b"});
        QTRY_COMPARE(container->PageCount(), 2);
        QTest::qWait(20);
        QCOMPARE(Titles(container), QStringList({"-1:one", "-1:two", "-1:three"}));
        QVERIFY(!container->GetMacroSteps().isEmpty());

        container->ExecuteCommand("MkMacro#miLab;mcView;-1:meanwhile#miLab;mcPopUp;-1:");       // does not wait for the halted ones
        QTRY_COMPARE(container->PageCount(), 3);
        container->ExecuteCommand("miLab;mcOverView;-1:three");
        Active(container)->CloseFrame();
        QTRY_VERIFY(container->GetMacroSteps().isEmpty());
        QCOMPARE(Titles(container), QStringList({"-1:one", "-1:two", "-1:meanwhile", "-1:four"}));
        QCOMPARE(Active(container)->windowTitle(), "-1:two");
        QVERIFY(container->HasTwoFrames() && container->IsSplitHorizontal());
        QCOMPARE(names.first(), "Round");
        QCOMPARE(names.last(), "");

        // Tomorrow the layout text opens the same workspace.
        const QString layout = container->GetLayoutCommand(true, false);
        QCOMPARE(layout, "miLab;mcOverView;-1:one#SplitH#miWarning;mcOverView;-1:two#miLab;mcView;-1:meanwhile#miLab;mcOverView;-1:four#Tab;0b");
        auto *const tomorrow = all_->Add(ckCaseBook);
        all_->Show(tomorrow);
        tomorrow->ExecuteCommand("MkMacro#" + layout);
        QTRY_VERIFY(tomorrow->PageCount() == 3 && tomorrow->GetMacroSteps().isEmpty());
        QCOMPARE(tomorrow->GetLayoutCommand(true, false), layout);
        QCOMPARE(container->AbortMacro(), -1);
        tomorrow->StartMacroSteps({"MacroStartIndex=1", "miLab;mcOverView;-1:before", "Halt", "miLab;mcOverView;-1:behind"});     // "Continue" at a halt
        QTRY_VERIFY(tomorrow->GetMacroSteps().isEmpty());
        QCOMPARE(Titles(tomorrow).last(), "-1:behind");
    }

    void layoutTextLeavesOut()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        for (const char *command : {"miLab;mcNew;vsNew:-1:", "miLab;mcOverView;-1:vsEdit", "miWarning;mcEdit;vsEdit:7:", "miWarning;mcNew;vsNew:7:copy"})
            container->ExecuteCommand(command);
        QCOMPARE(container->GetLayoutCommand(true, false), "miLab;mcOverView;-1:vsEdit#miWarning;mcEdit;vsEdit:7:#Tab;1a");
        QCOMPARE(container->GetLayoutCommand(false, false), "miLab;mcNew;vsNew:-1:#miLab;mcOverView;-1:vsEdit#Tab;1a");
        QCOMPARE(container->GetLayoutCommand(false, true), "miLab;mcNew;vsNew:-1:#miLab;mcOverView;-1:vsEdit#miWarning;mcEdit;vsEdit:7:#miWarning;mcNew;vsNew:7:copy#Tab;3a");
    }

    // What is typed there could never be saved.
    void commandsOpenNoEditorThatTheMenusForbid()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        container->GetParty()->canNew = false;
        const Answers told;
        container->StartMacroSteps({"MacroName=Day", "miLab;mcNew;vsNew:-1:", "miLab;mcEdit;vsNew:-1:copy", "miLab;mcOverView;-1:list"});
        QTRY_VERIFY(container->GetMacroSteps().isEmpty());
        QCOMPARE(Titles(container), QStringList{"-1:list"});
        QCOMPARE(told.texts, QStringList());
        container->StartMacroSteps({"miLab;mcNew;vsNew:-1:"});          // as of a link or an outside program
        QTRY_VERIFY(container->GetMacroSteps().isEmpty());
        QCOMPARE(told.texts, QStringList{"You cannot write new records of the kind \"miLab\" in this casebook."});
        QCOMPARE(container->PageCount(), 1);
        container->GetParty()->SetCanEdit(false);                   // "Edit" in a list of "My work" does not know that
        container->ExecuteCommand("miLab;mcEdit;vsEdit:7:");
        QCOMPARE(container->GetActiveFrame()->commandText, "miLab;mcView;vsView:7:");
        auto *const administration = all_->Add(ckPatAdmin);         // what is written there is in no casebook
        administration->ExecuteCommand("miLab;mcNew;vsNew:-1:");
        QCOMPARE((QList{int(told.texts.size()), administration->PageCount()}), (QList{2, 0}));
    }

    void aHiddenTabHearsWhenItIsShown()
    {
        auto *const container = all_->Add(ckCaseBook), *const other = all_->Add(ckCaseBook, 4711);
        all_->Show(other);
        other->ExecuteCommand("miLab;mcOverView;-1:other patient");
        all_->Show(container);
        container->ExecuteCommand("miLab;mcOverView;-1:list");
        TestFrame *const list = Active(container);
        container->ExecuteCommand("miLab;mcNew;vsNew:-1:");
        for (int i = 0; i < 3; ++i)
            Active(container)->PostDataRowUpdated(DataRowID(9));
        QTest::qWait(1);
        QCOMPARE(list->updated, QList<int>());
        container->ShowNextPage(1);
        QTRY_COMPARE(list->updated, QList{9});

        // Another casebook of the same patient lists the row too.
        auto *const samePatient = all_->Add(ckCaseBook);
        all_->Show(samePatient);
        samePatient->ExecuteCommand("miLab;mcOverView;-1:list");
        static_cast<TestFrame *>(container->GetFrames().at(1))->PostDataRowUpdated(DataRowID(11));
        QTRY_COMPARE(Active(samePatient)->updated, QList{11});
        all_->Show(container);
        QTRY_COMPARE(list->updated, QList({9, 11}));

        // A dialog keeps nothing back.
        list->updated.clear();
        static_cast<TestFrame *>(container->GetFrames().at(1))->PostDataRowUpdated(DataRowID(10));
        QDialog dialog;
        QTimer::singleShot(20, &dialog, &QDialog::accept);
        dialog.exec();
        QCOMPARE(list->updated, QList{10});
        QCOMPARE(Active(other)->updated, QList<int>());
    }

    void leavingAsks()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        TestModule::refusing = miWarning;
        QVERIFY(!container->CanChangeContainer());
        TestModule::refusing = miMail;              // has no part in a casebook
        QVERIFY(container->CanChangeContainer());

        for (const char *text : {"first", "second", "third"}) {
            container->ExecuteCommand(QString("miLab;mcEdit;vsEdit:%1:").arg(int(text[0])));
            QTest::keyClicks(Active(container)->edit, text);
            container->ExecuteCommand(QString("miWarning;mcNew;vsNew:-1:%1").arg(text));
        }
        {
            Answers answers{mrYes, mrCancel};
            QVERIFY(container->AskSaveEditingFrames());
            QCOMPARE(answers.texts.first(), "The module: miLab is editing on patient Berg, Anna.\r\nDo you want to save?");
            QCOMPARE(TestFrame::saved, QStringList("first"));
            QCOMPARE(container->GetFrames().size(), 6);
        }
        QVERIFY(container->HasUnsavedChanges());
        static_cast<TestFrame *>(container->GetFrames().at(2))->edit->setPlainText("refused");
        Answers answers{mrYes, mrNo};
        QVERIFY(container->AskSaveEditingFrames());
    }

    void everyModuleHasItsMinute()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        TestModule::log.clear();
        TestModule::failing = miLab;
        QVERIFY_THROWS_EXCEPTION(std::runtime_error, container->TimerTick());
        QCOMPARE(TestModule::log, QStringList({"tick miLab", "tick miWarning", "tick miAddress"}));
    }

    void aPageThatNeedsMoreThanTheScreenIsScrolled()
    {
        auto *const myWork = all_->Add(ckMyWork);
        all_->Show(myWork);
        myWork->ExecuteCommand("miMail;mcNew;vsNew:-1:");
        QApplication::processEvents();
        const QSize before = all_->window.size();
        TestFrame *const frame = Active(myWork);
        frame->edit->setMinimumSize(2000, 2000);
        QApplication::processEvents();
        QCOMPARE(all_->window.size(), before);
        QTRY_VERIFY(frame->height() >= 2000);
        QVERIFY(frame->visibleRegion().boundingRect().height() < before.height());
        frame->edit->setMinimumSize(frame->visibleRegion().boundingRect().width() * 2 / 3, 1);
        myWork->SplitActivePage(false);         // the empty half needs less, and no line is cut between them
        QTRY_VERIFY(frame->height() < before.height());
        QCOMPARE(frame->visibleRegion().boundingRect(), frame->rect());
    }

    void splitPages()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        container->ExecuteCommand("miLab;mcOverView;-1:a");
        container->SplitActivePage(false);
        container->UnsplitActivePage();
        QVERIFY(!container->IsSplit());
        container->ExecuteCommand("miLab;mcOverView;-1:b");

        // A tab is dragged onto the page that was in front.
        container->ShowNextPage(1);
        QTabBar *const bar = container->GetTabControl()->tabBar();
        QTest::mousePress(bar, Qt::LeftButton, {}, bar->tabRect(1).center());
        const QPoint target = bar->mapFromGlobal(Active(container)->mapToGlobal(QPoint(30, 50)));
        QTest::mouseMove(bar, target);
        QTest::mouseRelease(bar, Qt::LeftButton, {}, target);
        QCOMPARE(container->PageCount(), 1);
        QVERIFY(container->HasTwoFrames() && !container->IsSplitHorizontal());
        QCOMPARE(Active(container)->windowTitle(), "-1:b");

        container->UnsplitActivePage();             // would hide one of them
        QVERIFY(container->HasTwoFrames());
        TestFrame *const kept = Active(container);
        auto *const heading = new QLineEdit(kept);
        heading->show();
        QWidget::setTabOrder(heading, kept->edit);
        kept->edit->setFocus();
        container->ToggleSplitFocus();
        QCOMPARE(Active(container)->windowTitle(), "-1:a");
        container->ToggleSplitContents();
        QCOMPARE(Titles(container), QStringList({"-1:b", "-1:a"}));
        QCOMPARE(Active(container)->windowTitle(), "-1:a");
        Active(container)->CloseFrame();
        QCOMPARE(QApplication::focusWidget(), kept->edit);      // where the user was writing, not over the heading
        container->ExecuteCommand("miLab;mcOverView;-1:c");     // takes the place that became free
        QCOMPARE(container->PageCount(), 1);
        Active(container)->SetCanSplit(false);
        QVERIFY(!container->MaySplitUp());
        Active(container)->SetCanSplit(true);
        container->SplitUpActivePage();
        QCOMPARE(container->PageCount(), 2);
        QCOMPARE(Titles(container), QStringList({"-1:b", "-1:c"}));
    }

    void nothingOutlivesItsContainer()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        container->ExecuteCommand("miLab;mcOverView;-1:a");
        container->ExecuteCommand("miLab;mcOverView;-1:b");
        Active(container)->PostDataRowUpdated(DataRowID(1));
        container->ShowNextPage(1);
        Active(container)->CloseFrame();
        container->StartMacroSteps({"miLab;mcOverView;-1:c"});
        TestModule::log.clear();
        all_->shown = nullptr;
        all_->containers.clear();
        QCOMPARE(TestModule::log, QStringList({"gone miAddress", "gone miWarning", "gone miLab"}));
        QCOMPARE(all_->newMenu->actions().size(), 0);
        QCoreApplication::processEvents();
    }

    void aButtonMayCloseItsCasebook()
    {
        auto *const container = all_->Add(ckCaseBook);
        all_->Show(container);
        container->ExecuteCommand("miLab;mcOverView;-1:");
        container->events.command = [this](const QString &) {
            all_->shown = nullptr;
            all_->containers.clear();
        };
        QPushButton *const button = new QPushButton(Active(container));
        connect(button, &QPushButton::clicked, button, [=] { Active(container)->ExecuteCommand("[CLOSE_JOURNAL]"); });
        button->click();
        QTRY_VERIFY(all_->containers.empty());
    }
};

TEST_CLASS(TestContainer)
#include "container.moc"
