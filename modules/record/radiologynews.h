#pragma once
#include "core/base/ids.h"
#include "formats/xml/radiologyorder.h"

// What has become known of the patient, or doubtful, since a radiology order was written, as sentences. An order can wait for weeks, and its editor and
// "To send" have to ask the same.
QStringList KnownSince(const RadiologyOrder::TXMLRadiologyOrder &order, PatientID patient, CaseBookID caseBook);
