#include "core/base/numbertext.h"

QString PlainNumber(double number, int decimals)
{
    return QString::number(number, 'f', decimals).replace('.', QLocale().decimalPoint());
}

QString Grouped(QString number)
{
    static const QRegularExpression digits("[0-9]+");
    const QRegularExpressionMatch whole = digits.match(number);
    for (qsizetype at = whole.capturedEnd() - 3; at > whole.capturedStart(); at -= 3)
        number.insert(at, QLocale().groupSeparator());
    return number;
}
