#include "controls/richtext/richdocument.h"
#include "controls/imagefile.h"

// The native stream: a mark, a version, the styles that are not among the fixed ones, then the items. Records of the casebook are
// cached in this form on the server, so old streams must stay readable.
namespace {
constexpr quint32 mark = 0x5A525631;    // "ZRV1"
constexpr int fixedText = 18, fixedPara = 17;
enum Item : quint8 { End, Para, Run, Picture, Table, RuleLine };

// Far beyond any page. With more the layout counts past its numbers and does not come to an end.
constexpr int maxPixels = 20000, maxPoints = 2000, maxPadding = 500, maxTabs = 1000;
constexpr int maxCells = 50000, maxDepth = 5;       // each table inside another is laid out several times over

void Need(bool holds)
{
    if (!holds)
        throw RichStreamError("Rich text is damaged");
}

bool IsWithin(double value, double limit) { return std::abs(value) <= limit; }      // false for what is no number

QDataStream &operator<<(QDataStream &out, const RichTextStyle &s)
{
    return out << s.name << s.font << s.size << s.bold << s.italic << s.underline << s.strikeOut << qint32(s.shift) << s.color
        << s.background << s.hover << s.jump;
}

QDataStream &operator>>(QDataStream &in, RichTextStyle &s)
{
    qint32 shift = 0;
    in >> s.name >> s.font >> s.size >> s.bold >> s.italic >> s.underline >> s.strikeOut >> shift >> s.color >> s.background >> s.hover >> s.jump;
    s.shift = shift;
    Need(IsWithin(s.size, maxPoints));
    return in;
}

QDataStream &operator<<(QDataStream &out, const RichParaStyle &s)
{
    return out << s.name << qint32(s.left) << qint32(s.right) << qint32(s.first) << qint32(s.before) << qint32(s.after) << qint32(s.alignment)
               << s.tabs << s.background << s.border << qint32(s.borderWidth) << qint32(s.borderSides);
}

QDataStream &operator>>(QDataStream &in, RichParaStyle &s)
{
    qint32 left, right, first, before, after, alignment, tabs, width, sides;
    in >> s.name >> left >> right >> first >> before >> after >> alignment >> tabs;
    Need(tabs >= 0 && tabs <= maxTabs);
    s.tabs.resize(tabs);
    for (int &tab : s.tabs)
        in >> tab;
    in >> s.background >> s.border >> width >> sides;
    for (const int pixels : s.tabs + QList{left, right, first, before, after, width})
        Need(IsWithin(pixels, maxPixels));
    s.left = left, s.right = right, s.first = first, s.before = before, s.after = after;
    s.alignment = Qt::Alignment(alignment), s.borderWidth = width, s.borderSides = sides;
    return in;
}

template<class Style> void WriteStyles(QDataStream &out, const QMap<qint32, Style> &styles)
{
    out << qint32(styles.size());
    for (auto i = styles.cbegin(); i != styles.cend(); ++i)
        out << i.key() << i.value();
}

template<class Style> void ReadStyles(QDataStream &in, QMap<qint32, Style> &styles)
{
    qint32 count = 0, number = 0;
    for (in >> count; count > 0 && in.status() == QDataStream::Ok; --count) {
        Style style;
        in >> number >> style;
        styles[number] = style;
    }
}

class StreamWriter {
public:
    StreamWriter(const RichDocument &document, QDataStream &out) : document_(document), out_(out) {}

    void Frame(QTextFrame::iterator i)
    {
        for (; !i.atEnd(); ++i) {
            if (auto *table = qobject_cast<QTextTable *>(i.currentFrame()))
                Write(table);
            else if (i.currentBlock().isValid())
                Block(i.currentBlock());
        }
        out_ << quint8(End);
    }

    QMap<qint32, RichTextStyle> text;
    QMap<qint32, RichParaStyle> para;

private:
    int TextStyle(const QTextCharFormat &format)
    {
        const int number = format.intProperty(RichDocument::StyleNumber);
        if (number >= fixedText && number < document_.Sheet().text.size())
            text[number] = document_.Sheet().text[number];
        return number;
    }

    void StartPara(int number)
    {
        if (number >= fixedPara && number < document_.Sheet().para.size())
            para[number] = document_.Sheet().para[number];
        out_ << quint8(Para) << qint32(number);
    }

    void Block(const QTextBlock &block)
    {
        const QTextBlockFormat format = block.blockFormat();
        if (!format.hasProperty(RichDocument::StyleNumber) && block.length() <= 1)
            return;         // what the engine keeps beside tables
        if (format.hasProperty(RichDocument::Rule)) {
            out_ << quint8(RuleLine) << qint32(format.intProperty(RichDocument::StyleNumber)) << format.property(RichDocument::Rule).value<QColor>();
            return;
        }
        StartPara(format.intProperty(RichDocument::StyleNumber));
        if (block.length() <= 1)
            Run(QString(), block.charFormat());
        for (auto i = block.begin(); !i.atEnd(); ++i) {
            const QTextCharFormat run = i.fragment().charFormat();
            if (run.hasProperty(RichDocument::JoinedPara))
                StartPara(run.intProperty(RichDocument::JoinedPara));
            else if (run.isImageFormat())
                for (int n = 0; n < i.fragment().length(); ++n)
                    Image(run.toImageFormat());
            else if (run.objectType() != RichDocument::ControlObject)
                Run(i.fragment().text(), run);
        }
    }

    void Run(const QString &text, const QTextCharFormat &format)
    {
        out_ << quint8(Item::Run) << qint32(TextStyle(format)) << qint32(format.intProperty(RichDocument::Tag))
             << format.stringProperty(RichDocument::Jump) << text;
    }

    void Image(const QTextImageFormat &format)
    {
        QByteArray png;
        QBuffer buffer(&png);
        buffer.open(QIODevice::WriteOnly);
        document_.resource(QTextDocument::ImageResource, QUrl(format.name())).value<QImage>().save(&buffer, "PNG");
        out_ << quint8(Picture) << qint32(format.intProperty(RichDocument::Tag)) << format.stringProperty(RichDocument::Jump)
             << format.width() << format.height() << png;
    }

    void Write(QTextTable *table)
    {
        const QTextTableFormat format = table->format();
        out_ << quint8(Table) << qint32(table->rows()) << qint32(table->columns()) << format.border() << format.borderBrush().color()
             << format.cellPadding() << format.cellSpacing();
        const QList<QTextLength> widths = format.columnWidthConstraints();
        out_ << qint32(widths.size());
        for (const QTextLength &width : widths)
            out_ << qint32(width.type()) << width.rawValue();
        for (int row = 0; row < table->rows(); ++row)
            for (int column = 0; column < table->columns(); ++column) {
                const QTextTableCell cell = table->cellAt(row, column);
                const bool first = cell.row() == row && cell.column() == column;
                out_ << qint32(first ? cell.rowSpan() : 0);
                if (!first)
                    continue;
                out_ << qint32(cell.columnSpan()) << (cell.format().background().style() == Qt::NoBrush ? QColor() : cell.format().background().color())
                     << qint32(cell.format().verticalAlignment());
                Frame(cell.begin());
            }
    }

    const RichDocument &document_;
    QDataStream &out_;
};

class StreamReader {
public:
    explicit StreamReader(QDataStream &in) : in_(in) {}

    void Items(RichWriter writer, int depth = 0)
    {
        if (depth > maxDepth)
            throw RichStreamError("Rich text is nested too deeply");
        int para = -1;
        for (quint8 kind = End; in_ >> kind, Check(), kind != End;) {
            if (kind == Para) {
                qint32 number;
                in_ >> number;
                para = paras.value(number, number);
            } else if (kind == Run) {
                qint32 style, tag;
                QString jump, text;
                in_ >> style >> tag >> jump >> text;
                Check();
                // Line breaks and tabs inside a run stay what they are.
                writer.AddText(text, texts.value(style, style), para, tag, jump);
                para = -1;
            } else if (kind == Picture) {
                qint32 tag;
                QString jump;
                double width, height;
                QByteArray png;
                in_ >> tag >> jump >> width >> height >> png;
                Check();
                QImage image = PictureOf(png);
                if (width > 0 && !image.isNull())
                    image.setDevicePixelRatio(image.width() / width);
                Need(IsWithin(width, maxPixels) && IsWithin(image.deviceIndependentSize().height(), maxPixels));
                writer.AddPicture(image, para, tag, jump);
                para = -1;
            } else if (kind == RuleLine) {
                qint32 number;
                QColor color;
                in_ >> number >> color;
                writer.AddRule(color, paras.value(number, number));
            } else if (kind == Table) {
                ReadTable(writer, depth);
                para = -1;
            } else {
                throw RichStreamError("Rich text has an unknown item");
            }
        }
        if (para >= 0)
            writer.AddText({}, rtText, para);
    }

    QMap<qint32, int> texts, paras;

private:
    void Check() const { Need(in_.status() == QDataStream::Ok); }

    void ReadTable(RichWriter &writer, int depth)
    {
        qint32 rows, columns, count;
        double border, padding, spacing;
        QColor color;
        in_ >> rows >> columns >> border >> color >> padding >> spacing >> count;
        Check();
        Need(rows >= 1 && columns >= 1 && columns <= 1000 && count >= 0 && count <= columns);
        Need(IsWithin(border, maxPadding) && IsWithin(padding, maxPadding) && IsWithin(spacing, maxPadding));
        // The table is made before its cells are read, and each of them takes a number at least.
        const qint64 cells = qint64(rows) * columns;
        cells_ += cells;
        Need(cells * qint64(sizeof(qint32)) <= in_.device()->bytesAvailable() && cells_ <= maxCells);
        QList<QTextLength> widths;
        for (int i = 0; i < count; ++i) {
            qint32 type;
            double value;
            in_ >> type >> value;
            Need(type >= QTextLength::VariableLength && type <= QTextLength::PercentageLength && IsWithin(value, maxPixels));
            widths << QTextLength(QTextLength::Type(type), value);
        }
        const RichTable table = writer.AddTable(rows, columns);
        if (border > 0)
            table.SetBorder(int(border), color);
        table.SetSpacing(int(padding), int(spacing));
        table.SetWidths(widths);
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column) {
                qint32 rowSpan, columnSpan, alignment;
                in_ >> rowSpan;
                Check();
                if (!rowSpan)
                    continue;
                in_ >> columnSpan >> color >> alignment;
                Check();
                Need(rowSpan > 0 && rowSpan <= rows - row && columnSpan > 0 && columnSpan <= columns - column
                     && alignment >= QTextCharFormat::AlignNormal && alignment <= QTextCharFormat::AlignBaseline);
                if (rowSpan > 1 || columnSpan > 1)
                    table.Merge(row, column, rowSpan, columnSpan);
                if (color.isValid())
                    table.SetColor(row, column, color);
                if (alignment)
                    table.SetVerticalAlignment(row, column, QTextCharFormat::VerticalAlignment(alignment));
                Items(table.Cell(row, column), depth + 1);
            }
    }

    QDataStream &in_;
    qint64 cells_ = 0;
};
}

QByteArray RichDocument::Save() const
{
    QByteArray items, stream;
    QDataStream body(&items, QIODevice::WriteOnly);
    body.setVersion(QDataStream::Qt_6_0);
    StreamWriter writer(*this, body);
    writer.Frame(rootFrame()->begin());
    QDataStream out(&stream, QIODevice::WriteOnly);
    out.setVersion(QDataStream::Qt_6_0);
    out << mark;
    WriteStyles(out, writer.text);
    WriteStyles(out, writer.para);
    return stream + items;
}

void RichDocument::Load(const QByteArray &stream)
{
    Clear();
    Writer().AddStream(stream);
}

void RichWriter::AddStream(const QByteArray &stream)
{
    if (stream.isEmpty())
        return;
    QDataStream in(stream);
    in.setVersion(QDataStream::Qt_6_0);
    quint32 found = 0;
    QMap<qint32, RichTextStyle> text;
    QMap<qint32, RichParaStyle> para;
    in >> found;
    if (found != mark)
        throw RichStreamError("This is no rich text");
    ReadStyles(in, text);
    ReadStyles(in, para);
    Need(in.status() == QDataStream::Ok);
    StreamReader reader(in);
    for (auto i = text.cbegin(); i != text.cend(); ++i)
        reader.texts[i.key()] = document_->Sheet().TextLike(i.value(), fixedText);
    for (auto i = para.cbegin(); i != para.cend(); ++i)
        reader.paras[i.key()] = document_->Sheet().ParaLike(i.value(), fixedPara);
    QTextCursor block(document_);
    block.beginEditBlock();
    const auto end = qScopeGuard([&] { block.endEditBlock(); });
    reader.Items(*this);
}
