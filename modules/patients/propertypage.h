#pragma once
#include "controls/uihelpers.h"
#include "core/facade/editpatient.h"
#include "formats/xml/patientattributes.h"
#include "frames/addresses/selectzip.h"
#include "frames/rowspage.h"
#include "framework/moduleframe.h"
#include "framework/ofmodule.h"

class TZVPatientattributes2Data;

// One of the pages on which a patient's data is edited. Their host stores what was changed on all of them, together or not at all.
class TZVEditPropertyFrame : public OfModule<TZVPatientattributes2Data, TZVModuleFrame> {
    Q_OBJECT

public:
    PatientAttributes::TXMLPatientAttributes patientData;       // of another system, or none

    void SetPatientID(PatientID id) { patientID_ = id; }        // none while he is being registered
    PatientID GetPatientID() const { return patientID_; }
    bool IsModified() const { return modified_; }

    void Activate();                                    // the page is needed: reads its data the first time
    void Reload();                                      // and drops what was changed
    void LoadData();                                    // takes over patientData
    virtual bool Validate() { return true; }            // of a changed page; tells the user what is wrong
    virtual void Write(IEditPatient::Changes &changes) = 0;     // of a changed page
    void Stored();                                      // it is no longer changed, and reads its data anew the next time

signals:
    void OnChange();

protected:
    TZVEditPropertyFrame(QWidget *parent, const QString &caption, int help);

    virtual void Load() = 0;                            // reads and shows
    virtual void Announce() {}                          // to others, what was stored
    virtual void TakePatientData(const PatientAttributes::TXMLPatient &patient) {}         // and calls Changed for what is new
    bool Changed();                                     // by the user; false while the page is filled

private:
    PatientID patientID_;
    bool loaded_ = false, modified_ = false;
};

// An empty choice first, then the active terms and the one that is stored.
void FillTerms(QComboBox *choice, Recordset terms, TermID stored);

// A page with a list of rows of the patient and the fields of the chosen one.
template<class R> class PropertyRows : public RowsPage<R, TZVEditPropertyFrame> {
protected:
    using RowsPage<R, TZVEditPropertyFrame>::RowsPage;

    // The place of a postal code goes into the row in which it was typed.
    void LookUpPlaces()
    {
        auto *const zipCode = this->bind.template FieldOf<QLineEdit>(&R::zipCode);
        OnZipCode(zipCode, [this] { return this->record.place; }, [this](int typed) {
            const int chosen = this->record.place;
            if (chosen != typed)
                this->list->SetSelectedRow(typed);
            if (this->HasRow() && LookUpZipCode(this->record) && this->Changed()) {
                this->WriteRow();
                this->ShowRow();
                if (chosen == typed)
                    this->bind.FieldOf(&R::city)->setFocus();
            }
            if (chosen != typed)
                this->list->SetSelectedRow(chosen);
        });
    }

    void ShowStored(const Recordset &stored)
    {
        this->rows = stored;
        seen = stored.Save();
    }

    QByteArray seen;
};
