#include "controls/layout.h"
#include "controls/richtext/columns.h"
#include "controls/richtext/copiedtext.h"
#include "controls/richtext/richedit.h"
#include "tests/support/run/run.h"

class TestRichDocument : public QObject {
    Q_OBJECT

    static QString Describe(const RichDocument &document)
    {
        QStringList out;
        for (const RichItem &item : document.Items())
            out << QString("%1%2%3%4:%5").arg(item.paraStart ? "P" : item.lineBreak ? "L" : "").arg(item.kind == RichItem::Tab ? "tab" : item.text)
                       .arg(item.tag ? "#" + QString::number(item.tag) : QString()).arg("").arg(item.style);
        return out.join(" ");
    }

private slots:
    void itemsFollowTheText()
    {
        RichDocument document;
        RichWriter w = document.Writer();
        w.AddText("Pain", rtLevel1, rpText, 12);
        w.AddTab(rtText);
        w.AddText("left", rtText, -1);
        w.AddText(QString(QChar::LineSeparator), rtText, -1);
        w.AddText("knee", rtEmphasized, -1);
        w.AddText("a\r\nb\r\n", rtText, rpText);
        QCOMPARE(Describe(document), "PPain#12:1 tab:6 left:6 Lknee:7 Pa:6 Pb:6 P:6");
        document.Clear();
        QVERIFY(document.IsBlank());
        QCOMPARE(document.Items().size(), 1);
    }

    void markupIsText()
    {
        RichDocument document;
        document.Writer().AddText("<b>x</b> &amp; <img src='file:///etc/passwd'>");
        QCOMPARE(document.toPlainText(), "<b>x</b> &amp; <img src='file:///etc/passwd'>");
    }

    void nativeStreamGivesTheSameAgain()
    {
        RichDocument document;
        RichWriter w = document.Writer();
        w.AddText("Title", rtTitle, rpMemoTitle);
        const RichTable table = w.AddTable(2, 3);
        table.Merge(0, 0, 1, 2);
        table.SetColor(0, 0, Qt::yellow);
        table.SetWidths({QTextLength(QTextLength::FixedLength, 40), {}, QTextLength(QTextLength::PercentageLength, 50)});
        table.Cell(0, 0).AddText("Label");
        table.Cell(1, 2).AddText("Value", rtLink, rpText, 7, "cmd;a");
        const RichTable inner = table.Cell(1, 1).AddTable(1, 1);
        inner.Cell(0, 0).AddText("deep");
        QImage picture(20, 10, QImage::Format_RGB32);
        picture.fill(Qt::red);
        w.AddPicture(picture, rpText);
        RichTextStyle own;
        own.name = "Own";
        own.size = 23;
        w.AddText("after", document.Sheet().TextLike(own, 18), -1);
        const QByteArray stream = document.Save();

        RichDocument copy;
        copy.Load(stream);
        QCOMPARE(copy.toPlainText(), document.toPlainText());
        QCOMPARE(copy.Save(), stream);
        QCOMPARE(copy.Tables().value(0).Table()->cellAt(0, 0).columnSpan(), 2);
        // Damaged streams are refused, whatever stands in them.
        for (int cut = 1; cut < stream.size(); cut += 7)
            QVERIFY_THROWS_EXCEPTION(RichStreamError, copy.Load(stream.left(cut)));
    }

    void headingAndValueShareALine()
    {
        RichStyleSheet sheet;
        sheet.text = TdmRichViewStyle::RVStyle().text;
        sheet.para = TdmRichViewStyle::RVStyle().para;
        sheet.para[rpKeywordName].after = -14;
        RichDocument document(nullptr, &sheet);
        document.Writer().AddText("Pain", rtLevel1, rpKeywordName);
        document.Writer().AddText("left knee", rtValue, rpKeywordValue);
        document.setTextWidth(600);
        QCOMPARE(document.blockCount(), 1);
        const QTextBlock block = document.begin();
        const QTextLine line = block.layout()->lineAt(0);
        QCOMPARE(qRound(line.cursorToX(5)), 260);
        QCOMPARE(block.layout()->lineCount(), 1);
        RichDocument copy(nullptr, &sheet);
        copy.Load(document.Save());
        QCOMPARE(copy.Save(), document.Save());
    }

    void rtf_data()
    {
        QTest::addColumn<QByteArray>("rtf");
        QTest::addColumn<QString>("items");
        QTest::newRow("styles")
            << QByteArray("{\\rtf1\\ansi{\\fonttbl{\\f0\\fswiss Arial;}}{\\colortbl;\\red255\\green0\\blue0;}\\pard a{\\b b}\\par c}")
            << "a|b bold|\nc";
        QTest::newRow("bytes") << QByteArray("{\\rtf1\\ansi\\ansicpg1252 \\'e5\\u228?\\u-3913?x}") << "åä•x";
        QTest::newRow("Symbol font") << QByteArray("{\\rtf1{\\fonttbl{\\f2\\fcharset2 Symbol;}}50 {\\f2 m}g {\\f2\\'b3\\u-3987\\'6d}m}") << "50 μg ≥μm";
        QTest::newRow("a sign as a field")
            << QByteArray(R"({\rtf1 50 {\field{\*\fldinst{\insrsid7 SYMBOL 109 \\f "Symbol" \\s 12}}{\fldrslt\f3\fs24}}g )"
                          R"({\field{\*\fldinst SYMBOL 179 \\f "Symbol"}{\fldrslt\'b3}}{\field{\*\fldinst PAGE}{\fldrslt 2}}})") << "50 μg ≥2";
        QTest::newRow("a bullet of a picture font") << QByteArray("{\\rtf1{\\fonttbl{\\f2\\fcharset2 Wingdings;}}{\\f2 \\'d8} Penicillin}")
            << u8"\uF0D8| Penicillin";
        QTest::newRow("a character set for each font")
            << QByteArray("{\\rtf1\\deff1{\\fonttbl{\\f1\\fcharset186 A;}{\\f2\\fcharset161 A;}{\\f3\\fcharset0 A;}}J\\'e2nis "
                          "\\'cd\\'e7ni\\'f2\\'f0\\f2 \\'ecg\\f3\\'e2}")
            << "Jānis Ķēniņš|μgâ";
        QTest::newRow("raised and lowered") << QByteArray("{\\rtf1 10{{\\*\\updnprop5801}\\up8 9}/L O\\dn6 2\\dn0 .}") << "10|9 raised|/L O|2 lowered|.";
        QTest::newRow("hidden and struck") << QByteArray("{\\rtf1{\\v secret}{\\deleted 5}{\\revised 10} mg\\v a\\v0 .}") << "10 mg.";
        QTest::newRow("a footnote") << QByteArray("{\\rtf1 1 g{\\super\\chftn{\\*\\footnote\\chftn  not with kidney failure}} x 2}") << "1 g|* raised| x 2";
        QTest::newRow("head of the first page") << QByteArray("{\\rtf1{\\headerf Head\\par}{\\footerf Foot\\par}x}") << "x";
        QTest::newRow("hidden destinations") << QByteArray("{\\rtf1{\\*\\generator W;}{\\info{\\title T}}{\\stylesheet{\\s0 Normal;}}x}") << "x";
        QTest::newRow("groups left open") << QByteArray("{\\rtf1{\\b x") << "x bold";
        QTest::newRow("table") << QByteArray("{\\rtf1\\trowd\\cellx100\\cellx200\\pard\\intbl a\\cell b\\cell\\row\\pard z}") << "[a,b]|\nz";
    }
    void rtf()
    {
        QFETCH(QByteArray, rtf);
        QFETCH(QString, items);
        RichDocument document;
        document.LoadRTF(rtf);
        QStringList out;
        for (const RichTable &table : document.Tables())
            out << "[" + table.Table()->cellAt(0, 0).firstCursorPosition().block().text() + ","
                + table.Table()->cellAt(0, 1).firstCursorPosition().block().text() + "]";
        for (const RichItem &item : document.Items())
            if (const RichTextStyle &style = document.Sheet().text[item.style]; !item.text.isEmpty())
                out << (out.isEmpty() || !item.paraStart ? "" : "\n") + item.text + (style.bold ? " bold" : "")
                           + (style.shift > 0 ? " raised" : style.shift < 0 ? " lowered" : "");
        QCOMPARE(out.join("|"), items);
        // What we write, we read.
        RichDocument again;
        again.LoadRTF(document.SaveRTF());
        QCOMPARE(again.toPlainText().trimmed(), document.toPlainText().trimmed());
    }

    // It could name a device, and reading that would never end.
    void aPastedDrawingOpensNoFile()
    {
        QTemporaryDir folder;
        QImage red(20, 10, QImage::Format_RGB32);
        red.fill(Qt::red);
        QVERIFY(red.save(folder.filePath("red.png")));
        const QByteArray drawing = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='20' height='10'>"
                                   "<image xlink:href='" + folder.filePath("red.png").toUtf8() + "' width='20' height='10'/></svg>";
        QFile picture(folder.filePath("red.png"));
        QVERIFY(picture.open(QIODevice::ReadOnly));
        for (const auto &[bytes, text] : {std::pair(drawing, QString("ab")), {picture.readAll(), QString("a") + QChar::ObjectReplacementCharacter + "b"}}) {
            RichDocument document;
            document.LoadRTF("{\\rtf1 a{\\pict\\pngblip " + bytes.toHex() + "}b}");
            QCOMPARE(document.begin().text(), text);
        }
    }

    void theParagraphBeforeATableIsEnded()
    {
        RichDocument document;
        document.Writer().AddText("before");
        document.Writer().AddTable(1, 1).Cell(0, 0).AddText("cell");
        document.Writer().AddText("after");
        const QByteArray rtf = document.SaveRTF();
        QVERIFY2(rtf.contains("before}\\par\n\\trowd") && rtf.count("\\par\n") == 1, rtf);
    }

    void plainTextTellsWhatTheLookSaid()
    {
        TRichView view;
        RichWriter w = view.Writer();
        w.AddText("5 x 10");
        w.AddText("9", rtSuperscript, -1);
        w.AddText("/l, CO", rtText, -1);
        w.AddText("2", rtSubscript, -1);
        const RichTable table = w.AddTable(1, 2);
        table.Cell(0, 0).AddText("Waran", rtStrikeOut);
        table.Cell(0, 1).AddText("Nu ");
        table.Cell(0, 1).AddText("Eliquis", rtEmphasized, -1);
        view.selectAll();
        view.copy();
        QCOMPARE(QApplication::clipboard()->text().simplified(), "5 x 10^9/l, CO2 [crossed out: Waran] Nu Eliquis");
        // A result that stands on a line of its own would begin below the day before its own.
        view.Clear();
        const RichTable results = view.Writer().AddTable(3, 3);
        for (const auto &[row, label, cells] : {std::tuple(0, "Prov", "11/12\t12/12"), {1, "\tCRP", "5\t6\nfastande"}, {2, "Hb", "\t98"}}) {
            results.Cell(row, 0).AddText(label, rtText, label[0] == '\t' ? rpSubKeyword : rpText);
            results.Cell(row, 1).AddText(cells);
            results.Cell(row, 2).AddText("AB");
        }
        view.selectAll();
        view.copy();
        QCOMPARE(QApplication::clipboard()->text().trimmed(), "Prov\t11/12\t12/12\nAB\n  CRP\t5\t6\nfastande\nAB\nHb\t\t98\nAB");
        // So do the rows below those of a keyword. A table of its own has its labels in front.
        results.ClearCell(1, 1);
        results.Cell(1, 1).AddText("5\t6\n7\t8", rtText, rpInfoJournal);
        results.ClearCell(2, 1);
        results.Cell(2, 1).AddText("\tmån\ttis\nFerritin\t12\t15");
        view.selectAll();
        view.copy();
        QCOMPARE(QApplication::clipboard()->text().trimmed(), "Prov\t11/12\t12/12\nAB\n  CRP\t5\t6\n\t7\t8\nAB\nHb\n\tmån\ttis\nFerritin\t12\t15\nAB");
        QTextCursor column = results.Cell(0, 1).End();          // the results alone
        column.movePosition(QTextCursor::StartOfBlock);
        column.setPosition(results.Cell(2, 1).End().position(), QTextCursor::KeepAnchor);
        view.setTextCursor(column);
        view.copy();
        QCOMPARE(QApplication::clipboard()->text().trimmed(), "11/12\t12/12\n5\t6\n7\t8\n\tmån\ttis\nFerritin\t12\t15");
        for (int row = 0; row < results.Rows(); ++row)          // and the place for a picture beside them
            results.ClearCell(row, 2);
        column.setPosition(results.Cell(2, 2).End().position(), QTextCursor::KeepAnchor);
        view.setTextCursor(column);
        view.copy();
        QVERIFY2(QApplication::clipboard()->text().contains("\n5\t6\n7\t8\n"), qPrintable(QApplication::clipboard()->text()));
        view.Clear();
        view.Writer().AddText("Struket");
        view.SetCrossedOut(true);                       // a deleted record
        view.selectAll();
        view.copy();
        QCOMPARE(QApplication::clipboard()->text(), "[crossed out: Struket]");
        QVERIFY(!QApplication::clipboard()->mimeData()->hasFormat("text/rtf"));
    }

    // As a word processor copies it. Its plain text says "Waran 5 mg 2,5 mg".
    void textOfOtherProgramsSaysInFieldsWhatWasSeenThere()
    {
        const QByteArray cells = "\\pard\\intbl ", dose = "\\trowd\\cellx1000\\cellx2000\\cellx3000" + cells;
        const QByteArray rtf =
            "{\\rtf1 Waran {\\strike 5 mg} 2,5 mg{\\v  old}, LPK 11 \\'d7 10{\\super 9}/L\\par\\trowd\\cellx1000\\cellx3000" + cells
            + "\\cell Dos\\cell\\row"
                               + dose + "\\cell morgon\\cell kv\\'e4ll\\cell\\row" + dose + "Waran\\cell\\cell{\\strike 5}\\par 2,5\\cell\\row\\pard Slut}";
        const std::unique_ptr<QPlainTextEdit> memo(ui::MakeField<QPlainTextEdit>("memText"));
        const auto paste = [&](const char *format, const QByteArray &copied) {
            auto *const data = new QMimeData;
            data->setText("plain");
            data->setData(format, copied);
            QApplication::clipboard()->setMimeData(data);
            memo->clear();
            memo->paste();
            return memo->toPlainText();
        };
        QCOMPARE(paste("text/rtf", rtf), "Waran [crossed out: 5 mg] 2,5 mg, LPK 11 × 10^9/L\n\tDos\n\tmorgon\tkväll\nWaran\t\t[crossed out: 5]\n\t\t2,5\nSlut");
        const QByteArray row = "\\trowd\\cellx1000\\cellx3000\\cellx4000" + cells;         // a table in lines, in a cell of another one
        QCOMPARE(paste("text/rtf", "{\\rtf1" + row + "Prov\\cell 11/12\\tab 12/12\\cell AB\\cell\\row" + row
                       + "Hb\\cell\\tab 98\\par 120\\cell AB\\cell\\row}"),
                 "Prov\t11/12\t12/12\tAB\nHb\t\t98\tAB\n\t120");
        QCOMPARE(paste("text/rtf", "{\\rtf1" + dose + "Dos\\par\\itap2 5\\nestcell 10\\nestcell{\\nonesttables\\par}\\cell\\row}"), "Dos\n5\t10\t");
        const QByteArray item = "{\\listtext\\pard\\plain \\'95\\tab}";         // before or behind what tells that it stands in a table
        QCOMPARE(paste("text/rtf", "{\\rtf1\\trowd\\cellx1000\\cellx2000" + item + "\\pard\\intbl 5 mg\\par " + cells + item + "2,5 mg\\cell x\\cell\\row}"),
                 "• 5 mg\tx\n• 2,5 mg");
        QCOMPARE(paste("text/rtf", "{\\rtf1 Alvedon{\\super \\'ae} 5\\enspace 10}"), "Alvedon® 5 10");
        QCOMPARE(paste("text/rtf", "{\\rt"), "plain");
        RichDocument own;
        own.Writer().AddText("rich");
        QCOMPARE(paste("text/rtf", own.SaveRTF()), "plain");
        QCOMPARE(paste("text/html", "<p>Waran <del style='color: red'>5 mg</del> 2,5 mg, LPK 11 × 10<sup>9</sup>/l</p><table><tr style='text-decoration: line-through'>"
                       "<td>Kodein</td><td>25 mg</td></tr><tr><td>Alvedon</td><td>1 g</td></tr></table>"),
                 "Waran [crossed out: 5 mg] 2,5 mg, LPK 11 × 10^9/l\n[crossed out: Kodein\t25 mg]\nAlvedon\t1 g");
        QCOMPARE(paste("text/html", "<p>Alvedon<s><br>Kodein<br></s>Ipren</p>"), "Alvedon\n[crossed out: Kodein]\nIpren");
        QCOMPARE(paste("text/html", QByteArray("<div>").repeated(100000) + "<s>5 mg</s>"), "plain");        // took minutes
        QCOMPARE(paste("text/html", "<p><b>Waran</b> 5 mg</p>"), "plain");
        QCOMPARE(paste("text/plain", "Waran 10\f5 mg"), "Waran 10\n5 mg");
        // A spreadsheet with a filter on the drugs of today.
        auto *const sheet = new QMimeData;
        sheet->setText("plain");
        sheet->setData("application/x-sylk", "ID");
        sheet->setData("text/rtf", "{\\rtf" + dose + "Waran\\cell 10 mg\\cell\\row" + dose + "Waran\\cell 5 mg\\cell 2,5 mg\\cell\\row}");
        sheet->setHtml("<table><tr><td>Waran</td><td><s>5 mg</s></td><td>2,5 mg</td></tr></table>");
        QApplication::clipboard()->setMimeData(sheet);
        memo->clear();
        memo->paste();
        QCOMPARE(memo->toPlainText(), "Waran\t[crossed out: 5 mg]\t2,5 mg");
        const std::unique_ptr<QLineEdit> line(ui::MakeField<QLineEdit>("edtText"));
        QTest::keyClicks(line.get(), "Nu: ");
        line->show();
        QContextMenuEvent press(QContextMenuEvent::Mouse, {}, {});
        QApplication::sendEvent(line.get(), &press);
        QTest::keyClick(QApplication::activePopupWidget(), 'P');
        QCOMPARE(line->text(), "Nu: Waran\t[crossed out: 5 mg]\t2,5 mg");
        QTest::keyClicks(line.get(), ".");
        line->undo();
        line->undo();
        QCOMPARE(line->text(), "Nu: ");
        TZVRichViewEdit note;
        for (QWidget *const field : std::initializer_list<QWidget *>{line.get(), memo->viewport(), note.viewport()}) {
            QDragEnterEvent enter({}, Qt::CopyAction | Qt::MoveAction, QApplication::clipboard()->mimeData(), {}, Qt::ShiftModifier);
            QDropEvent drop({}, Qt::CopyAction | Qt::MoveAction, QApplication::clipboard()->mimeData(), {}, Qt::ShiftModifier);
            QApplication::sendEvent(field, &enter);
            QApplication::sendEvent(field, &drop);
            QVERIFY(drop.isAccepted());
            QCOMPARE(drop.dropAction(), Qt::CopyAction);            // it stays in the record from which it was dragged
        }
        QVERIFY(line->text().contains("[crossed out: 5 mg]"));
        QComboBox dosage;
        AllowTyping(&dosage);
        QTest::keySequence(&dosage, QKeySequence::Paste);
        QCOMPARE(dosage.currentText(), "Waran\t[crossed out: 5 mg]\t2,5 mg");
    }

    void linksAndControls()
    {
        TRichView view;
        view.resize(300, 200);
        view.Writer().AddText("Open", rtLink, rpText, 3, "a;b");
        auto *control = new QLabel("inside");
        control->resize(80, 40);
        view.Writer().AddControl(control, rpText);
        view.Writer().AddText("below", rtText, rpText);
        view.show();
        QSignalSpy jumps(&view, &TRichView::Jump);
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, {15, 12});
        QCOMPARE(jumps.size(), 1);
        QCOMPARE(jumps[0], QVariantList({3, "a;b"}));
        view.activateWindow();
        QTRY_VERIFY(view.hasFocus());
        QTest::keyClick(&view, Qt::Key_Tab);
        QTest::keyClick(&view, Qt::Key_Return);
        QCOMPARE(jumps.size(), 2);
        QCOMPARE(control->parentWidget(), view.viewport());
        QVERIFY(control->isVisible());
        QVERIFY2(control->y() >= 15 && control->y() < 40, qPrintable(QString::number(control->y())));
        view.Clear();
        QVERIFY(view.Document().Controls().isEmpty());
    }

    void aWordWithoutEndGoesOnInTheNextLine()
    {
        const QString note = QString("Smärta i knä. ").repeated(1000);
        QCOMPARE(WithoutEndlessWords(note), note);
        QElapsedTimer time;
        time.start();
        RichDocument document;
        document.Writer().AddText(QString(1'000'000, 'x'));
        document.setTextWidth(600);
        QVERIFY(document.size().height() > 1000);
        const std::unique_ptr<QPlainTextEdit> memo(ui::MakeField<QPlainTextEdit>("memo"));
        memo->setPlainText(QString(1'000'000, 'x'));
        LineUpField(*memo);
        memo->show();
        QCOMPARE(memo->toPlainText().size(), 1'000'000);
        memo->setPlainText(note);
        LineUpField(*memo);
        QCOMPARE(memo->wordWrapMode(), QTextOption::WrapAtWordBoundaryOrAnywhere);
        QVERIFY2(time.elapsed() < 5000, qPrintable(QString::number(time.elapsed())));
    }
};

TEST_CLASS(TestRichDocument)
#include "richdocument.moc"
