#include "controls/fields/choicebox.h"
#include "controls/fields/timepicker.h"
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "controls/richtext/copiedtext.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestChoiceBox : public QObject {
    Q_OBJECT

private slots:
    void onlyWhatWasTypedIsTaken_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("after");
        QTest::addColumn<bool>("isFound");
        QTest::newRow("whole") << "" << "I10" << "I10 - Hypertoni" << true;
        QTest::newRow("only the beginning fits") << "" << "I20" << "" << false;
        QTest::newRow("another choice stood there") << "J45 - Astma" << "I20" << "J45 - Astma" << false;
        QTest::newRow("not even the beginning") << "J45 - Astma" << "x" << "J45 - Astma" << false;
        QTest::newRow("the next one with this letter") << "I10 - Hypertoni" << "i" << "I48.9 - Flimmer" << true;
        QTest::newRow("twice the same letter") << "J45 - Astma" << "ii" << "I10 - Hypertoni" << true;
        QTest::newRow("a key that bounces") << "" << "aa" << "A" << true;
        QTest::newRow("a doubled sign") << "1" << "11" << "11" << true;
        QTest::newRow("one digit") << "1" << "1" << "1" << true;
        QTest::newRow("another one begins so") << "" << "result" << "Result" << true;
        QTest::newRow("one that differs in letter case") << "" << "Anti-c" << "Anti-c" << true;
        QTest::newRow("and begins with it") << "" << "kell" << "kell" << true;
        QTest::newRow("blanks") << "" << "j45 - a " << "J45 - Astma" << true;
        QTest::newRow("a blank before a longer one") << "" << "havrix " << "Havrix" << true;
    }
    void onlyWhatWasTypedIsTaken()
    {
        QFETCH(QString, before);
        QFETCH(QString, typed);
        QFETCH(QString, after);
        QFETCH(bool, isFound);
        for (const bool isOpen : {false, true}) {
            QDialog form;
            auto *const choice = ui::MakeField<ChoiceBox>("cmbDiagnosis");
            auto *const next = new QLineEdit;
            form.setLayout(ui::column(choice, next));
            choice->addItems({"I10 - Hypertoni", "J45 - Astma", "1", "10", "11", "I48.9 - Flimmer", "Results by sample", "Result", "Anti-C", "Anti-c", "Kell", "kell", "Havrix", "Havrix Junior",
                              "A", "AB"});
            choice->setCurrentIndex(choice->findText(before));
            QString heard = before;
            connect(choice, &QComboBox::activated, choice, [&](int index) { heard = choice->itemText(index); });
            QSignalSpy picked(choice, &ChoiceBox::Picked), settled(choice, &ChoiceBox::Settled);
            form.show();
            QVERIFY(QTest::qWaitForWindowActive(&form));
            choice->setFocus();
            if (isOpen)
                choice->showPopup();
            QWidget *const keys = isOpen ? static_cast<QWidget *>(choice->view()) : choice;
            QTest::keyClicks(keys, typed);
            QCOMPARE(choice->property("fault").toBool(), !isFound);
            QTest::keyClick(keys, Qt::Key_Tab);
            QCOMPARE(choice->currentText(), after);
            QCOMPARE(heard, after);                 // a form that follows the choice has not stayed with an entry on the way
            QCOMPARE(settled.size(), before != after ? 1 : 0);
            QCOMPARE(picked.size(), isOpen && isFound ? 1 : settled.size());
            QVERIFY(next->hasFocus() && !choice->view()->isVisible());
            QCOMPARE(choice->property("fault").toBool(), !isFound);
        }
    }

    void whoeverStoresHearsOfTheWholeWord()
    {
        QDialog form;
        auto *const choice = ui::MakeField<ChoiceBox>("cmbPerson");
        auto *const next = new QLineEdit, *const name = new QLineEdit;
        auto *const save = new QToolButton;
        save->setFocusPolicy(Qt::NoFocus);
        save->setDefaultAction(new QAction("Save", save));
        save->defaultAction()->setShortcut(Qt::ALT | Qt::Key_S);
        form.setLayout(ui::column(choice, next, name, save));
        choice->addItems({"Anna", "Berit", "Bo"});
        QStringList heard;
        connect(choice, &ChoiceBox::Settled, choice, [&] { heard << choice->currentText(); });
        connect(choice, &ChoiceBox::Picked, name, [name] { name->setFocus(); });
        connect(save->defaultAction(), &QAction::triggered, save, [&] { heard << "saved"; });
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        const auto click = [&](const QWidget *on) { QTest::mouseClick(form.windowHandle(), Qt::LeftButton, {}, on->mapTo(&form, on->rect().center())); };
        const std::tuple<const char *, std::function<void()>, const QWidget *, QStringList> cases[] = {
            {"Tab", [&] { QTest::keyClick(choice, Qt::Key_Tab); }, next, {"Bo"}},
            {"Enter", [&] { QTest::keyClick(choice, Qt::Key_Return); }, name, {"Bo"}},
            {"another field", [&] { click(next); }, next, {"Bo"}},
            {"Save", [&] { click(save); }, name, {"Bo", "saved"}},
            {"Alt+S", [&] { QTest::keyClick(choice, Qt::Key_S, Qt::AltModifier); }, name, {"Bo", "saved"}},
            {"Alt+S in the list, which the mouse has crossed", [&] {
                 choice->showPopup();
                 QTest::mouseMove(choice->view()->viewport(), choice->view()->visualRect(choice->model()->index(1, 0)).center());
                 QTest::keyClick(choice->view(), Qt::Key_S, Qt::AltModifier);
             }, name, {"Bo", "saved"}},
            {"the list", [&] { choice->showPopup(), choice->hidePopup(); }, choice, {}}};
        for (const auto &[way, go, focus, told] : cases) {
            choice->setCurrentIndex(0);
            choice->setFocus();
            QTest::keyClicks(choice, "bo");
            QCOMPARE(heard, QStringList());
            go();
            QCOMPARE(std::tuple(way, std::exchange(heard, {})), std::tuple(way, told));
            QCOMPARE(std::tuple(way, QPointer<const QWidget>(form.focusWidget())), std::tuple(way, QPointer<const QWidget>(focus)));
        }
    }

    void ofOwnWordsTheUserGoesOnToWhereHeWants()
    {
        QDialog form;
        auto *const before = new QLineEdit, *const next = new QLineEdit, *const dose = new QLineEdit;
        auto *const choice = ui::MakeField<ChoiceBox>("cmbForm");
        form.setLayout(ui::column(before, choice, next, dose));
        AllowTyping(choice);
        choice->addItems({"Kapsel", "Tablett"});
        connect(choice, &ChoiceBox::Picked, dose, [dose] { dose->setFocus(); });
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        const std::pair<std::function<void()>, const QWidget *> cases[] = {
            {[&] { QTest::keyClick(choice, Qt::Key_Tab); }, next},
            {[&] { QTest::keyClick(choice, Qt::Key_Backtab, Qt::ShiftModifier); }, before},
            {[&] { QTest::mouseClick(form.windowHandle(), Qt::LeftButton, {}, next->mapTo(&form, next->rect().center())); }, next}};
        for (const auto &[go, focus] : cases) {
            choice->setCurrentIndex(0);
            choice->setFocus();
            choice->lineEdit()->selectAll();
            QTest::keyClicks(choice, "Tablett");
            go();
            QCOMPARE(choice->currentText(), "Tablett");
            QCOMPARE(form.focusWidget(), focus);
        }
    }

    void whatWasTypedIntoTheOpenListIsTakenByAClickBeside()
    {
        QDialog form;
        auto *const choice = ui::MakeField<ChoiceBox>("cmbKind");
        auto *const next = new QPlainTextEdit;
        form.setLayout(ui::column(choice, next));
        choice->addItems({"Akut", "Barn", "Check"});
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        for (const auto &[key, after] : {std::pair{int(Qt::Key_B), "Barn"}, {int(Qt::Key_Down), "Barn"}}) {     // who only looks around takes nothing
            choice->showPopup();
            QTest::keyClick(choice->view(), Qt::Key(key));
            QTest::mouseClick(form.windowHandle(), Qt::LeftButton, {}, next->mapTo(&form, next->rect().bottomRight() - QPoint(9, 9)));
            QVERIFY(!choice->view()->isVisible());
            QCOMPARE(choice->currentText(), after);
            QCOMPARE(form.focusWidget(), next);         // what is typed now is meant for it; under X11 Qt leaves it in the list
            choice->setFocus();
        }
    }

    void aClickBesideTheOpenListReachesOnlyARowThatTheUserSees()
    {
        QDialog form;
        auto *const choice = ui::MakeField<ChoiceBox>("cmbUnit");
        auto *const rows = new QListWidget;
        form.setLayout(ui::column(choice, rows));
        choice->addItems({"Akut", "Barn"});
        bool filters = false;
        const auto fill = [rows] {
            rows->clear();
            rows->addItems({"Anna", "Berit", "Bo"});
        };
        connect(choice, &ChoiceBox::Settled, rows, [&] { filters ? fill() : void(); });
        form.resize(300, 400);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        const QPoint place = rows->viewport()->mapTo(&form, QPoint(20, 30));
        for (const QString between : {"another window", "other rows", "nothing"}) {
            fill();
            filters = between == "other rows";
            QWidget other;
            other.setGeometry(QRect(form.mapToGlobal(place) - QPoint(9, 9), QSize(99, 99)));
            other.setVisible(between == "another window");
            choice->setCurrentIndex(0);
            choice->setFocus();
            choice->showPopup();
            QTest::keyClick(choice->view(), 'b');
            QTest::mouseClick(form.windowHandle(), Qt::LeftButton, {}, place);
            QCoreApplication::processEvents();
            QCOMPARE(std::tuple(between, choice->view()->isVisible(), choice->currentText()), std::tuple(between, false, "Barn"));
            QCOMPARE(std::pair(between, !rows->selectedItems().isEmpty()), std::pair(between, between == "nothing"));
        }
    }

    void theFirstEntryIsNotTakenUnasked()
    {
        for (const int key : {Qt::Key_Return, Qt::Key_Tab}) {
            ChoiceBox choice;
            choice.addItems({"I10", "J45"});
            choice.setCurrentIndex(-1);
            choice.show();
            QVERIFY(QTest::qWaitForWindowActive(&choice));
            choice.showPopup();
            QTest::keyClick(choice.view(), Qt::Key(key));
            QVERIFY(choice.currentIndex() < 0 && !choice.view()->isVisible());
            choice.showPopup();
            QVERIFY(!choice.view()->currentIndex().isValid());          // nor does a frame promise it
            QTest::keyClick(choice.view(), Qt::Key_Down);
            QTest::keyClick(choice.view(), Qt::Key(key));
            QCOMPARE(choice.currentText(), "I10");
            choice.showPopup();
            QTest::keyClick(choice.view(), 'j');
            QTest::keyClick(choice.view(), Qt::Key(key));
            QCOMPARE(choice.currentText(), "J45");
        }
    }

    // "|" is a pause, "<" Backspace, "-" Delete, "#" the list filled anew; then the box shows this, where what is in brackets is marked.
    void theWordStandsInTheBox_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("shown");
        QTest::addColumn<int>("chosen");
        QTest::newRow("one letter") << "n" << "N[ils Ek]" << 2;
        QTest::newRow("slowly") << "nil|s" << "Nils[ Ek]" << 2;
        QTest::newRow("no entry") << "nil|a" << "nila" << 0;
        QTest::newRow("a slip that is mended") << "sov<<iv" << "Siv[ Ek]" << 3;
        QTest::newRow("one letter less") << "siv n<" << "Siv [Ek]" << 3;
        QTest::newRow("all taken back") << "ni<<" << "" << 0;
        QTest::newRow("Delete") << "nix-" << "" << 0;
        QTest::newRow("filled anew") << "nil#s" << "Nils[ Ek]" << 3;
        QTest::newRow("filled anew, then left") << "nil#" << "Nil[s Ek]" << 3;
        QTest::newRow("the second of two") << "bb" << "B[o Ek]" << 5;
        QTest::newRow("the second of two by his whole name") << "bbo ek" << "Bo Ek" << 5;
    }
    void theWordStandsInTheBox()
    {
        QFETCH(QString, typed);
        QFETCH(QString, shown);
        QFETCH(int, chosen);
        QDialog form;
        auto *const choice = ui::MakeField<ChoiceBox>("cmbReferrer");
        auto *const next = new QLineEdit;
        form.setLayout(ui::column(choice, next));
        const QStringList people{"Anna Ek", "Siri Al", "Nils Ek", "Siv Ek", "Bo Ek", "Bo Ek"};
        choice->addItems(people);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        choice->setFocus();
        for (const QChar letter : typed) {
            if (letter == '|') {
                QTest::qWait(1100);
            } else if (letter == '#') {
                choice->clear();
                choice->addItems(QStringList{"Anna Ek"} + people.mid(0, 3));
            } else if (letter == '<' || letter == '-') {
                QTest::keyClick(choice, letter == '<' ? Qt::Key_Backspace : Qt::Key_Delete);
            } else {
                QTest::keyClick(choice, letter.toLatin1());
            }
        }
        const auto *const word = choice->findChild<QLineEdit *>();
        QString text = word ? word->text() : QString();
        if (word && word->hasSelectedText())
            text = text.left(word->selectionStart()) + '[' + word->selectedText() + ']';
        QCOMPARE(text, shown);
        QTest::keyClick(choice, Qt::Key_Tab);
        QCOMPARE(choice->currentIndex(), chosen);
        QCOMPARE(choice->property("fault").toBool(), chosen == 0 && !shown.isEmpty());
        QVERIFY(next->hasFocus());
    }

    // He has thought better of it. The second Esc is the form's.
    void escGivesBackWhatStoodThere()
    {
        for (const bool isOpen : {false, true})
            for (const char *const typed : {"urg", "urgnt"}) {
                QDialog form;
                auto *const choice = ui::MakeField<ChoiceBox>("cmbPriority");
                form.setLayout(ui::column(choice, new QLineEdit));
                choice->addItems({"Routine", "Urgent", "Today"});
                choice->setCurrentIndex(2);
                form.show();
                QVERIFY(QTest::qWaitForWindowActive(&form));
                choice->setFocus();
                QSignalSpy settled(choice, &ChoiceBox::Settled);
                const auto front = [&] { return choice->view()->isVisible() ? static_cast<QWidget *>(choice->view()) : choice; };
                isOpen ? choice->showPopup() : void();
                QTest::keyClicks(front(), typed);
                QTest::keyClick(front(), Qt::Key_Escape);
                QCOMPARE(std::tuple(isOpen, typed, choice->currentText(), choice->view()->isVisible(), form.isVisible()), std::tuple(isOpen, typed, "Today", false, true));
                QVERIFY(!choice->IsUnknown() && !choice->property("fault").toBool());
                QTest::keyClick(choice, Qt::Key_Escape);
                QVERIFY(!form.isVisible() && settled.isEmpty());
            }
    }

    // Who has typed "urgnt" has not ordered as Routine.
    void nothingGoesOnWithAWordThatIsNoEntry()
    {
        for (const bool isOpen : {false, true}) {
            QWidget form;
            auto *const choice = ui::MakeField<ChoiceBox>("cmbPriority");
            auto *const next = new QLineEdit;
            form.setLayout(ui::column(ui::line("&Priority:", choice), next));
            choice->addItems({"Routine", "Urgent"});
            form.show();
            QVERIFY(QTest::qWaitForWindowActive(&form));
            choice->setFocus();
            if (isOpen)
                choice->showPopup();
            QTest::keyClicks(isOpen ? static_cast<QWidget *>(choice->view()) : choice, "urgnt");
            QTest::keyClick(isOpen ? static_cast<QWidget *>(choice->view()) : choice, Qt::Key_Return);
            next->setFocus();
            {
                const Answers told;
                QVERIFY(!TypedField::Check(&form));
                QCOMPARE(told.texts, QStringList("Priority: 'urgnt' cannot be entered here."));
            }
            QVERIFY(choice->hasFocus());
            QCOMPARE(choice->currentText(), "Routine");
            QTest::keyClicks(choice, "urg");            // in place of the word, which is marked
            QVERIFY(TypedField::Check(&form));
            TypedField::Settle(&form);
            QCOMPARE(choice->currentText(), "Urgent");
            QVERIFY(!choice->findChild<QLineEdit *>());
        }
    }

    // He looks into the list or another window, and goes on with his words.
    void whoLooksAsideHasNotLeftTheField()
    {
        QDialog form;
        auto *const choice = ui::MakeField<ChoiceBox>("cmbForm");
        auto *const dose = new QLineEdit;
        form.setLayout(ui::column(choice, dose));
        AllowTyping(choice);
        choice->addItems({"Kapsel", "Tablett"});
        connect(choice, &ChoiceBox::Picked, dose, [dose] { dose->setFocus(); });
        QString heard;                              // by who reads the field when the user has typed, as the time of an appointment
        connect(choice->lineEdit(), &QLineEdit::editingFinished, choice, [&] { heard = choice->currentText(); });
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        for (const QString typed : {"Tablett", "Salva"}) {
            const std::pair<const char *, std::function<void()>> cases[] = {
                {"another window", [&] {
                     QWidget other;
                     other.show();
                     other.activateWindow();
                     QVERIFY(QTest::qWaitForWindowActive(&other));
                     other.hide();
                     form.activateWindow();
                     QVERIFY(QTest::qWaitForWindowActive(&form));
                 }},
                {"the list", [&] {
                     choice->showPopup();
                     QTest::keyClick(choice->view(), Qt::Key_Escape);
                 }},
                {"the list, by an arrow key", [&] {
                     QTest::keyClick(choice, Qt::Key_Down);
                     QTest::keyClick(choice->view(), Qt::Key_Escape);
                 }},
                {"Enter in the list", [&] {
                     choice->showPopup();
                     QTest::keyClick(choice->view(), Qt::Key_Return);
                 }}};
            for (const auto &[way, look] : cases) {
                choice->setCurrentIndex(0);
                choice->setFocus();
                choice->lineEdit()->selectAll();
                QTest::keyClicks(choice, typed);
                look();
                const bool isTaken = QString(way).startsWith("Enter") && choice->findText(typed) >= 0;      // the list marks what stands in the field
                QCOMPARE(std::tuple(way, choice->currentText(), form.focusWidget() == choice), std::tuple(way, typed, !isTaken));
                QTest::keyClick(choice, Qt::Key_Tab);
                QCOMPARE(std::tuple(way, std::exchange(heard, {}), form.focusWidget() == dose), std::tuple(way, typed, true));
            }
        }
    }

    void ownWordsStay()
    {
        QDialog form;
        auto *const choice = ui::MakeField<ChoiceBox>("cmbForm");
        auto *const time = new TZVTimePicker;
        form.setLayout(ui::column(choice, time));
        AllowTyping(choice);
        choice->addItems({"Kapsel", "Tablett"});
        time->SetTime(QTime(8, 0));
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        const std::tuple<QComboBox *, const char *, const char *> cases[] = {
            {choice, "tab", "Tablett"}, {choice, "Tallrik", "Tallrik"}, {time, "1545", "15:45"}, {time, "15:3", "15:30"}};
        for (const auto &[field, typed, after] : cases) {
            field->setFocus();
            field->showPopup();
            for (const char *key = typed; *key; ++key)
                QTest::keyClick(field->view()->isVisible() ? static_cast<QWidget *>(field->view()) : field, *key);
            QTest::keyClick(field->view()->isVisible() ? static_cast<QWidget *>(field->view()) : field, Qt::Key_Tab);
            QCOMPARE(field->currentText(), after);
        }
    }
};

TEST_CLASS(TestChoiceBox)
#include "choicebox.moc"
