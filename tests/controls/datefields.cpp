#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "core/base/amount.h"
#include "core/base/dates.h"
#include "core/base/error.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestDateFields : public QObject {
    Q_OBJECT

    static void Enter(QWidget &field, const QString &text)
    {
        QTest::keyClick(&field, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(&field, text);
        QTest::keyClick(&field, Qt::Key_Return);
    }

    static QWidget *Focus()
    {
        QTest::qWait(10);       // windows take turns through the event loop
        return QApplication::focusWidget();
    }

private slots:
    void initTestCase() { SetNow(DateTime(QDate(2024, 6, 15), QTime(8, 5))); }
    void cleanupTestCase() { SetNow(EmptyDate); }

    void typedDates_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<bool>("mayBeEmpty");
        QTest::addColumn<QString>("before");        // Enter or leaving the field
        QTest::addColumn<QString>("after");
        QTest::newRow("date") << "2024-07-01" << true << "2024-07-01" << "2024-07-01";
        QTest::newRow("six digits") << "240701" << true << "2024-07-01" << "2024-07-01";
        QTest::newRow("offset") << "+14" << true << "2024-06-24" << "2024-06-24";
        QTest::newRow("back") << "-10" << false << "2024-05-31" << "2024-05-31";
        QTest::newRow("no such day") << "2024-02-30" << true << "" << "2024-02-30";
        QTest::newRow("before the first day") << "1699-12-31" << true << "" << "1699-12-31";
        QTest::newRow("empty") << " " << true << "" << "";
        QTest::newRow("must not be empty") << " " << false << "" << "2024-06-10";
    }
    void typedDates()
    {
        QFETCH(QString, typed);
        QFETCH(bool, mayBeEmpty);
        QFETCH(QString, before);
        QFETCH(QString, after);
        TZVDropDownMonthCalendar field;
        QCOMPARE(field.text(), "2024-06-15");
        field.SetAllowEmpty(mayBeEmpty);
        QCOMPARE(field.IsDateEmpty(), mayBeEmpty);
        field.SetDate(DateTime(QDate(2024, 6, 10), QTime(12, 0)));
        field.show();
        field.setFocus();
        QTest::keyClick(&field, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(&field, typed);
        // Who saves without leaving the field gets what was typed.
        QCOMPARE(field.IsDateEmpty() ? QString() : DateToDisplayString(false, field.GetDate()), before);
        QCOMPARE(field.text(), typed);
        Answers answers;
        QTest::keyClick(&field, Qt::Key_Return);
        QCOMPARE(field.text(), after);
        const bool isRefused = before.isEmpty() && after == typed;
        QCOMPARE(field.IsDateEmpty(), after.isEmpty() || isRefused);
        QCOMPARE(answers.texts, isRefused ? QStringList("'" + typed + "' is not a valid date") : QStringList());
    }

    // "2026-1" was the end of a treatment.
    void aNarrowPageCutsNoDate()
    {
        auto *const from = new TZVDropDownMonthCalendar, *const to = new TZVDropDownMonthCalendar;
        const std::unique_ptr<QScrollArea> page(ui::page(ui::line("Treatment period:", from, to, new QCheckBox("Prescribed elsewhere"))));
        page->resize(300, 100);
        page->show();
        for (TZVDropDownMonthCalendar *const field : {from, to}) {
            field->setCursorPosition(0);
            const int button = field->findChild<QToolButton *>()->geometry().left();
            QCOMPARE(field->cursorPositionAt({button, field->height() / 2}), field->text().size());
        }
    }

    void dateFieldKeepsItsLimitsAndAsksItsForm()
    {
        TZVDropDownMonthCalendar field;
        field.GetCalendar()->SetMinDate(DateTime(QDate(2024, 6, 20)));
        field.SetDate(Today());
        QCOMPARE(field.GetDate(), DateTime(QDate(2024, 6, 20)));
        field.GetCalendar()->SetMaxDate(DateTime(QDate(2024, 12, 24)));
        {
            Answers answers;
            for (const char *const typed : {"2024-06-19", "2024-12-25", "+200"}) {
                Enter(field, typed);
                QCOMPARE(field.text(), typed);          // another day would be stored unseen
                QVERIFY(field.property("fault").toBool() && field.IsDateEmpty());
            }
            QCOMPARE(answers.texts, QStringList(3, "Entered date is outside allowed range."));
            Enter(field, "2024-06-20");
        }
        QSignalSpy changes(&field, &TZVDropDownMonthCalendar::EditValueChanged);
        field.show();
        field.OnValidate = [](DateTime &date, QString &text) {
            if (text == "xmas")
                date = DateTime(QDate(2024, 12, 24));
        };
        Enter(field, "xmas");
        QCOMPARE(field.text(), "2024-12-24");
        QCOMPARE(changes.size(), 1);

        Answers answers;
        TZVDropDownMonthCalendar empty;
        empty.SetAllowEmpty(true);
        empty.show();
        Enter(empty, "31.2.2024");
        QCOMPARE(empty.text(), "31.2.2024");
        QVERIFY(empty.IsDateEmpty() && empty.property("fault").toBool());
        QTest::keyClick(&empty, Qt::Key_Delete);
        QVERIFY(empty.text().isEmpty() && !empty.property("fault").toBool());
    }

    void nothingGoesOnWithTheDateFromBefore()
    {
        QDialog dialog;
        auto *field = new TZVDropDownMonthCalendar;
        auto *other = new QLineEdit;
        QPushButton *ok = ui::button("btnOK", "&OK"), *cancel = ui::button("btnCancel", "Cancel");
        dialog.setLayout(ui::column(field, other, ui::buttons(ok, cancel)));
        ok->setDefault(true);
        QSignalSpy taken(ok, &QPushButton::clicked), cancelled(cancel, &QPushButton::clicked);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        const auto click = [&](QWidget *button) { QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {}, button->mapTo(&dialog, button->rect().center())); };
        Answers answers;
        Enter(*field, "2024-11-31");
        const std::function<void()> roads[] = {[&] { QTest::keyClick(field, Qt::Key_Return); }, [&] { QTest::keyClick(other, Qt::Key_Return); },
                                               [&] { click(ok); }, [&] { QTest::keyClick(other, Qt::Key_O, Qt::AltModifier); }};
        for (const auto &press : roads) {
            other->setFocus();
            press();
            QVERIFY(field->hasFocus() && field->property("fault").toBool());
        }
        QCOMPARE(answers.texts, QStringList(5, "'2024-11-31' is not a valid date"));
        QCOMPARE(field->text(), "2024-11-31");
        QCOMPARE(taken.size(), 0);
        QVERIFY_THROWS_EXCEPTION(Error, TypedField::Require(&dialog));
        click(cancel);
        QCOMPARE(cancelled.size(), 1);
        field->setFocus();
        Enter(*field, "2024-11-30");
        QCOMPARE(taken.size(), 1);
        QVERIFY(!field->property("fault").toBool());

        const QSignalSpy followed(field, &TZVDropDownMonthCalendar::EditValueChanged);
        field->selectAll();
        QTest::keyClicks(field, "+5");
        TypedField::Require(&dialog);
        QCOMPARE(field->text(), "2024-12-05");
        QCOMPARE(followed.size(), 1);
    }

    void aDayIsChosenByKeyboard()
    {
        QWidget form;
        auto *box = new QVBoxLayout(&form);
        auto *field = new TZVDropDownMonthCalendar;
        auto *other = new QLineEdit;
        box->addWidget(field);
        box->addWidget(other);
        form.show();
        form.activateWindow();
        field->setFocus();
        QSignalSpy closed(field, &TZVDropDownMonthCalendar::PopUpClose);
        QTest::keyClick(field, Qt::Key_Down, Qt::AltModifier);
        QVERIFY(field->GetCalendar()->isVisible());
        QTest::keyClick(Focus(), Qt::Key_Right);
        QTest::keyClick(Focus(), Qt::Key_Return);
        QCOMPARE(field->text(), "2024-06-16");
        QCOMPARE(closed.takeFirst(), QVariantList{true});
        QVERIFY(!field->GetCalendar()->isVisible());

        field->DropDown();
        QTest::keyClick(Focus(), Qt::Key_Right);
        QTest::keyClick(Focus(), Qt::Key_Escape);
        QCOMPARE(closed.takeFirst(), QVariantList{false});
        QCOMPARE(field->text(), "2024-06-16");

        // It closes as well when the user turns to something else, by mouse or by key.
        field->DropDown();
        Focus();
        QTest::mouseClick(other, Qt::LeftButton);
        QCOMPARE(closed.takeFirst(), QVariantList{false});
        QCOMPARE(Focus(), other);
        field->DropDown();
        form.activateWindow();
        QTRY_COMPARE(closed.size(), 1);
    }

    void times_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("after");
        QTest::newRow("digits") << "830" << "08:30";
        QTest::newRow("hour") << "1" << "01:00";
        QTest::newRow("no time") << "25:00" << "25:00";
        QTest::newRow("typed into another one") << "10:11:30" << "10:11:30";
        QTest::newRow("blank") << " " << "";
    }
    void times()
    {
        QFETCH(QString, typed);
        QFETCH(QString, after);
        TZVTimePicker field;
        QVERIFY(field.GetIsEmpty());
        field.SetAllowBlank(true);
        field.SetTime(QTime(7, 10));
        field.show();
        Answers answers;
        Enter(*field.lineEdit(), typed);
        QCOMPARE(field.currentText(), after);
        const bool isRefused = !after.isEmpty() && after == typed;
        QCOMPARE(field.GetIsEmpty(), after.isEmpty() || isRefused);
        QCOMPARE(answers.texts.join(""), isRefused ? "'" + typed + "' is not a valid time" : "");
        field.SetTime(QTime(7, 10));
        field.showPopup();                          // the list goes on from the time that stands there
        QTest::keyClick(field.view(), Qt::Key_Down);
        QTest::keyClick(field.view(), Qt::Key_Return);
        QCOMPARE(field.currentText(), "07:30");
        field.SetTime(QTime(7, 10));
        field.showPopup();                          // only to look
        QTest::keyClick(field.view(), Qt::Key_Tab);
        QCOMPARE(field.currentText(), "07:10");
        for (const auto &[key, next] : {std::pair(Qt::Key_PageUp, "06:30"), {Qt::Key_PageDown, "07:30"}, {Qt::Key_Down, "07:30"}}) {
            field.SetTime(QTime(7, 10));
            QTest::keyClick(&field, key);
            QCOMPARE(field.currentText(), next);
        }
        QCOMPARE(field.GetTime(), QTime(7, 30));
    }

    // Whoever clicks into 15:00 and types 15:30 does not mean 15:3015:00.
    void aClickSelectsWhatIsTypedAnew()
    {
        QDialog dialog;
        auto *const date = new TZVDropDownMonthCalendar;
        auto *const time = new TZVTimePicker;
        auto *const number = ui::MakeField<QSpinBox>("spnPackages");
        auto *const fee = static_cast<QLineEdit *>(ui::MakeField("edtFee", {}, QMetaType::fromType<Amount>()));
        auto *const other = new QLineEdit;
        dialog.setLayout(ui::column(date, time, number, fee, other));
        time->SetTime(QTime(15, 0));
        number->setValue(12);
        fee->setText("1200,50");
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        for (QWidget *const field : std::initializer_list<QWidget *>{date, time, number, fee}) {
            auto *const edit = qobject_cast<QLineEdit *>(field) ? static_cast<QLineEdit *>(field) : field->findChild<QLineEdit *>();
            const QPoint start(3, edit->height() / 2), end(edit->width() - 25, start.y());
            const auto click = [&] { QTest::mouseClick(edit, Qt::LeftButton, {}, start); };
            other->setFocus();
            click();
            QCOMPARE(edit->selectedText(), edit->text());
            click();
            QVERIFY(!edit->hasSelectedText() && edit->cursorPosition() < 2);
            QTest::mouseDClick(edit, Qt::LeftButton, {}, start);                // not the hours alone
            QTest::mouseRelease(edit, Qt::LeftButton, {}, start);
            QCOMPARE(edit->selectedText(), edit->text());
            click();
            QMenu menu;                             // gives the focus back
            menu.addAction("Copy");
            menu.popup({});
            menu.close();
            QVERIFY(field->hasFocus() && !edit->hasSelectedText());

            other->setFocus();
            QTest::mousePress(edit, Qt::LeftButton, {}, start);
            edit->setSelection(0, 1);               // dragged
            QTest::mouseRelease(edit, Qt::LeftButton, {}, end);
            QCOMPARE(edit->selectedText(), edit->text().left(1));
        }
    }

    void popUpsStayOnTheScreen()
    {
        QWidget owner;
        owner.setGeometry(100, 100, 300, 100);
        owner.show();
        TZVfrmPopUp *form = TZVfrmPopUp::CreatePopUp(&owner);
        auto *contents = new QWidget;
        contents->setFixedSize(200, 150);
        form->SetContents(contents);
        form->PopUp({10, 20}, 16);
        QCOMPARE(form->pos(), QPoint(110, 120));
        form->ClosePopUp(mrOk);
        QCOMPARE(form->GetResult(), mrOk);
        form->SetScreenPoints(true);
        const QRect area = owner.screen()->availableGeometry();
        form->PopUp({area.right() - 50, area.bottom() - 20}, 16);       // above the line
        QCOMPARE(form->geometry().bottomRight(), QPoint(area.right(), area.bottom() - 20 - 16 - 1));
    }

    void aDialogOfTheContentsKeepsThePopUpOpen()
    {
        QWidget owner;
        owner.show();
        TZVfrmPopUp *form = TZVfrmPopUp::CreatePopUp(&owner);
        auto *contents = new QWidget;
        auto *ok = ui::button("btnOk", "OK");
        ok->setDefault(true);
        auto *edit = new QLineEdit;
        contents->setLayout(ui::column(edit, ok));
        form->SetContents(contents);
        on(ok, &QPushButton::clicked, form, [=] { CloseHost(contents, mrOk); });
        form->PopUp({0, 0});
        QDialog question(form);
        question.show();
        question.activateWindow();
        QTest::qWait(10);
        QVERIFY(form->isVisible());
        question.close();
        form->activateWindow();
        QTest::keyClick(edit, Qt::Key_Return);
        QVERIFY(!form->isVisible());
        QCOMPARE(form->GetResult(), mrOk);
    }

    void tickedUnits()
    {
        TZVDropDownButton button;
        button.SetOwnItem(3);
        on(&button, &DropControl::PopUp, &button, [&] {
            button.Clear();
            for (int id : {4, 3, 5})
                button.AddItem(QString("Unit %1").arg(id), id);
            button.SetCheckedItems({5, 9});
        });
        button.show();
        button.click();
        auto *list = qobject_cast<QListWidget *>(button.GetPopUp()->GetContents());
        QVERIFY(list && list->isVisible());
        QCOMPARE(list->item(0)->text(), "Unit 3");
        QCOMPARE(button.GetCheckedItems(), QList<int>{5});
        QVERIFY(!button.CheckedDiffers({3, 5}));
        for (int row : {0, 1}) {
            list->setCurrentRow(row);
            QTest::keyClick(list, Qt::Key_Space);
        }
        QCOMPARE(list->item(0)->checkState(), Qt::Checked);     // the own unit stays
        QCOMPARE(button.GetCheckedItems(), (QList<int>{4, 5}));
        QVERIFY(!button.CheckedDiffers({5, 4}) && button.CheckedDiffers({5}));
    }
};

TEST_CLASS(TestDateFields)
#include "datefields.moc"
