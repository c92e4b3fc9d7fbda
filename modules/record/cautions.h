#pragma once
#include "core/base/recordset.h"

// The patient's warnings and attentions, as far as they bear on drugs. They are read when first asked for. Forget them before each further
// drug: one that is written at another workstation sends no message.
class PatientCautions {
public:
    using Read = std::function<Recordset()>;            // ATCCode, CancelDataRowID; of warnings also Text and Comment, of attentions Category
    PatientCautions(Read warnings, Read attentions, std::function<bool()> mayBearChildren = {})
        : readWarnings_(std::move(warnings)), readAttentions_(std::move(attentions)), mayBearChildren_(std::move(mayBearChildren))
    {
    }

    QStringList WarningsAgainst(const QStringList &atcCodes);          // the text and comment of each
    void MarkWarnings(QAbstractButton *mark, const QStringList &atcCodes);      // shown while there are any; its hint names them
    bool HasAttention(const QStringList &atcCodes);
    QStringList ObjectionsTo(const QString &drug, const QStringList &atcCodes);         // by warnings and by attentions, as sentences
    bool IsPregnantSince(DataRowID record);             // or breast-feeding: that was recorded later
    bool IsPregnant() { return FertileWomanHas("P"); }
    bool IsBreastFeeding() { return FertileWomanHas("L"); }
    void Forget();

private:
    const Recordset &Attentions();
    bool FertileWomanHas(const QString &category);

    const Read readWarnings_, readAttentions_;
    const std::function<bool()> mayBearChildren_;
    Recordset warnings_, attentions_;
};
