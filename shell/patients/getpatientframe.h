#pragma once
#include "formats/xml/patientattributes.h"
#include "framework/moduleframe.h"

// A page of the dialog "Open casebook/Find patient". Modules with the flag mfGetPatient make one for frames of the kind mcGetPatient; it
// has search controls and a result list of its own.
class TZVGetPatientFrame : public TZVModuleFrame {
    Q_OBJECT

public:
    explicit TZVGetPatientFrame(QWidget *parent = nullptr) : TZVModuleFrame(parent) {}

    // Set by the dialog
    bool choosesCaseBook = true;                        // else only a patient is looked for
    CaseBookID initialCaseBookID;                       // the one that it preselects
    QString searchText;
    PatientAttributes::TXMLPatientAttributes patientData;       // of a patient that another system names, or none

    // The dialog tells
    virtual void SetCaseBookID(CaseBookID id) { caseBookID_ = id; }     // chosen there
    virtual void Activate() { activated_ = true; }      // the page is shown; may come again
    virtual void EnterPage() {}                         // it gets the focus
    virtual void Deactivate() {}                        // a page that overrides it calls it in its own destructor too, if it was activated
    virtual void Search() {}                            // once, for the search text or the patient data
    virtual void ShowPreview() {}
    virtual void ShowHelp();

    // The dialog asks
    virtual bool PlaceFirst() const { return false; }   // on the first tab
    virtual bool IsSelectionValid() const { return true; }
    virtual QList<PatientID> GetPatientIDs() const { return patientIDs_; }      // -1: nobody
    virtual int GetPatientStatus(PatientID id) const { return 7; }              // 3: double registered, the dialog asks who is meant
    virtual QString GetPatientText(PatientID id) const { return {}; }
    bool IsConfirmed() const { return confirmed_; }     // the user has decided; the dialog presses OK if it can
    CaseBookID GetCaseBookID() const { return caseBookID_; }
    bool IsCaseBookProposed() const { return proposed_; }       // the dialog is to select that casebook; -1: the initial one

signals:
    void OnChange();

protected:
    void Changed();
    virtual void SetPatientIDs(const QList<PatientID> &ids);
    void SetConfirmed(bool on);
    void ProposeCaseBook(CaseBookID id);                // with the next change
    bool IsActivated() const { return activated_; }

private:
    QList<PatientID> patientIDs_{PatientID(-1)};
    CaseBookID caseBookID_;
    bool activated_ = false, confirmed_ = false, proposed_ = false;
};
