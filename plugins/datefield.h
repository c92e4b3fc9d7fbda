#pragma once
#include <QtWidgets>

// A day, typed as 2024-03-05 or 20240305. QDateEdit would take the keys part by part, so that a dash moves them into the wrong one.
class DateField : public QLineEdit {
public:
    explicit DateField(QDate date) { SetDate(date); }
    void SetDate(QDate date) { setText(date.toString(Qt::ISODate)); }
    QDate Date() const          // invalid while it is none
    {
        const QString typed = text().trimmed();
        const QDate date = QDate::fromString(typed, "yyyy-M-d");
        return date.isValid() ? date : QDate::fromString(typed, "yyyyMMdd");
    }
};
