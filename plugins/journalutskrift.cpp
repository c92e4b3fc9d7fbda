#include <QtWidgets>
#include <QPrintPreviewDialog>
#include <QPrinter>
#include <unistd.h>
#include "clinictime.h"

// Prints whole casebooks: it keeps a PDF in the user's documents and shows the pages, from where they go to the printer.

namespace {
struct CaseBook {
    QString patient, name, unit, records;
};
QList<CaseBook> taken;

// HTML has no tab stops: the name in front of a text has them, as "tabs 84 176". And cells begin at the top: a centred text stands where its row
// would have it without the end of the page, on the head that the next page repeats.
void PrepareForPages(QTextDocument &text)
{
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next()) {
        if (QTextTable *const table = QTextCursor(block).currentTable()) {
            QTextTableCell cell = table->cellAt(block.position());
            QTextCharFormat format = cell.format();
            format.setVerticalAlignment(QTextCharFormat::AlignTop);
            cell.setFormat(format);
        }
        const QStringList names = block.begin().atEnd() ? QStringList() : block.begin().fragment().charFormat().anchorNames();
        if (names.isEmpty() || !names[0].startsWith("tabs "))
            continue;
        QList<QTextOption::Tab> stops;
        for (const QString &stop : names[0].split(' ').mid(1))
            stops << QTextOption::Tab(stop.toInt(), QTextOption::LeftTab);
        QTextBlockFormat format = block.blockFormat();
        format.setTabPositions(stops);
        QTextCursor(block).setBlockFormat(format);
    }
}

// What stands above the records, or one of them: each is a text of its own.
struct Part {
    std::unique_ptr<QTextDocument> text;
    int firstPage, lastPage;
};

// A record that fits on a page is not torn, unless the page before would be nearly empty: the sheet with the rest of a prescription would not name the
// drug. A longer one goes on with its head.
std::vector<Part> LayOut(QTextDocument &all, const QSizeF &body)
{
    QList<int> begins{0};
    for (const QTextFrame *const record : all.rootFrame()->childFrames().mid(1))       // the first frame stands above them
        begins << record->firstPosition() - 1;
    begins << all.characterCount() - 1;
    std::vector<Part> parts;
    int page = 0;
    qreal end = 0;                      // of what the page has
    for (int i = 0; i + 1 < begins.size(); ++i) {
        QTextCursor content(&all);
        content.setPosition(begins[i]);
        content.setPosition(begins[i + 1], QTextCursor::KeepAnchor);
        auto text = std::make_unique<QTextDocument>();
        text->setUseDesignMetrics(true);
        text->setDocumentMargin(0);
        text->setPageSize(body);
        QTextCursor top(text.get());
        top.insertFragment(content.selection());
        top.movePosition(QTextCursor::Start);
        if (i)
            top.insertText(QString(QChar::Nbsp));       // a line that is as high as what stands above the record
        const auto endFrom = [&](qreal begin) {
            if (i) {
                QTextBlockFormat above;
                above.setLineHeight(begin, QTextBlockFormat::FixedHeight);
                top.setBlockFormat(above);
            }
            return text->documentLayout()->blockBoundingRect(text->lastBlock()).bottom();
        };
        const qreal height = body.height(), begin = end;
        end = endFrom(begin);
        if (end > height && begin > 0) {
            const qreal alone = endFrom(0);
            const bool leavesGap = end - begin - alone > height / 8;        // before a picture
            if (leavesGap || begin > height * 0.8 || (begin > height / 4 && alone <= height)) {
                ++page;
                end = alone;
            } else {
                endFrom(begin);
            }
        }
        const int more = int((end - 1) / height);
        parts.push_back({std::move(text), page, page + more});
        page += more;
        end -= more * height;
    }
    return parts;
}

// Each patient begins a page and has his own page numbers: the sheets go to different people.
bool Print(QPagedPaintDevice &paper, const QList<CaseBook> &caseBooks, const QString &receiver)
{
    paper.setPageMargins({15, 15, 15, 15}, QPageLayout::Millimeter);      // a printer that is chosen in the preview brings its least ones
    QPainter painter;
    if (!painter.begin(&paper))
        return false;
    // The text is laid out as for the screen, whose measures its pictures and indents have.
    const qreal screen = QGuiApplication::primaryScreen()->logicalDotsPerInchY(), scale = paper.logicalDpiY() / screen;
    const QSizeF sheet = paper.pageLayout().paintRect(QPageLayout::Millimeter).size() / 25.4 * screen;      // the same for every printer
    QFont bold = QApplication::font();
    bold.setPixelSize(13);
    bold.setBold(true);
    painter.scale(scale, scale);
    for (const CaseBook &caseBook : caseBooks) {
        painter.setFont(bold);
        const QRectF room(0, 0, sheet.width() - 70, sheet.height());
        const qreal head = std::max(36., painter.boundingRect(room, Qt::TextWordWrap, caseBook.patient).height() + 10);
        const QSizeF body(sheet.width(), sheet.height() - head);
        QString facts;
        for (const auto &[caption, value] : {std::pair("Casebook", caseBook.name), {"Unit", caseBook.unit},
                                             {"Printed", ClinicTime().date().toString(Qt::ISODate)},
                                             {"Receiver", receiver}})
            if (!value.isEmpty())
                facts += QString("<tr><td width='24%'>%1:</td><td style='white-space: pre-wrap'>%2</td></tr>").arg(caption, value.toHtmlEscaped());
        QTextDocument text;
        text.setUseDesignMetrics(true);
        text.setDocumentMargin(0);
        text.setHtml("<h2>Printed casebook</h2><table width='100%' cellspacing='0' cellpadding='2'>" + facts + "</table>"
                     + (caseBook.records.isEmpty() ? "<p>No records.</p>" : caseBook.records));
        PrepareForPages(text);
        const std::vector<Part> parts = LayOut(text, body);
        const int pageCount = parts.back().lastPage + 1;
        for (int page = 0; page < pageCount; ++page) {
            if ((page || &caseBook != &caseBooks.first()) && !paper.newPage())
                return false;
            painter.setFont(bold);
            painter.drawText(room, Qt::TextWordWrap, caseBook.patient);
            painter.drawText(QRectF(0, 0, body.width(), head), Qt::AlignRight, QString("%1 (%2)").arg(page + 1).arg(pageCount));
            for (const Part &part : parts) {
                if (page < part.firstPage || page > part.lastPage)
                    continue;
                const int own = page - part.firstPage;
                painter.save();
                painter.translate(0, head - own * body.height());
                QAbstractTextDocumentLayout::PaintContext context;
                context.clip = QRectF(QPointF(0, own * body.height()), body);
                context.palette.setColor(QPalette::Text, Qt::black);
                painter.setClipRect(context.clip);
                part.text->documentLayout()->draw(&painter, context);
                painter.restore();
            }
        }
    }
    return painter.end();
}
}

// Before Run, once for each patient. All texts have a zero at their end; the records are HTML.
extern "C" void TakeRecords(const char16_t *patient, const char16_t *caseBook, const char16_t *unit, const char16_t *records)
{
    taken << CaseBook{QString::fromUtf16(patient), QString::fromUtf16(caseBook), QString::fromUtf16(unit), QString::fromUtf16(records)};
}

// 0 means that nothing was printed.
extern "C" int Run(const char16_t * /*patients*/, const char16_t * /*ticket*/, const char16_t * /*host*/, const char16_t * /*caseBook*/,
                   const char16_t * /*unit*/,
                   const char16_t *receiver, const char16_t * /*modules*/, const char16_t * /*comment, for the log*/)
{
    const QList<CaseBook> caseBooks = std::exchange(taken, {});
    const auto print = [&](QPagedPaintDevice *paper) { return Print(*paper, caseBooks, QString::fromUtf16(receiver)); };
    const QPageSize a4(QPageSize::A4);

    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    folder.mkpath(".");
    QSaveFile file(folder.filePath("Journalkopia " + ClinicTime().toString("yyyy-MM-dd HHmmss.zzz") + ".pdf"));
    if (caseBooks.isEmpty() || !file.open(QFile::WriteOnly) || !file.setPermissions(QFile::ReadOwner | QFile::WriteOwner))
        return 0;
    QPdfWriter writer(&file);
    writer.setPageSize(a4);
    if (!print(&writer) || !file.flush() || fdatasync(file.handle()) || !file.commit())
        return 0;

    QPrinter printer(QPrinter::HighResolution);
    printer.setPageSize(a4);
    QPrintPreviewDialog preview(&printer, QApplication::activeWindow());
    preview.setWindowTitle(file.fileName());
    preview.resize(QSize(900, 900).boundedTo(preview.screen()->availableSize() * 0.9));
    QObject::connect(&preview, &QPrintPreviewDialog::paintRequested, &preview, print);
    preview.exec();
    return 1;
}
