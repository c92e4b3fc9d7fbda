#include "controls/fields/termeditors.h"
#include "controls/secondclick.h"
#include "core/base/msgdialogs.h"
#include "core/session/party.h"
#include "framework/containerpage.h"
#include "framework/miniframe.h"
#include "framework/module.h"
#include "framework/settingsframe.h"
#include "framework/toolframe.h"
#include "tests/support/run/run.h"

namespace {
class Editor : public TZVToolFrame {
public:
    explicit Editor(QWidget *parent = nullptr) : TZVToolFrame(parent), edit(new QLineEdit)
    {
        auto *const row = new QVBoxLayout(this);
        row->addWidget(edit);
        row->addWidget(button = new QPushButton("&New"));
        edit->setObjectName("edtText");
        connect(edit, &QLineEdit::textChanged, this, [this] { DataChanged(); });
        SetModuleID(miWarning);
    }
    void LoadUserSettings(TRegItem *node) override { loaded = node->GetItem("Days")->Value().toInt(); }
    void SaveUserSettings(TRegItem *node) override
    {
        if (days)
            node->GetItem("Days")->SetValue(days);
    }
    void DataRowUpdated(TModuleID, DataRowID id) override { updated << id.value; }

    QLineEdit *edit;
    QPushButton *button;
    int days = 0, loaded = 0;
    QList<int> updated;
};

class Page : public TZVSettingsFrame {
public:
    void SaveSettings() override {}
    void CancelSettings() override {}
};

class Data : public TZVdaModule {
public:
    static constexpr ModuleInfo module{miWarning, mfMini | mfSettings | mfCaseBook};
    explicit Data(QObject *container = nullptr) : TZVdaModule(container, module)
    {
        AddAction("act47NewWarning", "catNew", "Warning", "New warning", {}, [this] { OpenFrame(mcNew, vsNew); });
    }
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *) override
    {
        switch (command.GetFrameKind()) {
        case mcEdit: return new Editor(parent);
        case mcMini: return new TZVMiniFrame(parent);
        default: return nullptr;
        }
    }
};
}

class TestFrames : public QObject {
    Q_OBJECT

    std::unique_ptr<TZVFrameData> session_;

private slots:
    // It would delete one row after the other. The first here, as in the client: the frames hear of a letter before the guard.
    void aHeldLetterActsOnce()
    {
        const SecondClickGuard guard;
        QMainWindow window;
        window.menuBar()->addMenu("&New")->addAction("Warning");
        auto *const frame = new Editor;
        window.setCentralWidget(frame);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        int pressed = 0;
        connect(frame->button, &QPushButton::clicked, this, [&] {
            ++pressed;
            SecondClickGuard::CommandDone();
        });
        frame->edit->setFocus();
        for (const bool isHeld : {false, true, true})
            QTest::simulateEvent(window.windowHandle(), true, Qt::Key_N, Qt::AltModifier, "n", isHeld, -1);
        QCOMPARE(pressed, 1);
    }

    void init()
    {
        session_ = std::make_unique<TZVFrameData>();
        session_->settings = std::make_unique<TRegItem>("settings");
    }
    void cleanup() { session_.reset(); }

    void saveTakesTheOpenCell()
    {
        Editor editor;
        auto *const table = new QTableWidget(1, 1, &editor);
        table->setItem(0, 0, new QTableWidgetItem("old"));
        new TZVTermEditor(table);
        editor.show();
        table->setCurrentCell(0, 0);
        table->editItem(table->item(0, 0));
        QTest::keyClicks(table->indexWidget(table->currentIndex()), "new");
        editor.Save();
        QCOMPARE(table->item(0, 0)->text(), "new");
    }

    void whoClicksAToolGoesOnWriting()
    {
        Editor frame;
        auto *const tools = new QToolBar(&frame);
        QAction *const tool = tools->addAction("Send");
        auto *const note = new QPlainTextEdit(&frame);
        tools->setGeometry(0, 100, 200, 30);
        note->setGeometry(0, 130, 200, 50);
        frame.resize(200, 200);
        frame.show();
        frame.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&frame));
        QStringList taken, sent;
        connect(frame.edit, &QLineEdit::editingFinished, &frame, [&] { taken << frame.edit->text(); });
        connect(tool, &QAction::triggered, &frame, [&] { sent << taken; });
        frame.edit->setFocus();
        QTest::keyClicks(frame.edit, "two");
        QTest::mouseClick(tools->widgetForAction(tool), Qt::LeftButton);
        QCOMPARE(sent, QStringList("two"));                                 // what the field says when it is left
        QTest::keyClicks(QApplication::focusWidget(), " words");
        QCOMPARE(frame.edit->text(), "two words");
        note->setFocus();
        QTest::mouseClick(&frame, Qt::LeftButton, {}, {190, 195});          // beside it
        QCOMPARE(QApplication::focusWidget(), note);
        note->move(0, 300);                                                 // scrolled away
        QTest::mouseClick(&frame, Qt::LeftButton, {}, {190, 195});
        QCOMPARE(QApplication::focusWidget(), &frame);
    }

    void actionNames_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QSet<ActionElement>>("scope");
        QTest::newRow("casebook") << "act07NewWarning" << QSet{acShortCut, acButton, acPatient};
        QTest::newRow("both, send to") << "act4FNewMail" << QSet{acShortCut, acButton, acPatient, acUser, acSendTo};
        QTest::newRow("lower case") << "act0bX" << QSet{acShortCut, acButton, acUser};
        QTest::newRow("main window") << "act03Refresh" << QSet{acShortCut, acButton, acFrameSet};
        QTest::newRow("component") << "act30Date" << QSet{acFrameSet, acComponent, acPnlBotom};
        QTest::newRow("no action name") << "btnNew" << QSet<ActionElement>();
        QTest::newRow("no number") << "actGo" << QSet<ActionElement>();
    }
    void actionNames()
    {
        QFETCH(QString, name);
        QFETCH(QSet<ActionElement>, scope);
        QCOMPARE(GetActionScope(name), scope);
    }

    void unsavedTextIsNotLostByClosing()
    {
        TZVParty party;
        TZVPatient patient;
        patient.patientID = PatientID(514);
        party.SetPatient(patient);
        Editor frame;
        frame.SetParty(&party);
        frame.viewState = vsEdit;
        int closed = 0;
        frame.owner.close = [&] { ++closed; };
        QStringList questions;
        TModalResult answer = mrNo;
        const Answerer before = SetAnswerer([&](const Question &question) { questions << question.text; return answer; });

        {
            const Busy busy(&frame);
            frame.edit->setText("as stored");
        }
        QVERIFY(frame.IsIdle());
        frame.EndBusy();
        QVERIFY(frame.IsIdle());
        frame.CloseFrame();
        QCOMPARE(closed, 1);
        QCOMPARE(questions, QStringList());

        QTest::keyClicks(frame.edit, "!");
        QVERIFY(frame.HasUnsavedChanges());
        QTest::keyClick(frame.edit, Qt::Key_Escape);
        QCOMPARE(questions, QStringList("Data has changed. Do you want to close without saving?"));
        QCOMPARE(closed, 1);
        answer = mrYes;
        frame.CloseFrame();
        QCOMPARE(closed, 2);

        frame.viewState = vsView;           // a view never has any
        QVERIFY(!frame.HasUnsavedChanges());
        SetAnswerer(before);
    }

    // Help over a drop-down belongs to it. When it goes with the frame the focus changes, and what would answer that is gone already.
    void aFrameThatGoesHearsNothingOfTheFocus()
    {
        static bool isGone, hasHeard;
        struct Frame : TZVFrame {
            ~Frame() override { isGone = true; }
        };
        isGone = hasHeard = false;
        auto *const frame = new Frame;
        connect(qApp, &QApplication::focusChanged, frame, [] { hasHeard |= isGone; });
        auto *const help = new QDialog(frame);
        (new QLineEdit(help))->setFocus();
        help->show();
        help->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(help) && help->focusWidget());
        delete frame;
        QVERIFY(isGone && !hasHeard);
    }

    void theMainMenuOpensOnEveryFrame()
    {
        QMenu menu;
        menu.addAction("Refresh");
        session_->popupMenu = &menu;
        Editor frame;
        frame.resize(200, 200);
        frame.show();
        QContextMenuEvent click(QContextMenuEvent::Mouse, frame.button->pos() + QPoint(2, 2), frame.mapToGlobal(QPoint(5, 5)));
        QCoreApplication::sendEvent(&frame, &click);
        QVERIFY(menu.isVisible());
        QCOMPARE(menu.property("control").value<QWidget *>(), frame.button);
        menu.close();
    }

    void settingsFollowTheUser()
    {
        Data module;
        {
            Editor frame;
            frame.SetDataModule(&module);
            frame.InitFrame();
            frame.BeginSettings();
            frame.StoreSettings();
        }
        // A frame with nothing to store leaves nothing to be written.
        QVERIFY(!session_->settings->FindItem("dbUser")->IsModified());
        QVERIFY(!session_->settings->FindItem("IniUser")->IsModified());
        {
            Editor frame;
            frame.InitFrame();
            frame.BeginSettings();
            frame.days = 30;
            frame.StoreSettings();
        }
        QVERIFY(session_->settings->FindItem("dbUser")->IsModified());
        {
            Editor unused;                  // never opened: what it has is not what the user chose
            unused.days = 7;
            unused.StoreSettings();
        }
        Editor frame;
        frame.InitFrame();
        QCOMPARE(frame.loaded, 30);
    }

    void aModuleMakesFramesReadyForUse()
    {
        TZVParty party;
        Data module;
        module.SetParty(&party);
        QString ran;
        module.owner.executeCommand = [&](QObject *, const QString &text) { ran = text; };
        module.GetActionManager(ckCaseBook).first()->trigger();
        QCOMPARE(ran, "miWarning;mcNew;vsNew:-1:");

        const std::unique_ptr<QWidget> made(module.CreateModuleFrame(nullptr, TZVOpenModuleCommand("miWarning;mcEdit;vsEdit:4711:graph")));
        const auto *const frame = dynamic_cast<Editor *>(made.get());
        QVERIFY(frame);
        QCOMPARE(frame->GetParty(), &party);
        QCOMPARE(frame->GetDataModule(), &module);
        QCOMPARE(frame->commandText, "miWarning;mcEdit;vsEdit:4711:graph");
        QCOMPARE(frame->viewState, vsEdit);
        QCOMPARE(frame->dataRowID, DataRowID(4711));
        const std::unique_ptr<QWidget> mini(module.CreateModuleFrame(nullptr, TZVOpenModuleCommand("miWarning;mcMini;1")));
        QCOMPARE(dynamic_cast<TZVMiniFrame *>(mini.get())->MiniOption(), "1");
        QVERIFY(!module.CreateModuleFrame(nullptr, TZVOpenModuleCommand("miWarning;mcPopUp;-1:")));

        RegisterModuleDataClass<Data>();
        const qsizetype known = ModuleDataClasses().size();
        RegisterModuleDataClass<Data>();
        QCOMPARE(ModuleDataClasses().size(), known);
    }

    void aSettingsPageReachesEveryParty()
    {
        TZVParty party;
        Editor frame;
        frame.SetParty(&party);
        int value = 0;
        frame.Events().OnMessage = [&](const AppMessage &message, bool &) { value = message.number == amPrivateUpdate ? message.value : value; };
        Page page;
        page.SetModuleID(miWarning);
        page.SetModified();
        QVERIFY(!page.IsModified());        // what changes while it is filled
        page.LoadSettings();
        page.SetModified();
        QVERIFY(page.IsModified());
        page.PostPrivateUpdate(3);
        QTRY_COMPARE(value, 3);
    }

    // Alt and a letter belong to the frame with the focus, though the menu bar and the frame beside it have the same letter.
    void altLettersBelongToTheFrameInUse()
    {
        QMainWindow window;
        window.menuBar()->addMenu("&New")->addAction("Warning");
        auto *const both = new QSplitter;
        auto *const left = new Editor(both), *const right = new Editor(both);
        window.setCentralWidget(both);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        int pressed[2] = {};
        connect(left->button, &QPushButton::clicked, this, [&] { ++pressed[0]; });
        connect(right->button, &QPushButton::clicked, this, [&] { ++pressed[1]; });
        for (const auto &[frame, lefts, rights] : {std::tuple(left, 1, 0), {right, 1, 1}, {left, 2, 1}}) {
            frame->edit->setFocus();
            QTest::keyClick(frame->edit, Qt::Key_N, Qt::AltModifier);
            QTRY_COMPARE(pressed[0], lefts);            // a button stays down for a moment
            QTRY_COMPARE(pressed[1], rights);
        }
        auto *const pages = new QTabBar(left);
        pages->addTab("&Register");
        pages->addTab("&Find");
        pages->show();
        window.menuBar()->addMenu("&File")->addAction("Exit");
        QTest::keyClick(left->edit, Qt::Key_F, Qt::AltModifier);
        QCOMPARE(pages->currentIndex(), 1);
        QVERIFY(!QApplication::activePopupWidget());
        auto *const second = new QPushButton("Fi&nish", left);       // a letter that the frame itself has twice presses neither
        second->show();
        connect(second, &QPushButton::clicked, this, [&] { ++pressed[0]; });
        for (QWidget *const next : {left->button, second, left->button}) {
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_N, Qt::AltModifier);
            QCOMPARE(QApplication::focusWidget(), next);
        }
        QTest::qWait(150);
        QCOMPARE(pressed[0], 2);
        delete second;
        auto *const action = new QAction(left);             // its own shortcut goes before the letters of its buttons
        action->setShortcut(QKeySequence("Alt+N"));
        action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
        left->addAction(action);
        int triggered = 0;
        connect(action, &QAction::triggered, this, [&] { ++triggered; });
        QTest::keyClick(left->edit, Qt::Key_N, Qt::AltModifier);
        QCOMPARE(triggered, 1);
        QCOMPARE(pressed[0], 2);
        action->setEnabled(false);                          // what is off writes its letter into no record
        left->button->setEnabled(false);
        for (const Qt::KeyboardModifiers shift : {Qt::NoModifier, Qt::ShiftModifier}) {
            QKeyEvent key(QEvent::KeyPress, Qt::Key_N, Qt::AltModifier | shift, "n");
            QCoreApplication::sendEvent(left->edit, &key);
        }
        QCOMPARE(left->edit->text(), "");
        const int before = pressed[1];                      // nor does it press the button of the frame beside: it is the menu's, each time
        for (int time = 0; time < 3; ++time) {
            left->edit->setFocus();
            QTest::keyClick(left->edit, Qt::Key_N, Qt::AltModifier);
            auto *const menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
            QVERIFY(menu && menu->activeAction() && menu->activeAction()->text() == "Warning");
            menu->close();
        }
        window.menuBar()->clear();
        delete action;
        QTest::qWait(150);                                  // the display hears late of the menus
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        for (const char *const own : {"&New", "Close"}) {   // nor when the frame in use has no such letter at all
            left->button->setText(own);
            left->edit->setFocus();
            QTest::keyClick(left->edit, Qt::Key_N, Qt::AltModifier);
            QTest::qWait(150);
            QCOMPARE(pressed[1], before);
        }
        left->button->setText("&New");
        left->button->setEnabled(true);
        auto *const page = new FramesetPage(both);
        page->Split(Qt::Horizontal);
        page->Pane(0)->SetFrame(left);
        page->Pane(1)->SetFrame(right);
        page->show();
        auto *const patients = new QTreeWidget(both);       // who has just chosen there means the page, and the half that is marked
        patients->show();
        for (const int marked : {1, 0, 1}) {
            const std::array expected{pressed[0] + !marked, pressed[1] + marked};
            page->focused = marked;
            patients->setFocus();
            QTest::keyClick(patients, Qt::Key_N, Qt::AltModifier);
            QTRY_COMPARE(pressed[marked], expected[marked]);
            QCOMPARE(pressed[!marked], expected[!marked]);
        }
    }
};

TEST_CLASS(TestFrames)
#include "frames.moc"
