#pragma once
#include "shell/patients/selectpatient.h"

// Lets the user choose patients, a casebook, or both. One object is one run of the dialog.
//     TGetPatientInterfaceImplementor choice;
//     choice.SetFindPatient(true);
//     if (choice.Execute())
//         use(choice.GetPatientIDs());
class TGetPatientInterfaceImplementor {
public:
    // Before Execute
    bool UseDefaultCaseBook = false;                    // of the unit; the first choice becomes it
    QKeySequence PreviewShortCut;
    void SetFindPatient(bool on) { start_.findPatient = on; }
    void SetSelectCaseBook(bool on) { start_.selectCaseBook = on; }
    void SetCaseBookID(CaseBookID id) { start_.caseBookID = id; }           // to begin with
    void SetPatientID(PatientID id) { start_.patientIDs = {id}; }
    void SetSearchText(const QString &text) { start_.searchText = text; }
    void SetPatientData(const PatientAttributes::TXMLPatientAttributes &data);      // what another system knows of the patient

    bool Execute();                                     // false when the user chose nobody

    QList<PatientID> GetPatientIDs() const { return patients_; }
    CaseBookID GetCaseBookID() const { return caseBook_; }
    QString GetMacro() const { return macro_; }         // what is to run in the casebook, or empty

private:
    PatientSelection start_;
    QList<PatientID> patients_;
    CaseBookID caseBook_{-1};
    QString macro_;
};

// Of a patient who is registered twice the user chooses whom he means. False: he has cancelled.
bool ChooseRegistration(PatientID &patient, const QString &shownAs = {});
