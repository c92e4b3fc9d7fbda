#pragma once
#include "server/store.h"

// Whether a table gets longer with the patients: it says so, or its rows belong to those of one that does.
bool Grows(const Schema &schema, const TableInfo &table, QSet<QString> seen = {});

// The tables that grow with the patients and that SQLite would read from end to end for this statement. On the sample clinic nobody
// notices; after ten years every workstation does.
QStringList ScannedTables(Store &store, const QString &statement, const SqlValues &values = {});

// From now on such a statement of the server fails the test that meets it. What tests ask for themselves is let be.
void FailOnScans(Store &store);
