#include "modules/prescriptions/swedish/prescription_checks.h"
#include "core/base/msgdialogs.h"
#include "modules/prescriptions/interactionpage.h"

bool PrescribingChecks::MayPrescribe(const QString &drugID, const QString &name, const TZVInteractionList &taken)
{
    cautions_.Forget();
    QStringList codes;
    QString described;
    for (const sil::Atc &atc : sil_->getAtcsByDrugId(drugID)) {
        codes << atc.atcCode;
        described += atc.atcCode + ' ' + atc.textSv + "\r\n";
    }
    if (codes.isEmpty())
        return true;
    // No is the default: an Enter held too long in the list of drugs must not prescribe against an allergy.
    const auto goesOn = [](const QString &objection, TMsgDlgType type, const QString &more = {}) {
        const QString question = objection + "\r\n" + tr("Despite this, do you want to prescribe selected preparation ?") + more;
        return MessageDlgHelp(question, type, mbYes | mbNo, {}, mbNo) == mrYes;
    };
    const QStringList warnings = cautions_.WarningsAgainst(codes);
    if (!warnings.isEmpty() && !goesOn(tr("The patient has registred warnings that are in conflict with ") + "\r\n" + described, mtWarning,
                                       "\r\n\r\n" + name + "\r\n\r\n" + warnings.join("\r\n\r\n")))
        return false;

    const QString group = codes[0].left(3);
    QStringList similar;
    for (const InteractionDrug &drug : taken)
        if (!drug.atcCode.left(3).compare(group, Qt::CaseInsensitive))
            similar << drug.name + "\r\n";
    return similar.isEmpty()
           || goesOn(tr("The patient got %1 preparations with similar ATC-code:").arg(similar.size()) + "\r\n" + similar.join("") + "\r\n"
                         + tr("The preparations got same ATC-code in the first 3 positions (%1)").arg(group), mtConfirmation);
}

QString PrescribingChecks::GetLactationText(const QString &group)
{
    if (!lactationInfos_)
        lactationInfos_ = sil_->getLactationGroupInfos();
    const auto found = std::ranges::find(*lactationInfos_, group, &sil::LactationGroupInfo::lactGroup);
    return found == lactationInfos_->end() ? QString() : found->text;
}

QString PrescribingChecks::GetPregnancyText(const QString &category)
{
    if (!pregnancyInfos_)
        pregnancyInfos_ = sil_->getPregnancyCategoryInfos();
    const auto found = std::ranges::find(*pregnancyInfos_, category, &sil::PregnancyCategoryInfo::category);
    return found == pregnancyInfos_->end() ? QString() : found->text;
}
