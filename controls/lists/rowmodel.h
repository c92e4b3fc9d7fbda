#pragma once
#include "controls/lists/rowkey.h"
#include "controls/lists/treelist.h"
#include "core/base/datetime.h"

class Amount;

// How a value stands in a list, on paper and in a preview.
QString ShownText(const QVariant &value);

// Row numbers in the order of their texts, as the user's language sorts them; numbers inside of texts count as numbers.
std::vector<int> OrderOfTexts(const std::vector<QString> &texts);

// One column of a list of records. The same table serves the list, sorting, printing and preview:
//     {"date", tr("Date"), 90, &Diagnosis::date},
//     {"chronic", tr("Chronic"), 60, &Diagnosis::chronic, [](const Diagnosis &d) { return d.chronic ? tr("Yes") : QString(); }}
// The member is the value that sorts, the function the text that is shown.
template<class R> struct Column {
    using TextOf = std::function<QString(const R &)>;

    QString name, caption;
    int width = 80;
    TextOf text;
    std::function<std::vector<int>(const std::vector<const R *> &)> order;
    std::function<int(const R &)> image;        // in the column's image list; -1 none
    const ImageList *images = nullptr;
    int alignment = 0;                          // 0 left, 1 right, 2 centred; numbers stand right by themselves
    bool autoWidth = false;

    template<class T, class Base> requires std::derived_from<R, Base>
    Column(const QString &name, const QString &caption, int width, T Base::*member, TextOf text = {}) : name(name), caption(caption), width(width), text(std::move(text))
    {
        constexpr bool isText = std::is_same_v<T, QString>;
        if (!this->text)
            this->text = [member](const R &row) {
                if constexpr (isText)
                    return row.*member;
                else if constexpr (requires { (row.*member).has_value(); })
                    return row.*member ? ShownText(QVariant::fromValue(*(row.*member))) : QString();
                else if constexpr (requires { (row.*member).value; })
                    return ShownText((row.*member).value);
                else
                    return ShownText(QVariant::fromValue(row.*member));
            };
        if constexpr (requires(T value) { value.has_value(); } || std::is_same_v<T, Amount> || (std::is_arithmetic_v<T> && !std::is_same_v<T, bool>))
            alignment = 1;
        order = [member](const std::vector<const R *> &rows) {
            if constexpr (isText) {
                std::vector<QString> texts;
                texts.reserve(rows.size());
                for (const R *row : rows)
                    texts.push_back(row->*member);
                return OrderOfTexts(texts);
            } else {
                std::vector<int> order(rows.size());
                std::iota(order.begin(), order.end(), 0);
                std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return rows[a]->*member < rows[b]->*member; });
                return order;
            }
        };
    }

    Column &&ByText() &&            // sorts by what is shown, where the member is only a number for it
    {
        order = [text = text](const std::vector<const R *> &rows) {
            std::vector<QString> texts;
            std::transform(rows.begin(), rows.end(), std::back_inserter(texts), [&](const R *row) { return text(*row); });
            return OrderOfTexts(texts);
        };
        alignment = 0;
        return std::move(*this);
    }
    Column &&AutoWidth() && { return autoWidth = true, std::move(*this); }
    Column &&Images(const ImageList *list, std::function<int(const R &)> index) && { return images = list, image = std::move(index), std::move(*this); }
};

// A heading whose place, first state or presence does not come from the records below it.
struct RowHeading {
    QString group;
    bool isOpen = true;
    bool always = false;        // also without records
};

// The headings of a list. One inside another stands behind it in the group's text, after a line break.
class RowGroups {
public:
    RowGroups(TZVTreeList *list, const std::vector<RowHeading> &headings);      // as the user left them in the list, which is then cleared
    void AddHeadings(const std::set<QString> &groups);
    TZVTreeListRow *Heading(const QString &group);
    static TZVTreeListRow *Shown(TZVTreeListRow *row);      // the row, or the closed heading above it

private:
    TZVTreeList *list_;
    const std::vector<RowHeading> &headings_;
    std::map<QString, bool> open_;
    std::map<QString, TZVTreeListRow *> rows_;
};

// Records in a TZVTreeList. After Load the same record is selected, ticked rows are still ticked, closed groups still closed. None takes the
// place of a record that has gone: a colleague may have deleted it, and the next "Delete" would mean one that the user has not chosen.
template<class R> class RowModel : private RowSource {
public:
    // The key tells which record is the same one after a reload: &Diagnosis::id, a member that holds a GUID, or a function of the record.
    template<class Key> RowModel(TZVTreeList *list, QList<Column<R>> columns, Key key) : list_(list), columns_(std::move(columns)), key_(key)
    {
        list_->SetSource(this);
        for (const Column<R> &column : columns_)
            list_->AddColumn(column.caption, column.width).SetAlignment(column.alignment).SetAutoWidth(column.autoWidth).SetImages(column.images);
    }
    ~RowModel() override
    {
        if (list_)
            list_->SetSource(nullptr);
    }
    RowModel(const RowModel &) = delete;
    RowModel &operator=(const RowModel &) = delete;

    // These may be set before Load. The group is the heading that a record stands under; headings come in the order of their first
    // record, after those that are named here. Records without one stand above all headings.
    std::function<QString(const R &)> group;
    std::vector<RowHeading> headings;
    std::function<void(const R &, TZVTreeListRow &)> look;      // fonts, colours, whether it can be ticked, rows below it
    // The key of the record that has taken this one's place, as the new dosage of a drug does; else empty. Selection and tick go on to it,
    // or the next command would take another drug.
    std::function<RowKey(const R &)> replacedBy;

    void Load(std::vector<R> records)
    {
        const std::map<RowKey, RowKey> replaced = Replaced(records);
        std::map<RowKey, bool> checked;         // true: the user has closed a heading over the tick himself
        for (TZVTreeListRow *row : list_->GetCheckedRows())
            if (const R *record = Get(row))
                checked[Newest(key_(*record), replaced)] = row != RowGroups::Shown(row);
        const R *old = Current();
        const std::optional<RowKey> selected = old ? std::optional(Newest(key_(*old), replaced)) : std::nullopt;

        const UpdateLock lock(list_);
        RowGroups groups(list_, headings);
        records_ = std::move(records);
        std::vector<QString> groupOf;
        if (group)
            std::transform(records_.begin(), records_.end(), std::back_inserter(groupOf), group);
        TZVTreeListRow *focus = nullptr;
        auto add = [&](bool underHeading) {
            for (int i = 0; i < int(records_.size()); ++i) {
                if (underHeading != (group && !groupOf[i].isEmpty()))
                    continue;
                const R &record = records_[i];
                TZVTreeListRow *row = underHeading ? groups.Heading(groupOf[i])->AddChild() : list_->AddRow();
                row->SetData(i);
                if (look)
                    look(record, *row);
                const RowKey key = key_(record);
                // A tick that has gone out of sight would take the next command away from the row that the user selects.
                if (const auto tick = checked.find(key); tick != checked.end() && (tick->second || row == RowGroups::Shown(row)))
                    row->SetChecked(true);
                if (selected == key)
                    focus = row;
            }
        };
        add(false);
        if (group) {
            groups.AddHeadings(std::set(groupOf.begin(), groupOf.end()));
            add(true);
        }
        list_->Sort();
        if (focus && focus == RowGroups::Shown(focus))          // not under a closed heading
            list_->SetSelectedRow(focus->GetIndex());
    }

    // What these give stands until the next Load.
    const std::vector<R> &Records() const { return records_; }
    const QList<Column<R>> &Columns() const { return columns_; }
    // Of a row that 'look' has put below a record: that record.
    const R *Get(const TZVTreeListRow *row) const
    {
        while (row && row->GetData() < 0)
            row = row->GetParent();
        return row && row->GetData() < int(records_.size()) ? &records_[row->GetData()] : nullptr;
    }
    const R *Current() const { return Get(list_->GetFocusedRow()); }
    RowKey KeyOf(const R &record) const { return key_(record); }
    // Each record once, however many of its rows are ticked or selected.
    std::vector<const R *> Checked() const { return Some(list_->GetCheckedRows()); }
    std::vector<const R *> Selected() const { return Some(list_->GetSelectedRows()); }
    std::vector<const R *> Chosen() const               // the ticked ones, else the current one
    {
        const std::vector<const R *> checked = Checked();
        return checked.empty() && Current() ? std::vector{Current()} : checked;
    }
    TZVTreeListRow *Find(const RowKey &key) const       // in whatever version
    {
        TZVTreeListRow *row = list_->GetRow(0);
        while (row && !(Get(row) && key_(*Get(row)).IsSameRow(key)))
            row = row->GetNext();
        return row;
    }
    bool Select(const RowKey &key)                      // false when the list does not have it
    {
        const TZVTreeListRow *const row = Find(key);
        if (row)
            list_->SetSelectedRow(row->GetIndex());
        return row;
    }

private:
    std::map<RowKey, RowKey> Replaced(const std::vector<R> &records) const      // since the last Load: a former record can be selected, too
    {
        std::map<RowKey, RowKey> replaced;
        if (!replacedBy)
            return replaced;
        for (const R &record : records)
            if (const RowKey next = replacedBy(record); !next.IsEmpty())
                replaced[key_(record)] = next;
        for (const R &record : records_)
            if (!replacedBy(record).IsEmpty())
                replaced.erase(key_(record));
        return replaced;
    }
    static RowKey Newest(RowKey key, std::map<RowKey, RowKey> replaced)
    {
        while (const auto next = replaced.extract(key))
            key = next.mapped();
        return key;
    }
    std::vector<const R *> Some(const std::vector<TZVTreeListRow *> &rows) const
    {
        std::vector<const R *> records;
        for (const TZVTreeListRow *row : rows)          // those of one record follow each other
            if (const R *record = Get(row); record && (records.empty() || records.back() != record))
                records.push_back(record);
        return records;
    }
    QString Text(const TZVTreeListRow &row, int column) const override
    {
        return row.GetData() < 0 ? QString() : columns_[column].text(*Get(&row));
    }
    QString Key(const TZVTreeListRow &row) const override
    {
        const R *record = Get(&row);
        return record ? key_(*record).Text() : QString();
    }
    int ImageIndex(const TZVTreeListRow &row, int column) const override
    {
        return row.GetData() < 0 || !columns_[column].image ? -1 : columns_[column].image(*Get(&row));
    }
    std::vector<int> Order(const std::vector<const TZVTreeListRow *> &rows, int column) const override
    {
        std::vector<const R *> records;
        records.reserve(rows.size());
        for (const TZVTreeListRow *row : rows)
            records.push_back(Get(row));
        return columns_[column].order(records);
    }

    QPointer<TZVTreeList> list_;
    QList<Column<R>> columns_;
    std::function<RowKey(const R &)> key_;
    std::vector<R> records_;
};
