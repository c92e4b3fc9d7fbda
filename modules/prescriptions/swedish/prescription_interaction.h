#pragma once
#include "modules/prescriptions/interactionpage.h"
#include "modules/prescriptions/swedish/sil.h"

// The interactions that SIL knows of a drug: with any other, or with those of this patient.
class TZVPrescriptionInteraction : public InteractionPage {
    Q_OBJECT

public:
    TZVPrescriptionInteraction(const SilClient &sil, std::function<TZVInteractionList()> drugList);

    bool Check(const QString &drugID, bool ofThisPatient);      // before the page is shown; false: SIL does not know the drug
    QString GetInteractionSummary(const QString &drugID);       // "D3"; empty without an interaction

private:
    QList<TZVInteractionItem> Describe(const QString &drugID, const QList<sil::DrugInteraction> &interactions) const;

    const SilClient sil_;
    QString checkedAgainstAll_;
    bool showAB_;
};
