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
    Recordset listed;                   // the row of the entry, where "row" is that of a form
    bool whenNecessary = false;         // in this dosage, whatever is taken now
};

class PatientCautions;

// One drug that is prescribed, or of which something is changed.
class DrugLine : public QWidget {
    Q_OBJECT

public:
    explicit DrugLine(PrescLineOrigin origin);

    PrescLineOrigin Origin;             // it becomes an entry when it is stored, and the editor stays open
    PrescEntry Listed;                  // of the medication list, that the line goes on with or corrects, as it was opened
    std::optional<PrescEntry> Taken;    // its drug, as the list had it when the user was last asked. What a colleague writes after that is not replaced unseen
    DateTime KnowsUntil;                // of what has gone out with its drug: he renews it, or has been asked about that
    bool IsBeside = false;              // a renewal that does not take the place of that
    bool Ready = false;                 // filled: from now on a change is the user's

    virtual QString DisplayName() const = 0;
    virtual void FocusFirstField() = 0;
    virtual Amount GetLineCost() const { return {}; }
    virtual bool HasInteraction() const { return false; }
    bool HasWarning() const { return !sbWarning->isHidden() || !sbAttention->isHidden(); }
    virtual void ShowCautions(PatientCautions &cautions);              // again when they have changed, or the drug has

    virtual bool Commit();              // takes what is still being typed; false: it cannot, and has said so
    virtual bool Validate(TMsgDlgType kind) = 0;        // tells every fault, one after the other
    virtual void WriteMedicationEntry(Recordset &entry) const = 0;

signals:
    void Modified();
    void SummaryChanged();              // name, cost and marks
    void OpenOverview(TModuleID module);

protected:
    static QToolButton *MarkButton(const char *name, const QIcon &icon, const QString &hint = {});     // hidden at first
    virtual QStringList AtcCodes() const = 0;

    QToolButton *const sbWarning, *const sbAttention;
};

// A line of a prescription form, with what every kind has: treatment period, dispensings and a comment.
class FormLine : public DrugLine {
    Q_OBJECT

public:
    std::pair<QDate, QDate> Period;     // from and to, of what a stored form says: it shows none, but its paper tells it. Read anew before each one
    const PrescDrug &Drug() const { return drug; }
    virtual bool IsFreeText() const = 0;                // it has no number by which a pharmacy's program could know it
    bool OnForm() const { return cbPrescForm->isChecked() && !cbExternal->isChecked(); }
    void SetOutputType(int type);

    virtual bool MayBePrescribed() const { return true; }              // on a new form; asks where something speaks against it
    virtual void AfterLoad() {}
    virtual void CheckInteractions() {}
    virtual QString NotCompared() const { return {}; }                  // the name of a drug without interactions that anybody could know
    void GoOnAsStored(DataRowID entry, const PrescEntry &told);          // when its form is stored and stays open
    bool Validate(TMsgDlgType kind) override;
    void WriteMedicationEntry(Recordset &entry) const override;
    void WritePrescriptionLine(Recordset &lines, Recordset &packages, DataRowID entry) const;          // appends to both
    virtual void AddPrintRow(Recordset &rows) const = 0;

signals:
    void ShowInteractions();
    void ShowFass(const QString &anchor);

protected:
    FormLine(PrescLineOrigin origin, QDate startDate, const char *onFormName, const char *exchangeName);

    struct Fault {
        QString text;
        QWidget *field;
    };
    using Faults = QList<Fault>;
    QStringList AtcCodes() const override { return drug.atcCode.split(','); }
    virtual Faults FindFaults() const = 0;
    Faults PeriodFaults() const;
    virtual QWidget *StartTeller() const = 0;           // the dosage, where nothing else tells the pharmacy when the drug begins; or null

    static TZVDropDownMonthCalendar *DateField(const char *name, QDate date = {});      // without a date it may be empty
    static QDate DateOf(const TZVDropDownMonthCalendar *field);
    QDate From() const { return Origin == loFormLine ? Period.first : DateOf(CalendarFrom); }
    QDate To() const { return Origin == loFormLine ? Period.second : DateOf(CalendarTo); }
    static QLabel *StatusImage(const char *name);       // hidden at first
    QLineEdit *DrugField(const char *name, QString PrescDrug::*member, int size, ui::Wide width = ui::Wide::Usual);     // of a drug that is typed

    void SetPage(const QString &caption, QLayout *prescription, QLayout *form, QWidget *last = nullptr);
    void Watch(const QList<QWidget *> &fields);
    void RaiseModified();
    void ShowDrug(const PrescDrug &shown);
    void ShowStored(const StoredLine &stored);
    void ShowDispensing(int dispensings, int interval, const QString &unitLetter);
    void HidePeriod();
    virtual void HideEntryFields() { HidePeriod(); }    // of which a form knows nothing
    virtual void EnableDispensing(bool on);
    int Dispensings() const;                            // 0 while the field holds something that is none
    int IntervalUnit() const { return SpinEditRepeatInter->value() > 0 ? cmbInterval->currentData().toInt() : 0; }

    // What a country says in its own way
    virtual void WriteUse(Recordset &row) const = 0;                    // the dosage, on entry and form
    virtual void WriteTaking(Recordset &entry) const = 0;
    virtual void WriteOnForm(Recordset &line) const = 0;
    virtual std::vector<PrescPackage> Packages(int sortOrder) const = 0;
    virtual int Iteration() const { return SpinEditRepeat->value(); }
    void StartPrintRow(Recordset &rows) const;          // appended, not posted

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

private:
    void WriteDrug(Recordset &row) const;

    QList<std::pair<QLineEdit *, QString PrescDrug::*>> typed_;
};
