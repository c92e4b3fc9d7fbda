#pragma once
#include "core/base/recordset.h"

// A whole row for another recordset, as AddRow takes it: by its place in the table, or the current one.
inline QVariantList ValuesOfRow(const Recordset &rows, int row)
{
    QVariantList values;
    for (int field = 0; field < rows.FieldCount(); ++field)
        values << rows.ValueAt(row, field);
    return values;
}

inline QVariantList ValuesOfRow(const Recordset &rows)
{
    QVariantList values;
    for (int field = 0; field < rows.FieldCount(); ++field)
        values << rows.Value(field);
    return values;
}
