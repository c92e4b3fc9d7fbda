#pragma once
#include "core/base/recordset.h"

// Turns a short dosage such as 1+0+2 into the sentence on the label, by the first code of the same shape.
class TZVDosCode {
    Q_DECLARE_TR_FUNCTIONS(TZVDosCode)

public:
    TZVDosCode(const QString &singular, const QString &plural, const QString &code, const QString &shortDosage, const QString &maskText);
    static TZVDosCode CreateWithDataSet(const QString &singular, const QString &plural, const QString &code, const Recordset &dosageCodes);

    QString GetDosageText() const;      // empty when no code fits; else it ends in a blank

private:
    QString Expand(const QString &maskText) const;

    QString singular_, plural_, code_, shortDosage_, maskText_;
    Recordset dosageCodes_;             // ShortDosage, MaskText
};
