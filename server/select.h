#pragma once
#include "core/base/recordset.h"
#include "server/table.h"

// A SELECT whose list names the fields of a recordset, and what the store is sent for it.
struct Select {
    QString sql;
    QList<FieldDef> fields;
    QList<ColumnType> types;
};
Select ReadSelect(const QString &text, const Schema &schema);

FieldDef FieldOf(const TableColumn &column);
int CountParameters(const QString &sql);                    // the "?" outside of texts
