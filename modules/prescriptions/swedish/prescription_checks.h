#pragma once
#include "modules/prescriptions/swedish/sil.h"
#include "modules/record/cautions.h"

class TZVInteractionList;

// What speaks against a drug for this patient: warnings, attentions, and what he takes already.
class PrescribingChecks {
    Q_DECLARE_TR_FUNCTIONS(PrescribingChecks)

public:
    PrescribingChecks(PatientCautions &cautions, const SilClient &sil) : cautions_(cautions), sil_(sil) {}

    // Asks where something speaks against it. Similar drugs are looked for among those taken.
    bool MayPrescribe(const QString &drugID, const QString &name, const TZVInteractionList &taken);

    QString GetLactationText(const QString &group);
    QString GetPregnancyText(const QString &category);

private:
    PatientCautions &cautions_;
    const SilClient sil_;
    std::optional<QList<sil::LactationGroupInfo>> lactationInfos_;
    std::optional<QList<sil::PregnancyCategoryInfo>> pregnancyInfos_;
};
