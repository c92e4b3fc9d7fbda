#include "tests/support/print/testprinter.h"
#include "tests/support/window/window.h"
#include <QTest>

TestPrinter::TestPrinter(const QStringList &names)
{
    const auto print = [this](const TppPrinterSetup &setup, const std::vector<Page> &printed) {
        text.clear();
        words.clear();
        for (const Page &page : printed) {
            text += page.Text();
            for (const auto &item : page.items)
                if (const auto *line = std::get_if<PageText>(&item))
                    words += line->text + ' ';
        }
        words = words.simplified();
        // It would tell a parent, a school or an employer that the patient hides something.
        static const QRegularExpression isPrivate("\\bprivate\\b", QRegularExpression::CaseInsensitiveOption);
        if (!words.contains("For the clinic") && words.contains(isPrivate))
            QTest::qFail(qPrintable("Paper that is not for the clinic alone says what is private: " + words), __FILE__, __LINE__);
        printerName = setup.printerName;
        pages = int(printed.size());
        KeepPictures(QString("%1-%2").arg(QTest::currentTestFunction()).arg(++jobs), printed);
    };
    const auto mayPrint = [this](const QStringList &faults, const QStringList &cut) {
        if (askUser)
            return before_.mayPrint(faults, cut);
        QTest::qFail(qPrintable(MissingText(faults, cut)), __FILE__, __LINE__);
        return true;
    };
    Printers() = {[=] { return names; }, [=] { return names.value(0); }, print, mayPrint};
}

TestPrinter::~TestPrinter()
{
    Printers() = before_;
}

void TestPrinter::Confirm()
{
    AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
}

void KeepPictures(const QString &name, const std::vector<Page> &pages)
{
    const QString folder = qEnvironmentVariable("ZRK_PRINTOUTS");
    if (folder.isEmpty() || !QDir().mkpath(folder))
        return;
    for (size_t i = 0; i < std::min<size_t>(pages.size(), 3); ++i) {
        QImage picture((pages[i].size / unitsPerPixel).toSize(), QImage::Format_RGB32);
        picture.fill(Qt::white);
        QPainter painter(&picture);
        painter.scale(1 / unitsPerPixel, 1 / unitsPerPixel);
        pages[i].Paint(painter);
        picture.save(QString("%1/%2-%3.png").arg(folder, name).arg(i + 1));
    }
}
