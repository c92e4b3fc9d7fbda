#pragma once
#include "controls/findtyped.h"
#include "controls/lists/treelist.h"

// Selects what was typed into a search field, or else the first row, since Enter takes the selected one.
inline void SelectFound(TZVTreeList &list, const QString &typed, const std::vector<int> &columns = {0})
{
    const QString text = typed.trimmed();
    const int count = int(columns.size()), found = text.isEmpty() ? -1 : FindTyped(text, 0, list.GetRowCount() * count, [&](int place) {
        const TZVTreeListRow *const row = list.GetRow(place / count);
        return row->GetRowKind() == rkGroup ? QString() : row->GetText(columns[place % count]).trimmed();
    });
    found < 0 ? list.SelectFirstRow() : list.SetSelectedRow(found / count);
}
