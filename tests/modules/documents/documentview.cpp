#include "controls/fields/monthcalendar.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/base/ansi.h"
#include "frames/docwatch.h"
#include "modules/documents/docform.h"
#include "modules/documents/docframes.h"
#include "modules/documents/document_overview.h"
#include "modules/documents/document_view.h"
#include "reports/viewer.h"
#include "tests/modules/planner/chooseversion.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct Desk : CaseBooks {
    explicit Desk(int patient = 515) { Show(patient); }
    void View(int id, const QString &parameters = {})
    {
        view = Open<TfrmDocumentView>(QString("miDocument;mcView;vsView:%1:%2").arg(id).arg(parameters));
        tree = view->findChild<TZVTreeList *>("cxTLDoc");
    }
    void Choose(const QString &node) const { tree->SetSelectedRow(tree->FindRow(0, node)); }
    template<class Frame> Frame *Shown() const
    {
        for (Frame *const frame : view->findChildren<Frame *>())
            if (frame->isVisible())
                return frame;
        return nullptr;
    }
    QString Header() const { return Shown<TfrViewheader>()->PreView->RichView1->toPlainText().simplified(); }
    std::unique_ptr<TFormInput> Form(int id, const QString &values = {})
    {
        auto form = std::make_unique<TFormInput>(&window, active->GetParty());
        form->DocumentInfo = PrepareDocumentPrintDataSet();
        form->resize(900, 600);
        form->show();
        return form->LoadForm(id, values) ? std::move(form) : nullptr;
    }

    TfrmDocumentView *view = nullptr;
    TZVTreeList *tree = nullptr;
};
}

class TestDocumentView : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVDocumentData>(); }

    void anAnswerShowsBelowItsQuestionAndEachPartPrints()
    {
        Desk desk;
        TestPrinter printer;
        desk.Open<TfrmDocumentOverView>("miDocument;mcOverView;-1:");
        desk.View(903);
        QCOMPARE(desk.tree->GetRow(0)->GetText(0) + '|' + desk.tree->GetFocusedRow()->GetText(0), "Fråga om EKG|Svar om EKG");
        desk.Choose("Fråga om EKG");
        desk.View(903);                 // asked for again
        QCOMPARE(desk.tree->GetFocusedRow()->GetText(0), "Svar om EKG");
        QTest::keyClick(desk.window.focusWidget(), Qt::Key_Down);
        QVERIFY(desk.Shown<TZVDocFile>());
        const auto print = [&](const char *node) {
            desk.Choose(node);
            TestPrinter::Confirm();
            desk.view->Print();
            return printer.words;
        };
        QVERIFY2(print("Fråga om EKG").contains("From: Jane Smyth, Överläkare, City Clinic Centralplan 1 111 11 Norrstad "
                                                "Attachments Fråga To be Confirmed, Answered"), qPrintable(printer.words));
        QVERIFY2(print("Fråga").contains("Patienten söker hos oss för hjärtklappning."), qPrintable(printer.words));
        QVERIFY(desk.Shown<TZVDocText>()->memText->isReadOnly() && !Trigger(*desk.view, "btnWatch"));
        // The writer's columns, with tabs of the editor and with blanks.
        TZVDocText &text = *desk.Shown<TZVDocText>();
        text.findChild<QCheckBox *>("cbxMono")->setChecked(true);
        text.memText->setPlainText("Prov\t\t11/12\t12/12\nErytrocytvolym\t0,41\t0,39\nHb\t\t\t128\nPK                           1,1");
        TestPrinter::Confirm();
        desk.view->Print();
        const auto place = [&](const QString &words) { return printer.text.indexOf(words) - printer.text.lastIndexOf('\n', printer.text.indexOf(words)); };
        QCOMPARE(place("0,41"), place("11/12"));
        QCOMPARE(place("128"), place("12/12"));
        print("EKG-svar");
        QVERIFY(desk.Shown<TZVDocFile>() && printer.jobs == 4 && printer.pages == 1);

        desk.Choose("Fråga");
        QVERIFY(Trigger(*desk.view, "btnSign"));
        QVERIFY(desk.clinic.Load(80, DataRowID(902)).Int("SignedBy") && !desk.clinic.Load(80, DataRowID(903)).Int("SignedBy"));
    }

    void aCommandCanNameTheAttachment()
    {
        Desk desk;
        TestPrinter printer;
        Recordset attachments = Ask(&IDocument::GetDocumentInfo, DataRowID(901))[1];
        attachments.Last();
        desk.View(901, "AId|" + attachments.Text("DocAttachmentID"));
        QVERIFY(desk.Shown<TZVDocImage>());
        TestPrinter::Confirm();
        desk.view->Print();
        QVERIFY2(printer.pages == 1 && printer.words.contains("Attachment Knä 2"), qPrintable(printer.words));
    }

    void eachSheetTellsNameAndVersion()
    {
        Desk desk;
        TestPrinter printer;
        desk.clinic.Run("UPDATE DocumentContent SET Attachment = ? WHERE ContentID = 903", {QByteArray("Rad\r\n").repeated(90)});
        DocumentRows rows = Ask(&IDocument::GetDocument, DataRowID(902));
        rows.document.Set("Comment", "Ny");
        rows.document.Post();
        Ask(&IDocument::SaveDocument, rows.document, rows.attachments, rows.address, rows.person);
        desk.View(902);
        for (const int version : {2, 1}) {
            desk.Choose("Fråga om EKG");
            ChooseVersion(*desk.view, version);
            desk.Choose("Fråga");
            TestPrinter::Confirm();
            desk.view->Print();
            QCOMPARE(printer.words.count("Version 1 of 2"), version == 1 ? printer.pages : 0);
            QVERIFY2(printer.pages > 1 && printer.words.count("Name Fråga om EKG") == printer.pages, qPrintable(printer.words));
        }

        // A colleague corrects it while it is being read here.
        ChooseVersion(*desk.view, 2);
        desk.Choose("Fråga");
        rows = Ask(&IDocument::GetDocument, DataRowID(902));
        rows.document.Set("Comment", "Nyare");
        rows.document.Post();
        Ask(&IDocument::SaveDocument, rows.document, rows.attachments, rows.address, rows.person);
        TestPrinter::Confirm();
        desk.view->Print();
        QCOMPARE(printer.words.count("Version 2 of 3"), printer.pages);

        // Another one is deleted while it is being read.
        desk.View(901);
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 901");
        TestPrinter::Confirm();
        desk.view->Print();
        QVERIFY2(printer.words.contains("Deleted"), qPrintable(printer.words));
    }

    // What the clinic sends looks like a letter: the system's own words stand only on what it has received, and on its notes.
    void aLetterLooksLikeOne()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DocumentContent SET Attachment = ? WHERE ContentID = 903", {QByteArray("Bästa kollega\r\n") + QByteArray("Rad\r\n").repeated(90)});
        const auto printed = [&desk](const char *direction) {
            desk.clinic.Run("UPDATE Document SET Direction = ? WHERE DataRowID = 902", {direction});
            desk.View(902);
            desk.Choose("Fråga");
            TestPrinter printer;
            TestPrinter::Confirm();
            desk.view->Print();
            return std::pair(printer.words, printer.pages);
        };
        const auto [letter, pages] = printed("O");
        static const QRegularExpression order("^Norra enheten .* Norra vägen 3 .* City Clinic Centralplan 1 111 11 Norrstad \\d{4}-\\d\\d-\\d\\d "
                                              "Bästa kollega Rad .* Rad Responsible: Anna Berg, Läkare. Not signed$");
        QVERIFY2(letter.contains(order) && !letter.contains("Document") && !letter.contains("Fråga"), qPrintable(letter));
        QVERIFY(pages > 1 && letter.count("Nilsson, Maria") == pages);
        for (const char *const direction : {"I", "N"}) {
            const QString paper = printed(direction).first;
            QVERIFY2(paper.contains("Document") && paper.contains("Sign Not signed") && paper.contains("Attachment Fråga"), qPrintable(paper));
        }
    }

    void whoseAPdfIsStandsAboveItsLetterhead()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DataRowVersion SET Draft = 1 WHERE DataRowID = 903");
        desk.View(903);
        desk.Choose("EKG-svar");
        const TestPrinter printer;
        std::vector<Page> pages;
        Printers().print = [&](const TppPrinterSetup &, const std::vector<Page> &printed) { pages = printed; };
        TestPrinter::Confirm();
        desk.view->Print();
        QCOMPARE(pages.size(), 1);
        const auto &image = std::get<PageImage>(pages[0].items.at(0));
        const auto &mark = std::get<PageText>(pages[0].items.at(1));
        QCOMPARE(mark.text, "Draft   Nilsson, Maria   19940107-T066");
        QVERIFY(image.place.top() > mark.at.y() + 2 * unitsPerPoint && QRectF({}, pages[0].size).contains(image.place));
        QVERIFY(std::abs(image.place.width() / image.place.height() - pages[0].size.width() / pages[0].size.height()) < 1e-6);
    }

    void trackingKeepsWhoIsNoLongerOffered()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DocWatch SET UserID = 18 WHERE DataRowID = 904");
        desk.View(904);
        AnswerDialog([](QWidget &dialog) { Type(dialog, "memWComm", "Ring"), Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*desk.view, "btnWatch"));
        QVERIFY2(desk.Header().contains(QRegularExpression("Tracking: by Olof Ström from \\S+ due \\S+ Ring")), qPrintable(desk.Header()));
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.view->Print();
        QVERIFY2(printer.words.contains(QRegularExpression("Tracking .*Ring")), qPrintable(printer.words));
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "cbxWatch"), Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*desk.view, "btnWatch"));
        QVERIFY(!desk.Header().contains("Tracking:"));
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "cbxWatch"), Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*desk.view, "btnWatch"));
        QCOMPARE(desk.clinic.Value("SELECT UserID FROM DocWatch WHERE DataRowID = 904").toInt(), 12);

        const Answers answers{mrYes};       // cancel without saving, as somebody else was faster
        AnswerDialog([&](QWidget &dialog) {
            desk.clinic.Run("UPDATE DocWatch SET Comment = 'Ringt i dag' WHERE DataRowID = 904");
            Type(dialog, "memWComm", "Ring");
            Trigger(dialog, "btnOK");
            Trigger(dialog, "btnCancel");
        });
        QVERIFY(Trigger(*desk.view, "btnWatch"));
        QCOMPARE(desk.clinic.Value("SELECT Comment FROM DocWatch WHERE DataRowID = 904"), "Ringt i dag");
    }

    void textsKeepTheirLetters_data()
    {
        QTest::addColumn<QByteArray>("read");
        QTest::addColumn<QByteArray>("stored");
        QTest::newRow("code page") << QByteArray("S\xE5r\xA0\r\n\r\n") << QByteArray("\xEF\xBB\xBFSår\xC2\xA0\r\n\r\n");
        QTest::newRow("a file of this system") << QByteArray("Sår\nett") << QByteArray("\xEF\xBB\xBFSår\r\nett\r\n");
        QTest::newRow("outside the code page") << QByteArray("Jānis\r\n") << QByteArray("\xEF\xBB\xBFJānis\r\n");
    }
    void textsKeepTheirLetters()
    {
        QFETCH(QByteArray, read);
        QFETCH(QByteArray, stored);
        SetAnsiCodePage(AnsiCodePageOf(QLocale::Swedish));
        TZVDocText text(nullptr);
        text.LoadFromStreamWithData(read, " mon ");
        QVERIFY(text.FillsWorkspace() && !text.IsModified());
        QCOMPARE(text.SaveToStream(), stored);
        text.LoadFromStream(stored);
        QCOMPARE(text.SaveToStream(), stored);
    }

    void aFormIsFilledStoredAndShownAgain()
    {
        Desk desk(516);
        TestPrinter printer;
        Answers answers;
        QVERIFY(!desk.Form(77));
        auto form = desk.Form(901);
        QCOMPARE(form->findChild<QTabWidget *>()->count(), 2);
        auto *const picker = form->findChild<TZVDiagnosPicker *>();
        QCOMPARE(std::ranges::count(picker->Items(), TPatDiaRec::Diagnosis, &TPatDiaRec::kind), 5 + 1);
        QTest::keyClick(picker, Qt::Key_Down);
        QCOMPARE(picker->currentText(), "");            // the heading of the chronic ones
        QTest::keyClick(picker, Qt::Key_Down);
        const QString diagnosis = picker->currentText();
        auto *const memo = form->findChild<TZVFixMemo *>();
        memo->insertPlainText("1\n2\n3\n4");
        QCOMPARE(answers.texts, QStringList());
        QTest::keyClick(memo, Qt::Key_Return);
        QCOMPARE(memo->toPlainText() + answers.texts.join(""), "1\n2\n3\n4All of the text does not fit into the memo");
        memo->insertPlainText("\n5");
        QVERIFY(memo->toPlainText() == "1\n2\n3\n4" && answers.texts.size() == 2);
        // A full one that is corrected keeps its end.
        memo->moveCursor(QTextCursor::Start);
        QTest::keyClicks(memo, "x");
        QTest::keyClick(memo, Qt::Key_Return);
        memo->insertPlainText("a\nb\n");
        QTest::keyClicks(memo, "y");
        QCOMPARE(memo->toPlainText(), "xy1\n2\n3\n4");
        memo->moveCursor(QTextCursor::Start);
        memo->moveCursor(QTextCursor::EndOfLine, QTextCursor::KeepAnchor);
        memo->insertPlainText("1\n2");
        QCOMPARE(memo->toPlainText(), "xy1\n2\n3\n4");
        memo->insertPlainText("1");
        QCOMPARE(answers.texts.size(), 5);
        form->findChild<QLineEdit *>("Purpose")->setText("Körkort <B>");
        form->findChild<TZVDropDownMonthCalendar *>("Day")->SetDate(DateTime(QDate(2024, 6, 12)));
        QVERIFY(!form->findChild<QCheckBox *>("Known")->isChecked());        // only the doctor has seen the patient's card
        form->findChild<QPlainTextEdit *>("More")->setPlainText("Glasögon");
        TestPrinter::Confirm();
        form->Print();
        QVERIFY2(printer.pages == 2 && printer.words.contains("Körkort <B>") && printer.words.contains("Glasögon"), qPrintable(printer.words));
        QCOMPARE(desk.clinic.Value("SELECT ReportDefName FROM PrintoutLog WHERE PatientID = 516 AND ReportName = 'Document_Form'").toString(), "Hälsointyg");
        QString values, again;
        const QByteArray content = form->SaveToStreamWithData(values);
        QVERIFY2(values.contains("<Name>Legitimerad</Name><Value>False</Value>") && values.contains("2024-06-12T00:00:00.000")
                 && values.contains("<ReportPage><Data><Name>Övrigt"), qPrintable(values));

        form = desk.Form(901, values);
        QCOMPARE(form->findChild<TZVDiagnosPicker *>()->currentText(), diagnosis);
        form->SaveToStreamWithData(again);
        QCOMPARE(again, values);
        form->findChild<TZVDropDownMonthCalendar *>("Day")->Clear();
        TestPrinter::Confirm();
        form->Print();
        form->SaveToStreamWithData(again);
        QVERIFY(!again.contains("06-12") && !printer.words.contains("06-12"));
        form = desk.Form(901, QString(values).replace("4</Value>", "4\n5\n6</Value>"));
        QVERIFY(form->findChild<TZVFixMemo *>()->toPlainText().endsWith("5\n6"));

        QString prepared = desk.clinic.Value("SELECT Form FROM DocForm WHERE DocFormID = 901").toString();
        desk.clinic.Run("UPDATE DocForm SET Form = ?", {prepared.replace("UserName = 'Övrigt'", "UserName = 'Övrigt'; Lines = 'Fullt frisk'").toUtf8()});
        form = desk.Form(901);
        QCOMPARE(form->findChild<QPlainTextEdit *>("More")->toPlainText(), "Fullt frisk");
        form->findChild<QPlainTextEdit *>("More")->clear();
        form->SaveToStreamWithData(again);
        form = desk.Form(901, again);
        QCOMPARE(form->findChild<QPlainTextEdit *>("More")->toPlainText(), "");

        TDocViewFrm stored(&desk.window, desk.active->GetParty(), "Hälsointyg");
        stored.LoadFromStream(content);
        QCOMPARE(stored.findChild<TppViewer *>()->GetPageCount(), 2);
        TestPrinter::Confirm();
        stored.Print();
        QVERIFY(printer.text.contains("06-12"));
        stored.DocumentInfo = Recordset(QList<FieldDef>{{"RecordState", FieldType::Memo}});
        stored.DocumentInfo.AddRow({"Deleted, Version 1 of 2"});
        stored.DocumentInfo.First();
        TestPrinter::Confirm();
        stored.Print();
        QCOMPARE(printer.words.count("Deleted, Version 1 of 2"), 2);
        TDocViewFrm foreign(&desk.window, nullptr, {});
        foreign.LoadFromStream("another program's pages");
        QVERIFY(!foreign.findChild<QLabel *>("lblUnreadable")->isHidden());
    }
};

TEST_CLASS(TestDocumentView)
#include "documentview.moc"
