#include "tests/modules/journal/noteeditor.h"
#include "tests/support/run/run.h"

class TestKeywordPaste : public QObject {
    Q_OBJECT

private slots:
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
        edit.Press("Smärta\tLätt\vont i knä\nx ");
        edit.InsertText("<sub> y");                             // no tag, but typed
        edit.SetParaSelection({0, 13}, {0, 16});
        edit.SetTextEmphasized();
        const QString look = edit.Look();
        edit.RichViewEdit->selectAll();
        edit.RichViewEdit->copy();
        const QMimeData *data = QApplication::clipboard()->mimeData();
        QCOMPARE(data->text(), "Smärta\tLätt\nont i knä\nx <sub> y");
        QVERIFY(data->data(TZVKeyWordRVEdit::CF_KEYWORDTEXT).endsWith(QByteArray(4, 0)));
        Editor other;
        other.PasteOptions = paste;
        QVERIFY(other.CanPaste());
        other.askedValues = 0;
        QTest::keyClick(other.RichViewEdit, Qt::Key_V, Qt::ControlModifier);
        if (paste == 3)
            QCOMPARE(other.Look(), "Smärta:1#1103 \\t:0 Lätt:2 / ont i knä:0 / x <sub> y:0");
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

    void aKeywordAboveSubKeywordsIsPastedWhole()
    {
        Editor edit;
        edit.Press("Status\tbra\n\tTemp\t37");
        edit.SetParaSelection({0, 1}, {1, 1});
        edit.RichViewEdit->copy();
        QCOMPARE(QApplication::clipboard()->text(), "Status\tbra\n");
        Editor other;
        other.Press("Puls\t80");
        other.GotoValueStart(0);
        other.RichViewEdit->paste();
        QCOMPARE(other.Text(), "Status\tbra\nPuls\t80");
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
        QTest::newRow("in the text of a keyword") << "Temp\tSvar: " << "Prov\tmån\r\nHb\t98\r\n"
            << "Temp:1#1105 \\t:0 Svar: :0 \\nProv:0 \\t:0 mån:0 \\nHb:0 \\t:0 98:0";
        QTest::newRow("on a line of its own") << "Temp\t\v" << "\tmån\nHb\t98" << "Temp:1#1105 \\t:0 \\n\\t:0 mån:0 \\nHb:0 \\t:0 98:0";
        QTest::newRow("below a keyword") << "Temp\t38\n" << "\tmån\nHb\t98" << "Temp:1#1105 \\t:0 38:2 / :0 \\n\\t:0 mån:0 \\nHb:0 \\t:0 98:0";
        QTest::newRow("among other text") << "" << "Hej\n\tmån\nHb\t98\nMvh" << "Hej:0 \\n\\t:0 mån:0 \\nHb:0 \\t:0 98:0 / Mvh:0";
        QTest::newRow("after a keyword and an empty line") << "" << "Puls\t80\n\n\tmån\nHb\t98" << "Puls:1 \\t:0 80:0 / :0 \\n\\t:0 mån:0 \\nHb:0 \\t:0 98:0";
        QTest::newRow("below a copied keyword") << "" << "Temp\t38\nLab\t\n\tmån\ttis\nHb\t98\nCRP\t\t5\n\nPuls\t80"
                                                << "Temp:1#1105 \\t:0 38:2 / Lab:1 \\t:0 \\n\\t:0 mån:0 \\t:0 tis:0 \\nHb:0 "
                                                   "\\t:0 98:0 \\nCRP:0 \\t:0 \\t:0 5:0 / :0 / Puls:1 \\t:0 80:0";
        QTest::newRow("with headings") << "" << "Temp\t38\n\tmån\ttis\nBlod\nHb\t98\t99\n\nCRP\t\t5\nBra\nPuls\t80"
                                       << "Temp:1#1105 \\t:0 38:2 \\n\\t:0 mån:0 \\t:0 tis:0 \\nBlod:0 \\nHb:0 \\t:0 98:0 "
                                          "\\t:0 99:0 \\n:0 \\nCRP:0 \\t:0 \\t:0 5:0 / Bra:0 / Puls:1 \\t:0 80:0";
        QTest::newRow("older copies of sub-keywords") << "" << "Status\tbra\n\tTemp\t38\nPuls\t80"
            << "Status:1 \\t:0 bra:0 / \\t:1 Temp:1#1105 \\t:0 38:2 / Puls:1 \\t:0 80:0";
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
        for (const auto &[pasted, read] : {std::pair(rows, rows), {cells, cells},
                                           {"Prov\t\t11/12\t12/12\nKreatinin\t88\t90\nHb\t\t98",
                                            "Prov\t11/12\t12/12\nKreatinin\t88\t90\nHb\t98"}}) {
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
        const QString wide = QString(head).replace("\\cellx1800", ""),
            plan = wide + "Prov\\cell December" + end + head + "\\cell 11/12\\cell 12/12" + end + head + "Hb\\cell\\cell 98" + end;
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
};

TEST_CLASS(TestKeywordPaste)
#include "keywordpaste.moc"
