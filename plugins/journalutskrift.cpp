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

// A record that fits on a page is not torn: the sheet with the rest of a prescription would not name the drug.
void KeepTogether(QTextDocument &text, const QSizeF &body)
{
    text.setTextWidth(body.width());        // as if on one endless page
    const QAbstractTextDocumentLayout &layout = *text.documentLayout();
    QList<QTextFrame *> first, whole;
    qreal pageEnd = body.height();
    for (QTextFrame *const record : text.rootFrame()->childFrames()) {
        const QRectF place = layout.frameBoundingRect(record);
        const qreal margin = record->frameFormat().topMargin(), head = layout.blockBoundingRect(record->firstCursorPosition().block()).height() + 8;
        if (place.height() + margin < body.height())
            whole << record;
        if (place.bottom() + 1 <= pageEnd)
            continue;
        if (place.height() + margin < body.height()) {
            first << record;
            pageEnd = place.top() - margin + body.height();
        }
        while (place.bottom() > pageEnd)
            pageEnd += body.height() - head;        // which stands on each page of a long one
    }
    const auto beginPage = [](QTextFrame *record) {
        QTextFrameFormat format = record->frameFormat();
        format.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
        record->setFrameFormat(format);
    };
    QTextCursor changes(&text);
    changes.beginEditBlock();
    for (QTextFrame *const record : first)
        beginPage(record);
    changes.endEditBlock();
    text.setPageSize(body);
    // A long record leaves a little room below its last line on each page, and so ends lower than reckoned. What it pushes over the edge follows.
    const auto pageOf = [&body](qreal y) { return int(y / body.height()); };
    for (QTextFrame *const record : whole)
        if (const QRectF place = layout.frameBoundingRect(record); pageOf(place.top()) != pageOf(place.bottom() - 1))
            beginPage(record);
}

// Where the tabs of a block lead says the name in front of its text: "tabs 84 176".
void SetTabStops(QTextDocument &text)
{
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next()) {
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
        SetTabStops(text);
        KeepTogether(text, body);
        for (int page = 0; page < text.pageCount(); ++page) {
            if ((page || &caseBook != &caseBooks.first()) && !paper.newPage())
                return false;
            painter.setFont(bold);
            painter.drawText(room, Qt::TextWordWrap, caseBook.patient);
            painter.drawText(QRectF(0, 0, body.width(), head), Qt::AlignRight, QString("%1 (%2)").arg(page + 1).arg(text.pageCount()));
            painter.save();
            painter.translate(0, head - page * body.height());
            QAbstractTextDocumentLayout::PaintContext context;
            context.clip = QRectF(QPointF(0, page * body.height()), body);
            context.palette.setColor(QPalette::Text, Qt::black);
            painter.setClipRect(context.clip);
            text.documentLayout()->draw(&painter, context);
            painter.restore();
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
