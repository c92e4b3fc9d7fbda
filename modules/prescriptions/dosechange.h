#pragma once
#include "frames/editframebase.h"
#include "modules/prescriptions/medicationmodule.h"

// Another dosage of a drug that the patient takes, without a new prescription. It becomes a new entry in place of the former one; what the
// form does not write stays as it is.
class DoseChangeFrame : public OfModule<MedicationModule, EditFrameBase> {
    Q_OBJECT

public:
    void InitFrame() override;
    bool Save() override;

protected:
    DoseChangeFrame(QWidget *parent, int help);

    virtual QWidget *ShowDrug() = 0;                // all but the comment; answers the field of the dosage
    virtual bool WriteDosage(Recordset &entry) = 0; // and its period; false: the user has been told why it is not saved

    Recordset former;
    QLabel *const lblName;
    QPlainTextEdit *const memComment;

private:
    void UpdateButtons() override;

    QWidget *dosage_ = nullptr;
};
