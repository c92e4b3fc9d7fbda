#include "reports/pagefile.h"
#include "controls/imagefile.h"
#include "core/base/compress.h"
#include "core/base/recordvalue.h"
#include "core/base/savefile.h"

namespace {
constexpr char magic[] = "ZRKpages";
constexpr char version = 1;
enum Kind : char { Text, Shape, Image };

[[noreturn]] void Damaged()
{
    throw PageFileError(QCoreApplication::translate("PageFile", "The file with the pages is damaged."));
}

void Check(bool fine)
{
    if (!fine)
        Damaged();
}

class Writer : public recordset::Writer {
public:
    using recordset::Writer::Put;
    void Put(QPointF point)
    {
        Put(point.x());
        Put(point.y());
    }
    void Put(const QRectF &rect)
    {
        Put(rect.topLeft());
        Put(QPointF(rect.width(), rect.height()));
    }
    void Put(const QColor &color)
    {
        Put(char(color.isValid()));
        Put(color.rgba());
    }
    void Put(const QString &text) { Put(text.toUtf8()); }

    void Put(const PageText &text)
    {
        Put(char(Text));
        Put(text.at);
        Put(text.width);
        Put(text.color);
        Put(text.text);
        Put(text.font.family());
        Put(qint32(text.font.pixelSize()));
        Put(char(text.font.bold() | text.font.italic() << 1 | text.font.underline() << 2 | text.font.strikeOut() << 3));
    }
    void Put(const PageShape &shape)
    {
        Put(char(Shape));
        Put(shape.fill);
        Put(shape.edge);
        Put(shape.edgeWidth);
        Put(qint32(shape.path.elementCount()));
        for (int i = 0; i < shape.path.elementCount(); ++i) {
            Put(char(shape.path.elementAt(i).type));
            Put(QPointF(shape.path.elementAt(i)));
        }
    }
    void Put(const PageImage &image)
    {
        Put(char(Image));
        Put(image.place);
        QByteArray png;
        QBuffer buffer(&png);
        if (!image.image.save(&buffer, "PNG"))
            throw PageFileError(QCoreApplication::translate("PageFile", "A picture cannot be stored."));
        Put(png);
    }
};

class Reader : public recordset::Reader {
public:
    using recordset::Reader::Reader;
    double Number()
    {
        const double number = Get<double>();
        Check(std::isfinite(number) && std::abs(number) < 1e7);
        return number;
    }
    QPointF Point()
    {
        const double x = Number();
        return {x, Number()};
    }
    QRectF Rect()
    {
        const QPointF corner = Point(), size = Point();
        return {corner, QSizeF(size.x(), size.y())};
    }
    QColor Color()
    {
        const bool valid = Get<char>();
        const QColor color = QColor::fromRgba(Get<QRgb>());
        return valid ? color : QColor();
    }
    QString String() { return QString::fromUtf8(GetBytes()); }

    PageText Text()
    {
        PageText text;
        text.at = Point();
        text.width = Number();
        text.color = Color();
        text.text = String();
        const QString family = String();
        const qint32 size = Get<qint32>();
        Check(size > 0 && size <= 100000);
        const char style = Get<char>();
        text.font = PageFont(family, size / unitsPerPoint, style & 1, style & 2, style & 4, style & 8);
        return text;
    }
    PageShape Shape()
    {
        PageShape shape;
        shape.fill = Color();
        shape.edge = Color();
        shape.edgeWidth = Number();
        const qint32 count = Get<qint32>();
        Check(count <= 100'000);        // the time to draw a path grows with the square of its points
        for (int i = 0; i < count;) {
            const char type = Get<char>();
            const QPointF point = Point();
            Check(i || type == QPainterPath::MoveToElement);
            if (type == QPainterPath::MoveToElement) {
                shape.path.moveTo(point);
            } else if (type == QPainterPath::LineToElement) {
                shape.path.lineTo(point);
            } else {
                Check(type == QPainterPath::CurveToElement);
                QPointF more[2];
                for (QPointF &next : more) {
                    Check(Get<char>() == QPainterPath::CurveToDataElement);
                    next = Point();
                }
                shape.path.cubicTo(point, more[0], more[1]);
                i += 2;
            }
            ++i;
        }
        return shape;
    }
    PageImage Image()
    {
        PageImage image;
        image.place = Rect();
        image.image = PictureOf(GetBytes().toByteArray());
        Check(!image.image.isNull());
        return image;
    }
};
}

PageFileWriter::PageFileWriter(const QString &fileName) : file_(fileName)
{
    if (!file_.open(QIODevice::WriteOnly))
        throw PageFileError(file_.errorString());
    file_.write(magic, 8);
    file_.write(&version, 1);
}

// Each page is packed by itself, behind its size.
void PageFileWriter::Add(const Page &page)
{
    Writer content, packed;
    content.Put(QPointF(page.size.width(), page.size.height()));
    for (const auto &item : page.items)
        std::visit([&](const auto &one) { content.Put(one); }, item);
    packed.Put(Deflate(content.Data()));
    file_.write(packed.Data());
    ++count_;
}

// The number of pages stands at the end: a file that was cut off between two pages must not pass for a whole one.
void PageFileWriter::Finish()
{
    Writer end;
    end.Put(QByteArray());
    end.Put(qint32(count_));
    file_.write(end.Data());
    if (const QString reason = PutInPlace(file_); !reason.isEmpty())
        throw PageFileError(reason);
}

PageFileReader::PageFileReader(const QString &fileName)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        throw PageFileError(file.errorString());
    data_ = file.readAll();
    Check(data_.startsWith(magic) && data_.size() > 9);
    if (data_[8] != version)
        throw PageFileError(QCoreApplication::translate("PageFile", "The file was written by a newer version of the program."));
    try {
        Reader reader(QByteArrayView(data_).sliced(9));
        for (QByteArrayView page = reader.GetBytes(); !page.isEmpty(); page = reader.GetBytes())
            pages_.push_back(page);
        Check(reader.Get<qint32>() == PageCount() && reader.AtEnd());
    } catch (const RecordsetError &) {
        Damaged();
    }
}

Page PageFileReader::ReadPage(int number) const
{
    Page page;
    page.keepWidths = true;
    try {
        const QByteArray content = Inflate(pages_.at(number - 1).toByteArray());
        Reader reader(content);
        const QPointF size = reader.Point();
        page.size = {size.x(), size.y()};
        Check(size.x() >= 1 && size.y() >= 1);
        while (!reader.AtEnd())
            switch (reader.Get<char>()) {
            case Text: page.items.push_back(reader.Text()); break;
            case Shape: page.items.push_back(reader.Shape()); break;
            case Image: page.items.push_back(reader.Image()); break;
            default: Damaged();
            }
    } catch (const RecordsetError &) {
        Damaged();
    } catch (const ConvertError &) {
        Damaged();
    }
    return page;
}
