#include "reports/page.h"
#include "controls/richtext/columns.h"

namespace {
template<class... F> struct Visitor : F... {
    using F::operator()...;
};
template<class... F> Visitor(F...) -> Visitor<F...>;

// Takes down what is painted on it.
class RecordingEngine : public QPaintEngine {
public:
    explicit RecordingEngine(Page &page) : QPaintEngine(AllFeatures), page_(page) {}

    bool begin(QPaintDevice *) override { return true; }
    bool end() override { return true; }
    Type type() const override { return User; }
    void updateState(const QPaintEngineState &) override {}

    void drawPath(const QPainterPath &path) override { Add(path, true); }
    void drawPolygon(const QPointF *points, int count, PolygonDrawMode mode) override
    {
        QPainterPath path;
        path.addPolygon(QPolygonF(QList<QPointF>(points, points + count)));
        if (mode != PolylineMode)
            path.closeSubpath();
        Add(path, mode != PolylineMode);
    }
    void drawRects(const QRectF *rects, int count) override
    {
        for (int i = 0; i < count; ++i) {
            QPainterPath path;
            path.addRect(rects[i]);
            Add(path, true);
        }
    }
    void drawPixmap(const QRectF &place, const QPixmap &pixmap, const QRectF &source) override { drawImage(place, pixmap.toImage(), source, {}); }
    void drawTiledPixmap(const QRectF &place, const QPixmap &pixmap, const QPointF &) override { drawPixmap(place, pixmap, pixmap.rect()); }
    void drawImage(const QRectF &place, const QImage &image, const QRectF &source, Qt::ImageConversionFlags) override
    {
        page_.items.push_back(PageImage{state->transform().mapRect(place), source == QRectF(image.rect()) ? image : image.copy(source.toRect())});
    }
    void drawTextItem(const QPointF &at, const QTextItem &item) override
    {
        QFont font = item.font();
        font.setResolveMask(QFont::AllPropertiesResolved);      // or a painter takes the program's font for that of the document
        if (font.pixelSize() < 0)
            font.setPixelSize(std::max(1, qRound(font.pointSizeF() * unitsPerPoint)));
        font.setUnderline(false);       // such lines are painted by themselves
        font.setStrikeOut(false);
        font.setOverline(false);
        page_.items.push_back(PageText{state->transform().map(at), item.width(), font, state->pen().color(), item.text()});
    }

private:
    void Add(const QPainterPath &path, bool closed)
    {
        const QBrush brush = closed ? state->brush() : QBrush();
        const QPen pen = state->pen();
        PageShape shape{state->transform().map(path)};
        if (brush.style() != Qt::NoBrush && brush.color().alpha())
            shape.fill = brush.color();
        if (pen.style() != Qt::NoPen) {
            shape.edge = pen.color();
            shape.edgeWidth = std::max(pen.widthF(), unitsPerPoint / 4);
        }
        if (shape.fill.isValid() || shape.edge.isValid())
            page_.items.push_back(std::move(shape));
    }

    Page &page_;
};

class RecordingDevice : public QPaintDevice {
public:
    explicit RecordingDevice(Page &page) : engine_(page), size_(page.size) {}
    QPaintEngine *paintEngine() const override { return &engine_; }

protected:
    int metric(PaintDeviceMetric metric) const override
    {
        switch (metric) {
        case PdmWidth: return qCeil(size_.width());
        case PdmHeight: return qCeil(size_.height());
        case PdmWidthMM: return qRound(size_.width() / unitsPerMillimeter);
        case PdmHeightMM: return qRound(size_.height() / unitsPerMillimeter);
        case PdmDpiX: case PdmDpiY: case PdmPhysicalDpiX: case PdmPhysicalDpiY: return int(unitsPerInch);
        case PdmDepth: return 32;
        case PdmNumColors: return std::numeric_limits<int>::max();
        case PdmDevicePixelRatio: return 1;
        case PdmDevicePixelRatioScaled: return int(devicePixelRatioFScale());
        default: return 0;
        }
    }

private:
    mutable RecordingEngine engine_;
    const QSizeF size_;
};

double Top(const PageText &text) { return text.at.y() - text.font.pixelSize(); }
double Bottom(const PageText &text) { return text.at.y() + text.font.pixelSize() * 0.3; }

const QFontMetricsF &Metrics(const QFont &font)
{
    static QHash<QFont, QFontMetricsF> metrics;
    auto found = metrics.find(font);
    if (found == metrics.end())
        found = metrics.insert(font, QFontMetricsF(font));
    return *found;
}

constexpr QChar ellipsis(0x2026);

// As much of a line as has room before the dots. It never ends within a number: "12" is not the beginning of "125 mg".
QString Shortened(const QString &line, const QFontMetricsF &metrics, double width)
{
    if (metrics.horizontalAdvance(line + ellipsis) <= width)
        return line + ellipsis;
    qsizetype end = std::max<qsizetype>(0, metrics.elidedText(line + ellipsis, Qt::ElideRight, width).size() - 1);
    const auto inNumber = [&](qsizetype at) { return at < line.size() && (line[at].isDigit() || QStringView(u".,\u00A0\u202F").contains(line[at])); };
    while (end > 0 && inNumber(end) && inNumber(end - 1))
        --end;
    return line.left(end) + ellipsis;
}

// As wide on every device and at every zoom. "fi" as one character would be missed by whoever searches a file for the word: any spacing of
// letters keeps them apart.
QFont ForPaper(QFont font)
{
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setLetterSpacing(QFont::PercentageSpacing, 100);
    return font;
}
}

void Page::Fill(const QRectF &rect, const QColor &color)
{
    PageShape shape;
    shape.path.addRect(rect);
    shape.fill = color;
    items.push_back(std::move(shape));
}

void Page::Add(const Page &part, QPointF at)
{
    AddSlice(part, {-1e9, -1e9}, {1e9, 1e9}, at);
}

void Page::NoteCut(const QString &field, const QString &text)
{
    const QString line = text.simplified();
    cut << QString("%1: \"%2\"").arg(field, line.size() > 60 ? line.left(60) + ellipsis : line);
}

void Page::AddSlice(const Page &part, Break from, Break to, QPointF at)
{
    cut += part.cut;
    const QPointF move = at - QPointF(0, std::max(from.rest, 0.0));
    const QRectF slice(-1e6, from.rest, 2e6, to.rest - from.rest);
    const auto stays = [&](const PageText &text) { return Bottom(text) > from.lines && Bottom(text) <= to.lines; };
    // A stroke through a text or below it goes where the text goes: what is crossed out must never pass for valid.
    const auto struck = [&](const QRectF &box) -> const PageText * {
        if (box.height() < 3 * unitsPerPoint && ((box.bottom() >= from.rest && box.top() <= from.lines) || (box.bottom() >= to.rest && box.top() <= to.lines)))
            for (const auto &item : part.items)
                if (const auto *text = std::get_if<PageText>(&item))
                    if (QRectF(QPointF(text->at.x(), Top(*text)), QPointF(text->at.x() + text->width, Bottom(*text))).contains(box.center()))
                        return text;
        return nullptr;
    };
    for (const auto &item : part.items)
        std::visit(Visitor{[&](PageText text) {
                               if (!stays(text))
                                   return;
                               text.at += move;
                               items.push_back(std::move(text));
                           },
                           [&](PageShape shape) {
                               const QRectF box = shape.path.boundingRect();
                               const PageText *const text = struck(box);
                               if (text ? !stays(*text) : box.bottom() < from.rest || box.top() >= to.rest)
                                   return;
                               if (!text && (box.top() < from.rest || box.bottom() > to.rest)) {
                                   QPainterPath window;
                                   window.addRect(slice);
                                   shape.path = shape.path.intersected(window);
                               }
                               shape.path.translate(move);
                               items.push_back(std::move(shape));
                           },
                           [&](PageImage image) {
                               const QRectF seen = image.place.intersected(slice);
                               if (seen.isEmpty())
                                   return;
                               if (seen != image.place) {
                                   const double scale = image.image.height() / image.place.height();
                                   image.image = image.image.copy(0, qRound((seen.top() - image.place.top()) * scale), image.image.width(),
                                                                  std::max(1, qRound(seen.height() * scale)));
                               }
                               image.place = seen.translated(move);
                               items.push_back(std::move(image));
                           }},
                   item);
}

Page::Break Page::BreakAbove(double limit) const
{
    Break found{limit, limit};
    for (const auto &item : items)
        if (const auto *text = std::get_if<PageText>(&item); text && Bottom(*text) > limit)
            found.rest = std::min(found.rest, Top(*text));
    return found;
}

void Page::Paint(QPainter &painter) const
{
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    painter.setLayoutDirection(Qt::LayoutDirectionAuto);        // Arabic and Hebrew are read as on the screen
    for (const auto &item : items)
        std::visit(Visitor{[&](const PageText &text) {
                               painter.setFont(ForPaper(text.font));
                               painter.setPen(text.color);
                               const double now = keepWidths ? Metrics(text.font).horizontalAdvance(text.text) : 0;
                               if (now <= 0 || std::abs(now - text.width) < unitsPerPoint / 5)
                                   return painter.drawText(text.at, text.text);
                               painter.save();
                               painter.translate(text.at);
                               painter.scale(text.width / now, 1);
                               painter.drawText(QPointF(), text.text);
                               painter.restore();
                           },
                           [&](const PageShape &shape) {
                               painter.setPen(shape.edge.isValid() ? QPen(shape.edge, shape.edgeWidth) : QPen(Qt::NoPen));
                               painter.setBrush(shape.fill.isValid() ? QBrush(shape.fill) : QBrush());
                               painter.drawPath(shape.path);
                           },
                           [&](const PageImage &image) { painter.drawImage(image.place, image.image); }},
                   item);
}

// Texts side by side stay on one line, each in the column where it stands on paper.
QString Page::Text() const
{
    constexpr double column = unitsPerPoint * 5, row = unitsPerPoint * 12, lastColumn = 500;
    std::vector<const PageText *> texts;
    for (const auto &item : items)
        if (const auto *text = std::get_if<PageText>(&item); text && !text->text.trimmed().isEmpty())
            texts.push_back(text);
    std::ranges::stable_sort(texts, {}, [](const PageText *text) { return text->at.y(); });
    QString all;
    double last = 0;
    for (auto line = texts.begin(); line != texts.end();) {
        const double y = (*line)->at.y();
        const auto end = std::find_if(line, texts.end(), [&](const PageText *text) { return text->at.y() > y + row * 0.4; });
        std::stable_sort(line, end, [](const PageText *one, const PageText *other) { return one->at.x() < other->at.x(); });
        if (!all.isEmpty())
            all += QString(y - last > row * 2 ? 2 : 1, '\n');
        QString words;
        double x = -1;          // where the words so far end
        for (; line != end; ++line) {
            const QString text = QString((*line)->text).replace(QChar::Nbsp, ' ');
            if (x >= 0 && (*line)->at.x() - x < column / 2)
                words += text;      // the next run of one sentence
            else
                words = words.leftJustified(std::max(int(std::clamp((*line)->at.x() / column, 0.0, lastColumn)),
                                                     words.isEmpty() ? 0 : int(words.size()) + 1)) + text;
            x = (*line)->at.x() + (*line)->width;
        }
        all += words;
        last = y;
    }
    return all + '\n';
}

QFont PageFont(const QString &family, double points, bool bold, bool italic, bool underline, bool strikeOut)
{
    QFont font(QStringList{family.isEmpty() ? QString("Open Sans") : family, "Open Sans", "DejaVu Sans"});
    font.setPixelSize(std::clamp(qRound(points * unitsPerPoint), 1, 100000));
    font.setBold(bold);
    font.setItalic(italic);
    font.setUnderline(underline);
    font.setStrikeOut(strikeOut);
    return ForPaper(font);
}

TextBlock::TextBlock(const QString &text, const QFont &font, double width, bool wrap) : font(font)
{
    const QFontMetricsF &metrics = Metrics(font);
    ascent = metrics.ascent();
    lineHeight = std::ceil(metrics.height());
    static const QRegularExpression breaks("\r\n|[\r\n\u2028\u2029]");
    QStringList paragraphs = text.split(breaks);
    QTextOption option;
    option.setWrapMode(wrap ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::NoWrap);
    option.setUseDesignMetrics(true);
    // A line is read in the direction of its paragraph, and a text with a table from the left.
    const bool hasTable = text.contains('\t');
    option.setTextDirection(hasTable ? Qt::LeftToRight : Qt::LayoutDirectionAuto);
    const auto asRead = [hasTable](const QString &line, const QString &paragraph) {
        const bool fromRight = !hasTable && paragraph.isRightToLeft();
        return line.isRightToLeft() == fromRight ? line : QChar(fromRight ? 0x200f : 0x200e) + line;
    };
    if (hasTable && QFontInfo(font).fixedPitch()) {
        option.setTabStopDistance(10 * metrics.horizontalAdvance(' '));        // as on the screen, where its writer has lined it up
    } else if (hasTable) {
        const CellWidth cellWidth = [&](const QString &cell) { return qCeil(metrics.horizontalAdvance(cell) / unitsPerPixel); };
        if (wrap)
            paragraphs = FoldedTable(paragraphs, int(width / unitsPerPixel), cellWidth);
        QList<QTextOption::Tab> tabs;
        for (const int column : ColumnsOf(paragraphs, cellWidth))
            tabs << QTextOption::Tab(column * unitsPerPixel, QTextOption::LeftTab);
        option.setTabs(tabs);
        option.setTabStopDistance(metrics.horizontalAdvance("    "));
    }
    for (const QString &paragraph : std::as_const(paragraphs)) {
        const bool hasCells = paragraph.contains('\t');
        const double all = hasCells ? 0 : metrics.horizontalAdvance(paragraph);
        if (!hasCells && (!wrap || all <= width)) {
            lines.push_back({asRead(paragraph, paragraph), all});
            continue;
        }
        QTextLayout layout(paragraph, font);
        layout.setTextOption(option);
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(wrap ? width : 1e6);
            QString part = paragraph.mid(line.textStart(), line.textLength());
            while (part.endsWith(' '))
                part.chop(1);
            lines.push_back({asRead(part, paragraph), line.naturalTextWidth()});
            for (qsizetype tab = part.indexOf('\t'); tab >= 0; tab = part.indexOf('\t', tab + 1))
                lines.back().cells << line.cursorToX(line.textStart() + int(tab) + 1);
        }
        layout.endLayout();
    }
    while (lines.size() > 1 && lines.back().text.isEmpty())      // a last line break is no line
        lines.pop_back();
}

double TextBlock::Width() const
{
    double width = 0;
    for (const Line &line : lines)
        width = std::max(width, line.width);
    return width;
}

bool TextBlock::Draw(Page &page, const QRectF &box, Qt::Alignment alignment, const QColor &color) const
{
    const size_t room = size_t(std::clamp((box.height() + lineHeight / 4) / lineHeight, 1.0, 1e6));
    bool whole = true;
    for (size_t i = 0; i < std::min(room, lines.size()); ++i) {
        const Line &line = lines[i];
        QStringList cells = line.text.split('\t');
        double width = line.width;
        if ((i + 1 == room && room < lines.size()) || line.width > box.width() + unitsPerPoint / 2) {
            while (cells.size() > 1 && line.cells[cells.size() - 1] > box.width())
                cells.removeLast();
            const double last = line.cells[cells.size() - 1];
            cells.last() = Shortened(cells.last(), Metrics(font), box.width() - last);
            width = last + Metrics(font).horizontalAdvance(cells.last());
            whole = false;
        }
        const double spare = box.width() - width;
        const double left = alignment & Qt::AlignRight ? spare : alignment & Qt::AlignHCenter ? spare / 2 : 0;
        for (qsizetype n = 0; n < cells.size(); ++n)
            if (const QString &cell = cells[n]; !cell.isEmpty())
                page.items.push_back(PageText{{box.left() + left + line.cells[n], box.top() + i * lineHeight + ascent},
                                              cells.size() == 1 ? width : Metrics(font).horizontalAdvance(cell), font, color, cell});
    }
    return whole;
}

Page RecordPage(QSizeF size, const std::function<void(QPainter &painter)> &paint)
{
    Page page;
    page.size = size;
    RecordingDevice device(page);
    QPainter painter(&device);
    paint(painter);
    return page;
}

double LayOutForPage(QTextDocument &document, double width)
{
    // Only the measures of the device are asked for; it must live as long as the document uses it.
    static Page none;
    static RecordingDevice paper(none);
    document.documentLayout()->setPaintDevice(&paper);
    document.setDocumentMargin(0);
    // Qt measures fonts, tabs and spacing anew for another device, but leaves the indents in the pixels of the screen.
    const double scale = unitsPerInch / QGuiApplication::primaryScreen()->logicalDotsPerInchY();
    QTextCursor at(&document);
    at.beginEditBlock();
    QTextCharFormat letters;
    letters.setFont(ForPaper(QFont()), QTextCharFormat::FontPropertiesSpecifiedOnly);
    at.select(QTextCursor::Document);
    at.mergeCharFormat(letters);
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
        if (QTextBlockFormat format = block.blockFormat(); format.leftMargin() || format.rightMargin() || format.textIndent()) {
            format.setLeftMargin(format.leftMargin() * scale);
            format.setRightMargin(format.rightMargin() * scale);
            format.setTextIndent(format.textIndent() * scale);
            at.setPosition(block.position());
            at.setBlockFormat(format);
        }
    at.endEditBlock();
    document.setTextWidth(width);
    return document.size().height();
}

Page DocumentPage(const QTextDocument &document)
{
    return RecordPage(document.size(), [&](QPainter &painter) {
        QAbstractTextDocumentLayout::PaintContext context;
        context.palette.setColor(QPalette::Text, Qt::black);
        document.documentLayout()->draw(&painter, context);
    });
}
