#pragma once
#include "controls/lists/treelist.h"

// Selects what was typed into a search field, since Enter takes the selected row: what is called so, else the first row that begins so, else the
// first. In the order of the list another thing can stand before it: "fP-Glucose" before "P-Glucose", and "Anti-C" before "Anti-c".
inline void SelectFound(TZVTreeList &list, const QString &typed, std::initializer_list<int> columns = {0})
{
    const QString text = typed.trimmed();
    const TZVTreeListRow *found = nullptr;
    int best = 0;
    for (const TZVTreeListRow *row = text.isEmpty() ? nullptr : list.GetRow(0); row; row = row->GetNext())
        for (const int column : columns)
            if (const QString name = row->GetText(column).trimmed(); row->GetRowKind() != rkGroup && name.startsWith(text, Qt::CaseInsensitive))
                if (const int likeness = 1 + (name.size() == text.size()) + (name == text); likeness > best) {
                    best = likeness;
                    found = row;
                }
    found ? list.SetSelectedRow(found->GetIndex()) : list.SelectFirstRow();
}
