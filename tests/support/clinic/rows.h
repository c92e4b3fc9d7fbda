#pragma once
#include "core/base/recordset.h"

// Rows as a test writes them.
inline void AddRow(Recordset &rows, const QVariantMap &fields)
{
    rows.Append();
    for (const auto &[field, value] : fields.asKeyValueRange())
        rows.Set(field, value);
    rows.Post();
}

inline Recordset With(Recordset row, const QVariantMap &fields)
{
    row.Edit();
    for (const auto &[field, value] : fields.asKeyValueRange())
        row.Set(field, value);
    row.Post();
    return row;
}
