#pragma once
#include "modules/prescriptions/cautions.h"
#include "modules/prescriptions/swedish/sil.h"

class TZVInteractionList;
class TZVParty;

// What speaks against a drug for this patient: warnings, attentions, and what he takes already.
class PrescribingChecks : public PatientCautions {
    Q_DECLARE_TR_FUNCTIONS(PrescribingChecks)

public:
    PrescribingChecks(const TZVParty &party, const SilClient &sil);

    // Asks where something speaks against it. Similar drugs are looked for among those taken.
    bool MayPrescribe(const QString &drugID, const QString &name, const TZVInteractionList &taken);

    QString GetLactationText(const QString &group);
    QString GetPregnancyText(const QString &category);

private:
    const SilClient sil_;
    std::optional<QList<sil::LactationGroupInfo>> lactationInfos_;
    std::optional<QList<sil::PregnancyCategoryInfo>> pregnancyInfos_;
};
