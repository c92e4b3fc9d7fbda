#pragma once
#include "core/base/recordset.h"

class TZVDropDownMonthCalendar;

// What the print dialog offers for lists of diagnoses: the days from which and to which they are printed, and their order.
class TfrDiaPrOptions : public QWidget {
    Q_OBJECT

public:
    explicit TfrDiaPrOptions(Recordset &printed);

private:
    bool FilterRecord(const Recordset &row) const;
    void Show();

    Recordset &printed_;
    TZVDropDownMonthCalendar *dtpFrom_, *dtpTo_;
    QRadioButton *rbDateAsc_;
};
