#include "controls/imagefile.h"
#include "controls/richtext/richdocument.h"
#include "core/base/convert.h"
#include "reports/format.h"
#include "reports/report.h"

namespace {
// A white box only matters where it covers a shape or picture. It never covers a text: nothing written may vanish.
// What grows leaves frames and lines alone, since nobody knows where it will end.
void PaintGround(Page &page, const TppComponent &component, const QRectF &box)
{
    if (component.transparent)
        return;
    const auto covers = [&](const auto &item) {
        const auto *shape = std::get_if<PageShape>(&item);
        const auto *image = std::get_if<PageImage>(&item);
        if (shape && component.Grows())
            return shape->fill.isValid() && shape->fill != Qt::white && shape->path.boundingRect().contains(box);
        return (shape && shape->path.boundingRect().intersects(box)) || (image && image->place.intersects(box));
    };
    if (component.color != Qt::white || std::ranges::any_of(page.items, covers))
        page.Fill(box, component.color);
}

const QColor captionColor(0x5A, 0x68, 0x72);
constexpr double cardLineGap = unitsPerMillimeter * 0.6;

QByteArray Bytes(const QVariant &value)
{
    return value.typeId() == QMetaType::QByteArray ? value.toByteArray() : VarToText(value).toUtf8();
}

// For paper: styles of its own, so that what a report needs does not stay in the sheet of the screen.
struct PrintedRichText {
    RichStyleSheet sheet;
    RichDocument document{nullptr, &sheet};
    double height;

    PrintedRichText(const QByteArray &text, double width)
    {
        document.setDefaultFont(QFont(PageFont({}, 10).families().first(), 10));
        if (text.startsWith("{\\rtf"))
            document.LoadRTF(text);
        else
            document.setPlainText(QString::fromUtf8(text));
        height = document.isEmpty() ? 0 : LayOutForPage(document, width);
    }
};
}

QVariant DataSource::Value(const TppComponent *owner) const
{
    const TppReport *report = owner->Report();
    return report && !dataField.isEmpty() ? report->FieldValue(owner, dataPipeline, dataField).value_or(QVariant()) : QVariant();
}

// Texts

QFont TppTextual::Font() const
{
    return PageFont(fontName, fontSize, fontStyle & fsBold, fontStyle & fsItalic, fontStyle & fsUnderline, fontStyle & fsStrikeOut);
}

QSizeF TppTextual::Size() const
{
    QSizeF size = TppComponent::Size();
    if (size.height() <= 0)
        size.setHeight(TextBlock({}, Font(), 0, false).lineHeight);
    return size;
}

QString TppTextual::Shown(const QVariant &value, const QString &format) const
{
    if (const std::optional<QString> shown = Formatted(value, format))
        return *shown;
    if (const TppReport *report = Report())
        report->Miss("format " + format);
    return VarToText(value);
}

Qt::Alignment TppTextual::Aligned() const
{
    return textAlignment == taRight ? Qt::AlignRight : textAlignment == taCenter ? Qt::AlignHCenter : Qt::AlignLeft;
}

TextBlock TppTextual::Block(const QString &now, double boxWidth) const
{
    const TextBlock block(now, Font(), boxWidth, Wraps());
    if ((block.lines.size() == 1 && block.Width() <= boxWidth + unitsPerPoint / 2) || !IsFigure(now))
        return block;
    QFont font = Font();
    const int size = int(font.pixelSize() * boxWidth / TextBlock(now, font, 0, false).Width());
    if (size < 5 * unitsPerPoint)       // nobody can read that
        return block;
    font.setPixelSize(size);
    TextBlock smaller(now, font, 0, false);
    smaller.ascent = block.ascent;      // in line with what stands beside it
    smaller.lineHeight = block.lineHeight;
    return smaller;
}

void TppTextual::Draw(Page &page, const QRectF &box) const
{
    PaintGround(page, *this, box);
    const QString now = GetText();
    Page drawn;
    if (!now.isEmpty() && !Block(now, box.width()).Draw(drawn, box, Aligned(), fontColor)) {
        page.NoteCut(GetUserName(), now);
        if (IsFigure(now)) {
            drawn = {};
            TextBlock("###", Font(), 0, false).Draw(drawn, box, Aligned(), fontColor);
        }
    }
    page.Add(drawn, {});
}

QSizeF TppCustomText::Size() const
{
    QSizeF size = TppTextual::Size();
    if (autoSize || size.width() <= 0)
        size.setWidth(std::min(TextBlock(GetText(), Font(), 0, false).Width() + 1, Room()));
    return size;
}

QString TppVariable::GetText() const
{
    TppReport *report = Report();
    return report && !formula.text.isEmpty() ? Shown(report->Evaluate(formula.text, this), displayFormat) : QString();
}

QString TppDBText::GetText() const { return Shown(Value(this), displayFormat); }
QString TppDBMemo::GetText() const { return Shown(Value(this), displayFormat); }

double TppCustomMemo::NeededHeight(double boxWidth) const
{
    const QString now = GetText();
    return now.isEmpty() ? 0 : Block(now, boxWidth).Height();
}

// Lists and cards

QString TppCaptioned::GetText() const
{
    TppReport *report = Report();
    return report && !formula.text.isEmpty() ? Shown(report->Evaluate(formula.text, this), displayFormat) : TppDBMemo::GetText();
}

TppColumn::TppColumn()
{
    left = unplaced;
    fontSize = 9;
}

TextBlock TppColumn::Head() const
{
    return {caption, PageFont(fontName, std::min(fontSize, 8.0), true), Box().width(), true};
}

void TppColumn::DrawHead(Page &page, double headsHeight) const
{
    const TextBlock head = Head();
    head.Draw(page, {Box().left(), headsHeight - head.Height(), Box().width(), head.Height()}, Aligned(), Qt::black);
}

double TppCardLine::Indent() const
{
    return caption.isEmpty() ? 0 : captionWidth > 0 ? captionWidth * Scale() : 40 * unitsPerMillimeter;
}

TextBlock TppCardLine::Caption() const
{
    return {caption, PageFont(fontName, fontSize), std::max(Indent() - 2 * unitsPerMillimeter, 1.0), true};
}

QSizeF TppCardLine::Size() const
{
    return TppTextual::Size() + QSizeF(0, height > 0 ? 0 : cardLineGap);
}

double TppCardLine::NeededHeight(double boxWidth) const
{
    return std::max(Caption().Height(), TppCaptioned::NeededHeight(boxWidth - Indent())) + cardLineGap;
}

void TppCardLine::Draw(Page &page, const QRectF &box) const
{
    if (Vanishes())
        return;
    Caption().Draw(page, QRectF(box.topLeft(), QSizeF(Indent(), box.height())), Qt::AlignLeft, captionColor);
    TppCaptioned::Draw(page, box.adjusted(Indent(), 0, 0, 0));
}

QSizeF TppCustomRichText::Size() const
{
    QSizeF size = TppComponent::Size();
    if (size.height() <= 0)
        size.setHeight(TextBlock({}, PageFont({}, 10), 0, false).lineHeight);
    return size;
}

QByteArray TppDBRichText::GetRichText() const { return Bytes(Value(this)); }

double TppCustomRichText::NeededHeight(double boxWidth) const
{
    return PrintedRichText(GetRichText(), boxWidth).height;
}

void TppCustomRichText::Draw(Page &page, const QRectF &box) const
{
    PaintGround(page, *this, box);
    const PrintedRichText text(GetRichText(), box.width());
    if (text.height <= 0)
        return;
    const Page drawn = DocumentPage(text.document);
    if (text.height <= box.height() + 1)
        return page.Add(drawn, box.topLeft());
    // No room for all of it: the reader must see that something is missing.
    page.NoteCut(GetUserName(), text.document.toPlainText());
    page.AddSlice(drawn, {}, drawn.BreakAbove(box.height() + unitsPerPoint), box.topLeft());
    const TextBlock dots("...", PageFont({}, 10, true), 0, false);
    dots.Draw(page, QRectF(box.right() - dots.Width(), box.bottom() - dots.lineHeight, dots.Width(), dots.lineHeight), Qt::AlignRight, Qt::black);
}

// Pictures and shapes

QByteArray TppDBImage::GetPicture() const { return Value(this).toByteArray(); }

void TppCustomImage::Draw(Page &page, const QRectF &box) const
{
    const QImage image = PictureOf(GetPicture());
    if (image.isNull()) {
        if (!picture.isEmpty())         // the printout's own
            page.NoteCut(GetUserName(), TppReport::tr("a picture of a kind that cannot be printed"));
        return;
    }
    QSizeF size = QSizeF(image.size()) * unitsPerPixel;
    // One that is too large is made smaller: nobody would see that a part of it is missing.
    const bool free = autoSize || box.isEmpty();
    const QSizeF room = free ? QSizeF(Room(), size.height()) : box.size();
    if (stretch && !free)
        size = keepAspect ? size.scaled(room, Qt::KeepAspectRatio) : room;
    else if (size.width() > room.width() || size.height() > room.height())
        size.scale(room, Qt::KeepAspectRatio);
    QRectF place(box.topLeft(), size);
    if (center && !free)
        place.moveCenter(box.center());
    page.items.push_back(PageImage{place, image});
}

void TppShape::Draw(Page &page, const QRectF &box) const
{
    PageShape item;
    const double edge = penWidth * unitsPerPixel;
    const QRectF inner = box.adjusted(edge / 2, edge / 2, -edge / 2, -edge / 2);
    if (shape == stRectangle)
        item.path.addRect(inner);
    else if (shape == stEllipse)
        item.path.addEllipse(inner);
    else
        item.path.addRoundedRect(inner, std::min(inner.width(), inner.height()) / 4, std::min(inner.width(), inner.height()) / 4);
    if (!transparent)
        item.fill = brushColor;
    if (edge > 0) {
        item.edge = penColor;
        item.edgeWidth = edge;
    }
    page.items.push_back(std::move(item));
}

void TppLine::Draw(Page &page, const QRectF &box) const
{
    const double thick = std::max(weight * unitsPerPoint, 1.0);
    if (position == lpDiagLeft || position == lpDiagRight) {
        PageShape item;
        item.path.moveTo(position == lpDiagLeft ? box.topLeft() : box.topRight());
        item.path.lineTo(position == lpDiagLeft ? box.bottomRight() : box.bottomLeft());
        item.edge = penColor;
        item.edgeWidth = thick;
        page.items.push_back(std::move(item));
        return;
    }
    for (double offset = 0; offset <= (style == lsDouble ? 2 * thick : 0); offset += 2 * thick) {
        const QRectF lines[] = {{box.left(), box.top() + offset, box.width(), thick},
                                {box.left(), box.bottom() - offset - thick, box.width(), thick},
                                {box.left() + offset, box.top(), thick, box.height()},
                                {box.right() - offset - thick, box.top(), thick, box.height()}};
        page.Fill(lines[position], penColor);
    }
}

void TppCustomBarCode::Draw(Page &page, const QRectF &box) const
{
    const QList<int> bars = BarCodeBars(barCodeType, data);
    if (bars.isEmpty()) {       // a code that reads as something else is worse than none
        if (!TextBlock(data, PageFont({}, 10), box.width(), true).Draw(page, box, Qt::AlignLeft, Qt::black))
            page.NoteCut(GetUserName(), data);
        return;
    }
    const double unit = box.width() / std::accumulate(bars.begin(), bars.end(), 0);
    PageShape item;
    item.fill = Qt::black;
    double x = box.left();
    for (int i = 0; i < bars.size(); x += bars[i++] * unit)
        if (i % 2 == 0)
            item.path.addRect(x, box.top(), bars[i] * unit, box.height());
    page.items.push_back(std::move(item));
}

// Check boxes

QString TmyCustomCheckBox::Glyph() const
{
    static const QChar checked[] = {QChar(0x2611), QChar(0x2612), QChar(0x2713), QChar(0x2717)};
    return GetChecked() ? QString(checked[style]) : style <= csXInBox ? QString(QChar(0x2610)) : QString();
}

QSizeF TmyCustomCheckBox::Size() const
{
    const QSizeF size = TppComponent::Size();
    const double quarter = unitsPerInch / 4;
    return {size.width() > 0 ? size.width() : quarter, size.height() > 0 ? size.height() : quarter};
}

void TmyCustomCheckBox::Draw(Page &page, const QRectF &box) const
{
    PaintGround(page, *this, box);
    if (const QString glyph = Glyph(); !glyph.isEmpty()) {
        const TextBlock block(glyph, PageFont("DejaVu Sans", box.height() / unitsPerPoint * 0.85), 0, false);
        block.Draw(page, QRectF(box.topLeft(), QSizeF(std::max(box.width(), block.Width()), block.lineHeight)), Qt::AlignLeft, Qt::black);
    }
}

bool TmyDBCheckBox::GetChecked() const
{
    const TppReport *report = Report();
    if (dataPipeline.isEmpty() && !(report && report->PipelineOf(this)))
        return false;
    const QString value = VarToText(Value(this));
    return !booleanTrue.isEmpty() ? value == booleanTrue : !booleanFalse.isEmpty() ? value != booleanFalse : !value.isEmpty();
}
