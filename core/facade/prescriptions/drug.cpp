#include "core/facade/prescriptions/drug.h"
#include "core/base/numbertext.h"

QString DecimalText(double number, int digits)
{
    return PlainNumber(QString::number(number, 'g', digits).toDouble());        // ten million units are not 1e+07
}

QString StrengthText(const QString &strength, const QString &unit, double number)
{
    return strength.trimmed().isEmpty() ? (number > 0 ? DecimalText(number) + ' ' : QString()) + unit : strength;
}

QString PrescDrug::DisplayName() const
{
    return QStringList{name, StrengthText(strength, strengthUnit, strengthNum), form}.join(' ').simplified();
}

bool PrescDrug::IsSameDrug(const PrescDrug &other) const
{
    const auto told = [](const PrescDrug &drug) {       // a desk of another country has written "2.5 mg"
        QStringList texts{drug.name, StrengthText(drug.strength, drug.strengthUnit, drug.strengthNum), drug.form};
        for (QString &text : texts)
            text = text.simplified().replace(',', '.');
        return texts;
    };
    return told(*this) == told(other);
}

// Older entries have the tick alone, and their forms the words or not.
bool TakenDrug::Says(const QString &written) const
{
    const QString said = written.simplified(), own = dosage.simplified();
    return said == own || said == TellWhenNecessary(own, whenNecessary);
}
