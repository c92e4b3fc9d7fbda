#pragma once
#include "controls/lists/treelist.h"

// A list as a test reads it: the texts of one column, or of the first where that one is empty, with a dot for each level.
inline QStringList TreeLines(const TZVTreeList *list, int column = 0)
{
    QStringList lines;
    for (const TZVTreeListRow *row = list->GetRow(0); row; row = row->GetNext())
        lines << QString(row->GetLevel(), '.') + row->GetText(row->GetText(column).isEmpty() ? 0 : column);
    return lines;
}

// One column of all rows, with the texts of the headings between them.
inline QStringList Texts(const TZVCustomTreeList *list, int column)
{
    QStringList texts;
    for (int i = 0; i < list->GetRowCount(); ++i)
        texts << list->GetRow(i)->GetText(list->GetRow(i)->GetRowKind() == rkGroup ? 0 : column);
    return texts;
}

// Focuses and unfolds the first row, from this one on, that has the text in some column.
inline TZVTreeListRow *Pick(TZVTreeList *list, const QString &text, const TZVTreeListRow *from = nullptr)
{
    for (TZVTreeListRow *row = list->GetRow(from ? from->GetIndex() : 0); row; row = row->GetNext())
        for (int column = 0; column < list->GetColCount(); ++column)
            if (row->GetText(column).contains(text)) {
                row->SetExpanded(true);
                list->ExpandRows();
                list->SetSelectedRow(row->GetIndex());
                return row;
            }
    return nullptr;
}

inline TZVTreeList *ListNamed(const QWidget &window, const char *name)
{
    return window.findChild<TZVTreeList *>(name);
}
