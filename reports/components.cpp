#include "controls/richtext/richdocument.h"
#include "core/base/convert.h"
#include "core/base/dates.h"
#include "reports/report.h"
#include <QSvgRenderer>

namespace {
// A white box only matters where it covers a shape or picture. It never covers a text: nothing written may vanish.
void PaintGround(Page &page, const TppComponent &component, const QRectF &box)
{
    if (component.transparent)
        return;
    const auto covers = [&](const auto &item) {
        const auto *shape = std::get_if<PageShape>(&item);
        const auto *image = std::get_if<PageImage>(&item);
        return (shape && shape->path.boundingRect().intersects(box)) || (image && image->place.intersects(box));
    };
    if (component.color != Qt::white || std::ranges::any_of(page.items, covers))
        page.Fill(box, component.color);
}

// "date", "time", "datetime", or digits: "0.00" has two decimals.
QString Formatted(const QVariant &value, const QString &format)
{
    if (format.isEmpty() || value.isNull() || (value.typeId() == QMetaType::QString && value.toString().isEmpty()))
        return VarToText(value);
    try {
        if (format == "date")
            return DateToDisplayString(false, VarToDateTime(value));
        if (format == "time")
            return TimeToShortString(VarToDateTime(value));
        if (format == "datetime")
            return DateTimeToShortString(VarToDateTime(value));
        QLocale locale;
        if (!format.contains(','))
            locale.setNumberOptions(QLocale::OmitGroupSeparator);
        return locale.toString(VarToDouble(value), 'f', int(format.section('.', 1).size()));
    } catch (const ConvertError &) {
        return VarToText(value);
    }
}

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

void TppTextual::Draw(Page &page, const QRectF &box) const
{
    PaintGround(page, *this, box);
    if (const QString now = GetText(); !now.isEmpty())
        TextBlock(now, Font(), box.width(), Wraps()).Draw(page, box, textAlignment == taRight ? Qt::AlignRight : textAlignment == taCenter ? Qt::AlignHCenter : Qt::AlignLeft, fontColor);
}

QSizeF TppCustomText::Size() const
{
    QSizeF size = TppTextual::Size();
    if (autoSize || size.width() <= 0)
        size.setWidth(TextBlock(GetText(), Font(), 0, false).Width() + 1);
    return size;
}

QString TppVariable::GetText() const
{
    TppReport *report = Report();
    return report && !formula.text.isEmpty() ? Formatted(report->Evaluate(formula.text, this), displayFormat) : QString();
}

QString TppDBText::GetText() const { return Formatted(Value(this), displayFormat); }
QString TppDBMemo::GetText() const { return Formatted(Value(this), displayFormat); }

double TppCustomMemo::NeededHeight(double boxWidth) const
{
    const QString now = GetText();
    return now.isEmpty() ? 0 : TextBlock(now, Font(), boxWidth, true).Height();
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
    const double end = drawn.CutAbove(0, box.height() + unitsPerPoint);
    page.AddSlice(drawn, 0, end, box.topLeft());
    const TextBlock dots("...", PageFont({}, 10, true), 0, false);
    dots.Draw(page, QRectF(box.right() - dots.Width(), box.bottom() - dots.lineHeight, dots.Width(), dots.lineHeight), Qt::AlignRight, Qt::black);
}

// Pictures and shapes

QByteArray TppDBImage::GetPicture() const { return Value(this).toByteArray(); }

QImage TppCustomImage::GetImage(QSizeF box) const
{
    const QByteArray bytes = GetPicture();
    if (bytes.isEmpty())
        return {};
    if (!bytes.left(1000).contains("<svg") && !bytes.startsWith("<?xml"))
        return QImage::fromData(bytes);         // JPEG, PNG and BMP tell by their first bytes what they are
    QSvgRenderer svg(bytes);
    if (!svg.isValid())
        return {};
    QSizeF size = svg.defaultSize();
    if (!box.isEmpty())
        size.scale(box * 300 / unitsPerInch, Qt::KeepAspectRatio);
    QImage image(size.toSize().expandedTo({1, 1}), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    svg.render(&painter);
    return image;
}

void TppCustomImage::Draw(Page &page, const QRectF &box) const
{
    const QImage image = GetImage(autoSize ? QSizeF() : box.size());
    if (image.isNull())
        return;
    QSizeF size = QSizeF(image.size()) * unitsPerPixel;
    if (stretch && !autoSize)
        size = keepAspect ? size.scaled(box.size(), Qt::KeepAspectRatio) : box.size();
    QRectF place(box.topLeft(), size);
    if (center && !autoSize)
        place.moveCenter(box.center());
    if (autoSize || box.contains(place.adjusted(1, 1, -1, -1))) {
        page.items.push_back(PageImage{place, image});
        return;
    }
    const QRectF seen = place.intersected(box);
    const double scale = image.width() / place.width();
    page.items.push_back(PageImage{seen, image.copy(QRectF((seen.topLeft() - place.topLeft()) * scale, seen.size() * scale).toRect())});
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
    if (bars.isEmpty())         // a code that reads as something else is worse than none
        return TextBlock(data, PageFont({}, 10), box.width(), true).Draw(page, box, Qt::AlignLeft, Qt::black);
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
