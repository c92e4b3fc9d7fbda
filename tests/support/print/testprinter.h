#pragma once
#include "reports/producer.h"

// Stands in for the printers of the computer and keeps what is printed:
//     TestPrinter printer;
//     printer.Confirm();                                  // the print dialog that comes next
//     manager.Execute();
//     QVERIFY(printer.text.contains("Penicillin"));
//     QCOMPARE(TestPrinter::Faults(manager.NotFound()), QStringList());
class TestPrinter {
public:
    explicit TestPrinter(const QStringList &names = {"Laser", "Label printer"});
    ~TestPrinter();
    Q_DISABLE_COPY_MOVE(TestPrinter)

    QString text;                       // of all pages of the last print
    QString printerName;                // where they went
    int jobs = 0, pages = 0;

    static void Confirm();              // OK in the next dialog
    // What a template asks for in vain. Standard rows that this run did not have are no fault.
    static QStringList Faults(const QStringList &notFound);

private:
    const PrinterDoor before_ = Printers();
};
