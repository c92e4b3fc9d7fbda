#include "core/base/text.h"
#include "core/facade/address.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/ask.h"
#include "core/session/registrations.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/password.h"
#include "modules/prescriptions/swedish/prescription_send.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(AidUtils)
};

// What is wrong with one party of a prescription, a line for each fault.
struct Faults {
    QString fieldMessage, text;

    void Add(const QString &line) { text += line + "\r\n"; }
    void Field(const QString &caption, const QString &value, int limit, bool required)
    {
        if (value.size() > limit || (required && value.trimmed().isEmpty()))
            Add(QString(fieldMessage).replace("%d", QString::number(limit)).replace("%s", caption));
    }
    void Account(QString number, const QString &missing, const QString &wrong)
    {
        if (number.trimmed().isEmpty())
            Add(missing);
        else if (!CheckMod10Number(number.remove('-')))
            Add(wrong);
    }
};

bool IsDigits(const QString &text)
{
    return std::ranges::all_of(text, [](QChar c) { return c >= '0' && c <= '9'; });
}
}

bool CheckMod10Number(const QString &number)
{
    return number.size() > 1 && IsDigits(number) && CheckDigitMod10(number.chopped(1)) == number.back().digitValue();
}

bool CheckPersonalIdentityNumber(const QString &number)
{
    return number.size() == 12 && IsDigits(number) && QDate::fromString(number.left(8), "yyyyMMdd").isValid() && CheckMod10Number(number.mid(2));
}

static QString CheckReceiverEid(AddressID address)
{
    Faults faults{Texts::tr("Field %s missing or exceeds maximum length(%d).")};
    if (address.value > 0)
        faults.Field(Texts::tr("EID"), Ask(&IAddress::GetAddress, address).Text("EID"), 13, false);
    return faults.text;
}

static QString CheckPrescriberData(UserDataID prescriber, UnitID unit, int fee)
{
    Faults faults{Texts::tr("User: Field %s missing or exceeds maximim length(%d).")};
    const TZVPerson user = FrameData()->GetUser(prescriber);
    faults.Field(Texts::tr("Name"), user.name, 35, true);
    const auto settings = TZVPrescriptionSettings::Of(prescriber, unit);
    if (const Recordset codes = Ask(&IPrescSV::GetSendSettings, user.userID, unit); codes.IsEmpty()) {
        faults.Add(Texts::tr("Settings for prescriber code / workplace code missing."));
    } else {
        if (codes.Text("PrescriberCode").trimmed().isEmpty())
            faults.Add(Texts::tr("Prescriber code missing."));
        faults.Field(Texts::tr("Workplace code"), codes.Text("WorkPlaceCode"), 17, true);
        if (fee > 0 && settings.accountType == atBankGiro)
            faults.Account(codes.Text("BankGiroCode"), Texts::tr("Bankgiro missing."), Texts::tr("Wrong checksum for Bankgiro."));
        else if (fee > 0 && settings.accountType == atPlusGiro)
            faults.Account(codes.Text("PlusGiroCode"), Texts::tr("Plusgiro missing."), Texts::tr("Wrong checksum for Plusgiro."));
        else if (fee > 0 && settings.accountType == atNoAccount)
            faults.Add(Texts::tr("Setting for PlusGiro or Bankgiro missing."));
    }
    if (settings.prescriberType.trimmed().isEmpty())
        faults.Add(Texts::tr("Setting for prescriber type missing."));
    return faults.text;
}

static QString CheckPatientData(PatientID id, bool needsCodeNumber, bool needsAddress)
{
    Faults faults{Texts::tr("Patient: Field %s missing or exceeds maximum length(%d).")};
    const TZVPatient patient = FrameData()->LoadPatient(MainRegistration(id));         // whom the message names
    if (patient.firstName.trimmed().isEmpty() && !patient.surname.isEmpty()) {
        faults.Add(Texts::tr("Patient: Firstname mark missing."));
    } else {
        faults.Field(Texts::tr("Firstname"), patient.firstName, 35, true);
        faults.Field(Texts::tr("Surname"), patient.surname, 35, true);
    }
    if (patient.codeNumberType == "B" && patient.sex.trimmed().isEmpty())
        faults.Add(Texts::tr("Patient: Sex missing."));
    if (needsCodeNumber && patient.codeNumberType != "C")
        faults.Add(Texts::tr("Patient: Codenumber is missing."));
    else if (needsCodeNumber && !CheckPersonalIdentityNumber(patient.codeNumber))
        faults.Add(Texts::tr("Patient: Codenumber is invalid."));
    faults.Field(Texts::tr("Address"), patient.address1 + patient.address2, 35, needsAddress);
    faults.Field(Texts::tr("Zipcode"), patient.zipCode, 6, needsAddress);
    faults.Field(Texts::tr("City"), patient.city, 28, needsAddress);
    faults.Field(Texts::tr("Phonenumber"), patient.homePhone, 13, false);
    return faults.text;
}

static QString CheckUnitAddress(UnitID id)
{
    Faults faults{Texts::tr("Unit address: Field %s missing or exceeds maximum length(%d).")};
    const TZVUnit &unit = FrameData()->GetUnit(id);
    faults.Field(Texts::tr("Name"), unit.name, 35, false);
    faults.Field(Texts::tr("Address"), unit.address1 + unit.address2, 35, true);
    faults.Field(Texts::tr("Zipcode"), unit.zipCode, 6, true);
    faults.Field(Texts::tr("City"), unit.city, 28, true);
    faults.Field(Texts::tr("PhoneNumber"), unit.phoneNumber, 14, true);
    return faults.text;
}

QString CheckSending(const Sending &sending)
{
    const Recordset settings = Ask(&IPrescSV::GetSendSettings, FrameData()->GetUser(sending.prescriber).userID, sending.unit);
    const bool isCentral = IsInPharmacyList(settings.Text("CentralPharmacyList"), sending.receiver);
    return CheckPatientData(sending.patient, isCentral || sending.isSpecialForm, sending.isSpecialForm) + CheckUnitAddress(sending.unit)
           + CheckPrescriberData(sending.prescriber, sending.unit, sending.fee) + CheckReceiverEid(sending.receiver);
}

bool MayBeSent(const Recordset &head, bool specialForm)
{
    if (head.Bool("Deleted")) {         // since the "To send" list was read
        MessageDlgDefault(Texts::tr("The prescription has been deleted."), mtError, mbOK);
        return false;
    }
    Faults faults{Texts::tr("Field %s missing or exceeds maximum length(%d).")};
    // The message would end there, also within a dose.
    faults.Field(Texts::tr("Information"), head.Text(head.HasField(u"PrescribersComment") ? "PrescribersComment" : "Comment"), 35, false);
    faults.text += CheckSending({head.Get<PatientID>("PatientID"), head.Get<UnitID>("UnitID"), head.Get<UserDataID>("OwnedBy"),
                                 head.Get<AddressID>("AddressID"), head.Int("Fee"), specialForm});
    if (!faults.text.isEmpty())
        MessageDlgDefault(faults.text, mtError, mbOK);
    return faults.text.isEmpty();
}

bool ConfirmPassword(QWidget *owner, const Recordset &sendSettings)
{
    return !sendSettings.Bool("PasswordRequired") || TZVCheckPassword(owner).ShowModal() == mrOk;
}

bool ConfirmPassword(const Recordset &head)
{
    return ConfirmPassword(QApplication::activeWindow(), Ask(&IPrescSV::GetSendSettings, FrameData()->GetUser(head.Get<UserDataID>("OwnedBy")).userID,
                                                             head.Get<UnitID>("UnitID")));
}
