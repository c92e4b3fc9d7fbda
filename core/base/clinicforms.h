#pragma once
#include "core/base/dates.h"

// As long as one of these lives, its thread writes and reads numbers and dates in the forms of the clinic's country, not in those of the desk.
// Formulas decide by such texts what somebody pays.
class ClinicForms {
public:
    ClinicForms();
    ~ClinicForms();
    Q_DISABLE_COPY_MOVE(ClinicForms)

    const QLocale locale;
    const FormatSettings formats;

protected:
    ClinicForms(const QLocale &locale, const FormatSettings &formats);

private:
    const ClinicForms *const outer_;
};

// The same for dates alone, which begin with the year: for what is pasted where nobody knows the settings of this desk. Amounts stay as they are, since
// they go into spreadsheets.
class YearFirstDates : ClinicForms {
public:
    YearFirstDates();
};

// For what stands in a field: it was written in the forms of this desk, also when somebody asks for it to put it on paper.
class DeskForms {
public:
    DeskForms();
    ~DeskForms();
    Q_DISABLE_COPY_MOVE(DeskForms)

private:
    const ClinicForms *const outer_;
};

QLocale FormsLocale();      // whose forms hold now

// Within a text that is printed. Dates that are fields of their own need nothing: printing writes them so.
inline QString DateOnPaper(bool withTime, DateTime value)
{
    const ClinicForms forms;
    return DateToDisplayString(withTime, value);
}
