#pragma once
#include "core/base/ids.h"
#include "formats/xml/patientattributes.h"
#include "framework/macrostore.h"
#include "framework/storedposform.h"

class TZVGetPatientFrame;

// What a patient selection begins with.
struct PatientSelection {
    bool findPatient = false, selectCaseBook = false;
    CaseBookID caseBookID{-1};                          // marked and chosen in the list
    QList<PatientID> patientIDs;                        // whose casebook is chosen when nobody is searched for
    QString searchText;
    PatientAttributes::TXMLPatientAttributes patientData;
    QKeySequence previewShortCut;
};

// The dialog "Open casebook/Find patient". The modules bring the pages that search for patients.
class TfrmSelectPatient : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmSelectPatient(const PatientSelection &start);

    QList<PatientID> GetPatientIDs() const;
    CaseBookID GetCaseBookID() const { return caseBookID_; }
    QString GetMacro() const;                           // that is to run in the casebook, or empty
    int GetPatientStatus(PatientID id) const;
    QString GetPatientText(PatientID id) const;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    TZVGetPatientFrame *CurrentPage() const;
    void AddPages();
    void ChooseStartPage();
    void StartSearch();
    void FillCaseBooks();
    void CaseBookChosen();
    void FillMacroCombo();
    void ChooseMacro();                                 // the one that runs by itself, unless that casebook is open
    void ActivatePage();
    void PageChanged(TZVGetPatientFrame *page);
    void UpdateButtons();
    bool LeadToCaseBook();                              // when that is all that is missing
    bool Accept();

    const PatientSelection start_;
    CaseBookID caseBookID_{-1};
    std::unique_ptr<TMactoListCommand> macros_;
    int defaultMacro_ = 0;
    QTabWidget *const PageControl;
    QComboBox *const cmbCaseBook, *const cmbSelectMacro;
};

// Asks who is meant when the chosen patient is registered twice.
class TFormDoubbleRegDia : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormDoubbleRegDia(const QString &chosen, const QString &partner);      // the partner may be unknown
    bool IsPartnerChosen() const { return rbutMaster->isChecked(); }

private:
    QRadioButton *const rbutMaster, *const rbutChild;
};
