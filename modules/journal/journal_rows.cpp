#include "modules/journal/journal_rows.h"
#include "controls/richtext/columns.h"
#include "controls/richtext/richview.h"
#include "core/base/ansi.h"
#include "core/base/multistream.h"
#include "core/base/text.h"

namespace {
// How the keyword of a stored item is written; older ones have the workstation's 8-bit code page.
enum ItemKind { ikAnsi, ikAnsiSub, ikUnicode, ikUnicodeSub };

int Compare(auto a, auto b) { return a < b ? -1 : b < a; }

int CompareDataRows(const TZVDataRow &a, const TZVDataRow &b, bool ascending, bool byModule, bool withTime)
{
    if (byModule)
        if (const int order = Compare(std::pair(a.sortOrder, a.moduleID), std::pair(b.sortOrder, b.moduleID)))
            return order;
    if (const int order = Compare(a.dataDate.Day(), b.dataDate.Day()))
        return ascending ? order : -order;
    if (const int order = Compare(std::tuple(a.unitID, a.caseBookID), std::tuple(b.unitID, b.caseBookID)))
        return order;
    if (withTime) {
        if (const int order = Compare(!a.useTime, !b.useTime))
            return order;
        if (const int order = Compare(a.dataDate, b.dataDate))
            return order;
    }
    return Compare(std::tuple(a.ownedBy, a.sortOrder, a.moduleID, a.id), std::tuple(b.ownedBy, b.sortOrder, b.moduleID, b.id));
}
}

bool CompareDateAscending(const DataRowPtr &a, const DataRowPtr &b) { return CompareDataRows(*a, *b, true, false, false) < 0; }
bool CompareDateDescending(const DataRowPtr &a, const DataRowPtr &b) { return CompareDataRows(*a, *b, false, false, false) < 0; }
bool CompareDateTimeAscending(const DataRowPtr &a, const DataRowPtr &b) { return CompareDataRows(*a, *b, true, false, true) < 0; }
bool CompareDateTimeDescending(const DataRowPtr &a, const DataRowPtr &b) { return CompareDataRows(*a, *b, false, false, true) < 0; }
bool CompareModuleDateAscending(const DataRowPtr &a, const DataRowPtr &b) { return CompareDataRows(*a, *b, true, true, false) < 0; }
bool CompareModuleDateDescending(const DataRowPtr &a, const DataRowPtr &b) { return CompareDataRows(*a, *b, false, true, false) < 0; }

QString TZVDataRowItem::GetDataText() const
{
    RichDocument document;
    try {
        document.Load(data);
    } catch (const RichStreamError &) {
        // What could be read of it counts.
    }
    return document.toPlainText();
}

void TZVDataRow::AddText(const QString &keyword, bool subKeyword, const QString &text)
{
    static const QRegularExpression around("^ +|\\s+$");     // not the tabs before the days of a table: they would move above other results
    RichDocument document;
    QString lines = NormalizeLineBreaks(text);
    if (lines.endsWith("\r\n"))         // ends the last line and begins no other
        lines.chop(2);
    QStringList shown = lines.split("\r\n");
    for (QString &line : shown)
        line.remove(around);
    document.Writer().AddText(FoldedTable(shown, casebookRoom).join('\n'), deleted ? rtStrikeOut : rtText, rpText);
    items_.push_back({keyword, subKeyword, document.Save()});
}

void TZVDataRow::AddRichText(const QString &keyword, bool subKeyword, const TRichView &text)
{
    items_.push_back({keyword, subKeyword, text.Document().Save()});
}

const std::vector<TZVDataRowItem> &TZVDataRow::GetItems()
{
    if (loaded_)
        return items_;
    items_.clear();             // of an attempt that failed
    if (onLoadData)
        onLoadData(*this);
    loaded_ = true;
    if (onDataLoaded)
        onDataLoaded(*this);
    return items_;
}

void TZVDataRow::ClearData()
{
    items_.clear();
    loaded_ = false;
}

void TZVDataRow::SetDeleted(bool on)
{
    ClearData();
    deleted = on;
}

void TZVDataRow::LoadFromStream(const QByteArray &stream)
{
    TZVMultiStream streams;
    streams.LoadFromStream(stream);
    std::vector<TZVDataRowItem> items;
    for (int i = 0; i < streams.Count(); ++i) {
        ByteReader reader(streams.GetStream(i));
        const int kind = reader.Bytes(1)[0];
        const QByteArray keyword = reader.Bytes(reader.Number());
        const bool unicode = kind == ikUnicode || kind == ikUnicodeSub;
        items.push_back({unicode ? QStringDecoder(QStringDecoder::Utf16LE)(keyword) : FromAnsi(keyword),
                         kind == ikAnsiSub || kind == ikUnicodeSub, reader.Bytes(reader.Number())});
    }
    items_ = std::move(items);
    loaded_ = true;
}

QByteArray TZVDataRow::SaveToStream() const
{
    TZVMultiStream streams;
    for (const TZVDataRowItem &item : items_) {
        const QByteArray keyword = QStringEncoder(QStringEncoder::Utf16LE)(item.keyword);
        QByteArray stream(1, char(item.subKeyword ? ikUnicodeSub : ikUnicode));
        AppendNumber(stream, keyword.size());
        stream += keyword;
        AppendNumber(stream, item.data.size());
        streams.Add(stream + item.data);
    }
    return streams.SaveToStream();
}

DataRowPtr TZVDataRowList::FindDataRow(DataRowID id) const
{
    const auto found = std::find_if(begin(), end(), [id](const DataRowPtr &row) { return row->id == id; });
    return found == end() ? DataRowPtr() : *found;
}

DataRowFilter CoJourFilter::CreateFromDateFilter(DateTime from)
{
    return [from = from.Day()](const TZVDataRow &row) { return row.dataDate.Day() >= from; };
}

DataRowFilter CoJourFilter::CreateToDateFilter(DateTime to)
{
    return [to = to.Day()](const TZVDataRow &row) { return row.dataDate.Day() <= to; };
}

DataRowFilter CoJourFilter::CreateNoDeletedFilter()
{
    return [](const TZVDataRow &row) { return !row.deleted || row.firstSignedVersion != 0; };
}

DataRowFilter CoJourFilter::CreateJournalTypeFilter(CaseBookID caseBook)
{
    return [caseBook](const TZVDataRow &row) { return row.caseBookID == caseBook; };
}

DataRowFilter CoJourFilter::CreateModuleFilter(const QSet<int> &modules)
{
    return [modules](const TZVDataRow &row) { return modules.contains(row.moduleID); };
}

DataRowFilter CoJourFilter::CreateKeywordFilter(const QStringList &keywords)
{
    return [keywords](TZVDataRow &row) {
        return std::ranges::any_of(row.GetItems(), [&](const TZVDataRowItem &item) { return keywords.contains(item.keyword.trimmed(), Qt::CaseInsensitive); });
    };
}

DataRowFilter CoJourFilter::CreateTextFilter(const QString &text)
{
    return [text](TZVDataRow &row) {
        return std::ranges::any_of(row.GetItems(), [&](const TZVDataRowItem &item) {
            return item.keyword.contains(text, Qt::CaseInsensitive) || item.GetDataText().contains(text, Qt::CaseInsensitive);
        });
    };
}

DataRowFilter CoJourFilter::CreatePrivateFilter(bool isPrivate)
{
    return [isPrivate](const TZVDataRow &row) { return row.isPrivate == isPrivate; };
}

bool TZVJournalEntryIterator::Next(TZVJournalEntry &entry)
{
    if (next_ == rows_.size())
        return false;
    const TZVDataRow &first = *rows_[next_];
    entry = {first.unitName, first.ownedByName, first.ownedByTitle, first.dataDate, first.caseBookID, {}};
    for (; next_ < rows_.size(); ++next_) {
        const DataRowPtr &row = rows_[next_];
        if (row->dataDate.Day() != first.dataDate.Day() || row->unitID != first.unitID || row->caseBookID != first.caseBookID
            || (!allOwners_ && row->ownedBy != first.ownedBy))
            break;
        if (std::ranges::all_of(filters_, [&](const DataRowFilter &accept) { return accept(*row); }))
            entry.rows.push_back(row);
    }
    return true;
}
