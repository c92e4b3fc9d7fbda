#pragma once
#include "core/base/ids.h"

class TfrmPreViewRich;

// Who a patient is: name, sex and number above family doctor, address, telephone number and photo.
void FillPatientPreview(TfrmPreViewRich &preview, PatientID id);

// The other registrations of who is registered twice. A double has only that which goes on.
QStringList OtherRegistrations(PatientID id, bool isDouble);

// Beside the given number of text rows, unless the user wants no pictures.
void AddPatientPhoto(TfrmPreViewRich &preview, PatientID id, int rows);
