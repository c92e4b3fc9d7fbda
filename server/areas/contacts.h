#pragma once
#include "server/datarows.h"

// For the group meetings, which write contacts too.
const RecordClass &ContactClass();
Recordset ContactTypes(Store &store, CaseBookID caseBook);      // TermID, TermName, Description, Favorite
