#pragma once
#include "controls/lists/treelist.h"

// Selects what was typed into a search field, since Enter takes the selected row: what is called so, else the first row that begins so, else the
// first. In the order of the list a longer name can stand before it, which is another thing: "fP-Glucose" before "P-Glucose".
inline void SelectFound(TZVTreeList &list, const QString &typed, std::initializer_list<int> columns = {0})
{
    const QString text = typed.trimmed();
    const TZVTreeListRow *beginsSo = nullptr;
    for (const TZVTreeListRow *row = text.isEmpty() ? nullptr : list.GetRow(0); row; row = row->GetNext())
        for (const int column : columns)
            if (const QString name = row->GetText(column).trimmed(); row->GetRowKind() != rkGroup && name.startsWith(text, Qt::CaseInsensitive)) {
                if (name.size() == text.size())
                    return list.SetSelectedRow(row->GetIndex());
                if (!beginsSo)
                    beginsSo = row;
            }
    beginsSo ? list.SetSelectedRow(beginsSo->GetIndex()) : list.SelectFirstRow();
}
