#include "modules/journal/keywordedit.h"
#include "modules/journal/termpopup.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
TzvTerm Term(TermInput input, const QStringList &values = {}, const QString &mask = {})
{
    TzvTerm term;
    term.termID = TermID(1);
    term.inputType = input;
    term.regExp = mask;
    term.loadValues = [=] {
        QList<TermValue> list;
        for (const QString &value : values)
            list << TermValue{TermID(7001 + int(list.size())), value};
        return list;
    };
    return term;
}

Recordset Keywords(const QList<std::tuple<int, QString, bool>> &terms)
{
    Recordset rows({{"TermID", FieldType::Integer}, {"TermName", FieldType::String}, {"Active", FieldType::Boolean}});
    for (const auto &[id, name, active] : terms)
        rows.AddRow({id, name, active});
    return rows;
}
}

class TestTermPopup : public QObject {
    Q_OBJECT

    std::unique_ptr<QWidget> window_;
    TZVKeyWordRVEdit *edit_ = nullptr;
    TTermPopupControl *popup_ = nullptr;
    TzvTerm term_;
    QStringList told_;

    void Keys(const QList<QVariant> &keys)      // a text is typed
    {
        auto press = [](auto key) {
            QTest::qWait(1);                            // the key before may have closed what had the focus
            QTest::keyClick(QApplication::focusWidget(), key);
        };
        for (const QVariant &key : keys)
            if (key.typeId() == QMetaType::QString)
                for (const QChar letter : key.toString())
                    press(letter.toLatin1());
            else
                press(Qt::Key(key.toInt()));
        QTest::qWait(1);
    }

private slots:
    void init()
    {
        told_.clear();
        window_ = std::make_unique<QWidget>();
        edit_ = new TZVKeyWordRVEdit(window_.get());
        popup_ = new TTermPopupControl(window_.get(), edit_, [this](TermID) -> const TzvTerm & { return term_; });
        window_->show();
        window_->activateWindow();
        edit_->setFocus();
        connect(popup_, &TTermPopupControl::OnTermSelected, this, [this](const QString &name, TermID id) { told_ << name + "#" + QString::number(id.value); });
        connect(popup_, &TTermPopupControl::OnValueSelected, this, [this](const QString &text) { told_ << text; });
    }

    void validValues_data()
    {
        QTest::addColumn<int>("input");
        QTest::addColumn<QString>("text");
        QTest::addColumn<bool>("valid");
        auto add = [](TermInput input, const QString &text, bool valid) { QTest::addRow("%d %s", int(input), qPrintable(text.left(30))) << int(input) << text << valid; };
        add(TermInput::None, "x", false);
        add(TermInput::Text, QString(100, 'a'), true);
        add(TermInput::Text, QString(101, 'a'), false);
        add(TermInput::Mask, "120/80", true);
        add(TermInput::Mask, "120/80 ligg", false);
        add(TermInput::MultipleValues, "Feber,hosta", true);
        add(TermInput::MultipleValues, "Feber,Frossa", false);
        add(TermInput::MultipleValues, "", false);
        add(TermInput::SingleValue, "FEBER", true);
        add(TermInput::SingleValue, "Feb", false);
        add(TermInput::Number, "38,5", true);
        add(TermInput::Number, "38.5", false);
        add(TermInput::Number, "-12", true);
        add(TermInput::Number, ",5", false);
        add(TermInput::Date, "2024-06-30", true);
        add(TermInput::Date, "2024-06-31", false);
    }
    void validValues()
    {
        QFETCH(int, input);
        QFETCH(QString, text);
        QTEST(IsValidTermValue(text, Term(TermInput(input), {"Feber", "Hosta"}, "\\d{2,3}/\\d{2,3}")), "valid");
    }

    // A mask from the register may be badly written. It must not stop the program, nor fit anything.
    void badMasks()
    {
        QVERIFY(!IsValidTermValue("x", Term(TermInput::Mask, {}, "(")));
        QElapsedTimer clock;
        clock.start();
        QVERIFY(!IsValidTermValue(QString(90, 'a') + "!", Term(TermInput::Mask, {}, "(a+)+")));
        QVERIFY2(clock.elapsed() < 2000, qPrintable(QString::number(clock.elapsed())));
    }

    void values_data()
    {
        QTest::addColumn<int>("input");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QList<QVariant>>("keys");
        QTest::addColumn<QStringList>("told");
        auto add = [](const char *name, TermInput input, const QString &text, const QList<QVariant> &keys, const QStringList &told) {
            QTest::newRow(name) << int(input) << text << keys << told;
        };
        const int enter = Qt::Key_Return, down = Qt::Key_Down, space = Qt::Key_Space, esc = Qt::Key_Escape;
        add("first value", TermInput::SingleValue, "", {enter}, {"Lättare"});
        add("same before begun", TermInput::SingleValue, "LÄTT", {enter}, {"Lätt"});
        add("begun", TermInput::SingleValue, "sv", {enter}, {"Svår"});
        add("next value", TermInput::SingleValue, "Lättare", {down, enter}, {"Lätt"});
        add("blank beside a value", TermInput::SingleValue, "Lättare", {down, space, enter}, {"Lätt"});
        add("text beside a value", TermInput::SingleValue, "Lättare", {down, " igen"}, {});
        add("text that is no value", TermInput::SingleValue, "molande värk", {enter}, {});
        add("value in place of a text", TermInput::SingleValue, "molande värk", {down, enter}, {"Lättare"});
        add("nothing ticked", TermInput::MultipleValues, "molande värk", {enter}, {});
        add("left", TermInput::SingleValue, "Lätt", {down, esc}, {});
        add("ticks", TermInput::MultipleValues, "svår,Lättare", {down, space, enter}, {"Lättare,Lätt,Svår"});
        add("letter beside ticks", TermInput::MultipleValues, "", {space, down, space, "k", enter}, {"Lättare,Lätt"});
        add("tick taken away", TermInput::MultipleValues, "Lättare", {space, enter}, {""});
        add("value that the term has lost", TermInput::MultipleValues, "Svår, Måttlig", {space, enter}, {"Lättare,Svår,Måttlig"});
        add("other text", TermInput::MultipleValues, "rätt ont", {space, enter}, {"Lättare"});
        add("letter case", TermInput::SingleValue, "Anti-c", {enter}, {"Anti-c"});
        add("letter case of ticks", TermInput::MultipleValues, "Anti-c", {enter}, {"Anti-c"});
        add("typed letter case", TermInput::SingleValue, "", {"Anti-c", enter}, {"Anti-c"});
        add("typed letter case, begun anew", TermInput::SingleValue, "", {"AntAnti-c", enter}, {"Anti-c"});
        add("a number taken back", TermInput::SingleValue, "", {"1", Qt::Key_Backspace, "0", enter}, {"0"});
        add("two numbers, not one", TermInput::MultipleValues, "", {"1", space, "0", space, enter}, {"0,1"});
        add("day", TermInput::Date, "2024-06-14", {Qt::Key_Right, enter}, {"2024-06-15"});
        add("no day chosen", TermInput::Date, "2024-06-14", {esc}, {});
        add("number", TermInput::Number, "38", {",5", enter}, {"38,5"});
        add("number with a point", TermInput::Number, "", {"38.5", enter}, {"38,5"});
        add("text", TermInput::Text, "a", {"b", enter}, {"ab"});
        add("no values", TermInput::None, "a", {}, {});
    }
    void values()
    {
        QFETCH(int, input);
        QFETCH(QString, text);
        QFETCH(QList<QVariant>, keys);
        term_ = Term(TermInput(input), {"Lättare", "Lätt", "Lätt", "Svår", "Anti-C", "Anti-c", "0", "1", "10"});
        popup_->ShowValueInput({10, 10, 1, 18}, TermID(1), text);
        QCOMPARE(popup_->IsOpen(), !keys.isEmpty());
        Keys(keys);
        QTEST(told_, "told");
        QVERIFY(!popup_->IsOpen());
        QVERIFY(edit_->RichViewEdit->hasFocus());
    }

    void longTextsAreNotCut()
    {
        term_ = Term(TermInput::Text);
        Answers answers{mrOk};
        popup_->ShowValueInput({10, 10, 1, 18}, TermID(1), QString(101, 'a'));
        Keys({Qt::Key_Return});
        QCOMPARE(answers.texts, QStringList("Values are limited to 100 characters!"));
        QVERIFY(popup_->IsOpen() && told_.isEmpty());
        Keys({Qt::Key_Backspace, Qt::Key_Return});
        QCOMPARE(told_, QStringList(QString(100, 'a')));
    }

    void keywords()
    {
        const Recordset all = Keywords({{1, "Smärta", true}, {2, "Smak", false}, {3, "Status", true}, {4, "Smältpunkt", true}}),
            own = Keywords({{3, "Status", true}});
        QList<int> items;
        connect(popup_, &TTermPopupControl::OnItemChanged, this, [&](TermID id) { items << id.value; });
        popup_->ShowTermList({10, 10, 1, 18}, all, TermID(), "sm", Recordset());
        QVERIFY(!window_->findChild<QCheckBox *>("cbShowAll")->isVisible());
        Keys({Qt::Key_Down, Qt::Key_Return});
        QCOMPARE(told_, QStringList("Smältpunkt#4"));
        QCOMPARE(items.last(), -1);
        QVERIFY(items.contains(4) && !items.contains(2));

        // The casebook's own first; all of them when the keyword is not among these.
        popup_->ShowTermList({10, 10, 1, 18}, all, TermID(), "", own);
        Keys({Qt::Key_Return});
        popup_->ShowTermList({10, 10, 1, 18}, all, TermID(1), "", own);
        Keys({Qt::Key_Return});
        popup_->ShowTermList({10, 10, 1, 18}, all, TermID(), "x", own);
        Keys({Qt::Key_Return});                         // nothing to choose
        QVERIFY(popup_->IsOpen());
        Keys({Qt::Key_Backspace, Qt::Key_Return});
        popup_->ShowTermList({10, 10, 1, 18}, all, TermID(), "", own);
        Keys({"sta", Qt::Key_Tab});                     // as in the note
        popup_->ShowTermList({10, 10, 1, 18}, Keywords({{5, "Dosett", true}, {6, "Dos", true}}), TermID(), "", Recordset());
        Keys({"dos", Qt::Key_Return});
        popup_->ShowTermList({10, 10, 1, 18}, Keywords({{7, "Anti-C", true}, {8, "Anti-c", true}}), TermID(), "Anti-c", Recordset());
        Keys({Qt::Key_Return});
        QCOMPARE(told_, QStringList({"Smältpunkt#4", "Status#3", "Smärta#1", "Status#3", "Status#3", "Dos#6", "Anti-c#8"}));
    }

    // Who does not look at what has opened, or opened it by mistake, finds in the note what he has typed.
    void whatIsTypedWithoutChoosingStandsInTheNote()
    {
        const Recordset all = Keywords({{1, "Smärta", true}, {3, "Status", true}});
        edit_->InsertText("Sm ");
        popup_->ShowTermList({10, 10, 1, 18}, all, TermID(), "Sm", Recordset());
        Keys({"mest pigg", Qt::Key_Return, "I dag"});
        QCOMPARE(edit_->RichViewEdit->toPlainText(), "Sm mest pigg\nI dag");
        popup_->ShowTermList({10, 10, 1, 18}, all, TermID(), "I dag", Recordset());
        Keys({Qt::Key_Backspace, "s"});
        QCOMPARE(edit_->RichViewEdit->toPlainText(), "Sm mest pigg\nI das");
        popup_->ShowTermList({10, 10, 1, 18}, all, TermID(3), "Status", Recordset());
        Keys({"x"});                                    // a typing error does not part the keyword that is to be replaced
        QVERIFY(popup_->IsOpen());
        popup_->Close();

        const QStringList values{"Lätt", "Uttalad", "Feber"};
        for (const auto &[input, text] : {std::pair(TermInput::SingleValue, " lugn"), {TermInput::MultipleValues, " feber och frossa"},
                                          {TermInput::Date, " 2027-01-15"}}) {
            edit_->DeleteAllParagraphs();
            term_ = Term(input, values);
            popup_->ShowValueInput({10, 10, 1, 18}, TermID(1), "");
            Keys({text});
            QCOMPARE(edit_->RichViewEdit->toPlainText(), text);
        }
        QVERIFY(told_.isEmpty());
        term_ = Term(TermInput::Number);
        popup_->ShowValueInput({10, 10, 1, 18}, TermID(1), "38");
        Keys({",5"});
        popup_->Leave();
        term_ = Term(TermInput::SingleValue, values);
        for (const char *typed : {"f", "feber"}) {
            popup_->ShowValueInput({10, 10, 1, 18}, TermID(1), "");
            Keys({typed});
            popup_->Leave();
        }
        QCOMPARE(told_, QStringList({"38,5", "Feber"}));
        QVERIFY(!popup_->IsOpen());
    }

    // Else a new dose would stand beside the former one, not in its place.
    void whatIsMarkedElsewhereIsMarked()
    {
        window_->move(300, 300);
        edit_->resize(400, 100);
        edit_->InsertText("100 mg");
        popup_->ShowTermList({10, 10, 1, 18}, Keywords({{1, "Smärta", true}}), TermID(), "", Recordset());
        auto *const form = window_->findChild<TZVfrmPopUp *>();
        auto at = [&](int offset) {
            QTextCursor place = edit_->RichViewEdit->textCursor();
            place.setPosition(offset);
            return form->mapFromGlobal(edit_->RichViewEdit->viewport()->mapToGlobal(edit_->RichViewEdit->cursorRect(place).center()));
        };
        QTest::mousePress(form, Qt::LeftButton, {}, at(0));
        QTest::mouseRelease(form, Qt::LeftButton, {}, at(3));
        QVERIFY(!popup_->IsOpen());
        QCOMPARE(edit_->RichViewEdit->textCursor().selectedText(), "100");
    }

    void theOwnerGetsKeysFirst()
    {
        term_ = Term(TermInput::Text);
        popup_->OnPopupKeyDown = [this](int &key, Qt::KeyboardModifiers shift) {
            if (key == Qt::Key_Space && shift == Qt::ControlModifier)
                key = 0, told_ << "help";
        };
        popup_->ShowValueInput({10, 10, 1, 18}, TermID(1), "");
        QTest::qWait(1);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Space, Qt::ControlModifier);
        Keys({"a b", Qt::Key_Return});
        QCOMPARE(told_, QStringList({"help", "a b"}));
    }
};

TEST_CLASS(TestTermPopup)
#include "termpopup.moc"
