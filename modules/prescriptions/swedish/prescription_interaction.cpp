#include "modules/prescriptions/swedish/prescription_interaction.h"
#include "core/session/framedata.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

TZVPrescriptionInteraction::TZVPrescriptionInteraction(const SilClient &sil, std::function<TZVInteractionList()> drugList)
    : InteractionPage(std::move(drugList)), sil_(sil)
{
    const auto settings = TZVPrescriptionSettings::Load();
    showAB_ = settings.showABInteraction;
    SetSortOrder(settings.interactionSort);
}

bool TZVPrescriptionInteraction::Check(const QString &drugID, bool ofThisPatient)
{
    if (!ofThisPatient && drugID == checkedAgainstAll_)
        return true;
    const WaitCursor wait;
    const auto drug = sil_->getDrugByDrugId(drugID, true, GetRegionID());
    if (!drug)
        return false;
    QList<sil::Atc> atcs = sil_->getAtcsByDrugId(drugID).mid(0, 1);
    if (!atcs.isEmpty())
        atcs << sil_->getAtcsByAtcCode(atcs[0].atcCode.left(3)).mid(0, 1);
    QStringList atcLines;
    for (const sil::Atc &atc : atcs)
        atcLines << atc.atcCode + "  " + atc.textSv.trimmed();

    QList<TZVInteractionItem> items;
    if (ofThisPatient) {
        items = Describe(drugID, sil_->getInteractionsByDrugIdAgainstList(drugID, DrugList().DrugIDs()));
    } else {
        for (const QChar severity : QString(showAB_ ? "DCBA" : "DC")) {
            QList<sil::DrugInteraction> found;
            try {
                found = sil_->getInteractionsByDrugIdAgainstAll(drugID, severity);
            } catch (const SilException &) {
                // The service's way to say that it has none of this class.
            }
            items << Describe(drugID, found);
        }
    }
    ShowInteractions(drug->tradeName, atcLines, items);
    checkedAgainstAll_ = ofThisPatient ? QString() : drugID;
    return true;
}

QList<TZVInteractionItem> TZVPrescriptionInteraction::Describe(const QString &drugID, const QList<sil::DrugInteraction> &interactions) const
{
    if (interactions.isEmpty())
        return {};
    QList<int> ids;
    QStringList otherIDs;
    for (const sil::DrugInteraction &interaction : interactions) {
        ids << interaction.interactionId;
        otherIDs << interaction.drugIds;
    }
    otherIDs.removeAll(drugID);
    QHash<int, QString> texts;
    for (const sil::ShortInteraction &described : sil_->getShortInteractionsByInteractionIdList(ids))
        for (const sil::InteractionSection &section : described.sections)
            texts[described.interactionId] += section.sectionTitle + "\r\n" + section.sectionText + "\r\n";
    std::map<QString, sil::Drug> others;
    for (const sil::Drug &other : sil_->getDrugsByDrugIdList(otherIDs, false, -1))
        others.emplace(other.drugId, other);

    QList<TZVInteractionItem> items;
    for (const sil::DrugInteraction &interaction : interactions) {
        TZVInteractionItem item{interaction.sevClassification, interaction.docClassification, {}, {}, texts.value(interaction.interactionId)};
        for (const QString &id : interaction.drugIds)
            if (const auto other = others.find(id); other != others.end()) {
                item.name = other->second.tradeName;
                item.form = other->second.drugFormTextSv;
            }
        items << item;
    }
    return items;
}

QString TZVPrescriptionInteraction::GetInteractionSummary(const QString &drugID)
{
    const QStringList drugs = DrugList().DrugIDs();
    if (drugs.isEmpty())
        return {};
    const auto found = sil_->getInteractionsByDrugIdAgainstList(drugID, drugs);
    std::pair<QString, int> worst{" ", 0};              // of one interaction: D3 and C4 are no D4
    for (const sil::DrugInteraction &interaction : found)
        worst = std::max(worst, {interaction.sevClassification.left(1), interaction.docClassification});
    return found.isEmpty() ? QString() : worst.first + QString::number(worst.second);
}

#include "moc_prescription_interaction.cpp"
