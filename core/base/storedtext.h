#pragma once

// Dates and numbers that people type are stored and sent in one form, whatever the settings of their desk: 2027-01-31 and 12.5. What is
// neither stays as it is, and so does a date of earlier versions, which stands in the form of the desk that wrote it.
QString StoredDate(const QString &typed);
QString ShownDate(const QString &stored);
QString StoredNumber(const QString &typed);
QString ShownNumber(const QString &stored);

// A stored number, also of earlier versions, which wrote the decimal sign of their desk: one point or comma is always that, and never parts
// thousands. None for what is no number.
std::optional<double> ReadStoredNumber(const QString &text);
