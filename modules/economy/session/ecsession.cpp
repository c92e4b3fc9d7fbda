#include "modules/economy/session/ecsession.h"
#include "core/base/age.h"
#include "core/base/convert.h"
#include "core/facade/address.h"
#include "core/facade/economy/ecclient.h"
#include "core/facade/editpatient.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "framework/modulecommand.h"
#include "modules/economy/dialogs/selectdialogs.h"
#include "modules/economy/session/economyfunctions.h"

namespace {
constexpr int userJoined = 8;

// The server carries the cash of the last session over.
void StartSession(int ecCashRegID)
{
    Recordset session = Ask(&IEcClient::GetNewSession);
    session.Append();
    session.Set("Start", Now());
    session.Set("EcCashRegID", ecCashRegID);
    session.Post();
    Ask(&IEcClient::SaveSession, session);
}

void JoinSession(int trSessionID, int ecCashRegID)
{
    const UserID user = FrameData()->user.userID;
    if (Ask(&IEcClient::GetSessionEvents, trSessionID).Locate("UserID;EventType", QVariantList{user.value, userJoined}))
        return;
    Recordset event = Ask(&IEcClient::GetNewSessionEvents);
    event.Append();
    event.Set("TrSessionID", trSessionID);
    event.Set("EcCashRegID", ecCashRegID);
    event.Set("EventDate", Now());
    event.Set("EventType", userJoined);
    event.Set("UserID", user);
    event.Set("Amount", 0);
    event.Post();
    Ask(&IEcClient::SaveSessionEvents, event);
}

// Afterwards the rows stand on the chosen one.
template<class Dialog> bool ChooseRow(Recordset &rows, const QString &caption, const QString &noRows)
{
    if (rows.IsEmpty()) {
        MessageDlgCaption(caption, noRows, mtError, mbOK, {}, mbOK);
        return false;
    }
    rows.First();
    if (rows.RecordCount() == 1)
        return true;
    Dialog dialog(rows);
    if (dialog.ShowModal() != mrOk)
        return false;
    rows = dialog.Current();
    return true;
}

void TakeModule(TThisEcSession &session, const Recordset &row)
{
    session.ecModuleID = row.Int("EcModuleID");
    session.ecModuleName = row.Text("EcModuleName");
    session.cashRegisterCodes = Ask(&IEcClient::GetCashRegisterCodes, session.ecModuleID);
}
}

DateTime TThisEcSession::GetVisitDate() const
{
    return visitDate.IsEmpty() ? Today() : visitDate;
}

void TThisEcSession::OpenSession()
{
    // A colleague may open or close the session between two of these calls: then the next round joins what is open by then.
    for (int round = 1;; ++round)
        try {
            if (!std::get<int>(Ask(&IEcClient::GetOpenSession, ecCashRegID)))
                StartSession(ecCashRegID);
            const int id = std::get<int>(Ask(&IEcClient::GetOpenSession, ecCashRegID));
            if (!id)
                throw ServerError(erCashSessionClosed);
            JoinSession(id, ecCashRegID);
            trSessionID = id;
            sessionOpen = true;
            return;
        } catch (const FacadeError &error) {
            if (round == 3 || (error.Number() != erCashSessionOpen && error.Number() != erCashSessionClosed))
                throw;
        }
}

bool TThisEcSession::IsSessionStillOpen()
{
    const int open = std::get<int>(Ask(&IEcClient::GetOpenSession, ecCashRegID));
    if (open && open != trSessionID)
        OpenSession();
    return sessionOpen = open > 0;
}

bool TThisEcSession::LoadFromCommand(const TZVModuleParamCommand &command)
{
    const auto take = [&](const char *name, int &field) {
        if (const QString text = command.params.GetValue(name).trimmed(); !text.isEmpty())
            field = VarToInt(text);
    };
    take("EcModuleID", ecModuleID);
    take("EcCashRegID", ecCashRegID);
    take("SessionID", trSessionID);
    ecModuleName = command.params.GetValue("EcModuleName");
    ecCashRegName = command.params.GetValue("EcCashRegName");
    if (ecModuleID <= 0)
        return false;
    cashRegisterCodes = Ask(&IEcClient::GetCashRegisterCodes, ecModuleID);
    return true;
}

Recordset TThisEcSession::ReadPatient(PatientID id)
{
    Recordset home = Ask(&IEditPatient::GetPatientAddresses, id);
    home.SetOnFilterRecord([](const Recordset &row) { return row.Bool("Domiciled"); });
    home.SetFiltered(true);
    const Recordset patient = Ask(&IEcClient::GetPatient, id);
    if (patient.IsEmpty())
        return patient;
    payment.home = {home.Text("ZipCode"), home.Text("State"), home.Text("StateCode"), home.Text("City"), home.Text("CityCode"), home.Text("District"),
                    home.Text("DistrictCode")};
    payment.patientID = patient.Get<PatientID>("PatientID");
    payment.patientName = patient.Text("Name");
    payment.phoneNumber = patient.Text("PhoneNumber");
    payment.birthDate = patient.Date("BirthDate");
    payment.personalId = FormatCodeNumber(patient.Text("CodeNumber"), patient.Text("CodeNumberType"), patient.Date("BirthDate"));
    return patient;
}

void TThisEcSession::LoadPatient(PatientID id, int patientCodesRequired)
{
    payment = {};
    const Recordset patient = ReadPatient(id);
    if (patient.IsEmpty())
        return;
    if (patientCodesRequired == 1 && (payment.home.stateCode.isEmpty() || payment.home.districtCode.isEmpty())) {
        payment = {};
        MessageDlgCaption(QObject::tr("Get patient"), QObject::tr("Selected patient lacks the mandatory state code and/or district code"),
                          mtInformation, mbOK, {}, mbOK);
        return;
    }
    const Recordset preset = Ask(&IEcClient::GetPatientPayingParty, id);
    payment.patientRebates = Ask(&IEcClient::GetRebateStatus, ecModuleID, id);
    payment.patientEcCodes = Ask(&IEcClient::GetPatientEcCodes, ecModuleID, id);
    SetRelative(preset.Int("RelativeID"));
    SetPayingParty(preset.Get<AddressID>("AddressID"), true);
}

EcAgeStatus TThisEcSession::AgeStatus(int childStatusUnderAge, int elderlyStatusOverAge, bool ageLimitByYearOfBirth) const
{
    const DateTime birth = payment.birthDate, visit = GetVisitDate();
    if (birth.IsEmpty())
        return ageNone;
    const int age = ageLimitByYearOfBirth ? visit.ToQDate().year() - birth.ToQDate().year() : AgeInYears(birth, visit);
    return elderlyStatusOverAge > 0 && age >= elderlyStatusOverAge ? ageElderly : childStatusUnderAge > 0 && age <= childStatusUnderAge ? ageChild : ageNone;
}

void TThisEcSession::SetRelative(int relative)
{
    payment.relative = {};
    if (relative < 1)
        return;
    const Recordset row = ReadRelative(payment.patientID, relative);
    payment.relative = {row.Int("RelativeID"), row.Text("Name"),
                        {row.Text("Address1"), QString(row.Text("ZipCode") + ' ' + row.Text("City")).trimmed(), row.Text("PhoneNumber")}};
}

void TThisEcSession::SetPayingParty(AddressID address, bool fromPatient)
{
    if (!address)
        return;
    const Recordset row = Ask(&IAddress::GetAddress, address);
    ClearPayingParty();
    (fromPatient ? payment.company : company) = {row.Get<AddressID>("AddressID"), row.Text("Name"), {row.Text("Address1"), row.Text("Address2")}};
}

bool SelectCashRegister(TThisEcSession &session, int preselectCashRegID)
{
    Recordset rows;
    if (preselectCashRegID > 0) {       // that one or none, wherever it stands
        rows = Ask(&IEcClient::GetUserCashRegisters, FrameData()->user.userID);
        if (!rows.Locate("EcCashRegID", preselectCashRegID))
            return false;
    } else {
        rows = Ask(&IEcClient::GetUnitCashRegisters, FrameData()->unitID);
        rows.SetOnFilterRecord([module = session.ecModuleID](const Recordset &row) { return module < 1 || row.Int("EcModuleID") == module; });
        rows.SetFiltered(true);
        if (!ChooseRow<TFormOpenCashRegister>(rows, QObject::tr("Open cash register"),
                                              QObject::tr("No cash registers available on current unit or to current user")))
            return false;
    }
    TakeModule(session, rows);
    session.ecCashRegID = rows.Int("EcCashRegID");
    session.ecCashRegName = rows.Text("EcCashRegName");
    return true;
}

bool SelectEcModule(TThisEcSession &session)
{
    Recordset all = Ask(&IEcClient::GetUnitCashRegisters, FrameData()->unitID), modules(all.Fields());
    for (; !all.Eof(); all.Next())
        if (!modules.Locate("EcModuleID", all.Int("EcModuleID"))) {
            modules.Append();
            CopyFieldValues(modules, all, {"EcModuleID", "EcModuleName", "EcCashRegID", "EcCashRegName"});
            modules.Post();
        }
    if (!ChooseRow<TFormSelectEcModule>(modules, QObject::tr("Open economy application"),
                                        QObject::tr("No economy application available on current unit or to current user")))
        return false;
    TakeModule(session, modules);
    return true;
}

bool SelectSummationType(int ecModuleID, int &ecSummationTypeID, QString &name, int &mode)
{
    Recordset types = Ask(&IEcClient::GetSummationTypes, ecModuleID);
    types.SetOnFilterRecord([](const Recordset &row) { return row.Bool("Active"); });
    types.SetFiltered(true);
    if (!ChooseRow<TFormSelectEcSummationType>(types, QObject::tr("New summation"), QObject::tr("No summation types found")))
        return false;
    ecSummationTypeID = types.Int("EcSummationTypeID");
    name = types.Text("Name");
    mode = types.Int("Mode");
    return true;
}
