#pragma once
#include "shell/printing/reportmanager.h"

// What a template reads of records: owner, day, signer and state of each, and the row of 'fields' that has the same place.
Recordset PrintedRows(const TZVReportManager &manager, Recordset fields, Recordset records);
