#pragma once
#include "core/facade/document.h"
#include "server/call.h"

// What radiology orders need of the server. They are attachments of documents, so IDocument answers it.
Recordset RadiologyAddresses(Store &store);
Recordset RadiologyCatalogues(Store &store, AddressID address);
Recordset RadiologyItems(Store &store, int catalogue);
Recordset LatestPatientValue(Call &call, PatientID patient, CaseBookID caseBook, DateTime from, IDocument::PatientValue kind);
