#pragma once
#include "controls/layout.h"
#include "core/base/amount.h"
#include "modules/prescriptions/swedish/prescription_common.h"
#include "modules/prescriptions/swedish/prescription_records.h"
#include "modules/prescriptions/swedish/prescription_templates.h"

class DosageFields;

enum PrescLineType { ltDrug = 0, ltDrugX = 1, ltFree = 4, ltExtempore = 9, ltLicence = 10 };
enum PrescLineOrigin { loNew = 0, loEntry = 2, loFormLine = 3, loCopiedLine = 4, loCopiedExpired = 5, loCopiedCurrent = 6 };

// By these numbers the pharmacy knows what it has to make itself, and what it needs a licence for.
inline const QString extemporeArticle = "660000", licenceArticle = "670000";
PrescLineType FreeLineTypeOf(const QString &articleNo);

// What a stored line is filled from: an entry of the medication list, or a line of a form with its own packages.
struct StoredLine {
    PrescDrug drug;
    PrescEntry entry;
    PrescFormLine line;
    std::vector<PrescPackage> packages;
};

struct LineSetup {
    PrescLineType type;
    PrescLineOrigin origin;
    QDate startDate;                    // from which the line's dates and their limits count
};

// One drug of a prescription form, with what every kind of line has: dosage, treatment period and dispensings.
class TZVPrescriptionBase : public QWidget {
    Q_OBJECT

public:
    const PrescLineType LineType;
    const PrescLineOrigin Origin;
    DataRowID MedicationEntryID;
    bool Ready = false;                 // filled: from now on a change is the user's

    const PrescDrug &Drug() const { return drug; }
    virtual QString DisplayName() const = 0;
    bool OnForm() const { return cbPrescForm->isChecked(); }
    void SetOutputType(int type) { outputType = type; }

    virtual void AfterLoad() {}
    virtual void FocusFirstField() = 0;
    virtual Amount GetLineCost() const { return {}; }
    virtual bool HasInteraction() const { return false; }
    virtual void CheckInteractions() {}
    virtual void ShowWarningButton() {}
    virtual void ShowAttentionButton() {}
    virtual void ShowPregnancy() {}
    virtual void ShowBreastFeeding() {}

    bool Commit();                      // takes what is still being typed; false: it cannot, and has said so
    bool Validate();                    // tells every fault, one after the other
    void WriteMedicationEntry(Recordset &entry) const;
    void WritePrescriptionLine(Recordset &lines, Recordset &packages) const;        // appends to both
    void AddPrintRow(Recordset &rows) const;
    virtual TZVPrescTemplate FillTemplate() const;

signals:
    void Modified();
    void LinesChanged();                // its cost
    void NameChanged();
    void StoreTemplate(int itemID);

protected:
    TZVPrescriptionBase(const LineSetup &setup, const char *onFormName);

    struct Fault {
        QString text;
        QWidget *field;
    };
    using Faults = QList<Fault>;
    virtual Faults FindFaults() const = 0;
    Faults PeriodFaults() const;
    Faults ValidityFaults() const;      // "Valid to" and the number of dispensings
    Faults InstructionFaults() const;   // what an e-prescription asks of the dosage

    // What the kinds of line say in their own way
    virtual bool IsSpecial() const = 0;                 // goes on the special form, with strength and amount in words
    virtual std::vector<PrescPackage> Packages(int sortOrder) const = 0;
    virtual QDate DispenseBefore() const { return {}; }
    virtual void PrintAmount(Recordset &row) const = 0;

    void SetPage(const QString &caption, QLayout *prescription, QLayout *form);
    void Watch(const QList<QWidget *> &fields);
    void RaiseModified();
    void ShowTemplate(const TZVPrescTemplate &from);
    void ShowStored(const StoredLine &stored);
    void EnableDispensing(bool on);
    static void Enable(QWidget *field, bool on);        // with its caption
    int Dispensings() const;                            // 0 while the field holds something that is none
    int IntervalUnit() const { return cmbInterval->currentData().toInt(); }

    const QDate startDate;
    PrescDrug drug;                                     // dosages and comment are in their fields
    std::optional<TZVPrescTemplate> source;
    int outputType = outNone;
    QString wrongDispensings;                           // said when the field is left so

    DosageFields *const dosage;
    TZVDropDownMonthCalendar *const CalendarFrom, *const CalendarTo, *const CalendarValidTo;
    QCheckBox *const cbExternal, *const cbPrescForm, *const cbStartPackage, *const cbExchange;
    QSpinBox *const SpinEditRepeat, *const SpinEditRepeatInter;
    QComboBox *const cmbInterval;
    QLineEdit *const edtStrengthStr, *const edtAmountStr;
    QPlainTextEdit *const memComment;

    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void WriteCommonFields(Recordset &row) const;
    void ShowDispensing(int dispensings, int interval, const QString &unitLetter);

    TZVFrameManageTemplate *const ZVFrameManageTemplate1;
    bool formRenew_;
};
