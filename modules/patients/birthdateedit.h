#pragma once
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "core/base/dates.h"

// A year of two digits is never to come: "33" is that of a patient of ninety.
inline DateTime BirthDateOf(DateTime read, const QString &typed)
{
    return read > Today().AddDays(1) && !typed.contains(QString::number(read.ToQDate().year())) ? read.AddMonths(-1200) : read;
}

// A birth date as people type it. It takes its usual form when the field is left: six digits may be the beginning of eight.
class BirthDateEdit : public QLineEdit {
public:
    explicit BirthDateEdit(const char *name)
    {
        setObjectName(name);
        setMaximumWidth(int(ui::Wide::Date));
        new TypedField(this, [] { return QString(); });         // its form checks it; a click selects it, as in other dates
        on(this, &QLineEdit::editingFinished, this, [this] {
            if (const DateTime date = GetDate(); !date.IsEmpty())
                SetDate(date);
        });
    }
    DateTime GetDate() const                            // none while the text is no date
    {
        DateTime date;
        return text().trimmed().size() <= 5 || !TryParseDate(text(), date) ? EmptyDate : BirthDateOf(date, text());
    }
    void SetDate(DateTime date)
    {
        if (const QString shown = DateToDisplayString(false, date); shown != text())
            setText(shown);
    }
    bool IsBlank() const { return text().trimmed().isEmpty(); }
};
