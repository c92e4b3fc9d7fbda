#include "core/facade/report.h"
#include "reports/printdialog.h"
#include "shell/reportmanager.h"
#include "tests/support/clinic/opencasebook.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct Desk : OpenCaseBook {
    Desk()
    {
        AddFinding("First entry", DateTime(QDate(2024, 6, 1)));
        AddFinding("Second entry", DateTime(QDate(2024, 6, 2)), true);
        TZVReportManager::AddJournalFieldDefs(rows);
        rows.AddField({"Name", FieldType::String, 100});
        for (Recordset source = findings.GetDataRows(); !source.Eof(); source.Next()) {
            rows.Append();
            rows.Set("Name", source.Text("Name"));
            rows.Post();
            TZVReportManager(&party).FillJournalFields(rows, source);
        }
    }
    int Logged(const char *condition = "1 = 1")
    {
        clinic.store.Begin(false);
        const int count = clinic.store.Value(QString("SELECT COUNT(*) FROM PrintoutLog WHERE ReportName LIKE 'XXXX%' AND %1").arg(condition)).toInt();
        clinic.store.Rollback();
        return count;
    }

    Recordset rows;
};
}

class TestPrinting : public QObject {
    Q_OBJECT

private slots:
    void aListIsPrintedAndLogged()
    {
        Desk desk;
        TestPrinter printer;
        TZVReportManager manager(&desk.party, "XXXX_List1");
        manager.AddMainDataSet("XXXX", desk.rows);
        TestPrinter::Confirm();
        QVERIFY(manager.Execute());
        QCOMPARE(TestPrinter::Faults(manager.NotFound()), QStringList());
        for (const char *text : {"Norra enheten", "Persson, Karl", "19510630-T055", "First entry", "Second entry", "2024-06-01", "Anna Berg, Läkare", "1 (1)"})
            QVERIFY2(printer.text.contains(text), qPrintable(printer.text));
        QCOMPARE(desk.Logged("ReportName = 'XXXX_List1' AND ReportDefName = 'XXXX' AND PatientID = 516 AND JournalTypeID = 7 AND CreatedBy = 100012 AND UnitID = 3"), 1);
        QCOMPARE(desk.rows.RecNo(), 2);         // the module's own row stays
        QCOMPARE(printer.printerName, "Laser");
    }

    void onlyWholePrintsAreLogged()
    {
        Desk desk;
        TestPrinter printer;
        const auto print = [&](const std::function<void(QWidget &)> &answer) {
            TZVReportManager manager(&desk.party, "XXXX_List1");
            manager.AddMainDataSet("XXXX", desk.rows);
            AnswerDialog(answer);
            return manager.Execute();
        };
        Answers answers;
        QVERIFY(print([](QWidget &dialog) {
            Trigger(dialog, "rdbPages");
            Trigger(dialog, "btnOK");           // "No pages entered.", and the dialog stays
            QVERIFY(dialog.isVisible());
            QVERIFY(Type(dialog, "edtPageRange", "1") && Type(dialog, "cbxPrinters", "Label printer"));
            Trigger(dialog, "btnOK");
        }));
        QCOMPARE(answers.texts, QStringList{"No pages entered."});
        QCOMPARE(printer.jobs, 1);
        QCOMPARE(desk.Logged(), 0);
        QVERIFY(!print([](QWidget &dialog) { Trigger(dialog, "btnCancel"); }));
        QVERIFY(!print([](QWidget &dialog) {    // a page that the report does not have
            Type(dialog, "edtPageRange", "7-9");
            Trigger(dialog, "btnOK");
        }));
        QCOMPARE(printer.jobs, 1);
        QVERIFY(print([](QWidget &dialog) {
            Trigger(dialog, "rdbCurrentPage");
            Trigger(dialog, "btnOK");
        }));
        QCOMPARE(desk.Logged(), 1);
        QCOMPARE(printer.printerName, "Label printer");     // the last one is offered again
        QVERIFY(!print([](QWidget &dialog) { dialog.close(); }));
        QCOMPARE(desk.Logged(), 1);
    }

    void theUserChoosesAmongPrintouts()
    {
        Desk desk;
        TestPrinter printer;
        const auto facade = CoReport::CreateRemote("localhost");
        const Ticket admin = desk.clinic.Login("admin");
        Recordset copy = facade->NewReportDef(admin);
        copy.Append();
        copy.Set("ReportName", "XXXX_List1");
        copy.Set("Name", "Kort lista");
        copy.Set("Active", true);
        copy.Set("Template", QVariant(QByteArray("object Report: TppReport; object T: TppBand; object L: TppLabel; Caption = 'Short'; end; end; end")));
        copy.Post();
        facade->SaveReportDef(admin, copy);

        TZVReportManager manager(&desk.party, "XXXX_List1");
        manager.AddMainDataSet("XXXX", desk.rows);
        AnswerDialog([](QWidget &list) {
            TestPrinter::Confirm();
            Trigger(list, "btnPrint");
        });
        QVERIFY(manager.Execute());
        QCOMPARE(printer.text.count("Short"), 2);           // once a row
        QCOMPARE(desk.Logged("ReportDefName = 'Kort lista'"), 1);

        // The same printout again for the next patient, without a question: the card is his, and so is the row in the log.
        TZVReportManager next(&desk.party, "XXXX_List1");
        next.AddMainDataSet("XXXX", desk.rows);
        next.SetKeepLastReport(true);
        next.SetDirectPrint(true);
        next.SetPatientID(PatientID(4711));
        QVERIFY(next.Execute());
        QCOMPARE(printer.jobs, 2);
        QCOMPARE(desk.Logged("ReportDefName = 'Kort lista' AND PatientID = 4711"), 1);
        AnswerDialog([](QWidget &list) { Trigger(list, "btnClose"); });
        next.SetKeepLastReport(false);                      // without a kept printout there is the list
        QVERIFY(!next.Execute());
        QCOMPARE(printer.jobs, 2);
    }

    void whatCannotBePrintedSaysWhy()
    {
        Desk desk;
        Answers answers;
        QVERIFY(!TZVReportManager(&desk.party, "Nothing_List1").Execute());
        QVERIFY(!TZVReportManager(&desk.party).Execute());
        QVERIFY(!TZVReportManager(&desk.party).PrintReportDef(99, "XXXX_List1"));
        TZVReportManager manager(&desk.party, "XXXX_List1");
        manager.AddMainDataSet("", desk.rows);
        const TestPrinter none(QStringList{});
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(!dialog.findChild<QWidget *>("cbxPrinters")->isVisible() && dialog.findChild<QWidget *>("lblNoPrinters")->isVisible());
            Trigger(dialog, "btnOK");
            QVERIFY(dialog.isVisible());
            Trigger(dialog, "btnCancel");
        });
        QVERIFY(!manager.Execute());
        QCOMPARE(answers.texts, (QStringList{"No data in report item", "No printouts defined", "AddMainDataSet: \"DataSet.Name\" not assigned", "No printers installed !"}));
    }

    // The module's options stand in the dialog, change what is printed, and stay the module's.
    void optionsOfTheModule()
    {
        Desk desk;
        TestPrinter printer;
        QCheckBox options("Only the first");
        options.setObjectName("chkFirst");
        connect(&options, &QCheckBox::toggled, this, [&](bool on) {
            desk.rows.SetFilter("Name = 'First entry'");
            desk.rows.SetFiltered(on);
        });
        TZVReportManager manager(&desk.party, "XXXX_List1");
        manager.AddMainDataSet("XXXX", desk.rows);
        manager.SetOwnerFrame(&options);
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(Trigger(dialog, "chkFirst"));
            Trigger(dialog, "btnOK");
        });
        QVERIFY(manager.Execute());
        QVERIFY(printer.text.contains("First entry") && !printer.text.contains("Second entry"));
        QVERIFY(!options.parent());
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(!dialog.findChild<QWidget *>("chkFirst"));
            Trigger(dialog, "btnOK");
        });
        QVERIFY(TZVReportManager(&desk.party, "XXXX_List1").Execute());
    }
};

TEST_CLASS(TestPrinting)
#include "printing.moc"
