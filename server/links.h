#pragma once
#include "server/store.h"

// Links of what is no data row to records of a casebook, or to a whole casebook. Whether the caller may read or change the owner is
// the business of the owner's area.
struct LinkOwner {
    LinkKind kind;
    SqlValue key;               // a number or a GUID
    int version = 0;            // 0 where the owner has none
};

// JournalTypeID, DataRowID (null: the whole casebook) and ModuleID of each link, in the order of saving; with keyField the owner's key
// stands before them. Records that the caller may not see have their module, too: their links are shown as closed.
Recordset ReadLinks(Store &store, const LinkOwner &owner, const char *keyField = nullptr);
// Deletes the former links of the owner and stores these, but for rows marked as deleted; erWrongLinkedDataRow, erWrongLinkedCaseBook.
void ReplaceLinks(Store &store, const LinkOwner &owner, const Recordset &links);
void DeleteLinks(Store &store, const LinkOwner &owner);

// For the field list of a SELECT, with the columns that name the owner: LinkCount(lkToDo, "t.ToDoID") + " AS AttachmentCount:int"
QString LinkCount(LinkKind kind, const char *keyColumn, const char *versionColumn = "0");
