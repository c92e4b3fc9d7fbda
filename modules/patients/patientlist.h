#pragma once
#include "controls/lists/treelist.h"
#include "core/base/recordset.h"
#include "formats/xml/patientattributes.h"
#include "framework/storedposform.h"

class TfrmPreViewRich;
class TZVPreViewSlide;

// What the search for an unknown code number offers instead: who had it before, was born on the same day or has the name that a message
// gives, and whom the population register knows by it.
class TZVPatientList : public TZVStoredPosForm {
    Q_OBJECT

public:
    enum Result { Cancelled, PatientChosen, RegisterNew = 4, RegisterEntry };

    struct Offer {
        int former = 0;                                 // the first ones had the number before
        QString caption, searchParameter;
        Recordset patients;
        bool withRegister = false;                      // the register can be asked
        PatientAttributes::TXMLPatientAttributes registerPatient;      // its answer, or none
        bool choosesCaseBook = true;
        CaseBookID caseBookID;                          // to begin with
        PatientID proposed;                             // selected at first
        bool choosesFirst = true;                       // when the keyboard comes into the list
    };
    TZVPatientList(QWidget *owner, const Offer &offer);

    PatientID GetPatientID() const;                     // none without a selection
    CaseBookID GetCaseBookID() const { return CaseBookID(cmbCaseBook->currentData().toInt()); }

private:
    void FillCaseBooks(CaseBookID current);
    void UpdateButtons();
    void ShowPreView();

    TZVTreeList *const ListView1, *const ListView2;
    QComboBox *const cmbCaseBook;
    QPushButton *const btnOK, *const btnRegister, *const btnRegNew;
    TfrmPreViewRich *const preview_;
    TZVPreViewSlide *const slide_;
};
