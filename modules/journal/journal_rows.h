#pragma once
#include "framework/module.h"
#include "modules/record/datarow.h"

// A keyword of a record with the text below it, as the reading view shows it.
struct TZVDataRowItem {
    QString keyword;                    // a tab in front of it for each level below the first
    bool subKeyword = false;
    QByteArray data;                    // rich text

    QString GetDataText() const;        // its visible words
};

// What the server tells of a record of the casebook that is read.
struct JournalRow : DataRow {
    int moduleID = 0;
    DateTime signedDate;
    QString importedFrom;               // who wrote it at another clinic
    QByteArray data;                    // its content as somebody has seen it before, packed; mostly empty
    bool outdated = false;              // that content: the module writes tables better today

    static constexpr auto Fields()
    {
        return std::tuple{Field{"ModuleID", &JournalRow::moduleID}, Field{"SignedDate", &JournalRow::signedDate}, Field{"Data", &JournalRow::data},
                          Field{"ImportedFrom", &JournalRow::importedFrom}, Field{"Outdated", &JournalRow::outdated}};
    }
};

// The record itself. Its module writes the content when somebody asks for it first.
class TZVDataRow : public JournalRow, public IDataRow {
public:
    TZVDataRow() = default;
    explicit TZVDataRow(const JournalRow &row) : JournalRow(row) {}

    int sortOrder = 0;                                      // of its module in the casebook
    QString unitName, ownedByName, ownedByTitle;
    std::function<void(TZVDataRow &row)> onLoadData, onDataLoaded;

    DataRowID GetDataRowID() const override { return id; }
    void AddText(const QString &keyword, bool subKeyword, const QString &text) override;
    void AddRichText(const QString &keyword, bool subKeyword, const TRichView &text) override;

    const std::vector<TZVDataRowItem> &GetItems();          // throws what the module throws; the next call tries again
    bool IsLoaded() const { return loaded_; }
    void SetLoaded() { loaded_ = true; }                    // its module has written the content unasked
    void ClearData();                                       // the content is written anew
    void SetDeleted(bool on);                               // its content looks different then

    // The form in which contents wait on the server.
    void LoadFromStream(const QByteArray &stream);          // throws ConvertError for a damaged one
    QByteArray SaveToStream() const;

private:
    std::vector<TZVDataRowItem> items_;
    bool loaded_ = false;
};
using DataRowPtr = std::shared_ptr<TZVDataRow>;

// Which row stands first. Days come in the chosen direction, everything within a day always in the same order.
using CompareRows = bool (*)(const DataRowPtr &a, const DataRowPtr &b);
bool CompareDateAscending(const DataRowPtr &a, const DataRowPtr &b);
bool CompareDateDescending(const DataRowPtr &a, const DataRowPtr &b);
bool CompareDateTimeAscending(const DataRowPtr &a, const DataRowPtr &b);           // by the time within a day, whoever wrote them
bool CompareDateTimeDescending(const DataRowPtr &a, const DataRowPtr &b);
bool CompareModuleDateAscending(const DataRowPtr &a, const DataRowPtr &b);         // all rows of a module together
bool CompareModuleDateDescending(const DataRowPtr &a, const DataRowPtr &b);

class TZVDataRowList : public std::vector<DataRowPtr> {
public:
    void Sort(CompareRows compare) { std::sort(begin(), end(), compare); }
    DataRowPtr FindDataRow(DataRowID id) const;             // none when it is not there
};

// What stands under one heading.
struct TZVJournalEntry {
    QString unitName, ownedByName, ownedByTitle;
    DateTime dataDate;
    CaseBookID caseBookID;
    std::vector<DataRowPtr> rows;
};

// Lets a row pass or not.
using DataRowFilter = std::function<bool(TZVDataRow &row)>;
struct CoJourFilter {
    static DataRowFilter CreateFromDateFilter(DateTime from);               // both days are included
    static DataRowFilter CreateToDateFilter(DateTime to);
    static DataRowFilter CreateNoDeletedFilter();                           // what was signed once stays to be read
    static DataRowFilter CreateJournalTypeFilter(CaseBookID caseBook);
    static DataRowFilter CreateModuleFilter(const QSet<int> &modules);
    static DataRowFilter CreateKeywordFilter(const QStringList &keywords);  // one of them stands in the row
    static DataRowFilter CreateTextFilter(const QString &text);             // in a keyword or in the text
    static DataRowFilter CreatePrivateFilter(bool isPrivate);
};

// Cuts sorted rows into entries: those of one day, unit and casebook, and of one owner unless all owners are taken together. Rows that
// a filter refuses are left out; an entry may then have none.
class TZVJournalEntryIterator {
public:
    TZVJournalEntryIterator(const std::vector<DataRowPtr> &rows, bool allOwners, const QList<DataRowFilter> &filters = {})
        : rows_(rows), allOwners_(allOwners), filters_(filters) {}

    bool Next(TZVJournalEntry &entry);                      // false at the end
    int GetProgress() const { return rows_.empty() ? 100 : int(std::lrint(100.0 * double(next_) / double(rows_.size()))); }

private:
    const std::vector<DataRowPtr> rows_;                    // its own: the list may change meanwhile
    const bool allOwners_;
    const QList<DataRowFilter> filters_;
    size_t next_ = 0;
};
