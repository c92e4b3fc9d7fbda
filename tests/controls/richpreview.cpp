#include "controls/imagelists.h"
#include "controls/paint.h"
#include "controls/richtext/columns.h"
#include "controls/richtext/richpreview.h"
#include "tests/support/clinic/opencasebook.h"
#include "tests/support/run/run.h"

class TestRichPreview : public QObject {
    Q_OBJECT

    static QStringList Rows(const TfrmPreViewRich &preview)
    {
        QStringList rows;
        const QTextTable *table = preview.GetTable().Table();
        auto text = [&](int row, int column) { return table->cellAt(row, column).firstCursorPosition().block().text(); };
        for (int row = 0; row < table->rows(); ++row)
            rows << text(row, 0) + text(row, 2);
        return rows;
    }

private slots:
    void rowsStandInTheirOrder()
    {
        TfrmPreViewRich preview;
        preview.BeginUpdate();
        preview.SetTextRow(5, "A:", "first");           // no gap
        preview.SetTextRow(1, "B:", "<b>&amp;</b>");
        preview.SetTextRow(0, "A:", "again");
        preview.SetTextRow(2, "", "");
        preview.EndUpdate();
        QCOMPARE(Rows(preview), (QStringList{"A:again", "B:<b>&amp;</b>", ""}));
        preview.BeginUpdate();
        preview.BeginUpdate();
        preview.AddTextRow("C:", "c");
        preview.EndUpdate();
        QCOMPARE(Rows(preview), QStringList{"C:c"});
        preview.GetTable().DeleteRows(0, 1);            // as some owners do
        preview.AddTextRow("D:", "d");
        QCOMPARE(Rows(preview), QStringList{"D:d"});
        preview.BeginUpdate();
        preview.BeginText().AddText("One text");
        preview.EndUpdate();
        QVERIFY(!preview.RichView1->isHidden());
        QCOMPARE(preview.RichView1->toPlainText(), "One text");
        preview.BeginUpdate();
        preview.AddTextRow("E:", "e");
        preview.EndUpdate();
        QCOMPARE(Rows(preview), QStringList{"E:e"});
    }

    void nothingStaysOfAnotherRecord()
    {
        OpenCaseBook book;
        const DataRowID first = book.AddFinding("Hosta", Today(), true), second = book.AddFinding("Feber", Today());
        TfrmDataRowPreViewRich preview;
        auto fill = [&](DataRowID id, const QStringList &texts) {       // no update around it
            preview.SetCaption(texts[0]);
            preview.LoadDataRowInfo(book.findings.GetDataRow(id));
            for (int i = 0; i < texts.size(); ++i)
                preview.SetTextRow(i, "Text:", texts[i]);
        };
        fill(first, {"Hosta", "Torr", "Nattlig"});
        QVERIFY(preview.RichView1->isHidden());
        QTRY_VERIFY(!preview.RichView1->isHidden());
        QCOMPARE(preview.Head->GetColumn(3)->GetCaption(), "Signed");
        fill(second, {"Feber"});
        QTRY_COMPARE(preview.Head->GetColumn(0)->GetCaption(), "Feber");
        QCOMPARE(preview.Head->GetColumn(3)->GetCaption(), "Not signed");
        QCOMPARE(Rows(preview), QStringList{"Text:Feber"});

        preview.SetTextRow(0, "Text:", "late");
        preview.ClearPreview();
        QTest::qWait(5);
        QVERIFY(preview.RichView1->isHidden() && preview.Head->GetColumn(0)->GetCaption().isEmpty());
    }

    void isAsHighAsItsText()
    {
        QScrollArea *strip = ScrollPreview(new TfrmPreViewRich);
        auto *preview = static_cast<TfrmPreViewRich *>(strip->widget());
        strip->resize(500, 100);
        strip->show();
        auto *inner = new TfrmPreViewRich;
        const QPointer<QWidget> innerAlive = inner;
        inner->AddTextRow("Text:", QString("word ").repeated(60));
        preview->BeginUpdate();
        preview->AddTextRow("Text:", QString("word ").repeated(200));
        preview->AddControlRow("Drug:", inner);
        preview->EndUpdate();
        QTest::qWait(10);
        const int wide = preview->height(), innerWide = inner->height();
        QVERIFY(wide > 200 && inner->isVisible() && innerWide > 50);
        QVERIFY(preview->RichView1->Document().size().height() <= preview->RichView1->height());
        strip->resize(300, 100);
        QTest::qWait(10);
        QVERIFY(preview->height() > wide + 50 && inner->height() > innerWide);
        QVERIFY(preview->RichView1->Document().size().height() <= preview->RichView1->height());
        QVERIFY(inner->geometry().bottom() <= preview->RichView1->height());
        preview->GetTable().DeleteRows(1, 1);
        QTRY_VERIFY(!innerAlive);

        // Wider than the strip: it scrolls sideways, and the scroll bar hides no text.
        preview->BeginUpdate();
        const RichTable table = preview->AddTableRow("Table:").AddTable(3, 2);
        table.SetWidths({QTextLength(QTextLength::FixedLength, 300), QTextLength(QTextLength::FixedLength, 300)});
        table.Cell(2, 1).AddText("last");
        preview->EndUpdate();
        QTest::qWait(10);
        QVERIFY(preview->RichView1->horizontalScrollBar()->maximum() > 200);
        QCOMPARE(preview->RichView1->verticalScrollBar()->maximum(), 0);
        delete strip;
    }

    // Rows that wrap would leave their days. A preview without them is as narrow as its place again.
    void rowsOfResultsStayWhole()
    {
        auto *const preview = new TfrmPreViewRich;
        const std::unique_ptr<QScrollArea> area(ScrollPreview(preview));
        area->resize(150, 300);
        area->show();
        for (const QString &text : {QString("\t11/12\t12/12\nErytrocytvolymfraktion\t0,41\t0,39"), QString("Bra")}) {
            preview->BeginUpdate();
            preview->AddTextRow("Comment:", text);
            preview->EndUpdate();
            const bool hasRows = text.contains('\t');
            QTRY_COMPARE(area->horizontalScrollBar()->maximum() > 0, hasRows);
            for (QTextBlock block = preview->RichView1->document()->begin(); block.isValid(); block = block.next())
                QVERIFY(block.layout()->lineCount() == 1);
        }
        QTextDocument hint;
        hint.setHtml(HintText("Hb\t98\t" + QString("Mår bra. ").repeated(30)
                              + "\n\t2026-12-11\t2026-12-12\t2026-12-13\t2026-12-14\t2026-12-15\nHb\t1\t2\t3\t4\t5"));
        hint.setTextWidth(100);
        QVERIFY(hint.size().width() > 200);
        for (QTextBlock block = hint.begin(); block.isValid(); block = block.next())
            QCOMPARE(block.layout()->lineCount() == 1, !block.text().contains("Mår"));
        // The end of a sentence must not lie beyond the edge.
        area->resize(500, 300);
        preview->BeginUpdate();
        preview->AddTextRow("Text:", QString("Mår bra. ").repeated(30) + "Tål inte ibuprofen.\r\n" + QString("\t2026-12-12").repeated(11)
                            + "\r\nHb" + QString("\t128").repeated(11));
        preview->EndUpdate();
        QTRY_COMPARE(area->horizontalScrollBar()->maximum(), 0);
    }

    void namesBelowAKeywordKeepTheirValuesBesideAWideTable()
    {
        const auto width = [](const QString &cell) { return int(cell.size()) * 8; };
        const QStringList copied{"Anamnes\t", "\t2026-01-10\t2026-02-11", "Neutrofila granulocyter\t0,41\t0,39", "Status\tAT gott",
                                 "\tSaturation", "\tPuls\t", "\tTemperatur\t39,5", "Plan\t"};
        QCOMPARE(FoldedTable(copied, 320, width),
                 QStringList({"Anamnes\t", "\t2026-01-10", "Neutrofila granulocyter\t0,41", "Status\tAT gott",
                              "\tSaturation", "\tPuls\t", "\tTemperatur\t39,5", "Plan\t", "\t2026-02-11", "Neutrofila granulocyter\t0,39"}));
        QCOMPARE(FoldedTable(copied, 1000, width), copied);
        // Days stay above their results, also where one has none, a remark stands behind these or hours stand below.
        const QString results = "Neutrofila granulocyter\t0,41", days = "\t2026-01-10\t2026-02-11";
        QCOMPARE(FoldedTable({days, results}, 320, width), QStringList({days, results}));
        for (const QStringList &rows : {QStringList{results + "\t0,39\tefter järn"}, {"\t08:00\t12:00", results + "\t0,39"}})
            QVERIFY(FoldedTable(QStringList(days) + rows, 320, width).filter("2026-01-10")[0].endsWith("2026-01-10"));
        // So do those behind a heading or remark. What follows stands below no day. The next table has days of its own.
        QCOMPARE(FoldedTable({days, "Blod", results + "\t0,39", "", "CRP\t5\t6", "Bra", "Hb\t98", "", days, "Vikt\t70\t71"}, 340, width),
                 QStringList({"\t\t2026-01-10", "Blod", "Neutrofila granulocyter\t\t0,41", "", "CRP\t\t5", "\t\t2026-02-11", "Blod",
                              "Neutrofila granulocyter\t\t0,39", "",
                              "CRP\t\t6", "Bra", "Hb\t98", "", "\t\t2026-01-10", "Vikt\t\t70", "\t\t2026-02-11", "Vikt\t\t71"}));
        // Doses keep their order, and so does what is written right below them.
        QCOMPARE(FoldedTable({"Vecka\t1\t2\t3\t4\t5", "Prednisolon\t40 mg\t30 mg\t20 mg\t10 mg\t5 mg", "Sedan\t2,5 mg", "Bra", "Omeprazol\t20 mg"}, 250, width),
                 QStringList({"Vecka\t1\t2\t3", "Prednisolon\t40 mg\t30 mg\t20 mg", "Vecka\t\t4\t5", "Prednisolon\t\t10 mg\t5 mg",
                              "Sedan\t2,5 mg", "Bra", "Omeprazol\t20 mg"}));
        QCOMPARE(FoldedTable({"Vecka\t1\t2\t3\t4", "Dos\t40 mg\t30 mg\t20 mg\t10 mg", "Vecka\t5\t6", "Dos\t5 mg\t2 mg"}, 200, width),
                 QStringList({"Vecka\t1\t2\t3", "Dos\t40 mg\t30 mg\t20 mg", "Vecka\t\t4", "Dos\t\t10 mg", "Vecka\t5\t6", "Dos\t5 mg\t2 mg"}));
        QCOMPARE(FoldedTable({"\t1/12\t2/12\t3/12\t4/12", "Dos\t40 mg\t30 mg\t20 mg\t10 mg", "", "\t5/12\t6/12", "Dos\t5 mg\t2 mg"}, 200, width),
                 QStringList({"\t1/12\t2/12\t3/12", "Dos\t40 mg\t30 mg\t20 mg", "\t\t4/12", "Dos\t\t10 mg", "", "\t5/12\t6/12", "Dos\t5 mg\t2 mg"}));
        // A long word behind a label of its own takes no room from the results.
        QCOMPARE(FoldedTable({"\t2026-12-11\t2026-12-12\t2026-12-13", "Leukocyter\t4\t5\t6", "Plan\tLaboratorieremiss skickad"}, 320, width),
                 QStringList({"\t2026-12-11\t2026-12-12", "Leukocyter\t4\t5", "\t\t2026-12-13", "Leukocyter\t\t6", "Plan\tLaboratorieremiss skickad"}));
        // Nor do results leave the heading that names them.
        QCOMPARE(FoldedTable({"\t11/12\t12/12\t13/12\t14/12", "Hb\t98\t99\t97\t98", "Blodtryck", "\t120/80\t130/85\t125/80\t140/90"}, 190, width),
                 QStringList({"\t11/12\t12/12", "Hb\t98\t99", "Blodtryck", "\t120/80\t130/85", "\t\t13/12", "Hb\t\t97", "Blodtryck", "\t\t125/80",
                              "\t\t14/12", "Hb\t\t98", "Blodtryck", "\t\t140/90"}));
    }

    void manyRowsAreLaidOutOnce()
    {
        TfrmPreViewRich preview;
        preview.resize(600, 400);
        const std::clock_t start = std::clock();
        preview.BeginUpdate();
        for (int i = 0; i < 200; ++i)               // a lab result
            preview.AddTableRow("Analysis:").AddTable(1, 3).Cell(0, 1).AddText("142 g/l");
        preview.EndUpdate();
        QVERIFY(std::clock() - start < 3 * CLOCKS_PER_SEC);
        QVERIFY(preview.GetTable().Rows() == 200 && preview.height() > 200 * 10);
    }

    void linksCallTheOwner()
    {
        TfrmPreViewRich preview;
        QString jumped;
        preview.OnJump = [&](TRichView *view, int tag, const QString &text) { jumped = QString("%1 %2 %3").arg(view == preview.RichView1).arg(tag).arg(text); };
        preview.BeginUpdate();
        preview.AddTextRow("Plain:", "a");
        preview.AddTextRow("Open:", "b", "miWarning;mcView", 4);
        preview.EndUpdate();
        QWidget window;
        auto *box = new QVBoxLayout(&window);
        auto *button = new QPushButton("Close");
        box->addWidget(&preview);
        box->addWidget(button);
        window.show();
        window.activateWindow();
        preview.RichView1->setFocus();
        QTRY_VERIFY(preview.RichView1->hasFocus());
        QTest::keyClick(preview.RichView1, Qt::Key_Tab);
        QTest::keyClick(preview.RichView1, Qt::Key_Return);
        QCOMPARE(jumped, "1 4 miWarning;mcView");
        QTest::keyClick(preview.RichView1, Qt::Key_Tab);
        QVERIFY(button->hasFocus());
        preview.setParent(nullptr);
    }

    void imageListsAgreeOnTheirNumbers()
    {
        TZVImageModule2 &images = ImageModule2();
        QSet<QString> names;
        for (const auto &[name, list] : images.Lists() + ZVImageModule().Lists()) {
            names << name;
            for (int i = 0; i < list->Count(); ++i)
                QVERIFY2(!list->Get(i).isNull(), qPrintable(name + " " + QString::number(i)));
        }
        QVERIFY(names.contains("Common_Images16") && names.contains("Economy_16"));
        const std::pair<const ImageList *, std::pair<int, const char *>> known[] = {
            {&images.cxModules_16, {7, "signlist"}}, {&images.cxModules_24, {39, "overview"}}, {&images.cxModules_32, {58, "contact"}},
                {&images.cxModules_16, {75, "tracking"}},
            {&images.Common_Images16, {38, "lock"}}, {&images.Common_Images16, {51, "filter"}}, {&images.Common_Images16, {60, "busy"}},
            {&images.cxMain_16, {39, "folderopen"}},
            {&ZVImageModule().Vaccination_Action16, {3, "warning"}}, {&ZVImageModule().WebBrowser_Overview16, {6, "next"}}};
        for (const auto &[list, place] : known)
            QCOMPARE(list->Get(place.first).name(), place.second);

        QAction order(images.cxModules_16.Get(30), "Order"), again(images.cxModules_16.Get(30), "Order"), none;
        int before = 0;
        const int marked = images.SetModuleActionImage(&order, before, miLab);
        QCOMPARE(before, 30);
        QCOMPARE(images.cxModules_32.Count(), marked + 1);
        QCOMPARE(images.SetModuleActionImage(&again, before, miLab), marked);      // in another container
        QCOMPARE(images.SetModuleActionImage(&none, before, miLab), -1);
        QVERIFY(CopyImageToPicture(images.cxModules_24, marked) != CopyImageToPicture(images.cxModules_24, 30));
        QCOMPARE(CopyImageToPicture(images.cxModules_24, 3).size(), QSize(24, 24));
        QVERIFY(CopyImageToPicture(images.cxModules_24, -1).isNull());
    }

    void signStates_data()
    {
        QTest::addColumn<int>("version");
        QTest::addColumn<int>("firstSigned");
        QTest::addColumn<int>("signer");
        QTest::addColumn<int>("image");         // of a draft
        QTest::addColumn<int>("draftImage");
        QTest::newRow("never signed") << 2 << 0 << 0 << 3 << 4;
        QTest::newRow("signed") << 2 << 2 << 7 << 0 << 6;
        QTest::newRow("signed again") << 3 << 2 << 7 << 1 << 5;
        QTest::newRow("changed after signing") << 3 << 2 << 0 << 2 << 5;
        QTest::newRow("older than the first signed version") << 1 << 2 << -1 << 2 << 5;
    }
    void signStates()
    {
        QFETCH(int, version);
        QFETCH(int, firstSigned);
        QFETCH(int, signer);
        QTEST(GetSignStateImageIndex(version, firstSigned, signer, false), "image");
        QTEST(GetSignStateImageIndex(version, firstSigned, signer, true), "draftImage");
    }
};

TEST_CLASS(TestRichPreview)
#include "richpreview.moc"
