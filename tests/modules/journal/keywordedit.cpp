#include "core/base/guarded.h"
#include "modules/journal/keywordedit.h"
#include "modules/journal/keywordruler.h"
#include "tests/support/run/run.h"

namespace {
// An editor whose owner knows two keywords with values.
class Editor : public TZVKeyWordRVEdit {
public:
    Editor()
    {
        KeywordTagStrings = NoteTagStrings;
        OnGetKeywordProp = [this](TParagraph &para, const QList<TKeywordParent> &parents, TKeywordProperties &prop) {
            ++askedKeywords;
            lastParents.clear();
            for (const TKeywordParent &parent : parents)
                lastParents << parent.Keyword + "#" + QString::number(parent.TermID);
            if (fails)
                throw Error("No answer");
            const int term = para.Keyword == "Smärta" ? 1103 : para.Keyword == "Temp" ? 1105 : 0;
            prop = term ? TKeywordProperties{kvtCustom, term} : TKeywordProperties{kvtNone, -std::abs(prop.TermID)};
        };
        OnIsValidValue = [this](TParagraph &para, const QString &text, bool &isValid) {
            ++askedValues;
            isValid = para.Keyword == "Smärta" ? text == "Lätt" || text == "Svår" : QRegularExpression("^\\d+$").match(text).hasMatch();
        };
        resize(600, 400);
        show();
        setFocus();
    }

    // "\t" Tab, "\n" Enter, "\v" Shift+Enter, "\b" Backspace, "<" and ">" the arrows, "^" Ctrl+Z, "~" Ctrl+Shift+Z; all else is typed
    void Press(const QString &keys)
    {
        for (QChar c : keys) {
            const int place = int(QString("\t\n\v\b<>^~").indexOf(c));
            if (place < 0)
                Send(c);
            else
                QTest::keyClick(RichViewEdit, std::array{Qt::Key_Tab, Qt::Key_Return, Qt::Key_Return, Qt::Key_Backspace, Qt::Key_Left, Qt::Key_Right, Qt::Key_Z, Qt::Key_Z}[place],
                                place == 2 ? Qt::ShiftModifier : place == 6 ? Qt::ControlModifier : place == 7 ? Qt::ControlModifier | Qt::ShiftModifier : Qt::NoModifier);
        }
    }

    // Paragraphs between "/", each item with the number of its style and its term: "Smärta:1#1103 \t:0 Lätt:2"
    QString Look() const
    {
        QStringList out;
        for (const RichItem &item : RichViewEdit->Items()) {
            out << (item.paraStart && !out.isEmpty() ? "/ " : item.lineBreak ? "\\n" : "") + (item.kind == RichItem::Tab ? QString("\\t") : item.text) + ":"
                       + QString::number(item.style) + (item.tag ? "#" + QString::number(item.tag) : QString());
            if (item.paraStart && item.para != ParaLevel(item))
                out << "!" + QString::number(item.para);
        }
        return out.join(" ");
    }
    QString Text() const { return RichViewEdit->toPlainText(); }

    int askedKeywords = 0, askedValues = 0;
    bool fails = false;
    QStringList lastParents;

private:
    int ParaLevel(const RichItem &item) const { return GetLevel(RichViewEdit->document()->findBlock(item.position).blockNumber()); }
    void Send(QChar c)
    {
        QKeyEvent press(QEvent::KeyPress, 0, {}, QString(c)), release(QEvent::KeyRelease, 0, {}, QString(c));
        QApplication::sendEvent(RichViewEdit, &press);
        QApplication::sendEvent(RichViewEdit, &release);
    }
};

TParaRec Record(const QString &keyword, int term, int level, const QString &value, const QString &text = {})
{
    return {keyword, term, level, value, text, level ? kvtCustom : kvtNone};
}
}

class TestKeywordEdit : public QObject {
    Q_OBJECT

private slots:
    void typing_data()
    {
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("look");
        QTest::newRow("nothing") << "" << ":0";
        QTest::newRow("plain") << "Hej" << "Hej:0";
        QTest::newRow("keyword with a valid value") << "Smärta\tLätt" << "Smärta:1#1103 \\t:0 Lätt:2";
        QTest::newRow("value that is none") << "Smärta\tLätta" << "Smärta:1#1103 \\t:0 Lätta:0";
        QTest::newRow("second line") << "Smärta\tLätt\vsedan i går" << "Smärta:1#1103 \\t:0 Lätt:2 \\nsedan i går:0";
        QTest::newRow("next paragraph") << "Smärta\tLätt\nHej" << "Smärta:1#1103 \\t:0 Lätt:2 / Hej:0";
        QTest::newRow("sub-keyword") << "Status\t\n\tTemp\t38" << "Status:1 \\t:0 / \\t:1 Temp:1#1105 \\t:0 38:2";
        QTest::newRow("tab in a value") << "Status\ta\tb" << "Status:1 \\t:0 a:0 \\t:0 b:0";
        QTest::newRow("line break before the tab") << "Hej\vdu\tja" << "Hej:0 \\ndu:0 \\t:0 ja:0";
        QTest::newRow("blank heading") << "  \tja" << "  :0 \\t:0 ja:0";
        QTest::newRow("tab taken back") << "Smärtan\t\b" << "Smärtan:0";
        QTest::newRow("heading is changed") << "Smärta\tLätt<<<<<\bor" << "Smärtor:1#-1103 \\t:0 Lätt:0";
        QTest::newRow("typed behind a heading's start") << "märta\t8<<<<<<<S" << "Smärta:1#1103 \\t:0 8:0";
        QTest::newRow("emptied") << "a\t\b\b" << ":0";
    }
    void typing()
    {
        QFETCH(QString, keys);
        QFETCH(QString, look);
        Editor edit;
        edit.Press(keys);
        QCOMPARE(edit.Look(), look);
    }

    void aStepIsToldOnceAndUndoneWithItsStyling()
    {
        Editor edit;
        edit.Press("Smärta\tLät");
        const QString before = edit.Look();
        QStringList told;
        connect(&edit, &TZVKeyWordRVEdit::OnCaretMove, this, [&] { told << "move " + edit.GetValidValueText(0); });
        connect(&edit, &TZVKeyWordRVEdit::OnChange, this, [&] { told << "change " + edit.GetValidValueText(0); });
        connect(&edit, &TZVKeyWordRVEdit::OnChanged, this, [&] { told << "changed"; });
        QTest::keyClick(edit.RichViewEdit, Qt::Key_T, Qt::NoModifier);
        QCOMPARE(told, QStringList({"move Lätt", "change Lätt", "changed"}));
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Lätt:2");
        edit.Press("^");                // the word
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0");
        edit.Press("^");                // the tab, and what it made of the heading
        QCOMPARE(edit.Look(), "Smärta:0");
        edit.Press("^");
        QCOMPARE(edit.Look(), ":0");
        QVERIFY(!edit.CanUndo());
        edit.Press("~~~");
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Lätt:2");
        QVERIFY(!edit.CanRedo());
        QCOMPARE(edit.GetCaretParaPos(), (TParaPos{0, 12}));
        edit.Press("^ara");             // a new step takes the place of what was undone
        QVERIFY(!edit.CanRedo());
        QCOMPARE(edit.Text(), "Smärta\tara");
    }

    // Whatever is pressed: undo leads back to the empty note over texts that stood there before, redo to all that was typed.
    void nothingTypedIsLost()
    {
        QRandomGenerator random(7);
        for (int round = 0; round < 30; ++round) {
            Editor edit;
            QStringList texts{edit.Look()};
            for (int n = 0; n < 60; ++n) {
                static const QString keys = QStringLiteral("aS \t\t\n\v\b<<>8");
                if (random.bounded(12) == 0)
                    edit.SetParaSelection({random.bounded(edit.ParagraphCount()), 1 + random.bounded(5)}, {random.bounded(edit.ParagraphCount()), 1 + random.bounded(5)});
                const int what = random.bounded(20);
                if (what == 0)
                    edit.SetTextEmphasized();
                else if (what == 1)
                    edit.MoveParaTo(random.bounded(edit.ParagraphCount()), random.bounded(edit.ParagraphCount()));
                else
                    edit.Press(keys[random.bounded(keys.size())]);
                texts << edit.Look();
                QCOMPARE(edit.RichViewEdit->document()->blockCount(), edit.ParagraphCount());
            }
            const QString typed = texts.last();
            while (edit.CanUndo()) {
                edit.Undo();
                QVERIFY2(texts.contains(edit.Look()), qPrintable(edit.Look()));
            }
            QCOMPARE(edit.Look(), texts.first());
            while (edit.CanRedo())
                edit.Redo();
            QCOMPARE(edit.Look(), typed);
        }
    }

    void headingsInPiecesBecomeOne()
    {
        Editor edit;
        edit.Press("Smärta");
        edit.SetParaSelection({0, 3}, {0, 5});
        QVERIFY(edit.SetTextEmphasized());
        QCOMPARE(edit.Look(), "Sm:0 är:3 ta:0");
        edit.GotoTextEnd();
        edit.Press("\tLätt");
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Lätt:2");
        QCOMPARE(edit.Paragraphs(0).ValueItemNo, 2);
        QCOMPARE(edit.Paragraphs(0).LastItemNo, 2);
    }

    void theOwnerIsAskedWhenItMatters()
    {
        Editor edit;
        edit.Press("Smärta\tLätt");
        edit.askedKeywords = edit.askedValues = 0;
        edit.Press("\vsedan i går\nHej");
        QCOMPARE(edit.askedKeywords, 0);
        QCOMPARE(edit.askedValues, 0);
        edit.SetParaSelection({0, 12}, {0, 12});
        edit.Press("a");
        QCOMPARE(edit.askedValues, 1);
        QVERIFY(!edit.GetIsValid(0));

        // A value keeps its validity with its keyword only: 80 is a temperature and no pain.
        Editor other;
        other.Press("Temp\t80");
        QVERIFY(other.GetIsValid(0));
        const TKeywordProperties pain{kvtCustom, 1103};
        other.SetKeywordAndKeywordProp(0, "Smärta", &pain, 1);
        QCOMPARE(other.Look(), "Smärta:1#1103 \\t:0 80:0");

        Editor levels;
        levels.Press("Status\t\n\t\tDos\t");
        QCOMPARE(levels.lastParents, QStringList({"Status#0", "Parent is missing!!!#-1"}));
        levels.SetKeywordStructured(false);
        QCOMPARE(levels.GetLevel(1), 0);
    }

    // The text is what is saved: it must be read although the owner cannot answer.
    void anOwnerThatFailsLosesNoText()
    {
        QStringList errors;
        SetErrorHandler([&](QObject *, std::exception_ptr error) {
            try {
                std::rethrow_exception(error);
            } catch (const Error &e) {
                errors << e.Text();
            }
        });
        const auto back = qScopeGuard([] { SetErrorHandler({}); });
        Editor edit;
        edit.fails = true;
        edit.Press("Smärta\t");
        QCOMPARE(errors, QStringList("No answer"));
        QCOMPARE(edit.GetKeywordText(0), "Smärta");
        QVERIFY_THROWS_EXCEPTION(Error, edit.SetFirstLineText(0, "Svår"));
        edit.fails = false;
        edit.Press("\nHej");
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Svår:2 / Hej:0");
        edit.Press("^^^");
        QCOMPARE(edit.Text(), "Smärta\t");
    }

    void attributes()
    {
        Editor edit;
        edit.Press("Smärta\tLätt\vmycket ont");
        auto select = [&](int from, int to) { edit.SetParaSelection({0, from}, {0, to}); };
        select(2, 5);
        QVERIFY(!edit.SetTextEmphasized());                     // heading
        select(8, 12);
        QVERIFY(!edit.SetTextStrikeout());                      // valid value
        select(10, 16);
        QVERIFY(!edit.CanSetFontAttribute());
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Lätt:2 \\nmycket ont:0");
        select(13, 19);
        for (const auto set : {&Editor::SetTextNormal, &Editor::SetTextEmphasized, &Editor::SetTextSubscript})
            QVERIFY((edit.*set)());
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Lätt:2 \\nmycket:6  ont:0");
        QVERIFY(edit.CurEmphasized && edit.CurSubscript && !edit.CurStrikeout);
        QCOMPARE(edit.GetParaValueTaggedText(0), "<em><sub>mycket</em></sub> ont");
        // What is typed next.
        edit.GotoTextEnd();
        QVERIFY(edit.SetTextStrikeout() && edit.SetTextSubscript() && edit.CurStrikeout);
        edit.Press("x");
        QCOMPARE(edit.RichViewEdit->Items().last().style, 12);
        edit.Press("^");
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Lätt:2 \\nmycket:6  ont:0");
    }

    void notesAreLoadedAndWrittenAsTheyWere()
    {
        Editor edit;
        int first = -1, after = -1;
        const QString text = "rad 1\r\n<em>rad</em> <sub>2</sub>\tslut < 5 & <b>";
        edit.LoadTaggedParagraphs({Record("Smärta", 1103, 1, "Lätt", text), Record("Temp", 1105, 2, "<p> 38"), Record("", 0, 0, "", "fritt<strike>struket</strike>")}, first, true, after);
        QCOMPARE(first, 0);
        QCOMPARE(after, 3);
        QCOMPARE(edit.askedKeywords, 0);
        QCOMPARE(edit.ParagraphCount(), 4);                     // an empty one to go on in
        QCOMPARE(edit.GetValidValueText(0), "Lätt");
        QCOMPARE(edit.GetParaValueTaggedText(0), text);
        QCOMPARE(edit.GetLevel(1), 2);
        QCOMPARE(edit.GetParentParagraph(1), 0);
        QCOMPARE(edit.GetParaValueTaggedText(1), "<p> 38");     // no value, and no paragraph either
        QCOMPARE(edit.GetParaValueTaggedText(2), "fritt<strike>struket</strike>");
        QCOMPARE(edit.GetFreeText(0), "rad 1\nrad 2slut < 5 & <b>");
        // At the caret: before a paragraph, behind one, and behind the last.
        edit.SetCaretParaPos({1, 1});
        edit.LoadTaggedParagraphs({Record("Status", 0, 1, "")}, first, false, after);
        QCOMPARE(first, 1);
        edit.SetCaretParaPos({1, 3});
        edit.LoadTaggedParagraphs({Record("", 0, 0, "", "a")}, first, false, after);
        QCOMPARE(first, 2);
        edit.SetCaretParaPos({5, 1});
        edit.Press("z");
        edit.LoadTaggedParagraphs({Record("", 0, 0, "", "b")}, first, false, after);
        QCOMPARE(edit.Text().split('\n').mid(3).join("|"), QString("Status\t|a|\tTemp\t<p> 38|frittstruket|z|b|"));
        QCOMPARE(first, 6);
    }

    void taggedText()
    {
        Editor edit;
        edit.Press("Smärta\tLätt\vsedan\n\tTemp\thög");
        edit.KeywordTagStrings = KeywordTextTagStrings;
        const QString pain = "<Keyword><ID>1103</ID><ValueType>kvtCustom</ValueType>Smärta</Keyword>\t";
        QCOMPARE(edit.GetParaTaggedText(0), pain + "Lätt\nsedan\r\n");
        QCOMPARE(edit.GetRangeTaggedText({0, 3}, {1, 3}), "<Keyword>ärta</Keyword>\tLätt\nsedan\r\n\t<Keyword>T</Keyword>");
        QCOMPARE(edit.GetRangeTaggedText({0, 14}, {0, 12}), "\ns");
        edit.KeywordTagStrings = HTMLTagStrings;
        QCOMPARE(edit.GetParaTaggedText(0), "<p><strong>Smärta</strong>&nbsp;&nbsp;Lätt<br>sedan</p>");
        QVERIFY_THROWS_EXCEPTION(EListError, edit.GetParaTaggedTextByOffset(2));
        // Every part of a text, put in again, is that part.
        edit.KeywordTagStrings = KeywordTextTagStrings;
        const QString all = edit.Text();
        for (int from = 0; from < all.size(); ++from)
            for (int to = from; to <= all.size(); ++to) {
                edit.RichViewEdit->SetCaret({from, to});
                TZVKeyWordRVEdit other;
                other.KeywordTagStrings = KeywordTextTagStrings;
                other.InsertKeywordTaggedText(edit.GetSelectionTaggedText());
                QCOMPARE(other.RichViewEdit->toPlainText(), all.mid(from, to - from));
            }
    }

    void clipboard_data()
    {
        QTest::addColumn<int>("paste");
        QTest::newRow("keywords") << 15;
        QTest::newRow("rich text") << 11;
        QTest::newRow("plain text") << 3;
    }
    void clipboard()
    {
        QFETCH(int, paste);
        Editor edit;
        edit.Press("Smärta\tLätt\vont i knä\nHej");
        edit.SetParaSelection({0, 13}, {0, 16});
        edit.SetTextEmphasized();
        const QString look = edit.Look();
        edit.RichViewEdit->selectAll();
        edit.RichViewEdit->copy();
        const QMimeData *data = QApplication::clipboard()->mimeData();
        QCOMPARE(data->text(), "Smärta\tLätt\nont i knä\nHej");
        QVERIFY(data->data(TZVKeyWordRVEdit::CF_KEYWORDTEXT).endsWith(QByteArray(4, 0)));
        Editor other;
        other.PasteOptions = paste;
        QVERIFY(other.CanPaste());
        other.askedValues = 0;
        QTest::keyClick(other.RichViewEdit, Qt::Key_V, Qt::ControlModifier);
        if (paste == 3)
            QCOMPARE(other.Look(), "Smärta:1#1103 \\t:0 Lätt:2 / ont i knä:0 / Hej:0");
        else
            QCOMPARE(other.Look(), look);
        other.Press("^");
        QCOMPARE(other.Look(), ":0");
        // Cut and put back.
        edit.RichViewEdit->selectAll();
        QTest::keyClick(edit.RichViewEdit, Qt::Key_X, Qt::ControlModifier);
        QCOMPARE(edit.Look(), ":0");
        edit.Press("^");
        QCOMPARE(edit.Look(), look);
    }

    // Behind a tab the results of Hb would stand below the next day wherever the copy is read.
    void plainCopiesIndentSubKeywordsByBlanks()
    {
        Editor edit;
        edit.Press("Lab\t10/1\t11/2\n\tHb\t128\t130\vefter järn\n\t\tEget\t1");
        const auto copy = [&](TParaPos start) {
            edit.SetParaSelection({2, 9}, start);
            edit.RichViewEdit->copy();
            return QApplication::clipboard()->text();
        };
        const auto paste = [](const QString &before, const QString &text) {
            Editor other;
            other.Press(before);
            QApplication::clipboard()->setText(text);
            other.RichViewEdit->paste();
            return other.Text();
        };
        QCOMPARE(copy({0, 1}), "Lab\t10/1\t11/2\n  Hb\t128\t130\nefter järn\n    Eget\t1");
        QCOMPARE(copy({1, 2}), "Hb\t128\t130\nefter järn\n    Eget\t1");
        QCOMPARE(copy({1, 5}), "\t128\t130\nefter järn\n    Eget\t1");
        QCOMPARE(copy({0, 5}), "\t10/1\t11/2\n  Hb\t128\t130\nefter järn\n    Eget\t1");
        edit.Press("\nProv\tmån\ttis\nCRP\t5\t6\v7\t8\nPuls\t80");
        edit.RichViewEdit->selectAll();
        edit.RichViewEdit->copy();
        QVERIFY2(QApplication::clipboard()->text().endsWith("\nCRP\t5\t6\n\t7\t8\n\nPuls\t80"), qPrintable(QApplication::clipboard()->text()));
        edit.RichViewEdit->moveCursor(QTextCursor::End);
        edit.Press("\nPlan\t\vProv\tmån\vHb\t98\nPuls\t80");
        edit.RichViewEdit->selectAll();
        edit.RichViewEdit->copy();
        QVERIFY2(QApplication::clipboard()->text().endsWith("\nPlan\t\nProv\tmån\nHb\t98\n\nPuls\t80"), qPrintable(QApplication::clipboard()->text()));
        // Part of a table, pasted where no keyword stands in front, and where one does.
        Editor rows;
        rows.Press("Prov\t10/1\t11/2\nHb\t128\t130");
        rows.SetParaSelection({1, 11}, {0, 6});
        rows.RichViewEdit->copy();
        for (const auto &[before, after] : {std::pair("", "\n\t10/1\t11/2\nHb\t128\t130"), {"Prov\t", "Prov\t10/1\t11/2\nHb\t128\t130"}}) {
            Editor other;
            other.Press(before);
            other.RichViewEdit->paste();
            QCOMPARE(other.Text(), after);
            QCOMPARE(other.ParagraphCount(), *before ? 2 : 1);
        }
        // A whole one behind a keyword is its text.
        rows.RichViewEdit->selectAll();
        rows.RichViewEdit->copy();
        for (const auto &[before, after] : {std::pair("", "Prov\t10/1\t11/2\nHb\t128\t130"), {"Lab\t", "Lab\t\nProv\t10/1\t11/2\nHb\t128\t130"}}) {
            Editor other;
            other.Press(before);
            other.RichViewEdit->paste();
            QCOMPARE(other.Text(), after);
            QCOMPARE(other.ParagraphCount(), *before ? 1 : 2);
        }
        // From another program it keeps what is crossed out there.
        auto *const foreign = new QMimeData;
        foreign->setText("Vecka\t1\t2\nDos\t40 mg\t30 mg");
        foreign->setData("text/rtf", "{\\rtf1\\ansi Vecka\\tab 1\\tab 2\\par Dos\\tab {\\strike 40 mg}\\tab 30 mg}");
        QApplication::clipboard()->setMimeData(foreign);
        Editor crossed;
        crossed.Press("Plan\t");
        crossed.RichViewEdit->paste();
        QCOMPARE(crossed.Look(), "Plan:1 \\t:0 \\nVecka:0 \\t:0 1:0 \\t:0 2:0 \\nDos:0 \\t:0 40 mg:13 \\t:0 30 mg:0");
        const QString names = "  Hb\t128\t130\n    Eget\t1";
        QCOMPARE(paste("", "Lab\t10/1\t11/2\n" + names), "Lab\t10/1\t11/2\n\tHb\t128\t130\n\t\tEget\t1");
        QCOMPARE(paste("Lab\t\n", names), "Lab\t\n\tHb\t128\t130\n\t\tEget\t1");
        QCOMPARE(paste("", names + "\n  CRP\t5\nStatus\tbra\n  Puls\t98"), "Hb\t128\t130\n\tEget\t1\nCRP\t5\nStatus\tbra\n\tPuls\t98");
    }

    void foreignTextIsTakenWhole_data()
    {
        QTest::addColumn<QByteArray>("rtf");
        QTest::addColumn<QString>("text");
        QTest::newRow("rich") << QByteArray("{\\rtf1\\ansi a\\tab {\\strike b}\\line c\\par d}") << "a\tb\nc\nd";
        QTest::newRow("list") << QByteArray("{\\rtf1\\ansi a\\par{\\listtext\\pard\\plain \\'95\\tab}b\\par{\\pntext 2.\\tab}c\\tab d}") << "a\n• b\n2. c\td";
        QTest::newRow("indented") << QByteArray("{\\rtf1\\ansi\\li300 a\\tab b}") << "a\tb";
        QTest::newRow("table") << QByteArray("{\\rtf1\\trowd\\cellx900\\cellx1800\\pard\\intbl a\\cell b\\cell\\row}") << "a\tb";
        QTest::newRow("damaged") << QByteArray("{\\rt") << "plain\ttext";
        QTest::newRow("none") << QByteArray() << "plain\ttext";
    }
    void foreignTextIsTakenWhole()
    {
        QFETCH(QByteArray, rtf);
        QFETCH(QString, text);
        auto *const data = new QMimeData;
        data->setText("plain\ttext");
        if (!rtf.isEmpty())
            data->setData("text/rtf", rtf);
        QApplication::clipboard()->setMimeData(data);
        Editor edit;
        edit.Press(" ");
        edit.RichViewEdit->paste();
        QCOMPARE(edit.Text(), " " + text);
    }

    void rowsOfATableStayTogether_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("table");
        QTest::addColumn<QString>("look");
        QTest::newRow("in the text of a keyword") << "Temp\tSvar: " << "Prov\tmån\r\nHb\t98\r\n" << "Temp:1#1105 \\t:0 Svar: :0 \\nProv:0 \\t:0 mån:0 \\nHb:0 \\t:0 98:0";
        QTest::newRow("on a line of its own") << "Temp\t\v" << "\tmån\nHb\t98" << "Temp:1#1105 \\t:0 \\n\\t:0 mån:0 \\nHb:0 \\t:0 98:0";
        QTest::newRow("below a keyword") << "Temp\t38\n" << "\tmån\nHb\t98" << "Temp:1#1105 \\t:0 38:2 / :0 \\n\\t:0 mån:0 \\nHb:0 \\t:0 98:0";
        QTest::newRow("among other text") << "" << "Hej\n\tmån\nHb\t98\nMvh" << "Hej:0 \\n\\t:0 mån:0 \\nHb:0 \\t:0 98:0 / Mvh:0";
        QTest::newRow("after a keyword and an empty line") << "" << "Puls\t80\n\n\tmån\nHb\t98" << "Puls:1 \\t:0 80:0 / :0 \\n\\t:0 mån:0 \\nHb:0 \\t:0 98:0";
        QTest::newRow("below a copied keyword") << "" << "Temp\t38\nLab\t\n\tmån\ttis\nHb\t98\nCRP\t\t5\n\nPuls\t80"
                                                << "Temp:1#1105 \\t:0 38:2 / Lab:1 \\t:0 \\n\\t:0 mån:0 \\t:0 tis:0 \\nHb:0 \\t:0 98:0 \\nCRP:0 \\t:0 \\t:0 5:0 / :0 / Puls:1 \\t:0 80:0";
        QTest::newRow("with headings") << "" << "Temp\t38\n\tmån\ttis\nBlod\nHb\t98\t99\n\nCRP\t\t5\nBra\nPuls\t80"
                                       << "Temp:1#1105 \\t:0 38:2 \\n\\t:0 mån:0 \\t:0 tis:0 \\nBlod:0 \\nHb:0 \\t:0 98:0 \\t:0 99:0 \\n:0 \\nCRP:0 \\t:0 \\t:0 5:0 / Bra:0 / Puls:1 \\t:0 80:0";
        QTest::newRow("older copies of sub-keywords") << "" << "Status\tbra\n\tTemp\t38\nPuls\t80" << "Status:1 \\t:0 bra:0 / \\t:1 Temp:1#1105 \\t:0 38:2 / Puls:1 \\t:0 80:0";
        QTest::newRow("a dash for no value") << "Temp\t\v" << "\t11/12\t12/12\n\t-\t98\n-\t+\t99"
                                             << "Temp:1#1105 \\t:0 \\n\\t:0 11/12:0 \\t:0 12/12:0 \\n\\t:0 -:0 \\t:0 98:0 \\n-:0 \\t:0 +:0 \\t:0 99:0";
        QTest::newRow("a dash beside a label") << "Hej\vHb\t" << "-\t98" << "Hej:0 \\nHb:0 \\t:0 -:0 \\t:0 98:0";
        QTest::newRow("lists") << "" << "•\ta\n\t▪\tb\n-\tc" << "• a:0 \\n\\t:0 ▪ b:0 / - c:0";
        QTest::newRow("text at a keyword") << "Temp\t38\vont. " << "Feber.\n\nHosta.\n" << "Temp:1#1105 \\t:0 38:2 \\nont. Feber.:0 \\n:0 \\nHosta.:0";
        QTest::newRow("text without a keyword") << "Hej" << "du\ndär" << "Hejdu:0 / där:0";
        QTest::newRow("keywords") << "" << "Hb\t98\nTemp\t38" << "Hb:1 \\t:0 98:0 / Temp:1#1105 \\t:0 38:2";
    }
    void rowsOfATableStayTogether()
    {
        QFETCH(QString, before);
        QFETCH(QString, table);
        QFETCH(QString, look);
        QApplication::clipboard()->setText(table);
        Editor edit;
        edit.Press(before);
        edit.RichViewEdit->paste();
        QCOMPARE(edit.Look(), look);
    }

    // Whatever is typed or pasted, in whatever order: what follows the first tab of each row stands in one column, and so on.
    void aTabLeadsToTheNextColumn_data()
    {
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("pasted");
        const QString table = "\t2026-12-12\t13\t2026-12-14\nCRP\t12\t\t60\nKreatinin i blodplasma, P-\t\t98\t99";
        QTest::newRow("below a keyword") << "Temp\t\v" << table;
        QTest::newRow("beside a keyword") << "Temp\tProv\t12\t13\vCRP\t123456789\t45\vKreatinin\t1\t2" << "";
        QTest::newRow("below a sub-keyword") << "Status\tbra\n\tTemp\t\v" << table;
        QTest::newRow("below a sub-keyword of the third level") << "Status\tbra\n\tTemp\t\n\t\tEget\t\v" << table;
        QTest::newRow("without keyword") << "" << "Prover\n" + table;
        QTest::newRow("each row a keyword") << "Prov\t2026-12-12\t13\nCRP\t12\t1234567890\t5\nKreatinin i blodplasma\t\t98\t99" << "";
    }
    void aTabLeadsToTheNextColumn()
    {
        QFETCH(QString, keys);
        QFETCH(QString, pasted);
        Editor edit;
        edit.resize(900, 400);
        edit.Press(keys);
        QApplication::clipboard()->setText(pasted);
        if (!pasted.isEmpty())
            edit.RichViewEdit->paste();
        std::map<int, std::set<int>> columns;
        int last = 0;
        for (QTextBlock block = edit.RichViewEdit->document()->begin(); block.isValid(); block = block.next())
            for (int from = 0, column = 0; const QString &line : block.text().split(QChar::LineSeparator)) {
                column = 0;
                const int level = from ? 0 : edit.GetLevel(block.blockNumber());      // so many tabs lead to the value
                for (const QString &cell : line.split('\t')) {
                    edit.RichViewEdit->SetCaret({block.position() + from, block.position() + from});
                    if (column >= level && line.count('\t') > level) {
                        columns[column - level].insert(edit.RichViewEdit->cursorRect().x());
                        last = std::max(last, column - level);
                    } else if (column == level - 1) {
                        QCOMPARE(edit.RichViewEdit->cursorRect().x(), 8 + 30 * column);
                    }
                    from += int(cell.size()) + 1;
                    ++column;
                }
            }
        QVERIFY(last > 1);
        for (const auto &[column, places] : columns)
            QVERIFY2(places.size() == 1 && (!column || *places.begin() > *columns[column - 1].begin()), qPrintable(QString::number(column)));
    }

    // Beside the keyword its columns would not be those of the rows below.
    void aTableBeginsBelowItsKeyword()
    {
        Editor edit;
        edit.Press("Plan\tProv\tmån\vHb\t9");
        QCOMPARE(edit.Text(), "Plan\t\nProv\tmån\nHb\t9");
        edit.Press("8");
        QCOMPARE(edit.Text(), "Plan\t\nProv\tmån\nHb\t98");
        edit.Press("^^");
        QCOMPARE(edit.Text(), "Plan\tProv\tmån\nHb");
        edit.Press("~~");
        QCOMPARE(edit.Text(), "Plan\t\nProv\tmån\nHb\t98");
        edit.SetCaretParaPos({0, 7});
        edit.Press("\b");
        QCOMPARE(edit.Text(), "Plan\t\nProv\tmån\nHb\t98");
        edit.SetModified(false);
        edit.resize(300, 400);
        QVERIFY(!edit.GetModified());
    }

    // Where a tab led to the next stop, two of them stand between results below wide days.
    void aTableLinedUpByHandKeepsItsColumns()
    {
        const QString lines = "Prov\t2026-12-12\t2026-12-13\t\nCRP\t12\t\t45\t\t\nHb\t\t\t98";
        for (const QByteArray &rtf : {QByteArray(), "{\\rtf1\\ansi " + QString(lines).replace("\n", "\\par ").replace("\t", "\\tab ").toLatin1() + "}"}) {
            auto *const data = new QMimeData;
            data->setText(lines);
            if (!rtf.isEmpty())
                data->setData("text/rtf", rtf);
            QApplication::clipboard()->setMimeData(data);
            Editor edit;
            edit.RichViewEdit->paste();
            QCOMPARE(edit.Text(), "Prov\t2026-12-12\t2026-12-13\nCRP\t12\t45\nHb\t\t98");
        }
        // Rows that go into a table elsewhere keep their empty columns, and so do the cells of a spreadsheet below a line of another length.
        const QString rows = "CRP\t\t45\nHb\t\t\t98", cells = "Status\tbra\n\t11/12\t12/12\nKreatinin\t88\t90";
        for (const auto &[pasted, read] : {std::pair(rows, rows), {cells, cells}, {"Prov\t\t11/12\t12/12\nKreatinin\t88\t90\nHb\t\t98", "Prov\t11/12\t12/12\nKreatinin\t88\t90\nHb\t98"}}) {
            QApplication::clipboard()->setText(pasted);
            Editor edit;
            edit.RichViewEdit->paste();
            QCOMPARE(edit.Text(), read);
        }
    }

    // Its rows would become keywords, with their results below another day.
    void aTableFromAWordProcessorStaysTogether()
    {
        const QString table = "\t11/12\t12/12\nCRP\t12\t45\nHb\t\t98", head = "\\trowd\\cellx900\\cellx1800\\cellx2700\\intbl ", end = "\\cell\\row ";
        const QString lines = QString(table).replace("\n", "\\par ").replace("\t", "\\tab ") + "\\par ",
                      cells = head + QString(table).replace("\n", end + head).replace("\t", "\\cell ") + end + "\\pard ";
        for (const auto &[rtf, before] : {std::pair(lines, QString()), {lines, "Status\t\v"}, {cells, ""}, {cells, "Status\t\v"}}) {
            auto *const data = new QMimeData;
            data->setText(QString(table).replace("\t", "\n"));
            data->setData("text/rtf", "{\\rtf1\\ansi " + rtf.toLatin1() + "}");
            QApplication::clipboard()->setMimeData(data);
            Editor edit;
            edit.Press(before);
            edit.RichViewEdit->paste();
            QCOMPARE(edit.Text().trimmed(), (QString(before).replace('\v', '\n') + table).trimmed());
            QCOMPARE(edit.GetLevel(0), before.isEmpty() ? 0 : 1);
            QVERIFY(edit.ParagraphCount() == 1 || edit.GetParaTextLength(1) == 0);
        }
        // With a head of two rows, and followed by a keyword.
        const QString wide = QString(head).replace("\\cellx1800", ""), plan = wide + "Prov\\cell December" + end + head + "\\cell 11/12\\cell 12/12" + end + head + "Hb\\cell\\cell 98" + end;
        auto *const data = new QMimeData;
        data->setData("text/rtf", "{\\rtf1 Plan\\par " + plan.toLatin1() + "\\pard Puls\\tab 80}");
        QApplication::clipboard()->setMimeData(data);
        Editor edit;
        edit.RichViewEdit->paste();
        QCOMPARE(edit.Look(), "Plan:0 \\nProv:0 \\t:0 December:0 \\n\\t:0 11/12:0 \\t:0 12/12:0 \\nHb:0 \\t:0 \\t:0 98:0 / Puls:1 \\t:0 80:0");
    }

    void draggedTextIsMovedInOneStep()
    {
        Editor edit;
        edit.Press("Hej\nSmärta\tLätt\n");
        const QString before = edit.Look();
        edit.SetParaSelection({1, 1}, {2, 1});
        edit.RichViewEdit->copy();
        const QMimeData *const data = QApplication::clipboard()->mimeData();
        const QPoint start = edit.RichViewEdit->cursorRect(QTextCursor(edit.RichViewEdit->document())).center();
        QDragEnterEvent enter(start, Qt::MoveAction | Qt::CopyAction, data, Qt::LeftButton, {});
        QApplication::sendEvent(edit.RichViewEdit->viewport(), &enter);
        QDropEvent drop(start, Qt::CopyAction, data, Qt::LeftButton, {});
        QApplication::sendEvent(edit.RichViewEdit->viewport(), &drop);
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Lätt:2 / Hej:0 / Smärta:1#1103 \\t:0 Lätt:2 / :0");
        edit.Press("^");
        QCOMPARE(edit.Look(), before);
    }

    void composedLettersAndReadOnly()
    {
        Editor edit;
        edit.Press("Smärta\tL");
        for (const auto &[before, letters] : {std::pair(QString("¨"), QString()), {QString(), QString("ä")}}) {
            QInputMethodEvent event(before, {});
            event.setCommitString(letters);
            QApplication::sendEvent(edit.RichViewEdit, &event);
        }
        edit.Press("tt");
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Lätt:2");
        edit.SetReadOnly(true);
        edit.Press("x\b\n^");
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 Lätt:2");
        edit.SetReadOnly(false);
        edit.Press("^^");
        QCOMPARE(edit.Look(), "Smärta:1#1103 \\t:0 L:0");
    }

    void ownerTakesKeys()
    {
        Editor edit;
        edit.OnKeyDown = [](int &key, Qt::KeyboardModifiers) { key = key == Qt::Key_Tab ? 0 : key; };
        edit.OnKeyPress = [](QChar &key) { key = key == 'x' ? QChar() : key; };
        edit.Press("axb\tc");
        QCOMPARE(edit.Text(), "abc");
    }

    void marksAndSmartButtonChangeNothing()
    {
        Editor edit;
        edit.SetOnSpellingCheck([](const QString &word, bool &misspelt) { misspelt = word == "knäxa"; });
        edit.Press("Ont i knäxa idag");
        QCOMPARE(edit.RichViewEdit->document()->begin().layout()->formats().size(), 1);
        QCOMPARE(edit.Look(), "Ont i knäxa idag:0");
        edit.Press("^^^^");
        QVERIFY(!edit.CanUndo());
        QSignalSpy clicks(&edit, &TZVKeyWordRVEdit::OnSmartPopupClick);
        edit.SetSmartPopupVisible(true);
        edit.SmartPopupProperties()->click();
        QCOMPARE(clicks.size(), 1);
    }

    void moves_data()
    {
        QTest::addColumn<QString>("where");         // "|" is the caret
        QTest::addColumn<QString>("prevKeyword");
        QTest::addColumn<QString>("nextKeyword");
        QTest::addColumn<QString>("prevText");
        QTest::addColumn<QString>("nextText");
        const QString text = "ab\tcd\n\te\tf\ngh";
        auto at = [&](int position) { return QString(text).insert(position, "|"); };
        QTest::newRow("start") << at(0) << at(0) << at(3) << at(0) << at(3);
        QTest::newRow("first value") << at(3) << at(0) << at(9) << at(0) << at(5);
        QTest::newRow("end of the first value") << at(5) << at(3) << at(9) << at(3) << at(9);
        QTest::newRow("second heading") << at(7) << at(3) << at(9) << at(9) << at(10);
        QTest::newRow("second value") << at(9) << at(3) << at(11) << at(5) << at(10);
        QTest::newRow("last paragraph") << at(12) << at(11) << at(13) << at(11) << at(13);
        QTest::newRow("end") << at(13) << at(11) << at(13) << at(11) << at(13);
    }
    void moves()
    {
        QFETCH(QString, where);
        Editor edit;
        edit.Press("ab\tcd\n\te\tf\ngh");
        auto after = [&](auto move) {
            edit.RichViewEdit->SetCaret({int(where.indexOf('|')), int(where.indexOf('|'))});
            (edit.*move)();
            return edit.Text().insert(edit.RichViewEdit->GetCaret().position, "|");
        };
        QTEST(after(&Editor::GotoPrevKeyword), "prevKeyword");
        QTEST(after(&Editor::GotoNextKeyword), "nextKeyword");
        QTEST(after(&Editor::GotoPrevTextPos), "prevText");
        QTEST(after(&Editor::GotoNextTextPos), "nextText");
    }

    void keywordsStayWhileTheirValuesAreWritten_data()
    {
        QTest::addColumn<QString>("where");         // "|" is the caret
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("after");
        auto row = [](const char *name, const char *where, const char *keys, const char *after) {
            QTest::newRow(name) << QString::fromUtf8(where) << QString::fromLatin1(keys) << QString::fromUtf8(after);
        };
        row("down", "ont|\nSmärta\t", "Down x", "ont\nSmärta\tx|");
        row("down to one of its own", "on|t\nEget\tny", "Down x", "ont\nEget\tx|ny");
        row("up", "Smärta\tny\no|nt", "Up x", "Smärta\tx|ny\nont");
        row("page up", "Smärta\t\n\tTemp\t\no|nt", "PgUp x", "Smärta\tx|\n\tTemp\t\nont");
        row("right", "ont|\n\tTemp\t", "Right 8", "ont\n\tTemp\t8|");
        row("left", "ont\nTemp\t|", "Left 8", "ont\nTemp\t8|");
        row("left as far as the text before", "ont\nTemp\t|", "Left Left Left Left Left Left x", "ontx|\nTemp\t");
        row("home", "Smärta\tny|", "Home x", "Smärta\tx|ny");
        row("home twice", "Smärta\tny|", "Home Home x", "Smärta\tx|ny");
        row("start of the text", "Smärta\t\nny|", "Ctrl+Home x", "Smärta\tx|\nny");
        row("level", "Smärta\t\nTemp\t38|", "Home Home Tab", "Smärta\t\n\t|Temp\t38");
        row("level back", "Smärta\t\n\t|Temp\t38", "Backspace", "Smärta\t\n|Temp\t38");
        row("a line above", "Smärta\t38|", "Home Home Return Up x", "x|\nSmärta\t38");
        row("enter within", "Smärta\t38|", "Home Left Return", "Smärta\t|38");
        row("tab within", "Smärta\t38|", "Home Left Tab", "Smärta\t|38");
        row("a backspace too many", "ont\nTemp\t|", "Backspace", "ont\nTemp\t|");
        row("a word too many", "ont\nTemp\t|", "Ctrl+Backspace", "ont\nTemp\t|");
        row("backspace before the name", "ont\n|Temp\t", "Backspace", "ont\n|Temp\t");
        row("backspace over an empty line", "ont\n\n|Temp\t", "Backspace", "ont\n|Temp\t");
        row("delete at the end", "Smärta\tny|\nTemp\t", "Del", "Smärta\tny|\nTemp\t");
        row("delete an empty line", "ont\n|\nTemp\t", "Del", "ont\n|Temp\t");
        row("text is joined", "Smärta\tny|\nont", "Del", "Smärta\tny|ont");
        row("one of its own is text", "Eget\t|", "Backspace", "Eget|");
        row("one of its own is changed", "Eget\t|", "Left n", "Egetn|\t");
        row("selected", "Smärta\t|ny", "Shift+Home Del", "|ny");
        row("undone", "on|t\nSmärta\t", "Down x Ctrl+Z", "ont\nSmärta\t|");
    }
    void keywordsStayWhileTheirValuesAreWritten()
    {
        QFETCH(QString, where);
        QFETCH(QString, keys);
        Editor edit;
        edit.Press(QString(where).remove('|'));
        edit.RichViewEdit->SetCaret({int(where.indexOf('|')), int(where.indexOf('|'))});
        for (const QString &name : keys.split(' '))
            if (const QKeyCombination key = QKeySequence(name)[0]; name.size() == 1)
                edit.Press(name);
            else
                QTest::keyClick(edit.RichViewEdit, key.key(), key.keyboardModifiers());
        QTEST(edit.Text().insert(edit.RichViewEdit->GetCaret().position, "|"), "after");
    }

    // By the mouse, the clipboard and composed letters, too.
    void nothingIsPutIntoAKeyword()
    {
        Editor edit;
        edit.Press("Eget\t\nSmärta\t");
        auto click = [&](TParaPos pos, int right) {
            edit.SetCaretParaPos(pos);
            const QPoint place = edit.GetCaretRect().center() + QPoint(right, 0);
            edit.SetCaretParaPos({0, 1});
            QTest::mouseClick(edit.RichViewEdit->viewport(), Qt::LeftButton, {}, place);
        };
        click({0, 5}, 20);
        QCOMPARE(edit.GetCaretParaPos(), (TParaPos{0, 6}));
        click({0, 3}, 0);
        QCOMPARE(edit.GetCaretParaPos(), (TParaPos{0, 3}));     // to correct it
        click({1, 3}, 0);
        QInputMethodEvent event;
        event.setCommitString("é");
        QApplication::sendEvent(edit.RichViewEdit, &event);
        QCOMPARE(edit.Text(), "Eget\t\nSmärta\té");
        QApplication::clipboard()->setText("gott\nväl");
        click({1, 3}, 0);
        edit.RichViewEdit->paste();
        QCOMPARE(edit.Text(), "Eget\t\nSmärta\tgott\nvälé");
        // Whole paragraphs go before it.
        edit.SelectParagraph(0);
        edit.RichViewEdit->copy();
        edit.SetCaretParaPos({1, 1});
        edit.RichViewEdit->paste();
        QCOMPARE(edit.Text(), "Eget\t\nEget\t\nSmärta\tgott\nvälé");
        QTest::keyClick(edit.RichViewEdit, Qt::Key_End);
        QTest::keyClick(edit.RichViewEdit, Qt::Key_Home);
        edit.RichViewEdit->paste();
        QCOMPARE(edit.Text(), "Eget\t\nEget\t\nEget\t\nSmärta\tgott\nvälé");
    }

    void paragraphsMoveInOnePiece()
    {
        Editor edit;
        edit.Press("a\nSmärta\tLätt\v");
        edit.InsertText("<em>");                                // no tag, but typed
        edit.Press("\n\tTemp\t38\nd");
        const QString before = edit.Look();
        edit.SetCaretParaPos({1, 10});
        for (int to : {2, 3, 0}) {
            const int from = edit.CurrentParagraph();
            edit.MoveParaTo(from, to);
            QCOMPARE(edit.GetCaretParaPos(), (TParaPos{to, 10}));
            QCOMPARE(edit.GetTermID(to), 1103);
            QCOMPARE(edit.GetParaPlainText(to), "Smärta\tLätt\n<em>\r\n");
            QCOMPARE(edit.ParagraphCount(), 4);
        }
        for (int i = 0; i < 3; ++i)
            edit.Press("^");
        QCOMPARE(edit.Look(), before);
        QCOMPARE(edit.GetCaretParaPos(), (TParaPos{1, 10}));
        QVERIFY_THROWS_EXCEPTION(EListError, edit.MoveParaTo(4, 0));
        QVERIFY_THROWS_EXCEPTION(EListError, edit.MoveParaTo(0, -1));
    }

    void deleting()
    {
        Editor edit;
        edit.Press("Status\t\n\tTemp\t \t\n\tSmärta\tSvår\nTom\t\n\tTom\t\nz");
        edit.SetCaretParaPos({2, 9});
        edit.DeleteAllEmptyParagraphs();
        QCOMPARE(edit.Text(), "Status\t\n\tSmärta\tSvår\nz");
        QCOMPARE(edit.GetCaretParaPos(), (TParaPos{1, 9}));
        edit.Press("^");
        edit.SetCaretParaPos({1, 3});
        edit.DeleteAllEmptyParagraphs();
        QCOMPARE(edit.GetCaretParaPos(), (TParaPos{1, 9}));         // the value that took its place
        edit.DeleteCurrentParagraph();
        QCOMPARE(edit.Text(), "Status\t\nz");
        QCOMPARE(edit.GetCaretParaPos(), (TParaPos{1, 1}));
        edit.DeleteCurrentParagraph();
        QCOMPARE(edit.Text(), "Status\t\n");
        edit.DeleteAllParagraphs();
        QCOMPARE(edit.Look(), ":0");
        QCOMPARE(edit.Paragraphs(0).LastItemNo, 0);
        edit.Press("^^^");
        QCOMPARE(edit.Text(), "Status\t\n\tSmärta\tSvår\nz");
    }

    void headingsAndValuesAreSet()
    {
        Editor edit;
        edit.Press("38,5");
        const TKeywordProperties temp{kvtCustom, 1105};
        edit.SetKeywordAndKeywordProp(0, "Temp", &temp, 2);
        QCOMPARE(edit.Look(), "\\t:1 Temp:1#1105 \\t:0 38,5:0");
        edit.SetTypedFirstLineText(0, "38");
        QCOMPARE(edit.Look(), "\\t:1 Temp:1#1105 \\t:0 38:2");
        edit.SetFirstLineText(0, "");
        edit.SetKeywordAndKeywordProp(0, "Status", nullptr, 1);     // its tab was the last of the text
        QCOMPARE(edit.Look(), "Status:1 \\t:0");
        edit.SetTypedFirstLineText(0, "x");
        QCOMPARE(edit.GetFirstLineText(0), "");
        edit.SetKeywordAndKeywordProp(0, "", nullptr, 1);
        QCOMPARE(edit.Look(), ":0");
        edit.Press("^^^^^");
        QCOMPARE(edit.Text(), "38,5");
        edit.SetFirstLineText(7, "x");
        QCOMPARE(edit.Text(), "38,5");
    }

    void places()
    {
        Editor edit;
        edit.Press("\tTemp\t38\v\nSmärta\tx\ty\vz");
        for (int i = 0; i < 2; ++i)
            for (int c = 1; c <= edit.GetParaTextLength(i) + 1; ++c)
                QCOMPARE(edit.ItemPosToParaPos(edit.ParaPosToItemPos({i, c})), (TParaPos{i, c}));
        auto kinds = [&](int i) {
            QString kinds;
            for (int c = 1; c <= edit.GetParaTextLength(i) + 1; ++c) {
                edit.SetCaretParaPos({i, c});
                kinds += QString::number(edit.GetCaretPositionKind());
            }
            return kinds;
        };
        QCOMPARE(kinds(0), "1111112224");
        QCOMPARE(kinds(1), "1111111333344");
        QCOMPARE(edit.GetPositionKind({99, 1}), 0);
        edit.Press("\nvänster, höger");
        for (const auto &[position, found] : {std::pair(8, "1-7:vänster"), {3, "1-7:vänster"}, {11, "10-14:höger"}, {99, "10-14:höger"}}) {
            QString word;
            int start, end;
            edit.GetWordAt(2, position, word, ",", start, end);
            QCOMPARE(QString("%1-%2:%3").arg(start).arg(end).arg(word), QString(found));
        }
        edit.SetCaretParaPos({0, 1});
        QVERIFY(edit.SearchText("HÖG", TZVRichViewEdit::soDown) && edit.HasSelection());
        QVERIFY(!edit.SearchText("HÖG", TZVRichViewEdit::soDown));
    }

    void theColumnOfValues()
    {
        Editor edit;
        edit.Press("Temp\t38\vx\n\t\tSmärta\tz");
        auto x = [&](TParaPos pos) {
            edit.SetCaretParaPos(pos);
            return edit.RichViewEdit->cursorRect().x() - int(edit.RichViewEdit->document()->documentMargin());
        };
        QCOMPARE(x({0, 1}), 0);
        QCOMPARE(x({0, 6}), 150);
        QCOMPARE(x({0, 9}), 150);
        QCOMPARE(x({1, 3}), 60);
        QCOMPARE(x({1, 10}), 150);
        edit.SetLevelIndent(2);
        edit.SetTabWidth(5);
        QCOMPARE(edit.LevelIndent(), 10);
        QCOMPARE(edit.TabWidth(), 20);
        QCOMPARE(x({1, 3}), 20);

        // The mouse drags it, and undo does not bring it back.
        TZVKeywordRVERuler *const ruler = edit.Ruler();
        QSignalSpy moved(&edit, &TZVKeyWordRVEdit::OnKeywordTextStartPosMoved);
        for (const auto &[from, to, start] : {std::tuple(152, 220, 218), {400, 300, 218}, {220, 20, 56}, {58, 9999, ruler->GetRightMarginPos() - 2}}) {
            QTest::mousePress(ruler, Qt::LeftButton, {}, {from, 5});
            QTest::mouseMove(ruler, {to, 5});
            QTest::mouseRelease(ruler, Qt::LeftButton, {}, {to, 5});
            QCOMPARE(edit.GetKeywordTextStartPos(), start);
        }
        QCOMPARE(moved.size(), 3);
        edit.SetKeywordTextStartPos(200);
        edit.Press("^~");
        QCOMPARE(x({1, 10}), 200);
    }
};

TEST_CLASS(TestKeywordEdit)
#include "keywordedit.moc"
