#pragma once

// Typed dates and numbers are stored and sent in one form, whatever the settings of the desk: 2027-01-31 and 12.5. Other texts stay as they
// are, and so do dates that were stored by earlier versions, in the form of the desk at that time.
QString StoredDate(const QString &typed);
QString ShownDate(const QString &stored);
QString StoredNumber(const QString &typed);
QString ShownNumber(const QString &stored);

// A stored number, also of earlier versions, which wrote the decimal sign of their desk: one point or comma is always that, and never parts
// thousands. None for what is no number.
std::optional<double> ReadStoredNumber(const QString &text);
