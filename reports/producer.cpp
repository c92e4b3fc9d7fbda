#include "reports/producer.h"
#include "controls/outside.h"
#include "core/base/msgdialogs.h"
#include "core/base/savefile.h"
#include "core/session/framedata.h"
#include "reports/pagefile.h"
#include "reports/printdialog.h"
#include <QPrinter>
#include <QPrinterInfo>

namespace {
LastPrint lastPrint;

QString Text(const char *text)
{
    return QCoreApplication::translate("TppProducer", text);
}

void Check(bool fine)
{
    if (!fine)
        throw Error(Text("The printer does not take the pages."));
}

// Qt hands the pages over without looking whether the queue takes them.
void CheckHandedOver()
{
    QLibrary cups("cups", 2);           // the one that Qt has loaded
    const auto lastError = reinterpret_cast<int (*)()>(cups.resolve("cupsLastError"));
    const auto reason = reinterpret_cast<const char *(*)()>(cups.resolve("cupsLastErrorString"));
    constexpr int firstFailure = 0x100;
    if (lastError && reason && lastError() >= firstFailure)
        throw Error(Text("The printer does not take the pages.") + ' ' + QString::fromUtf8(reason()));
}

// There Qt keeps the pages until then, and hands over what is left of them when it is full.
void CheckRoom()
{
    constexpr qint64 ofManyPages = 32 << 20;
    if (const QStorageInfo folder(QDir::tempPath()); folder.isValid() && folder.bytesAvailable() < ofManyPages)
        throw Error(Text("The folder for temporary files is full: %1").arg(folder.rootPath()));
}

// Qt takes every size, also one that the printer does not have and would cut.
bool HasPaper(const QPrinterInfo &printer, const QSizeF &points)
{
    constexpr double tolerance = 3;                 // between the names that two printers have for A4
    const auto fits = [&](const QPageSize &size) {
        const QSizeF difference = size.size(QPageSize::Point) - points;
        return std::max(std::abs(difference.width()), std::abs(difference.height())) <= tolerance;
    };
    const QSizeF least = printer.minimumPhysicalPageSize().size(QPageSize::Point), most = printer.maximumPhysicalPageSize().size(QPageSize::Point);
    const QList<QPageSize> sizes = printer.supportedPageSizes();
    return sizes.isEmpty() || std::ranges::any_of(sizes, fits)      // a file, and a queue without a driver, tell none
           || (printer.supportsCustomPageSizes() && points.expandedTo(least) == points && points.boundedTo(most) == points);
}

void PrintOnPaper(const TppPrinterSetup &setup, const std::vector<Page> &pages)
{
    const WaitCursor wait;
    AskPrinters(&QPrinterInfo::defaultPrinterName);
    const bool asChosen = bool(setup.printer);      // paper that the user has chosen himself: pages are made to fit
    const std::shared_ptr<QPrinter> printer = asChosen ? setup.printer : OpenPrinter(setup.printerName);
    if (!printer->isValid())
        throw Error(Text("No printers installed !"));
    const bool isOnPaper = printer->outputFormat() == QPrinter::NativeFormat;
    if (isOnPaper)
        CheckRoom();
    printer->setDocName(setup.jobName.isEmpty() ? QGuiApplication::applicationDisplayName() : setup.jobName);
    printer->setCollateCopies(setup.collation);
    const int copies = std::max(1, setup.copies);
    printer->setCopyCount(copies);
    const int rounds = printer->supportsMultipleCopies() ? 1 : copies;
    const QPrinterInfo info = isOnPaper ? QPrinterInfo(*printer) : QPrinterInfo();
    QPainter painter;
    for (int i = 0; i < int(pages.size()) * rounds; ++i) {
        const Page &page = pages[i % pages.size()];
        if (!asChosen) {
            const bool wide = page.size.width() > page.size.height();
            const QSizeF upright = (wide ? page.size.transposed() : page.size) / unitsPerPoint;
            const QPageSize wanted(upright, QPageSize::Point, {}, QPageSize::FuzzyMatch);
            Check(printer->setPageSize(HasPaper(info, upright) ? wanted : info.defaultPageSize())
                  && printer->setPageOrientation(wide ? QPageLayout::Landscape : QPageLayout::Portrait));
        }
        Check(painter.isActive() ? printer->newPage() : painter.begin(printer.get()));      // it only answers false when it cannot be opened
        const QRectF paper = printer->paperRect(QPrinter::DevicePixel);
        const double toFit = std::min(paper.width() / page.size.width(), paper.height() / page.size.height()), asDrawn = printer->resolution() / unitsPerInch;
        const double scale = asChosen || toFit < asDrawn * 0.99 ? toFit : asDrawn;
        painter.save();
        painter.scale(scale, scale);
        page.Paint(painter);
        painter.restore();
        Check(printer->printerState() != QPrinter::Error);
    }
    Check(painter.end());
    if (isOnPaper)
        CheckHandedOver();
}
}

const LastPrint &GetLastPrint()
{
    return lastPrint;
}

PrinterDoor &Printers()
{
    static PrinterDoor door{
        [] { return AskPrinters(&QPrinterInfo::availablePrinterNames); },      // only the names: asking each printer for more can take seconds
        [] { return AskPrinters(&QPrinterInfo::defaultPrinterName); },
        &PrintOnPaper,
        [](const QStringList &faults, const QStringList &cut) {
            QGuiApplication::setOverrideCursor(Qt::ArrowCursor);        // the pages were made under the hourglass
            const auto back = qScopeGuard(&QGuiApplication::restoreOverrideCursor);
            return MessageDlgHelp(MissingText(faults, cut) + "\n\n" + Text("Do you want to print anyway?"), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
        }};
    return door;
}

QString MissingText(const QStringList &faults, const QStringList &cut)
{
    QStringList parts;
    for (const auto &[heading, all] : {std::pair(Text("These texts have no room in their fields and will be cut:"), cut),
                                       std::pair(Text("These parts of the template do not work, and their places will stay empty:"), faults)})
        if (!all.isEmpty())
            parts << heading + '\n' + all.mid(0, 8).join('\n') + (all.size() > 8 ? '\n' + Text("and %1 more").arg(all.size() - 8) : QString());
    return parts.join("\n\n");
}

std::shared_ptr<QPrinter> OpenPrinter(const QString &name)
{
    auto printer = std::make_shared<QPrinter>(QPrinter::HighResolution);
    if (!name.isEmpty())
        printer->setPrinterName(name);
    if (!name.isEmpty() && printer->printerName() != name)     // Qt would take another one, in whatever room it stands
        throw Error(Text("The printer \"%1\" does not answer.").arg(name));
    printer->setFullPage(true);         // the page has margins of its own
    return printer;
}

QList<int> TppPageRequest::ReadPages(const QString &text)
{
    QList<int> pages;
    static const QRegularExpression range("^\\s*(\\d{1,6})\\s*(?:-\\s*(\\d{1,6})\\s*)?$");
    for (const QString &part : text.split(',')) {
        const auto match = range.match(part);
        const int first = match.captured(1).toInt(), last = match.captured(2).isEmpty() ? first : match.captured(2).toInt();
        for (int page = first; match.hasMatch() && page <= last && pages.size() < 100000; ++page)
            if (page > 0)
                pages << page;
    }
    return pages;
}

QString TppPageRequest::PageText() const
{
    QStringList parts;
    for (int i = 0; i < pages.size();) {
        int end = i;
        while (end + 1 < pages.size() && pages[end + 1] == pages[end] + 1)
            ++end;
        parts << (end == i ? QString::number(pages[i]) : QString("%1-%2").arg(pages[i]).arg(pages[end]));
        i = end + 1;
    }
    return parts.join(',');
}

QList<int> TppPageRequest::Wanted(int pageCount, int currentPage) const
{
    QList<int> wanted = setting == psPageList ? pages : QList<int>{currentPage};
    if (setting == psAll) {
        wanted.resize(pageCount);
        std::iota(wanted.begin(), wanted.end(), 1);
    }
    wanted.removeIf([&](int page) { return page < 1 || page > pageCount; });
    return wanted;
}

Page TppProducer::RemarkedPage(int number)
{
    Page page = GetPage(number);
    const double edge = 5 * unitsPerMillimeter;             // in the margin that a printer can still reach
    if (!remark.isEmpty())
        TextBlock(remark, PageFont({}, 9, true), 0, false).Draw(page, {edge, edge, page.size.width() - 2 * edge, edge}, Qt::AlignRight, Qt::black);
    return page;
}

bool TppProducer::Print()
{
    lastPrint = {};
    const auto forThisPrint = qScopeGuard(&TZVppPrintDialog::ResetSettings);
    const auto again = qScopeGuard([this, before = device] { device = before; });      // the dialog may have chosen a file
    if (device == Printer && showPrintDialog) {
        TZVppPrintDialog dialog(*this);
        if (dialog.ShowModal() != mrOk)
            return false;
    }
    if (!TZVppPrintDialog::MayPrint())
        return false;
    Start();
    bool finished = false;
    if (device == Printer) {
        // A job that was begun is printed, and what is printed is logged: so it begins when nobody can stop it any more.
        std::vector<Page> pages;
        finished = PrintPages([&](const Page &page) { return pages.push_back(page), true; }, [&] { Printers().print(printerSetup, pages); });
    } else if (device == ArchiveFile) {
        PageFileWriter file(fileName);
        finished = PrintPages([&](const Page &page) { return file.Add(page), true; }, [&] { file.Finish(); });
    } else {
        QSaveFile file(fileName);
        if (!file.open(QIODevice::WriteOnly))
            throw Error(file.errorString());
        if (device == TextFile) {
            finished = PrintPages([&](const Page &page) { return file.write(page.Text().toUtf8() + '\f') > 0; }, {});
        } else {
            QPdfWriter pdf(&file);
            pdf.setResolution(int(unitsPerInch));
            pdf.setPageMargins({});
            QPainter painter;
            const auto next = [&](const Page &page) {
                pdf.setPageSize(QPageSize(page.size / unitsPerPoint, QPageSize::Point, {}, QPageSize::ExactMatch));
                if (!(painter.isActive() ? pdf.newPage() : painter.begin(&pdf)))
                    return false;
                page.Paint(painter);
                return true;
            };
            finished = PrintPages(next, [&] { painter.end(); });
        }
        if (const QString reason = finished ? PutInPlace(file) : QString(); !reason.isEmpty())
            throw Error(reason);
    }
    lastPrint = {finished, pageRequest.setting == TppPageRequest::psPageList};
    return finished;
}

// One page after the other, with a way to stop when it takes long. A page that the device does not take ends the print with an error.
bool TppProducer::PrintPages(const std::function<bool(const Page &page)> &next, const std::function<void()> &finish)
{
    const QList<int> pages = pageRequest.Wanted(PageCount(), currentPage);
    if (pages.isEmpty()) {      // the report has none of those that were asked for
        MessageDlgDefault(TZVppPrintDialog::tr("No pages entered."), mtError, mbOK);
        return false;
    }
    const WaitCursor wait;
    QProgressDialog progress(Text("Printing..."), Text("Cancel"), 0, int(pages.size()), QApplication::activeWindow());
    progress.setWindowModality(Qt::ApplicationModal);
    progress.setMinimumDuration(1500);
    QStringList cut;
    for (int i = 0; i < pages.size(); ++i) {
        progress.setValue(i);
        if (progress.wasCanceled())
            return false;
        const Page page = RemarkedPage(pages[i]);
        cut += page.cut;
        if (!next(page))
            throw Error(Text("The file cannot be written."));
    }
    progress.reset();
    cut.removeDuplicates();
    if (const QStringList faults = Faults(); !(faults.isEmpty() && cut.isEmpty()) && !Printers().mayPrint(faults, cut))
        return false;
    if (finish)
        finish();
    return true;
}
