#include "modules/economy/accounting/tableexport.h"
#include "controls/lists/rowmodel.h"
#include "core/base/amount.h"
#include "core/base/convert.h"
#include "modules/economy/ansitext.h"

namespace {
bool IsAmount(const QVariant &cell)
{
    return cell.metaType() == QMetaType::fromType<Amount>();
}

template<class... T> QByteArray Bytes(T... numbers)
{
    QByteArray bytes;
    const auto add = [&](auto number) {
        number = qToLittleEndian(number);
        bytes.append(reinterpret_cast<const char *>(&number), sizeof number);
    };
    (add(numbers), ...);
    return bytes;
}

QByteArray Words(std::initializer_list<int> words)
{
    QByteArray bytes;
    for (const int word : words)
        bytes += Bytes(quint16(word));
    return bytes;
}

QByteArray Utf16(const QString &text)
{
    return QStringEncoder(QStringEncoder::Utf16LE)(text);
}

// The workbook, in the records of BIFF8

enum RecordType {
    Eof = 0x0A, Font = 0x31, Continue = 0x3C, Window1 = 0x3D, CodePage = 0x42, ColInfo = 0x7D, BoundSheet = 0x85, Xf = 0xE0, Sst = 0xFC, LabelSst = 0xFD,
    Dimensions = 0x200, Number = 0x203, Window2 = 0x23E, Style = 0x293, Bof = 0x809,
};
enum CellFormat { Plain = 15, Caption, Money, Day, Moment };        // the fifteen before them are styles
constexpr int longestRecord = 8224, longestText = 4000, mostRows = 65536;

QByteArray Record(RecordType type, const QByteArray &data = {})
{
    return Words({type, int(data.size())}) + data;
}

QByteArray Begin(int kind)
{
    return Record(Bof, Words({0x600, kind, 0, 1997, 0, 0, 6, 0}));
}

QByteArray ShortText(const QString &text)
{
    return Bytes(quint8(text.size()), quint8(1)) + Utf16(text);
}

QByteArray Formats()
{
    QByteArray records;
    for (const int weight : {400, 700, 400, 400})
        records += Record(Font, Words({200, 0, 0x7FFF, weight, 0, 0, 0}) + ShortText("Arial"));
    const auto format = [](int font, int number, bool style) {
        return Record(Xf, Words({font, number, style ? 0xFFF5 : 1, 0x20, style ? 0 : 0x0C00, 0, 0, 0, 0, 0x20C0}));
    };
    records += format(0, 0, true).repeated(Plain);
    // The numbers of the built-in formats: general, two decimals, date, date and time.
    records += format(0, 0, false) + format(1, 0, false) + format(0, 4, false) + format(0, 14, false) + format(0, 22, false);
    return records + Record(Style, Words({0x8000, 0xFF00}));
}

// No text is parted between two records.
QByteArray SharedTexts(const QStringList &texts, int uses)
{
    QByteArray records, data = Bytes(qint32(uses), qint32(texts.size()));
    for (const QString &text : texts) {
        const QByteArray entry = Bytes(quint16(text.size()), quint8(1)) + Utf16(text);
        if (data.size() + entry.size() > longestRecord)
            records += Record(records.isEmpty() ? Sst : Continue, std::exchange(data, {}));
        data += entry;
    }
    return records + Record(records.isEmpty() ? Sst : Continue, data);
}

QByteArray Workbook(const ExportTable &table)
{
    QStringList texts;
    QHash<QString, int> places;
    QByteArray cells;
    int uses = 0, columns = 1;
    for (int row = 0; row < int(table.size()); ++row)
        for (int column = 0; column < table[row].size(); ++column) {
            const QVariant &cell = table[row][column];
            columns = std::max(columns, column + 1);
            if (cell.typeId() == QMetaType::QString) {
                const QString text = cell.toString().left(longestText);
                if (text.isEmpty())
                    continue;
                if (!places.contains(text)) {
                    places[text] = int(texts.size());
                    texts << text;
                }
                cells += Record(LabelSst, Words({row, column, row ? Plain : Caption}) + Bytes(qint32(places[text])));
                ++uses;
            } else if (!cell.isNull()) {
                const double number = VarToDouble(cell);
                const CellFormat format = IsAmount(cell) ? Money : !IsDateTime(cell) ? Plain : number == std::floor(number) ? Day : Moment;
                cells += Record(Number, Words({row, column, format}) + Bytes(number));
            }
        }
    const QByteArray head = Begin(0x05) + Record(CodePage, Words({1200})) + Record(Window1, Words({0, 0, 16000, 9000, 0x38, 0, 0, 1, 600})) + Formats();
    const QByteArray tail = SharedTexts(texts, uses) + Record(Eof);
    const auto sheet = [](qsizetype begin) { return Record(BoundSheet, Bytes(qint32(begin), quint16(0)) + ShortText("Sheet1")); };
    return head + sheet(head.size() + sheet(0).size() + tail.size()) + tail
        + Begin(0x10) + Record(ColInfo, Words({0, columns - 1, 18 * 256, Plain, 0, 0}))
        + Record(Dimensions, Bytes(qint32(0), qint32(table.size())) + Words({0, columns, 0})) + cells
        + Record(Window2, Words({0x6B6, 0, 0, 64, 0, 0, 0, 0, 0})) + Record(Eof);
}

// The compound file around it: the stream, one sector of directory, the table of chains, and the list of that table's sectors.

constexpr int sector = 512, linksPerSector = sector / 4, linksInHeader = 109, smallestStream = 4096;
enum Link : qint32 { Free = -1, EndOfChain = -2, TableSector = -3, ListSector = -4 };

QByteArray DirectoryEntry(const QString &name, quint8 kind, qint32 child, qint32 start, qint64 size)
{
    return Utf16(name).leftJustified(64, '\0') + Bytes(quint16(name.isEmpty() ? 0 : 2 * name.size() + 2), kind, quint8(kind != 0),
                                                       qint32(Free), qint32(Free), child)
        + QByteArray(36, '\0') + Bytes(start, size);
}

QByteArray CompoundFile(const QString &name, QByteArray stream)
{
    const auto sectors = [](qsizetype count, int perSector) { return int((count + perSector - 1) / perSector); };
    // A shorter stream would have to lie in small sectors, with a table of their own.
    const int data = sectors(std::max<qsizetype>(stream.size(), smallestStream), sector), firstTable = data + 1;
    stream = stream.leftJustified(qsizetype(data) * sector, '\0');
    int tables = 1, lists = 0;
    while (tables * linksPerSector < firstTable + tables + lists)
        lists = sectors(std::max(++tables - linksInHeader, 0), linksPerSector - 1);
    const int firstList = firstTable + tables;

    QByteArray chains, list;
    for (int i = 0; i < tables * linksPerSector; ++i)
        chains += Bytes(qint32(i < data - 1 ? i + 1 : i < firstTable ? EndOfChain : i < firstList ? TableSector : i < firstList + lists ? ListSector : Free));
    const auto tableLinks = [&](int from, int count) {
        QByteArray links;
        for (int i = from; i < from + count; ++i)
            links += Bytes(qint32(i < tables ? firstTable + i : Free));
        return links;
    };
    for (int i = 0; i < lists; ++i)
        list += tableLinks(linksInHeader + i * (linksPerSector - 1), linksPerSector - 1) + Bytes(qint32(i + 1 < lists ? firstList + i + 1 : EndOfChain));

    const QByteArray header = QByteArray::fromHex("d0cf11e0a1b11ae1") + QByteArray(16, '\0') + Words({0x3E, 3, 0xFFFE, 9, 6, 0, 0, 0})
        + Bytes(0, tables, data, 0, smallestStream, qint32(EndOfChain), 0, qint32(lists ? firstList : EndOfChain), lists) + tableLinks(0, linksInHeader);
    return header + stream + DirectoryEntry("Root Entry", 5, 1, EndOfChain, 0) + DirectoryEntry(name, 2, Free, 0, stream.size())
        + DirectoryEntry({}, 0, Free, 0, 0).repeated(2) + chains + list;
}
}

QByteArray TableAsExcel(const ExportTable &table)
{
    if (table.size() > mostRows)
        throw Error(QCoreApplication::translate("TableExport", "An Excel file has room for %1 rows. Choose a shorter list, or a text file.").arg(mostRows));
    return CompoundFile("Workbook", Workbook(table));
}

QByteArray TableAsText(const ExportTable &table)
{
    std::vector<QStringList> lines;
    QList<qsizetype> widths;
    for (const QVariantList &row : table) {
        QStringList &texts = lines.emplace_back();
        widths.resize(std::max(widths.size(), row.size()));
        for (const QVariant &cell : row) {
            texts << (IsAmount(cell) ? FixedText(cell.value<Amount>()) : ShownText(cell).simplified());
            if (row.size() > 1)         // a heading runs across the columns
                widths[texts.size() - 1] = std::max(widths[texts.size() - 1], texts.last().size());
        }
    }
    QString text;
    for (size_t row = 0; row < lines.size(); ++row) {
        for (int column = 0; column < lines[row].size(); ++column)
            text += (IsAmount(table[row][column]) ? lines[row][column].rightJustified(widths[column]) : lines[row][column].leftJustified(widths[column])) + ' ';
        text += "\r\n";
    }
    return ToAnsiOrMark(text);
}
