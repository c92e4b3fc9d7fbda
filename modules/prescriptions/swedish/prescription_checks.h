#pragma once
#include "core/base/recordset.h"
#include "modules/prescriptions/swedish/sil.h"

class TZVInteractionList;
class TZVParty;

// What speaks against a drug for this patient: warnings, attentions, and what he takes already.
class PrescribingChecks {
    Q_DECLARE_TR_FUNCTIONS(PrescribingChecks)

public:
    PrescribingChecks(const TZVParty &party, const SilClient &sil) : party_(party), sil_(sil) {}

    // Asks where something speaks against it. Similar drugs are looked for only when a list is given.
    bool MayPrescribe(const QString &drugID, const TZVInteractionList *taken);
    bool HasWarning(const QStringList &atcCodes);
    bool HasAttention(const QStringList &atcCodes);
    bool IsPregnant() { return FertileWomanHas("P"); }
    bool IsBreastFeeding() { return FertileWomanHas("L"); }
    void ForgetWarnings() { warnings_.Close(); }
    void ForgetAttentions() { attentions_.Close(); }

    QString GetLactationText(const QString &group);
    QString GetPregnancyText(const QString &category);

private:
    const Recordset &Attentions();
    bool FertileWomanHas(const QString &category);

    const TZVParty &party_;
    const SilClient sil_;
    Recordset warnings_, attentions_;
    std::optional<QList<sil::LactationGroupInfo>> lactationInfos_;
    std::optional<QList<sil::PregnancyCategoryInfo>> pregnancyInfos_;
};
