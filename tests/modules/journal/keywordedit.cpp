#include "core/base/guarded.h"
#include "modules/journal/keywordruler.h"
#include "tests/modules/journal/noteeditor.h"
#include "tests/support/run/run.h"

namespace {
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
        edit.Press("~~");
        QTest::keyClick(edit.RichViewEdit, Qt::Key_Y, Qt::ControlModifier);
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
                    edit.SetParaSelection({random.bounded(edit.ParagraphCount()), 1 + random.bounded(5)},
                                          {random.bounded(edit.ParagraphCount()), 1 + random.bounded(5)});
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
        edit.LoadTaggedParagraphs({Record("Smärta", 1103, 1, "Lätt", text), Record("Temp", 1105, 2, "<p> 38"),
                                   Record("", 0, 0, "", "fritt<strike>struket</strike>")}, first, true, after);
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
        edit.Press("Status\t\n\tTemp\t \t\n\tSmärta\tSvår\nTemp\t\n\tTemp\t\nz");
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
        edit.DeleteAllParagraphs();
        edit.Press("Mår bra.\t\nTemp\t\nz");                   // Tab was pressed behind a sentence
        edit.DeleteAllEmptyParagraphs();
        QCOMPARE(edit.Text(), "Mår bra.\t\nz");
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
