#pragma once
#include "server/store.h"

// Links of what is no data row to records of a casebook, or to a whole casebook. Whether the caller may read or change the owner is
// the business of the owner's area.
struct LinkOwner {
    LinkKind kind;
    SqlValue key;               // a number or a GUID
    int version = 0;            // 0 where the owner has none
};

// JournalTypeID, DataRowID (null: the casebook), ModuleID, as they were saved; with a name, the owner's key stands before them.
// The module is told also of a record that the caller may not see, or the link could not be shown as closed.
Recordset ReadLinks(Store &store, const LinkOwner &owner, const char *keyField = nullptr);
// The rows that are not deleted, in place of the former links; erWrongLinkedDataRow, erWrongLinkedCaseBook.
void ReplaceLinks(Store &store, const LinkOwner &owner, const Recordset &links);
void DeleteLinks(Store &store, const LinkOwner &owner);

// For the field list of a SELECT, with the columns that name the owner: LinkCount(lkToDo, "t.ToDoID") + " AS AttachmentCount:int"
QString LinkCount(LinkKind kind, const char *keyColumn, const char *versionColumn = "0");
