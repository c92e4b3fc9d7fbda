#pragma once
#include "frames/editframebase.h"
#include "modules/prescriptions/international/presc_data.h"

class DosageFields;
class TreatmentPeriod;

// Another dosage of a drug that the patient takes. It becomes a new prescription in place of the old one.
class TfrmPrescDoseCh : public OfModule<TZVPrescData, EditFrameBase> {
    Q_OBJECT

public:
    explicit TfrmPrescDoseCh(QWidget *parent = nullptr);

    void InitFrame() override;
    bool Save() override;

private:
    void UpdateButtons() override;

    QLabel *const lblName;
    DosageFields *const dosage_;
    TreatmentPeriod *const period_;
    QPlainTextEdit *const memComment;
    PrescInt old_;
};
