#pragma once

// A value as a template wants it; nothing for a format that is not known. A value that does not suit the format stays as it is.
//     date, time, datetime             the regional forms
//     dd.mm.yyyy hh:nn                 d, dd, ddd, dddd, m to mmmm, yy, yyyy, h, hh, n, nn, s, ss
//     0.00   #,##0.00 kr   000   0.##  "0" is a digit, "#" one that may be left out, "," asks for groups; both signs are the regional ones
std::optional<QString> Formatted(const QVariant &value, const QString &format);

// As amounts are rounded: the number is taken as it is written, and a tie goes to the even digit. 2.675 gives 2.68.
double Rounded(double value, int decimals);

// An amount with or without its currency, a date or a code of digits: what means something else when it is cut or broken.
bool IsFigure(const QString &text);
