#pragma once
#include "core/base/ids.h"
#include "formats/xml/patientattributes.h"

// Registers or updates a patient whom another system or a search has named. The dialogs are those of the patient data module; allmodules.cpp
// sets them.
class PatientDialog {
public:
    using Show = std::function<bool(const PatientAttributes::TXMLPatientAttributes &data, PatientID &patient)>;    // false: cancelled

    PatientID patientID;                                // whom to update; afterwards the registered or updated patient
    void SetPatientData(const PatientAttributes::TXMLPatientAttributes &data) { patientData_ = data; }

protected:
    PatientAttributes::TXMLPatientAttributes patientData_;
};

class TRegNewPatient : public PatientDialog {
public:
    static inline Show dialog;
    bool Execute() { return dialog && dialog(patientData_, patientID); }
};

class TUpdatePatient : public PatientDialog {
public:
    static inline Show dialog;
    bool Execute() { return dialog && dialog(patientData_, patientID); }
};
