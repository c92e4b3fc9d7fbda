#include "controls/lists/rowmodel.h"
#include "core/base/amount.h"
#include "core/base/dates.h"
#include "core/base/numbertext.h"

QString ShownText(const QVariant &value)
{
    if (value.metaType() == QMetaType::fromType<DateTime>()) {
        const DateTime moment = value.value<DateTime>();
        return DateToDisplayString(!moment.IsEmpty() && moment != moment.Day(), moment);
    }
    if (value.metaType() == QMetaType::fromType<Amount>())
        return MoneyText(value.value<Amount>());
    switch (value.typeId()) {
    case QMetaType::QDate: return DateToDisplayString(false, DateTime(value.toDate()));
    case QMetaType::Bool: return value.toBool() ? QCoreApplication::translate("ShownText", "Yes") : QCoreApplication::translate("ShownText", "No");
    case QMetaType::Double: return PlainNumber(value.toDouble());
    default: return value.toString();
    }
}

// Where the day or the month is written first, dates would sort by it and not by their year.
static QString YearFirst(const QString &text)
{
    static const QRegularExpression date("^\\d{1,2}([-./])\\d{1,2}\\1\\d{4}(?!\\d)");
    DateTime day;
    const QString begin = RegionalFormats().shortDate.startsWith('y') ? QString() : date.match(text).captured();
    return !begin.isEmpty() && TryParseDate(begin, day) ? DateTimeToXMLDate(day) + text.mid(begin.size()) : text;
}

std::vector<int> OrderOfTexts(const std::vector<QString> &texts)
{
    QCollator collator;
    collator.setNumericMode(true);
    std::vector<std::pair<QCollatorSortKey, int>> keys;
    keys.reserve(texts.size());
    for (const QString &text : texts)
        keys.emplace_back(collator.sortKey(YearFirst(text)), int(keys.size()));
    std::stable_sort(keys.begin(), keys.end(), [](const auto &a, const auto &b) { return a.first.compare(b.first) < 0; });
    std::vector<int> order;
    order.reserve(keys.size());
    for (const auto &[key, place] : keys)
        order.push_back(place);
    return order;
}

RowGroups::RowGroups(TZVTreeList *list, const std::vector<RowHeading> &headings) : list_(list), headings_(headings)
{
    for (const RowHeading &heading : headings)
        open_[heading.group] = heading.isOpen;
    std::map<const TZVTreeListRow *, QString> groups;
    for (int i = 0; i < list->GetRowCount(); ++i) {
        const TZVTreeListRow *row = list->GetRow(i);
        if (row->GetRowKind() != rkGroup)
            continue;
        const TZVTreeListRow *above = row->GetParent();
        QString &group = groups[row] = above ? groups[above] + '\n' + row->GetText(0) : row->GetText(0);
        open_[group] = row->GetExpanded();
    }
    list->Clear();
}

void RowGroups::AddHeadings(const std::set<QString> &groups)
{
    for (const RowHeading &heading : headings_) {
        const auto first = groups.lower_bound(heading.group);       // the group itself, or one inside it
        if (heading.always || (first != groups.end() && (*first == heading.group || first->startsWith(heading.group + '\n'))))
            Heading(heading.group);
    }
}

TZVTreeListRow *RowGroups::Heading(const QString &group)
{
    TZVTreeListRow *&row = rows_[group];
    if (!row) {
        const int inner = int(group.lastIndexOf('\n'));
        const QString text = group.mid(inner + 1);
        row = inner < 0 ? list_->AddRow(0, false, text) : Heading(group.left(inner))->AddChild(text);
        row->SetRowKind(rkGroup);
        const auto open = open_.find(group);
        row->SetExpanded(open == open_.end() || open->second);
    }
    return row;
}

TZVTreeListRow *RowGroups::Shown(TZVTreeListRow *row)
{
    TZVTreeListRow *shown = row;
    for (TZVTreeListRow *above = row; above; above = above->GetParent())
        if (above != row && above->GetRowKind() == rkGroup && !above->GetExpanded())
            shown = above;
    return shown;
}
