#include "tests/support/print/testprinter.h"
#include "tests/support/window/window.h"

TestPrinter::TestPrinter(const QStringList &names)
{
    Printers() = {[=] { return names; }, [=] { return names.value(0); }, [this](const TppPrinterSetup &setup, const std::vector<Page> &printed) {
                      text.clear();
                      for (const Page &page : printed)
                          text += page.Text();
                      printerName = setup.printerName;
                      pages = int(printed.size());
                      ++jobs;
                  }};
}

TestPrinter::~TestPrinter()
{
    Printers() = before_;
}

void TestPrinter::Confirm()
{
    AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
}

QStringList TestPrinter::Faults(const QStringList &notFound)
{
    static const QRegularExpression standard("^pipeline (Patient|ActivePatientAddr|Careliable|User|Unit|Address)(Codes|Warnings|Attentions|SchoolAttendance|SchoolAttendanceTeachers)?$");
    QStringList faults = notFound;
    faults.removeIf([](const QString &one) { return standard.match(one).hasMatch(); });
    return faults;
}
