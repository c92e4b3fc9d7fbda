#include "modules/national_billing/bills/economydk_rows.h"
#include "core/session/codenumber.h"
#include "modules/national_billing/bills/economydk_facade.h"

QString PatientCardStatusText(PatientCardStatus status)
{
    return QStringList{TEconomyDk::tr("Unknown"), TEconomyDk::tr("Registered"), TEconomyDk::tr("Out of order"), TEconomyDk::tr("Unreadable"),
                       TEconomyDk::tr("Forgotten"), TEconomyDk::tr("No card"), TEconomyDk::tr("Telephone"), TEconomyDk::tr("Home visit")}.value(status);
}

PatientCardStatus ArticleCategoryCode(const QString &category)
{
    return category == "H" ? pcsHomeVisit : category == "T" ? pcsTelephone : pcsUnknown;
}

QString SpecialityText(const QString &type, const QString &nr)
{
    return type.compare("SPC", Qt::CaseInsensitive) == 0 || (type.isEmpty() && nr.isEmpty()) ? nr : type + '-' + nr;
}

QString SpecialityTypeOfText(const QString &text)
{
    const QString key = text.section(", ", 0, 0);
    return text.isEmpty() ? QString() : key.contains('-') ? key.section('-', 0, 0).trimmed() : "SPC";
}

QString SpecialityNrOfText(const QString &text)
{
    const QString key = text.section(", ", 0, 0);
    return key.mid(key.indexOf('-') + 1).trimmed();
}

QString DkListedPatient::DisplayCodeID() const
{
    return FormatCodeNumber(codeNumber, codeNumberType, birthDate);
}

PatientCardStatus DkBill::CardStatus() const
{
    const int stored = storedCardStatus.value_or(-1);
    return stored >= 0 && stored < pcsHomeVisit ? PatientCardStatus(stored + 1) : pcsUnknown;
}

void DkBill::SetCardStatus(PatientCardStatus status)
{
    storedCardStatus = status == pcsUnknown ? std::nullopt : std::optional(status - 1);
}

void DkBill::ClearReferral()
{
    referralID = 0;
    referralDate = EmptyDate;
    referralType.clear();
    referralAgreementNr.clear();
}

std::optional<Amount> DkArticle::PriceWithFactor() const
{
    return reimbursementBase ? std::optional(*reimbursementBase * (1 + reimbursementFactor / 100)) : std::nullopt;
}

QString DkAgreement::Speciality() const
{
    const Recordset first = Ask(&IEDkClient::GetAgreementSpecialities, id);
    return SpecialityText(first.Text("SpecialityType"), first.Text("SpecialityNr"));
}
