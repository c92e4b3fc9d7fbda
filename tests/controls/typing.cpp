#include "controls/autocorrection.h"
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "controls/richtext/copiedtext.h"
#include "controls/uihelpers.h"
#include "tests/support/clinic/opencasebook.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestTyping : public QObject {
    Q_OBJECT

public slots:
    void Mail(const QUrl &url) { mail_ = url; }

private:
    QUrl mail_;

private slots:
    void aLongChoiceIsReadFromItsBeginning()
    {
        QWidget form;
        auto *const choice = ui::MakeField<QComboBox>("cmbLocation");
        AllowTyping(choice);
        form.setLayout(ui::column(new QPlainTextEdit, choice));
        form.setFixedWidth(130);
        form.show();
        choice->setEditText("Vänster överarm, yttre sidan");
        QCOMPARE(choice->lineEdit()->cursorPosition(), 0);
    }

    void shortWords_data()
    {
        QTest::addColumn<QString>("before");        // "|" is the caret
        QTest::addColumn<int>("key");
        QTest::addColumn<QString>("after");
        QTest::newRow("start") << "ua|" << int(Qt::Key_Space) << "utan anmärkning |";
        QTest::newRow("after a line break") << "Hjärta\nUA|" << int(Qt::Key_Return) << "Hjärta\nutan anmärkning\n|";
        QTest::newRow("inside a word") << "ua|b" << int(Qt::Key_Space) << "utan anmärkning |b";
        QTest::newRow("end of a longer word") << "qua|" << int(Qt::Key_Space) << "qua |";
        QTest::newRow("several lines") << "x sig|" << int(Qt::Key_Space) << "x Hälsningar\nAnna |";
        QTest::newRow("another key") << "ua|" << int(Qt::Key_Period) << "ua.|";
        QTest::newRow("nothing before") << "|ua" << int(Qt::Key_Space) << " |ua";
    }
    void shortWords()
    {
        QFETCH(QString, before);
        QFETCH(int, key);
        QFETCH(QString, after);
        OpenCaseBook book;
        auto list = std::make_unique<TZVAutoCorrection>();
        Recordset entries({{"KeySequence"}, {"Substitute"}});
        entries.AddRow({"Ua", "utan anmärkning"});
        entries.AddRow({"sig", "Hälsningar\r\nAnna"});
        list->LoadFromDataSet(entries);
        book.session.autoCorrection = std::move(list);
        auto marked = [](QString text, int caret) { return text.insert(caret, '|'); };

        QPlainTextEdit memo(QString(before).remove('|'));
        UseAutoCorrection(&memo);
        QTextCursor at = memo.textCursor();
        at.setPosition(int(before.indexOf('|')));
        memo.setTextCursor(at);
        QSignalSpy changes(&memo, &QPlainTextEdit::textChanged);
        QTest::keyClick(&memo, Qt::Key(key));
        QCOMPARE(marked(memo.toPlainText(), memo.textCursor().position()), after);
        QCOMPARE(changes.size(), after.size() == before.size() + 1 ? 1 : 2);        // the substitute, then the key
        memo.undo();
        if (memo.toPlainText() != QString(before).remove('|'))
            memo.undo();
        QCOMPARE(memo.toPlainText(), QString(before).remove('|'));

        if (before.contains('\n') || key == Qt::Key_Return)
            return;
        QLineEdit edit(QString(before).remove('|'));
        UseAutoCorrection(&edit);
        edit.setCursorPosition(int(before.indexOf('|')));
        QTest::keyClick(&edit, Qt::Key(key));
        QCOMPARE(marked(edit.text(), edit.cursorPosition()), after.replace('\n', ' '));
    }

    void correctionsComeFromTheServer()
    {
        OpenCaseBook book;
        QLineEdit edit("ua");
        UseAutoCorrection(&edit);
        const Ticket ticket = std::exchange(book.session.ticket, Ticket());
        QTest::keyClick(&edit, Qt::Key_Space);      // refused: typing goes on
        QCOMPARE(edit.text(), "ua ");
        book.session.ticket = ticket;
        SetNow(Now().AddMinutes(2));
        edit.setText("ua");
        QTest::keyClick(&edit, Qt::Key_Space);
        QCOMPARE(edit.text(), "utan anmärkning ");
        edit.undo();
        edit.undo();
        QCOMPARE(edit.text(), "ua");
    }

    // "Tål alla cefalosporiner utom ..." without its end says the opposite.
    void aTextThatIsTooLongStaysAndIsRefused()
    {
        QDialog frame;
        auto add = [&](QWidget *edit, const char *name) { edit->setParent(&frame), edit->setObjectName(name); };
        auto *text = new QLineEdit, *longer = new QLineEdit("longer than ten"), *number = new QLineEdit, *other = new QLineEdit;
        auto *choice = new QComboBox;
        choice->setEditable(true);
        add(text, "edtText"), add(longer, "edtLonger"), add(number, "edtNumber"), add(other, "Text"), add(choice, "cmbKind");
        ApplyFieldSizesToEdits(Recordset({{"TEXT", FieldType::String, 10}, {"Longer", FieldType::String, 10},
                                          {"Number", FieldType::Integer}, {"Kind", FieldType::String, 5}}), &frame);
        auto *const caption = new QLabel("&Kind:", &frame);
        caption->setBuddy(choice);
        frame.show();
        QVERIFY(QTest::qWaitForWindowActive(&frame));
        Answers answers;
        QVERIFY(TypedField::Check(&frame));                             // it was stored so
        const std::tuple<QWidget *, QString, QString> cases[] = {
            {text, "eleven letters", "The text can contain at most 10 characters."}, {text, "ten", ""},
            {longer, "eleven letters", "The text can contain at most 10 characters."}, {number, "eleven letters", ""}, {other, "eleven letters", ""}, {choice, "sixsix", "Kind can contain at most 5 characters."}};
        for (const auto &[field, typed, refusal] : cases) {
            auto *const edit = field == choice ? choice->lineEdit() : static_cast<QLineEdit *>(field);
            edit->selectAll();
            QTest::keyClicks(edit, typed);
            QCOMPARE(TypedField::Check(&frame), refusal.isEmpty());
            QCOMPARE(answers.texts.join("") + '|' + edit->text(), refusal + '|' + typed);
            QVERIFY(refusal.isEmpty() || (field->hasFocus() && !edit->hasSelectedText() && field->property("fault").toBool()));
            while (edit->isUndoAvailable())
                edit->undo();
            QVERIFY(TypedField::Check(&frame));
            answers.texts.clear();
        }
    }

    void mailGoesToOneAddress()
    {
        QDesktopServices::setUrlHandler("mailto", this, "Mail");
        SendMailTo("anna@kliniken.example?bcc=x@y.z&attach=/etc/passwd", "Tid & plats", "Rad 1\nRad 2 + 3");
        QDesktopServices::unsetUrlHandler("mailto");
        QCOMPARE(mail_.path(), "anna@kliniken.example?bcc=x@y.z&attach=/etc/passwd");
        QCOMPARE(mail_.query(QUrl::FullyEncoded), "subject=Tid%20%26%20plats&body=Rad%201%0ARad%202%20%2B%203");
    }

    void unusualDatesAreAskedFor_data()
    {
        QTest::addColumn<int>("days");
        QTest::addColumn<bool>("askForOld");
        QTest::addColumn<bool>("asks");
        QTest::newRow("today") << 0 << true << false;
        QTest::newRow("tomorrow") << 1 << false << true;
        QTest::newRow("three weeks ago at midnight") << -21 << true << true;
        QTest::newRow("twenty days ago") << -20 << true << false;
        QTest::newRow("last year") << -365 << false << false;
    }
    void unusualDatesAreAskedFor()
    {
        QFETCH(int, days);
        QFETCH(bool, askForOld);
        QFETCH(bool, asks);
        SetNow(DateTime(QDate(2024, 6, 15), QTime(8, 5)));
        Answers answers{mrNo, mrYes};
        const DateTime date = Today().AddDays(days);
        QCOMPARE(ConfirmDocumentationDate(askForOld, false, date), !asks);
        QVERIFY(ConfirmDocumentationDate(askForOld, false, date));
        QCOMPARE(answers.texts.size(), asks ? 2 : 0);
        SetNow(EmptyDate);
    }
};

TEST_CLASS(TestTyping)
#include "typing.moc"
