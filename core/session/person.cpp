#include "core/session/person.h"
#include "core/base/dates.h"
#include "core/session/codenumber.h"

namespace {
QString Trimmed(QString text)
{
    while (!text.isEmpty() && text.back().isSpace())
        text.chop(1);
    return text;
}

// Users, persons and patients come with different fields; what a row does not have stays empty.
class Reader {
public:
    explicit Reader(const Recordset &row) : row_(row) {}
    void operator()(QString &value, const char *field) const { Read(field, [&](int n) { value = row_.Text(n); }); }
    void operator()(bool &value, const char *field) const { Read(field, [&](int n) { value = row_.Bool(n); }); }
    void operator()(int &value, const char *field) const { Read(field, [&](int n) { value = row_.Int(n); }); }
    void operator()(DateTime &value, const char *field) const { Read(field, [&](int n) { value = row_.Date(n); }); }
    template<class Tag> void operator()(Id<Tag> &value, const char *field) const { Read(field, [&](int n) { value = Id<Tag>(row_.Int(n)); }); }

private:
    template<class F> void Read(const char *field, F take) const
    {
        if (const int n = row_.FindField(QString::fromLatin1(field)); n >= 0)
            take(n);
    }
    const Recordset &row_;
};

void ReadPerson(TZVPerson &person, const Reader &read)
{
    read(person.userDataID, "UserDataID");
    read(person.userID, "UserID");
    read(person.patientID, "PatientID");
    read(person.name, "Name");
    read(person.initial, "Initial");
    read(person.title, "Title");
    read(person.sex, "Sex");
    read(person.codeNumber, "CodeNumber");
    read(person.codeNumberType, "CodeNumberType");
    if (person.codeNumberType == "B")           // the text that stands for none is the same for all, and others would look somebody up by it
        person.codeNumber.clear();
    read(person.birthDate, "BirthDate");
    read(person.deceased, "Deceased");
    read(person.deceasedDate, "DeceasedDate");
    person.name = Trimmed(person.name);
    person.title = Trimmed(person.title);
}
}

TZVPerson TZVPerson::FromRow(const Recordset &row)
{
    TZVPerson person;
    ReadPerson(person, Reader(row));
    return person;
}

QString TZVPerson::GetCodeNumberText() const
{
    return FormatCodeNumber(codeNumber, codeNumberType, birthDate);
}

QString TZVPerson::GetBirthDateText() const
{
    return DateToDisplayString(false, birthDate);
}

QString TZVPerson::GetAgeText() const
{
    return FormatAgeBetween(birthDate, deceased ? deceasedDate : Now());
}

TZVPatient TZVPatient::FromRow(const Recordset &row)
{
    TZVPatient patient;
    const Reader read(row);
    ReadPerson(patient, read);
    read(patient.nameMark, "NMark");
    read(patient.homePhone, "HomePhone");
    read(patient.workPhone, "WorkPhone");
    read(patient.mobilePhone, "MobilePhone");
    read(patient.email, "Email");
    read(patient.address1, "Address1");
    read(patient.address2, "Address2");
    read(patient.zipCode, "ZipCode");
    read(patient.city, "City");
    read(patient.district, "District");
    read(patient.state, "State");
    read(patient.cityCode, "CityCode");
    read(patient.districtCode, "DistrictCode");
    read(patient.stateCode, "StateCode");
    read(patient.country, "Country");
    read(patient.familyDoctor, "FDUserID");
    read(patient.familyDoctorUnit, "FDUnitID");
    read(patient.familyDoctorStatus, "FDStatus");
    read(patient.isPrivate, "Private");
    read(patient.doubleReg, "DoubleReg");
    read(patient.registrations, "Registrations");
    read(patient.interpreterNeeded, "InterpreterNeeded");
    patient.SplitName();
    return patient;
}

void TZVPatient::SetName(const QString &text)
{
    name = Trimmed(text);
    SplitName();
}

void TZVPatient::SetNameMark(const QString &mark)
{
    nameMark = mark;
    SplitName();
}

void TZVPatient::SplitName()
{
    const qsizetype comma = name.indexOf(',');
    surname = (comma > 0 ? name.left(comma) : name).trimmed();
    firstName = comma > 0 ? name.mid(comma + 1).trimmed() : QString();
    const int first = nameMark.left(1).toInt(), count = nameMark.mid(1, 1).toInt();
    if (first == 0)
        return;
    static const QRegularExpression separators("[ ,.]+");
    const QStringList names = firstName.split(separators, Qt::SkipEmptyParts);
    const QStringList chosen = names.mid(first - 1, count == 0 ? -1 : count);
    if (!chosen.isEmpty())      // else the given name in use was marked among other names
        firstName = chosen.join(' ');
}

TZVUnit TZVUnit::FromRow(const Recordset &row)
{
    TZVUnit unit;
    const Reader read(row);
    read(unit.unitID, "UnitID");
    read(unit.name, "Name");
    read(unit.eid, "Eid");
    read(unit.address1, "Address1");
    read(unit.address2, "Address2");
    read(unit.zipCode, "ZipCode");
    read(unit.city, "City");
    read(unit.state, "State");
    read(unit.country, "Country");
    read(unit.phoneNumber, "PhoneNumber");
    read(unit.faxNumber, "FaxNumber");
    read(unit.email, "Email");
    read(unit.homePage, "HomePage");
    return unit;
}

QString GetPatientDisplayName(const TZVPatient &patient)
{
    return patient.firstName.isEmpty() ? patient.surname : patient.surname + ", " + patient.firstName;
}
