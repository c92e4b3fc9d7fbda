#include "controls/fields/choicebox.h"
#include "controls/lists/treelist.h"
#include "controls/secondclick.h"
#include "core/base/msgdialogs.h"
#include "tests/support/run/run.h"
#include "tests/support/run/typist.h"

class TestSecondClick : public QObject {
    Q_OBJECT

    using Keys = QList<std::pair<int, QString>>;

    // A button pressed by its letter is seen to go down, and acts when it comes up.
    static bool IsOneDown(const QWidget &pages) { return std::ranges::any_of(pages.findChildren<QPushButton *>(), &QPushButton::isDown); }

private slots:
    void aDoubleClickDoesNotPressWhatCameInstead_data()
    {
        QTest::addColumn<QString>("first");
        QTest::addColumn<int>("second");
        QTest::addColumn<QList<int>>("after");          // when he clicks again, in ms
        const QList<int> twice{100}, slowly{450}, manyTimes{150, 300, 450, 900}, impatiently{700, 1300, 1400};
        QTest::newRow("the page changes") << "page" << 0 << twice;
        QTest::newRow("a question opens") << "question" << 0 << twice;
        QTest::newRow("the page changes before a slow click") << "page" << 0 << slowly;
        QTest::newRow("the page changes under many clicks") << "page" << 0 << manyTimes;
        QTest::newRow("nothing changes") << "nothing" << 2 << twice;
        QTest::newRow("the page changes after a while") << "slow page" << 0 << impatiently;
        QTest::newRow("a question opens after a while") << "slow question" << 0 << impatiently;
        QTest::newRow("a list goes on to its next record") << "command" << 0 << manyTimes;
        QTest::newRow("a list goes on after a while") << "slow command" << 0 << impatiently;
        QTest::newRow("the chosen row is removed") << "row" << 0 << manyTimes;
    }
    void aDoubleClickDoesNotPressWhatCameInstead()
    {
        QFETCH(QString, first);
        QFETCH(int, second);
        QFETCH(QList<int>, after);
        const SecondClickGuard guard;
        QStackedWidget pages;
        auto *save = new QPushButton("Save");
        auto *remove = new QPushButton("Delete");
        pages.addWidget(save);
        pages.addWidget(remove);
        QPushButton yes("Yes");
        yes.setWindowModality(Qt::ApplicationModal);
        for (QWidget *window : {static_cast<QWidget *>(&pages), static_cast<QWidget *>(&yes)})
            window->setGeometry(100, 100, 200, 100);
        TZVTreeList list;
        for (int i = 0; i < 9; ++i)
            list.AddRow();
        int saved = 0;
        connect(save, &QPushButton::clicked, &pages, [&] {
            ++saved;
            if (first.startsWith("slow"))
                QThread::msleep(1500);
            if (first.endsWith("page"))
                pages.setCurrentWidget(remove);
            if (first.endsWith("question"))
                yes.show();
            if (first.endsWith("command"))
                SecondClickGuard::CommandDone();
            if (first == "row") {
                list.SetSelectedRow(0);
                list.DeleteRow(0);
            }
        });
        QSignalSpy removed(remove, &QPushButton::clicked), answered(&yes, &QPushButton::clicked);
        pages.show();
        QVERIFY(QTest::qWaitForWindowExposed(&pages));
        // As the display reports them: all clicks at one place, to the window that is in front there.
        const auto click = [&](int time) {
            QWindow *const window = (yes.isVisible() ? &yes : static_cast<QWidget *>(&pages))->windowHandle();
            const QPoint place(50, 50);
            qt_handleMouseEvent(window, place, window->mapToGlobal(place), Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress, {}, time);
            qt_handleMouseEvent(window, place, window->mapToGlobal(place), {}, Qt::LeftButton, QEvent::MouseButtonRelease, {}, time + 20);
            QCoreApplication::processEvents();
        };
        click(100'000);
        for (const int time : after)
            click(100'000 + time);
        QCOMPARE(saved, second ? second : 1);
        QCOMPARE(removed.size() + answered.size(), 0);
        // The next click is meant for what is there now.
        click(110'000);
        QCOMPARE(removed.size() + answered.size() + saved, second + (second ? 1 : 2));
    }

    void aDoubleClickLeavesTheFocusInTheNewPage()
    {
        const SecondClickGuard guard;
        QWidget window;
        auto *const note = new QLineEdit(&window);
        auto *const navigator = new QListWidget(&window), *const menu = new QListWidget(&window);
        for (QWidget *const list : {navigator, menu})
            list->setGeometry(0, 50, 100, 100);
        window.resize(200, 200);
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const auto click = [&](int time) {
            const QPoint place(50, 100);
            QWindow *const display = window.windowHandle();
            qt_handleMouseEvent(display, place, display->mapToGlobal(place), Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress, {}, time);
            qt_handleMouseEvent(display, place, display->mapToGlobal(place), {}, Qt::LeftButton, QEvent::MouseButtonRelease, {}, time + 20);
            QCoreApplication::processEvents();
        };
        click(100'000);
        menu->hide();
        note->setFocus();
        click(100'150);
        QVERIFY(note->hasFocus());
        click(110'000);
        QVERIFY(navigator->hasFocus());
    }

    void aHeldKeyDoesNotActInTheNextPage()
    {
        const SecondClickGuard guard;
        QStackedWidget pages;
        auto *const save = new QPushButton("&Save"), *const remove = new QPushButton("&Strike out");
        for (QPushButton *const button : {save, remove}) {
            auto *const page = new QWidget;
            page->setLayout(new QVBoxLayout);
            page->layout()->addWidget(button);
            pages.addWidget(page);
        }
        connect(save, &QPushButton::clicked, &pages, [&] { pages.setCurrentIndex(1), remove->setFocus(); });
        connect(remove, &QPushButton::clicked, &pages, &SecondClickGuard::CommandDone);
        QSignalSpy saved(save, &QPushButton::clicked), removed(remove, &QPushButton::clicked);
        pages.show();
        pages.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&pages));
        save->setFocus();
        const auto press = [&](bool repeats, ulong time = 0) {
            qt_sendShortcutOverrideEvent(pages.window()->windowHandle(), time, Qt::Key_S, Qt::AltModifier, "s", repeats);
            QTRY_VERIFY(!IsOneDown(pages));
        };
        press(false);
        QCOMPARE(saved.size(), 1);
        press(true);
        press(true);
        QCOMPARE(removed.size(), 0);
        QTest::qWait(500);              // now he has looked
        press(false, 10'000);
        QCOMPARE(removed.size(), 1);
        press(true);                    // nor does it take the next record of a list
        QKeyEvent released(QEvent::KeyRelease, Qt::Key_S, Qt::AltModifier);         // a repeat that Qt does not know for one
        released.setTimestamp(7);
        QCoreApplication::sendEvent(pages.windowHandle(), &released);
        press(false, 7);
        QCOMPARE(removed.size(), 1);

        auto *const next = new QAction(&pages);         // a command of the window, which stays
        next->setShortcut(Qt::ALT | Qt::Key_N);
        pages.addAction(next);
        connect(next, &QAction::triggered, &pages, [&] {
            pages.setCurrentIndex(1 - pages.currentIndex());
            pages.currentWidget()->findChild<QPushButton *>()->setFocus();
        });
        QSignalSpy turned(next, &QAction::triggered);
        for (const bool repeats : {false, true, true})
            qt_sendShortcutOverrideEvent(pages.window()->windowHandle(), 20'000, Qt::Key_N, Qt::AltModifier, "n", repeats);
        QCOMPARE(turned.size(), 1);
    }

    void aLetterPressedAgainDoesNotActInTheNextPage_data()
    {
        QTest::addColumn<QString>("then");              // what "Sign" does to its page
        QTest::addColumn<int>("slow");                  // ms that it takes
        QTest::addColumn<Keys>("keys");                 // with Alt, each so many ms after the last by the display's clock, however busy the machine is
        QTest::addColumn<QString>("done");
        QTest::newRow("he doubts that it was heard") << "closes" << 0 << Keys{{0, "s"}, {200, "s"}} << "S";
        QTest::newRow("from a list beside the page") << "closes beside" << 0 << Keys{{0, "s"}, {200, "s"}} << "S";
        QTest::newRow("time and again") << "closes" << 0 << Keys{{0, "s"}, {200, "s"}, {200, "s"}, {200, "s"}, {200, "s"}} << "S";
        QTest::newRow("while it was at work") << "closes" << 900 << Keys{{0, "s"}, {700, "s"}} << "S";
        QTest::newRow("after a glance") << "closes" << 0 << Keys{{0, "s"}, {10'000, "s"}} << "Ss";
        QTest::newRow("another letter") << "closes" << 0 << Keys{{0, "s"}, {200, "n"}} << "Sn";
        QTest::newRow("the page stays") << "stays" << 0 << Keys{{0, "s"}, {200, "s"}} << "SS";
        QTest::newRow("a list goes on to its next record") << "goes on" << 0 << Keys{{0, "s"}, {200, "s"}} << "S";
    }
    void aLetterPressedAgainDoesNotActInTheNextPage()
    {
        QFETCH(QString, then);
        QFETCH(int, slow);
        QFETCH(Keys, keys);
        QFETCH(QString, done);
        const SecondClickGuard guard;
        QWidget window;
        QStackedWidget pages;
        QString pressed;
        for (const bool isBehind : {false, true}) {
            auto *const page = new QWidget;
            page->setLayout(new QVBoxLayout);
            page->layout()->addWidget(new QLineEdit);
            for (const QString name : {"&Sign", "&New"}) {
                auto *const button = new QPushButton(name);
                page->layout()->addWidget(button);
                connect(button, &QPushButton::clicked, &pages, [&, isBehind, name] {
                    pressed += isBehind ? name[1].toLower() : name[1];
                    QThread::msleep(slow);
                    if (then.startsWith("closes"))
                        pages.setCurrentIndex(1);
                    if (then == "goes on")
                        SecondClickGuard::CommandDone();
                });
            }
            pages.addWidget(page);
        }
        window.setLayout(new QVBoxLayout);
        window.layout()->addWidget(new QLineEdit);
        window.layout()->addWidget(&pages);
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        (then.endsWith("beside") ? &window : pages.currentWidget())->findChild<QLineEdit *>()->setFocus();
        ulong time = 100'000;
        for (const auto &[pause, text] : keys) {
            time += pause;
            for (const auto &[key, letter] : {std::pair(int(Qt::Key_Alt), QString()), std::pair(int(text[0].toUpper().unicode()), text)}) {
                qt_sendShortcutOverrideEvent(pages.window()->windowHandle(), time, key, Qt::AltModifier, letter);
                QKeyEvent released(QEvent::KeyRelease, key, Qt::AltModifier);
                released.setTimestamp(time + 20);
                QCoreApplication::sendEvent(window.windowHandle(), &released);
            }
            QTRY_VERIFY(!IsOneDown(pages));
        }
        QCOMPARE(pressed, done);
    }

    void whatIsTypedWhileOKWorksDoesNotChangeWhatWasChecked()
    {
        const SecondClickGuard guard;
        QLineEdit dose("2");
        dose.show();
        dose.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&dose));
        const auto type = [&] { qt_handleKeyEvent(dose.windowHandle(), QEvent::KeyPress, Qt::Key_3, {}, "3"); };
        type();
        const QString checked = dose.text();
        QVERIFY(checked != "2");
        dose.hide();
        type();
        QCOMPARE(dose.text(), checked);
    }

    // All keys were pressed while the list was still open.
    void whoHasChosenFromAListGoesOnInTheNextField()
    {
        const SecondClickGuard guard;
        for (const bool isModal : {false, true}) {
            QDialog page;
            ChoiceBox unit(&page);
            QLineEdit dose(&page);
            QPushButton save("&Save", &page);
            QSignalSpy saved(&save, &QPushButton::clicked);
            unit.addItems({"mg", "ml"});
            page.setModal(isModal);
            page.show();
            page.activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(&page));
            unit.setFocus();
            const auto type = [&](std::initializer_list<std::pair<Qt::Key, const char *>> keys) {
                unit.showPopup();
                QWindow *const list = unit.view()->window()->windowHandle();
                for (const auto &[key, text] : keys)
                    qt_handleKeyEvent(list, QEvent::KeyPress, key, {}, text);
                return !unit.view()->isVisible() && page.isVisible();
            };
            QVERIFY(type({{Qt::Key_Escape, "\x1B"}}));
            QVERIFY(type({{Qt::Key_Down, ""}, {Qt::Key_Return, "\r"}, {Qt::Key_Tab, "\t"}, {Qt::Key_5, "5"}}));
            QCOMPARE(std::pair(isModal, unit.currentText() + dose.text()), std::pair(isModal, QString("ml5")));
            unit.setFocus();
            QVERIFY(type({{Qt::Key_Up, ""}, {Qt::Key_Tab, "\t"}, {Qt::Key_7, "7"}}));         // without Enter
            QCOMPARE(std::pair(isModal, unit.currentText() + dose.text()), std::pair(isModal, QString("mg7")));
            unit.setFocus();
            unit.showPopup();
            qt_handleKeyEvent(unit.view()->window()->windowHandle(), QEvent::KeyPress, Qt::Key_S, Qt::AltModifier, "s");
            QTRY_COMPARE(saved.size(), 1);
        }
    }

    void whatIsTypedWhileAMenuClosesIsWrittenInTheNewPage()
    {
        const SecondClickGuard guard;
        QDialog page;
        QLineEdit note(&page);
        QMenu menu;
        menu.addAction("New");
        page.show();
        page.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&page));
        menu.popup({});
        QVERIFY(QTest::qWaitForWindowExposed(&menu));
        QWindow *const display = menu.windowHandle();
        menu.hide();
        qt_handleKeyEvent(display, QEvent::KeyPress, Qt::Key_F, {}, "f");
        QCOMPARE(note.text(), "f");
        qt_handleKeyEvent(display, QEvent::KeyPress, Qt::Key_Escape, {}, "\x1B");
        QVERIFY(page.isVisible());

        QMessageBox question(QMessageBox::Question, {}, "Delete?", QMessageBox::Yes | QMessageBox::No);
        question.open();        // nobody has read it yet
        QVERIFY(QTest::qWaitForWindowActive(&question));
        qt_handleKeyEvent(display, QEvent::KeyPress, Qt::Key_Y, {}, "y");
        qt_handleKeyEvent(display, QEvent::KeyPress, Qt::Key_Return, {}, "\r");
        QTest::qWait(150);      // a button pressed by the keyboard stays down for 100 ms
        QVERIFY(question.isVisible());
    }

    void whoWritesAtAButtonDoesNotPressIt()
    {
        const SecondClickGuard guard;
        QPushButton button("ATC");
        QSignalSpy pressed(&button, &QPushButton::clicked);
        button.show();
        button.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&button));
        Typist typist;
        QList<qsizetype> counts;
        do {
            pressed.clear();
            counts.clear();
            for (const auto &[pause, key] : {std::pair(0, Qt::Key_O), {50, Qt::Key_M}, {50, Qt::Key_Space}, {600, Qt::Key_Space}}) {
                typist.Pause(pause);
                QTest::keyClick(button.windowHandle(), key);
                counts << pressed.size();
            }
        } while (typist.WasLate());
        QCOMPARE(counts, (QList<qsizetype>{0, 0, 0, 1}));
    }

    void whoWritesAtATickDoesNotChangeIt()
    {
        const SecondClickGuard guard;
        QWidget form;
        auto *const tick = new QCheckBox("When necessary", &form), *const next = new QCheckBox("External", &form);
        next->move(0, 40);
        form.show();
        form.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        tick->setFocus();
        const auto press = [&](Qt::Key key) {
            QTest::qWait(600);          // a slow writer
            QTest::keyClick(form.windowHandle(), key);
        };
        press(Qt::Key_D);
        press(Qt::Key_Space);
        QVERIFY(!tick->isChecked());
        QTest::qWait(3000);             // he has looked up, and means it
        press(Qt::Key_Space);
        QVERIFY(tick->isChecked());
        press(Qt::Key_Tab);
        press(Qt::Key_Space);
        QVERIFY(next->isChecked());
    }

    void whoWritesDoesNotAnswerWhatAnOutsideProgramAsks()
    {
        const SecondClickGuard guard;
        QLineEdit note;
        note.show();
        note.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&note));
        Typist typist;
        const auto type = [&](QWidget &window, Qt::Key key, int pause) {
            typist.Pause(pause);
            QTest::keyClick(window.windowHandle(), key);
        };
        type(note, Qt::Key_E, 200);
        QCOMPARE(note.text(), "e");
        QMessageBox question(QMessageBox::Question, {}, "Save?", QMessageBox::Yes | QMessageBox::No);
        question.setWindowModality(Qt::ApplicationModal);
        bool isOpen = false;
        do {
            const SecondClickGuard::Unasked unasked;
            typist.Pause(600);                      // while the question is loaded
            question.show();
            QVERIFY(QTest::qWaitForWindowActive(&question));
            for (int letter = 0; letter < 5; ++letter)
                type(question, Qt::Key_N, 200);
            typist.Pause(300);                      // slowly, and the finger comes up only after the next one has gone down
            QTest::keyPress(question.windowHandle(), Qt::Key_O);
            typist.Pause(300);
            QTest::keyPress(question.windowHandle(), Qt::Key_N);
            QTest::keyRelease(question.windowHandle(), Qt::Key_O);
            QTest::keyRelease(question.windowHandle(), Qt::Key_N);
            QTest::qWait(150);                      // a button pressed by the keyboard stays down for 100 ms
            isOpen = question.isVisible();
            QTest::qWait(750);                      // now he has looked
            QTest::keyClick(question.windowHandle(), Qt::Key_N);
            QTRY_VERIFY(!question.isVisible());
        } while (typist.WasLate());
        QVERIFY(isOpen);
    }

    void escClosesAQuestionAtOnce()
    {
        const SecondClickGuard guard;
        const SecondClickGuard::Unasked unasked;
        QMessageBox question(QMessageBox::Question, {}, "Save?", QMessageBox::Yes | QMessageBox::Cancel);
        question.setWindowModality(Qt::ApplicationModal);
        question.show();
        QVERIFY(QTest::qWaitForWindowActive(&question));
        QTest::keyClick(question.windowHandle(), Qt::Key_Return);
        QVERIFY(question.isVisible());
        QTest::keyClick(question.windowHandle(), Qt::Key_Escape);
        QVERIFY(!question.isVisible());
    }

    // "Sign" has closed the page, and the messages about it are delivered: what he opens next is his own.
    void whereNothingHasComeUpEachKeyCounts()
    {
        const SecondClickGuard guard;
        QStackedWidget pages;
        for (int page = 0; page < 2; ++page) {
            pages.addWidget(new QWidget);
            new QLineEdit(pages.widget(page));
        }
        pages.show();
        pages.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&pages));
        const auto type = [&] {
            auto *const field = pages.currentWidget()->findChild<QLineEdit *>();
            field->setFocus();
            QTest::qWait(20);                       // a key that is pressed in the moment of its release is held down
            QTest::keyClick(pages.windowHandle(), Qt::Key_A);
            return field->text();
        };
        QCOMPARE(type(), "a");
        pages.setCurrentIndex(1);
        SecondClickGuard::Unasked();
        QCOMPARE(type(), "a");
    }

    void whoClicksInWhatHasComeUpIsHeardAtOnce()
    {
        const SecondClickGuard guard;
        const SecondClickGuard::Unasked unasked;
        QDialog dialog;
        QLineEdit field(&dialog);
        dialog.setWindowModality(Qt::ApplicationModal);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        QTest::keyClick(dialog.windowHandle(), Qt::Key_A);
        QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {}, field.geometry().center());
        QTest::keyClick(dialog.windowHandle(), Qt::Key_B);
        QCOMPARE(field.text(), "b");
    }
};

TEST_CLASS(TestSecondClick)
#include "secondclick.moc"
