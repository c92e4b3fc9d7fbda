#pragma once
#include "modules/prescriptions/formline.h"
#include "modules/prescriptions/swedish/prescription_common.h"
#include "modules/prescriptions/swedish/prescription_templates.h"

class DosageFields;

enum PrescLineType { ltDrug = 0, ltDrugX = 1, ltFree = 4, ltExtempore = 9, ltLicence = 10 };

// By these numbers the pharmacy knows what it has to make itself, and what it needs a licence for.
inline const QString extemporeArticle = "660000", licenceArticle = "670000";
PrescLineType FreeLineTypeOf(const QString &articleNo);

struct LineSetup {
    PrescLineType type;
    PrescLineOrigin origin;
    QDate startDate;
};

// What every line of a Swedish form has: the short dosage, how long it is valid, and its template.
class TZVPrescriptionBase : public FormLine {
    Q_OBJECT

public:
    const PrescLineType LineType;

    bool IsFreeText() const override { return LineType == ltFree; }
    bool Commit() override;
    void AddPrintRow(Recordset &rows) const override;
    virtual TZVPrescTemplate FillTemplate() const;

signals:
    void StoreTemplate(int itemID);

protected:
    TZVPrescriptionBase(const LineSetup &setup, const char *onFormName);

    QWidget *StartTeller() const override;
    Faults ValidityFaults() const;      // "Valid to" and the number of dispensings
    Faults InstructionFaults() const;   // what an e-prescription asks of the dosage

    // What the kinds of line say in their own way
    virtual bool IsSpecial() const = 0;                 // goes on the special form, with strength and amount in words
    virtual QDate DispenseBefore() const { return {}; }
    virtual void PrintAmount(Recordset &row) const = 0;

    void SetPage(const QString &caption, QLayout *prescription, QLayout *form);
    void ShowTemplate(const TZVPrescTemplate &from);
    void ShowStored(const StoredLine &stored);
    void EnableDispensing(bool on) override;

    std::optional<TZVPrescTemplate> source;

    DosageFields *const dosage;
    TZVDropDownMonthCalendar *const CalendarValidTo;
    QCheckBox *const cbStartPackage;
    QLineEdit *const edtStrengthStr, *const edtAmountStr;

private:
    void WriteUse(Recordset &row) const override;
    void WriteTaking(Recordset &entry) const override;
    void WriteOnForm(Recordset &line) const override;

    TZVFrameManageTemplate *const ZVFrameManageTemplate1;
};
