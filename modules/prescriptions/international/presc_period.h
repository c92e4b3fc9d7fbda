#pragma once
#include "controls/layout.h"
#include "modules/prescriptions/common.h"

// The first day of a treatment and its length, in days, weeks or months.
class TreatmentPeriod : public QObject {
    Q_OBJECT

public:
    explicit TreatmentPeriod(QWidget *form);

    TZVDropDownMonthCalendar *const CalendarFrom;
    QSpinBox *const SpinEditPeriod;
    QComboBox *const cmbPeriod;

    void ShowDays(QDate start, int days);               // 0: without an end
    void ShowStored(QDate start, QDate end);
    QDate Start() const;
    QDate End() const;                                  // none without a start: the length waits for the day that is chosen next
    int Days() const;                                   // 30 to a month; 0 without an end
    QString Text() const;                               // "14 Days"; empty without an end

signals:
    void Changed();

private:
    void FillPeriodUnits();

    QDate storedStart_, storedEnd_;                     // until the user changes the length: the fields cannot show every stored one
};
