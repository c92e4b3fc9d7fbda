#include "reports/preview.h"
#include "reports/printdialog.h"
#include "reports/report.h"
#include "reports/zvline.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class TestReportViewer : public QObject {
    Q_OBJECT

    struct Shown {
        explicit Shown(int pages) : rows(QList<FieldDef>{{"Text", FieldType::Memo}})
        {
            for (int i = 0; i < pages; ++i)
                rows.AddRow({QString("page %1").arg(i + 1)});
            report.mainPipeline = report.AddPipeline(std::make_unique<TppDBPipeline>("MainDataSet", "Order", rows));
            report.LoadTemplate("object Report: TppReport\n  object D: TppBand; NewPage = True; object T: TppDBText; DataField = 'Text'; end; end\nend");
            report.Start();
            window.resize(800, 600);
            window.ZVPreview1->SetReport(&report);
            window.show();
            viewer = window.findChild<TppViewer *>();
        }
        QString Box(const char *name) { return window.findChild<QLineEdit *>(name)->text(); }
        bool Enabled(const char *name) { return window.findChild<QAction *>(name)->isEnabled(); }

        Recordset rows;
        TppReport report;
        TfrmPreviewContainer window{nullptr};
        TppViewer *viewer;
    };

private slots:
    void theRightEdgeOfThePageIsSeen()
    {
        TppReport report;
        for (const char *paper : {"PaperWidth = 210", "PaperWidth = 297"}) {
            report.LoadTemplate("object Report: TppReport; Units = utMillimeters; " + QByteArray(paper) + "; end");
            TfrmPreviewContainer window(nullptr);
            window.ZVPreview1->SetReport(&report);
            window.show();
            QVERIFY(window.findChild<TppViewer *>()->horizontalScrollBar()->maximum() < 10 * window.logicalDpiX() / 25.4 + 12);
            QVERIFY(window.findChild<QWidget *>("btnHelp")->isVisible());
        }
    }

    void thePrintDialogPreviewsWhateverIsPrinted()
    {
        struct Blank : TppProducer {
            void Start() override { pages = 2; }
            int PageCount() override { return pages; }
            Page GetPage(int) override { return {}; }
            int pages = 0;
        } blank;
        TZVppPrintDialog dialog(blank);
        int shown = 0;
        AnswerDialog([&](QWidget &preview) {
            shown = preview.findChild<TppViewer *>()->GetPageCount();
            preview.close();
        });
        dialog.findChild<QWidget *>("btnPrev")->setFocus();
        QVERIFY(Trigger(dialog, "btnPrev"));
        QCOMPARE(shown, 2);
        QCOMPARE(dialog.focusWidget(), dialog.OKButton());

        // A file is not replaced unasked.
        QTemporaryFile file(QDir::tempPath() + "/XXXXXX.pdf");
        QVERIFY(file.open());
        blank.allowPrintToFile = true;
        TZVppPrintDialog toFile(blank);
        QVERIFY(Trigger(toFile, "cbxPrintToFile") && Type(toFile, "edtPrintToFileName", file.fileName()));
        Answers answers{mrNo, mrYes};
        for (const QString &chosen : {QString(), file.fileName()}) {
            QVERIFY(Trigger(toFile, "btnOK"));
            QCOMPARE(blank.fileName, chosen);
        }
    }

    void pagesAndZoomByButtonsAndKeys()
    {
        Shown shown(5);
        QCOMPARE(shown.Box("edtPageNo"), " 1");
        QCOMPARE(shown.Box("edtPercent"), " 100 %");
        QVERIFY(!shown.Enabled("tbnFirst") && !shown.Enabled("tbnPrevious") && shown.Enabled("tbnNext") && shown.Enabled("tbnLast"));
        const auto key = [&](int key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(shown.viewer, Qt::Key(key), modifiers); };
        const std::tuple<int, Qt::KeyboardModifiers, int> pages[] = {
            {Qt::Key_Return, {}, 2}, {Qt::Key_Return, Qt::ControlModifier | Qt::ShiftModifier, 3}, {Qt::Key_Return, Qt::ControlModifier, 5},
                {Qt::Key_Return, {}, 5},
            {Qt::Key_Backspace, {}, 4}, {Qt::Key_Enter, Qt::KeypadModifier, 5}, {Qt::Key_Backspace, Qt::ControlModifier, 1}, {Qt::Key_Backspace, {}, 1}};
        for (const auto &[pressed, modifiers, page] : pages) {
            key(pressed, modifiers);
            QCOMPARE(shown.viewer->GetPageNo(), page);
        }
        QVERIFY(Trigger(shown.window, "tbnLast"));
        QCOMPARE(shown.report.currentPage, 5);
        QVERIFY(shown.Enabled("tbnFirst") && !shown.Enabled("tbnNext") && !shown.Enabled("tbnLast"));

        key(Qt::Key_Plus, Qt::KeypadModifier);
        QCOMPARE(shown.Box("edtPercent"), " 110 %");
        QVERIFY(Trigger(shown.window, "tbnZoomIn"));        // it zooms out
        QCOMPARE(shown.Box("edtPercent"), " 100 %");
        for (int i = 0; i < 20; ++i)
            shown.viewer->ZoomIn();
        QCOMPARE(shown.viewer->GetCalculatedZoom(), 250);
        for (int i = 0; i < 30; ++i)
            shown.viewer->ZoomOut();
        QCOMPARE(shown.viewer->GetCalculatedZoom(), 25);
        key(Qt::Key_H);
        const int whole = shown.viewer->GetCalculatedZoom();
        QVERIFY(whole > 25 && whole < 80);
        key(Qt::Key_Plus);                                  // the fitted size is where the next step begins
        QCOMPARE(shown.viewer->GetCalculatedZoom(), whole + 10);
        key(Qt::Key_B);
        QVERIFY(shown.viewer->GetCalculatedZoom() > whole);
        QVERIFY(shown.viewer->horizontalScrollBar()->maximum() == 0);
        key(Qt::Key_S);
        QCOMPARE(shown.viewer->GetCalculatedZoom(), 100);
        key(Qt::Key_Down);
        QVERIFY(shown.viewer->verticalScrollBar()->value() > 0);
        key(Qt::Key_Escape);
        QVERIFY(!shown.window.isVisible());
    }

    void onePageHasNoOther()
    {
        Shown shown(1);
        for (const char *name : {"tbnFirst", "tbnPrevious", "tbnNext", "tbnLast"})
            QVERIFY2(!shown.Enabled(name), name);
    }

    void linesOfForms()
    {
        TZVLine line;
        line.resize(5, 5);
        line.SetStyle(TppLine::lsDouble);
        QImage image = line.grab().toImage();
        QString rows;
        for (int y = 0; y < 5; ++y)
            rows += image.pixelColor(2, y) == QColor(Qt::black) ? 'x' : '.';
        QCOMPARE(rows, "x.x..");
    }
};

TEST_CLASS(TestReportViewer)
#include "reportviewer.moc"
