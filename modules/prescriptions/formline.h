#pragma once
#include "controls/layout.h"
#include "core/base/amount.h"
#include "core/base/moduleid.h"
#include "core/base/msgdialogs.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/medication.h"

enum PrescLineOrigin { loNew = 0, loEntry = 2, loFormLine = 3, loCopiedLine = 4, loCopiedExpired = 5, loCopiedCurrent = 6 };

// What a stored line is filled from: an entry of the medication list, or a line of a form with its own packages.
struct StoredLine {
    Recordset row;                      // on it, for what only one country stores
    PrescDrug drug;
    PrescEntry entry;
    PrescFormLine line;
    std::vector<PrescPackage> packages;
};

// One drug of a prescription form, with what every kind of line has: treatment period, dispensings and a comment.
class FormLine : public QWidget {
    Q_OBJECT

public:
    const PrescLineOrigin Origin;
    DataRowID MedicationEntryID;
    bool IsEntryNew = false;            // that entry was written together with the form
    QString ListedDosage;               // else: what it says
    QDate ListedEnd;
    bool Ready = false;                 // filled: from now on a change is the user's

    const PrescDrug &Drug() const { return drug; }
    virtual QString DisplayName() const = 0;
    virtual bool IsFreeText() const = 0;                // it has no number by which a pharmacy's program could know it
    bool OnForm() const { return cbPrescForm->isChecked(); }
    void SetOutputType(int type);

    virtual bool MayBeCopied() const { return true; }  // onto a new form; asks where something speaks against it
    virtual void AfterLoad() {}
    virtual void FocusFirstField() = 0;
    virtual Amount GetLineCost() const { return {}; }
    virtual bool HasInteraction() const { return false; }
    virtual bool HasWarning() const { return false; }
    virtual void CheckInteractions() {}
    virtual void ShowWarningButton() {}
    virtual void ShowAttentionButton() {}
    virtual void ShowPregnancy() {}
    virtual void ShowBreastFeeding() {}

    virtual bool Commit();              // takes what is still being typed; false: it cannot, and has said so
    bool Validate(TMsgDlgType kind);    // tells every fault, one after the other
    virtual void WriteMedicationEntry(Recordset &entry) const = 0;
    virtual void WritePrescriptionLine(Recordset &lines, Recordset &packages) const = 0;        // appends to both
    virtual void AddPrintRow(Recordset &rows) const = 0;

signals:
    void Modified();
    void LinesChanged();                // its cost
    void NameChanged();
    void ShowInteractions();
    void ShowFass(const QString &anchor);
    void OpenOverview(TModuleID module);

protected:
    FormLine(PrescLineOrigin origin, QDate startDate, const char *onFormName, const char *exchangeName);

    struct Fault {
        QString text;
        QWidget *field;
    };
    using Faults = QList<Fault>;
    virtual Faults FindFaults() const = 0;
    Faults PeriodFaults() const;
    virtual QWidget *StartTeller() const = 0;           // the dosage, where nothing else tells the pharmacy when the drug begins; or null

    static TZVDropDownMonthCalendar *DateField(const char *name, QDate date = {});      // without a date it may be empty
    static QDate DateOf(const TZVDropDownMonthCalendar *field);
    static QLabel *StatusImage(const char *name);                                       // these two are hidden at first
    static QToolButton *MarkButton(const char *name, const QIcon &icon, const QString &hint = {});
    static void Enable(QWidget *field, bool on);        // with its caption

    void SetPage(const QString &caption, QLayout *prescription, QLayout *form, QWidget *last = nullptr);
    void Watch(const QList<QWidget *> &fields);
    void RaiseModified();
    void ShowStored(const StoredLine &stored);
    void ShowDispensing(int dispensings, int interval, const QString &unitLetter);
    void HidePeriod();
    virtual void EnableDispensing(bool on);
    int Dispensings() const;                            // 0 while the field holds something that is none
    int IntervalUnit() const { return cmbInterval->currentData().toInt(); }

    bool MayBeginUntold() const;

    const QDate startDate;                              // from which the line's dates and their limits count
    PrescDrug drug;                                     // dosages and comment are in their fields
    int outputType = outNone;
    bool formRenew;

    TZVDropDownMonthCalendar *const CalendarFrom, *const CalendarTo;
    QCheckBox *const cbExternal, *const cbPrescForm, *const cbExchange;
    QSpinBox *const SpinEditRepeat, *const SpinEditRepeatInter;
    QComboBox *const cmbInterval;
    QPlainTextEdit *const memComment;
};
