#pragma once
#include "core/base/recordset.h"
#include "modules/prescriptions/interactionpage.h"
#include "modules/prescriptions/swedish/sil.h"

// The interactions that SIL knows of a drug: with any other, or with those of this patient.
class TZVPrescriptionInteraction : public InteractionPage {
    Q_OBJECT

public:
    TZVPrescriptionInteraction(const SilClient &sil, const Recordset &currentPrescriptions);

    TZVInteractionList &DrugList();
    bool Check(const QString &drugID, bool ofThisPatient);      // before the page is shown; false: SIL does not know the drug
    QString GetInteractionSummary(const QString &drugID);       // "D3"; empty without an interaction

private:
    QList<TZVInteractionItem> Describe(const QString &drugID, const QList<sil::DrugInteraction> &interactions) const;

    const SilClient sil_;
    Recordset prescriptions_;
    TZVInteractionList drugs_;
    QString checkedAgainstAll_;
    bool listLoaded_ = false, showAB_;
};
