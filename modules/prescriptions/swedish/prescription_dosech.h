#pragma once
#include "modules/prescriptions/dosechange.h"
#include "modules/prescriptions/swedish/prescription_common.h"
#include "modules/prescriptions/swedish/prescription_data.h"

class DosageFields;
class TZVDropDownMonthCalendar;

class TfrmPrescritionDoseCh : public OfModule<TZVPrescriptionData, DoseChangeFrame> {
    Q_OBJECT

public:
    explicit TfrmPrescritionDoseCh(QWidget *parent = nullptr);

    void InitFrame() override;

private:
    QWidget *ShowDrug() override;
    bool WriteDosage(Recordset &entry) override;

    SilClient sil_;
    DosageFields *const dosage_;
    TZVDropDownMonthCalendar *const CalendarFrom, *const CalendarTo;
};
