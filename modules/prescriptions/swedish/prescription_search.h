#pragma once
#include "modules/prescriptions/drugsearch.h"
#include "modules/prescriptions/swedish/sil.h"

class PrescribingChecks;

// A drug as one maker sells it, and perhaps one of its packages.
struct ChosenDrug {
    QString drugID, nplID, nplPackID;
};

// Where the prescriber finds a drug: in SIL, or among the templates.
class TZVPrescriptionSearch : public DrugServiceSearch {
    Q_OBJECT

public:
    TZVPrescriptionSearch(const SilClient &sil, PrescribingChecks &checks);

    ChosenDrug GetSelected() const;                     // on the page in front; empty for none

signals:
    void DrugChosen(const ChosenDrug &drug);

private:
    void AddTemplates();
    QString FocusedDrugID() const override { return GetSelected().drugID; }
    bool HasAlternatives() const override;
    QString FocusedAtcCode() const override;
    void PrescribeDrug() override { emit DrugChosen(GetSelected()); }
    void FindDrugs(FindBy by, const QString &key) override;
    QList<sil::Drug> InterchangeableWith(const QString &drugID) const;
    void FillByDistributedDrugs(const QList<sil::Drug> &drugs);
    void FillByArticles(const QList<sil::Drug> &drugs, const QList<sil::DrugArticle> &articles);
    void cxTreeListExpanding(TZVTreeListRow *row) override;
    void ShowPreview() override;

    const SilClient sil_;
    PrescribingChecks &checks_;
    QHash<QString, bool> recommended_;                  // of the templates' drugs
};
