#pragma once
#include "reports/producer.h"

// Stands in for the printers of the computer and keeps what is printed:
//     TestPrinter printer;
//     printer.Confirm();                                  // the print dialog that comes next
//     manager.Execute();
//     QVERIFY(printer.text.contains("Penicillin"));
// A text that is cut, or a field or formula of the template that does not work, fails the test and is named; so does the word "private" on paper that is
// not "For the clinic".
class TestPrinter {
public:
    explicit TestPrinter(const QStringList &names = {"Laser", "Label printer"});
    ~TestPrinter();
    Q_DISABLE_COPY_MOVE(TestPrinter)

    QString text;                       // of all pages of the last print
    QString words;                      // the same in the order of the template, with single blanks: a text that wraps is found whole
    QString printerName;                // where they went
    int jobs = 0, pages = 0;

    bool askUser = false;               // about what would be missing, as the program does, in place of failing

    static void Confirm();              // OK in the next dialog

private:
    const PrinterDoor before_ = Printers();
};

// With ZRK_PRINTOUTS=folder, the first pages become pictures there: NAME-1.png. Every print of a TestPrinter does, named after its test.
void KeepPictures(const QString &name, const std::vector<Page> &pages);
