#pragma once
#include "server/datarows.h"

// The drug codes that the patient's warnings and attentions tell of, also discontinued ones, for all areas that check a drug or vaccine.
Recordset WarningCodes(Call &call, PatientID patient, CaseBookID caseBook);         // ATCCode, CancelDataRowID, Text, Comment
Recordset AttentionCodes(Call &call, PatientID patient, CaseBookID caseBook, const QString &categories);        // the same, Category, DataRowID
Recordset CurrentAttentions(Call &call, PatientID patient, CaseBookID caseBook, const QString &categories);     // with Text, Comment and Since
