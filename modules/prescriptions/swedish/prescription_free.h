#pragma once
#include "modules/prescriptions/swedish/prescription_line.h"

// A drug that SIL does not have: in the prescriber's own words, made by the pharmacy, or under licence.
class TZVPrescriptionFree : public TZVPrescriptionBase {
    Q_OBJECT

public:
    explicit TZVPrescriptionFree(const LineSetup &setup);

    void FillNew(const TZVPrescTemplate &from);
    void LoadStored(const StoredLine &stored);

    QString DisplayName() const override { return drug.name; }
    void FocusFirstField() override { edtName->setFocus(); }
    QString NotCompared() const override { return drug.name; }
    TZVPrescTemplate FillTemplate() const override;

protected:
    Faults FindFaults() const override;
    bool IsSpecial() const override { return cbSpecialDrug->isChecked(); }
    std::vector<PrescPackage> Packages(int sortOrder) const override;
    void PrintAmount(Recordset &row) const override;

private:
    QString ArticleNo() const;
    void TickSpecial();
    void cbSpecialDrugClick();

    QLineEdit *const edtName, *const edtQuantity;
    QSpinBox *const SpinEditQuantity;
    QComboBox *const cmbBenefit;
    QCheckBox *const cbSpecialDrug;
};
