#pragma once
#include "modules/prescriptions/danish/prescdk_common.h"
#include "modules/prescriptions/formline.h"

class TZVPrescriptionDkInteraction;
class TZVTreeList;

constexpr int notInterchangeable = 2;           // in "Substitute"

// What both lines of a Danish form have: whether the treatment is continuous, dose dispensing and benefit.
class TZVPrescriptionDkBase : public FormLine {
    Q_OBJECT

public:
    bool IsDosdispense() const { return IsOn(cbxDosdispense); }
    virtual bool IsNarcotic() const { return false; }

protected:
    TZVPrescriptionDkBase(PrescLineOrigin origin, QDate startDate, const char *onFormName);

    static bool IsOn(const QCheckBox *box) { return box->isEnabled() && box->isChecked(); }
    void ShowStored(const StoredLine &stored);
    void HideEntryFields() override;
    Faults IterationFaults() const;
    void StartPrintRow(Recordset &rows) const;
    void WriteTaking(Recordset &entry) const override;
    void WriteOnForm(Recordset &line) const override;

    QRadioButton *const rbnContinuous, *const rbnTemporary;
    QCheckBox *const cbxDosdispense, *const cbxBenefit;
};

// What the drug lines of one form ask.
struct DkLineServices {
    DrugDatabase database;
    TZVPrescriptionDkInteraction *interaction;
};

// A drug of the database, with its packages.
class TZVPrescriptionDkDrug : public TZVPrescriptionDkBase {
    Q_OBJECT

public:
    TZVPrescriptionDkDrug(PrescLineOrigin origin, QDate startDate, const DkLineServices &services, const qvr::Drug &listed);

    void NewFromDrug(const QString &preselectArticleNo);
    void LoadFromRecord(const StoredLine &stored);

    QString DisplayName() const override { return drug.DisplayName(); }
    bool IsFreeText() const override { return false; }
    bool IsNarcotic() const override { return listed_.Narcotic; }
    void AfterLoad() override;
    void FocusFirstField() override;
    Amount GetLineCost() const override;
    bool HasInteraction() const override { return hasInteraction_; }
    void CheckInteractions() override;
    void ShowCautions(PatientCautions &cautions) override;
    void AddPrintRow(Recordset &rows) const override;

private:
    Faults FindFaults() const override;
    QWidget *StartTeller() const override { return outputType == outElectronic ? cmbDosage : nullptr; }      // paper has a line for it
    void WriteUse(Recordset &row) const override;
    std::vector<PrescPackage> Packages(int sortOrder) const override;
    int Iteration() const override { return IsDosdispense() ? 1 : SpinEditRepeat->value(); }
    void AddArticleNode(const QString &articleNo, const qvr::Article &article, bool isListed = true);
    void SetRecepieStatus();
    void cbxDosdispenseClick();

    const DkLineServices services_;
    const qvr::Drug listed_;
    bool hasInteraction_ = false;
    QDate formerEnd_, dosdispenseEnd_;                  // before dose dispensing was ticked, and which one that has set
    QList<std::pair<QString, Amount>> articles_;        // number and price, for each row of the package list

    PatternBox *const cmbDosage, *const cmbIndication;
    TZVTreeList *const TreeListArticle;
    QLabel *const Label7;
    QToolButton *const imgPregnant, *const imgBreastFeed, *const imgInter;
};

// A drug that the database does not have.
class TZVPrescriptionDkFree : public TZVPrescriptionDkBase {
    Q_OBJECT

public:
    TZVPrescriptionDkFree(PrescLineOrigin origin, QDate startDate);
    void LoadFreeFromRecord(const StoredLine &stored);

    QString DisplayName() const override { return drug.name; }
    bool IsFreeText() const override { return true; }
    void FocusFirstField() override { edtName->setFocus(Qt::TabFocusReason); }
    void AddPrintRow(Recordset &rows) const override;

private:
    Faults FindFaults() const override;
    QWidget *StartTeller() const override { return outputType == outPrinter ? edtDosage : nullptr; }
    void WriteUse(Recordset &row) const override;
    std::vector<PrescPackage> Packages(int sortOrder) const override;

    QLineEdit *const edtName, *const edtDosage, *const edtIndication, *const edtQuantity;
};

Recordset PrescDkPrintRows();           // without rows
void PadPrintRows(Recordset &rows, int count);
