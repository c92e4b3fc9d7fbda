#include "shell/link/xmlparty.h"
#include "core/base/dates.h"
#include "core/base/version.h"
#include "core/session/party.h"
#include "core/session/userrights.h"
#include "formats/messages/clientstate.h"

namespace {
QString CustomerInfo(const char *key)
{
    QString text;
    if (const TZVUserRights *const rights = TZVUserRights::Instance())
        rights->GetInfoValue(key, text);
    return text;
}
}

// Outside programs know the elements in this order.
QString TZVXMLParty::GetXML() const
{
    const auto state = NewZRKINSCOMDOC();
    state.OwnerDocument().SetEncoding("UTF-8");
    state.SetDOCVER("1.04");
    const auto head = state.HEAD();
    head.SetZRKSTATUS(Status);
    const DateTime now = Now();         // once, or at midnight date and time would be a day apart
    head.MESSAGE().SetDATE(DateToDisplayString(false, now));
    head.MESSAGE().SetTIME(QLocale().toString(now.ToQTime(), RegionalFormats().longTime));
    head.SOFTWARE().SetVERSION(GetExeFileVersion());
    head.SOFTWARE().SetNAME("ZRKClient");
    head.SOFTWARE().SetEXENAME(QCoreApplication::applicationFilePath());
    TZVFrameData *const session = Party ? Party->GetFrameData() : nullptr;
    if (!session)
        return state.OwnerDocument().XML();

    head.SetTICKET(QString::fromUtf8(session->ticket.Secret()));
    head.SetFACADE(session->host);
    const auto user = head.USER();
    user.SetNAME(session->user.name);
    user.SetCODENUMBER(session->user.codeNumber);
    user.SetID(session->user.userID.value);
    user.SetADMINLEVEL(QStringList{"AD_NONE", "AD_LOCAL", "AD_SYSTEM"}.value(session->adminLevel));
    user.SetLOGINNAME(LoginName);
    head.UNIT().SetID(session->unitID.value);
    head.CUSTOMER().SetNAME(CustomerInfo("CustomerName"));
    head.CUSTOMER().SetID(CustomerInfo("CustomerID"));

    const auto party = state.PARTY();
    if (const QString kind = QStringList{"", "U", "J", "P"}.value(Party->GetContainerKind()); !kind.isEmpty())
        party.Settype(kind);
    const auto casebook = party.JOURNAL();
    casebook.SetNAME(session->GetCaseBookName(Party->GetCaseBookID()));
    casebook.SetID(Party->GetCaseBookID().value);
    casebook.SetSTATUS(PartyStatus);
    casebook.SetALLOWNEW(Party->canNew);
    casebook.SetALLOWEDIT(Party->GetCanEdit());
    const auto liable = party.CARELIABLE();
    liable.SetNAME(Party->workFor.name);
    liable.SetID(Party->workFor.userID.value);
    liable.SetCODENUMBER(Party->workFor.codeNumber);
    const TZVPatient &person = Party->GetPatient();
    const auto patient = party.PATIENT();
    patient.SetNAME(person.name);
    patient.SetID(person.patientID.value);
    patient.CODENUMBER().SetTYPE(person.codeNumberType);
    patient.CODENUMBER().SetVALUE(person.codeNumber);
    patient.SetBIRTHDATE(DateToDisplayString(false, person.birthDate));
    patient.SetSEX(person.sex);
    return state.OwnerDocument().XML();
}
