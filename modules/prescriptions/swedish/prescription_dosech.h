#pragma once
#include "frames/editframebase.h"
#include "modules/prescriptions/swedish/prescription_data.h"

class DosageFields;
class TZVDropDownMonthCalendar;

// Another dosage of a drug that the patient takes, without a new form. It becomes a new entry in place of the old one.
class TfrmPrescritionDoseCh : public OfModule<TZVPrescriptionData, EditFrameBase> {
    Q_OBJECT

public:
    explicit TfrmPrescritionDoseCh(QWidget *parent = nullptr);

    void InitFrame() override;
    bool Save() override;

protected:
    void UpdateButtons() override;

private:
    QLabel *const lblName;
    DosageFields *const dosage_;
    TZVDropDownMonthCalendar *const CalendarFrom, *const CalendarTo;
    QPlainTextEdit *const memComment;
    Recordset old_;
};
