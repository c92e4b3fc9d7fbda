#pragma once
#include "core/base/ids.h"
#include "framework/macrostore.h"

// Lets the user choose patients, a casebook, or both: "Open casebook/Find patient". One object is one run of the dialog.
//     TGetPatientInterfaceImplementor choice;
//     choice.SetFindPatient(true);
//     if (choice.Execute())
//         use(choice.GetPatientIDs());
class TGetPatientInterfaceImplementor {
public:
    // Before Execute
    bool UseDefaultCaseBook = false;                    // of the unit; the first choice becomes it
    QKeySequence PreviewShortCut;
    void SetFindPatient(bool on) { findPatient_ = on; }
    void SetSelectCaseBook(bool on) { selectCaseBook_ = on; }
    void SetCaseBookID(CaseBookID id) { caseBook_ = id; }           // to begin with
    void SetPatientID(PatientID id) { patients_ = {id}; }
    void SetSearchText(const QString &text) { searchText_ = text; }

    bool Execute();                                     // false when the user chose nobody

    QList<PatientID> GetPatientIDs() const { return patients_; }
    CaseBookID GetCaseBookID() const { return caseBook_; }
    const TCommandIDRec &GetCommandID() const { return macro_; }    // what is to run in the casebook

private:
    bool findPatient_ = false, selectCaseBook_ = false;
    CaseBookID caseBook_{-1};
    QList<PatientID> patients_;
    QString searchText_;
    TCommandIDRec macro_;
};
