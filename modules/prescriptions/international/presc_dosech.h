#pragma once
#include "modules/prescriptions/dosechange.h"
#include "modules/prescriptions/international/presc_data.h"

class DosageFields;
class TreatmentPeriod;

class TfrmPrescDoseCh : public OfModule<TZVPrescData, DoseChangeFrame> {
    Q_OBJECT

public:
    explicit TfrmPrescDoseCh(QWidget *parent = nullptr);

private:
    QWidget *ShowDrug() override;
    bool WriteDosage(Recordset &entry) override;

    DosageFields *const dosage_;
    TreatmentPeriod *const period_;
};
