#pragma once
#include "server/store.h"

// The lists in which terms stand. Their numbers are stored, and never change.
enum TermUsage { tuTitles = 1, tuMaritalStatuses, tuNationalities, tuLanguages, tuFamilyDoctorStatuses, tuRelativeTypes, tuPatientCodeSystems,
                 tuUserCodeSystems, tuUnitCodeSystems, tuAddressCodeSystems, tuNoteKeywords, tuContactTypes };

Recordset TermsOfUsage(Store &store, int usage);            // TermID, TermName, Active; inactive ones too
Recordset OfferedTerms(Store &store, int usage);            // TermID, TermName, Description; only the active ones
