#include "core/base/numbertext.h"
#include "core/base/clinicforms.h"

QString PlainNumber(double number, int decimals)
{
    return QString::number(number, 'f', decimals).replace('.', FormsLocale().decimalPoint());
}

QString Grouped(QString number)
{
    static const QRegularExpression digits("[0-9]+");
    const QRegularExpressionMatch whole = digits.match(number);
    for (qsizetype at = whole.capturedEnd() - 3; at > whole.capturedStart(); at -= 3)
        number.insert(at, FormsLocale().groupSeparator());
    return number;
}
