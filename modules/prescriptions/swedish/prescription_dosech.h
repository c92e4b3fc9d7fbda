#pragma once
#include "modules/prescriptions/dosechange.h"
#include "modules/prescriptions/swedish/prescription_data.h"

class DosageFields;
class TZVDropDownMonthCalendar;

class TfrmPrescritionDoseCh : public OfModule<TZVPrescriptionData, DoseChangeFrame> {
    Q_OBJECT

public:
    explicit TfrmPrescritionDoseCh(QWidget *parent = nullptr);

private:
    QWidget *ShowDrug() override;
    bool WriteDosage(Recordset &entry) override;
    DataRowID StoreEntry(const Recordset &entry) override { return Module().SaveDoseChange(entry, dataRowID); }

    DosageFields *const dosage_;
    TZVDropDownMonthCalendar *const CalendarFrom, *const CalendarTo;
};
