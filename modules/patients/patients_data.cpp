#include "modules/patients/patients_data.h"
#include "controls/richtext/richview.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/session/likeness.h"
#include "core/session/party.h"
#include "modules/patients/birthday.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_mini.h"
#include "modules/patients/patients_preview.h"
#include "modules/patients/patients_properties.h"
#include "modules/patients/patients_search.h"
#include "modules/patients/patients_settings.h"
#include "shell/printing/reportmanager.h"

std::vector<TPatCodeNumber::Kind> &TPatCodeNumber::Kinds()
{
    if (!kinds_)
        LoadKinds();
    return *kinds_;
}

void TPatCodeNumber::LoadKinds()
{
    std::vector<Kind> kinds;
    Recordset rows = LoadCodeNumberTypes();
    for (rows.First(); !rows.Eof(); rows.Next())
        // A rule that cannot be read is reported; the numbers of the others can still be used.
        guarded(nullptr, [&] { kinds.push_back({rows.Text("Name"), rows.Bool("SearchOnly"), CodeNumberRule(GetCodeNumberRoot(LoadXMLText(rows.Text("Definition"))))}); });
    kinds_ = std::move(kinds);
}

QString TPatCodeNumber::Hint()
{
    QStringList names;
    for (const Kind &kind : Kinds())
        if (!kind.SearchOnly)
            names << kind.Name;
    return TZVPatientattributes2Data::tr("This clinic takes: %1").arg(names.join(", "));
}

TPatCodeNumber::Kind *TPatCodeNumber::MatchKind(const QString &text, QString &codeNumber)
{
    const auto found = std::find_if(Kinds().begin(), Kinds().end(), [&](Kind &kind) { return kind.Rule.Match(text.trimmed(), codeNumber); });
    return found == Kinds().end() ? nullptr : &*found;
}

TPatCodeNumber::Result TPatCodeNumber::Check(const QString &text)
{
    Result result{.CodeNumberType = text.isEmpty() ? "B" : "FEL"};
    QString codeNumber;
    Kind *const kind = MatchKind(text, codeNumber);
    if (kind && kind->SearchOnly) {
        result.CodeNumberType = "ReadOnly";
    } else if (kind) {
        result.CodeNumberType = "C";
        result.CodeNumber = codeNumber;
        kind->Rule.GetBirthDate(codeNumber, result.BirthDate);
        kind->Rule.GetSex(codeNumber, result.Sex);
    }
    return result;
}

static Recordset FamilyDoctorOf(const Recordset &patient)
{
    Recordset doctor(QList<FieldDef>{{"ChangeDate", FieldType::DateTime}, {"UnitName", FieldType::String, 50}, {"DocTitle", FieldType::String, 50},
                                     {"DocName", FieldType::String, 50}, {"Status", FieldType::String, 50}});
    if (patient.IsNull("FDUserID") && patient.IsNull("FDUnitID"))
        return doctor;
    TZVFrameData &session = *FrameData();
    const TZVPerson &user = session.GetUserByUserID(patient.Get<UserID>("FDUserID"));
    doctor.AddRow({patient.Value("FDChanged"), session.GetUnit(patient.Get<UnitID>("FDUnitID")).name, user.title, user.name,
                   session.GetTerm(patient.Get<TermID>("FDStatus")).termName});
    return doctor;
}

PatientData LoadPatientData(PatientID id)
{
    const Recordset patient = LoadPatientRecord(id);
    return {patient, LoadPatientAddresses(id), LoadRelativeTypes(), LoadRelatives(id), LoadEmployer(id), GetPatientCodeList(id), GetCodeNumberHistoryList(id),
            FamilyDoctorOf(patient)};
}

TZVPatientattributes2Data::TZVPatientattributes2Data(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("Patient"));
    SetImage(Icon("patientdata"));
}

PatientID TZVPatientattributes2Data::FindPatientIDByCodeNumber(const QString &codeNumber)
{
    QString cleaned;
    return CodeNumbers.MatchKind(codeNumber, cleaned) ? FindPatientsByCodeNumber(cleaned).Get<PatientID>("PatientID") : PatientID();
}

QString TZVPatientattributes2Data::DoubtAbout(const Recordset &relative, PatientID patient)
{
    const TZVPerson found = FrameData()->LoadPerson(patient);
    const TZVPerson named = TZVPerson::FromRow(relative);
    const DateTime born = named.birthDate.IsEmpty() ? found.birthDate : named.birthDate;
    // He was found by the number. Where that is mistyped, only the name and the birth date tell.
    if (Ask(&IGetPatient::IsPatientNamed, named.name, {}, born, named.sex, {}, patient).first)
        return {};
    return tr("The relative is %1.\nThe patient with this ID is %2.\nDo you want to open this casebook?").arg(DescribePerson(named), DescribePerson(found));
}

void TZVPatientattributes2Data::PostPatientUpdate(PatientUpdate what)
{
    PostAppMessage({.number = amPrivateUpdate, .sender = miPatAttributes, .value = what});
}

QWidget *TZVPatientattributes2Data::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    switch (command.GetFrameKind()) {
    case mcMini: return GetParty() && GetParty()->GetContainerKind() != ckMyWork ? MakePatientMini(parent, command.param.GetText()) : nullptr;
    case mcSettings: return new TZVPatientattributesSettingsFrame(parent);
    case mcGetPatient: return new TfrmPatientattributesGetPatient(parent);
    case mcPatientPreView:
        WritePatientPreview(*qobject_cast<TRichView *>(target), *this);
        return nullptr;
    case mcPatAttributes: return new TfrmPatientattributes2PatientAttributes(parent);
    case mcPatAttribPrint:
        AddPrintData(parent, *qobject_cast<TZVReportManager *>(target));
        return nullptr;
    default:
        return nullptr;
    }
}

void TZVPatientattributes2Data::GetMiniOptions(int, TMiniInfo &info)
{
    info.options = {"0;" + tr("Patient"), "1;" + tr("Relatives"), "2;" + tr("Family doctor"), "3;" + tr("Patient codes"),
                    "4;" + tr("Picture"), "5;" + tr("Comments")};
}

QSize TZVPatientattributes2Data::GetMiniSize(const QString &parameters) const
{
    return parameters == "4" ? QSize(100, 150) : TZVdaModule::GetMiniSize(parameters);
}

void TZVPatientattributes2Data::Activate()
{
    TZVdaModule::Activate();
    if (GetParty())
        CongratulateOnBirthday(GetParty()->GetPatient());
}

QString TZVPatientattributes2Data::GetAddressTypeName(int type)
{
    const QString names[] = {{}, tr("Work"), tr("Summer address"), tr("Temporary"), tr("Previous address"), tr("Other"), tr("Unspecified")};
    return type > 0 && type < int(std::size(names)) ? names[type] : QString();
}

namespace {
// The rows of a printout. They live as long as the print dialog's owner.
struct PatientPrintData : QObject {
    using QObject::QObject;
    PatientData data;
    Recordset addresses, domicile, relatives;
};

// Some fields of the rows that are wanted, and one more with a text for each.
Recordset Excerpt(const Recordset &source, const QStringList &fields, const char *further,
                  const std::function<std::optional<QString>(const Recordset &)> &textOf)
{
    Recordset rows;
    CopyFieldDefs(rows, source, fields);
    if (further)
        rows.AddField({further, FieldType::String, 50});
    Recordset walk = source;
    for (walk.First(); !walk.Eof(); walk.Next())
        if (const auto text = textOf(walk)) {
            rows.Append();
            CopyFieldValues(rows, walk, fields);
            if (further)
                rows.Set(further, *text);
            rows.Post();
        }
    rows.First();
    return rows;
}
}

void TZVPatientattributes2Data::AddPrintData(QObject *owner, TZVReportManager &manager)
{
    auto &print = *new PatientPrintData(owner);
    print.data = LoadPatientData(GetParty()->GetPatient().patientID);
    const PatientData &data = print.data;
    const QStringList place{"CareOf", "Address1", "Address2", "ZipCode", "City", "Country", "State", "PhoneNumber"};
    print.addresses = Excerpt(data.addresses, place + QStringList{"Domiciled", "Active"}, "AddressTypeName", [](const Recordset &row) {
        return row.Bool("Domiciled") ? std::nullopt : std::optional(GetAddressTypeName(row.Int("AddressType")));
    });
    print.domicile = Excerpt(data.addresses, place + QStringList{"District", "CityCode", "DistrictCode", "StateCode", "Active"}, nullptr,
                             [](const Recordset &row) {
        return row.Bool("Domiciled") ? std::optional(QString()) : std::nullopt;
    });
    Recordset types = data.relativeTypes;
    print.relatives = Excerpt(data.relatives, place + QStringList{"Name", "PatientID", "Custodian", "MobilePhone", "Email", "WorkPhone",
                                                                  "CodeNumber", "Profession", "BirthDate", "Deceased"},
                              "RelativeType", [&](const Recordset &row) {
        return std::optional(types.Locate("TermID", row.Value("RelativeTypeID")) ? types.Text("TermName") : QString());
    });
    manager.AddMainDataSet("PatientData", data.patient);
    const std::pair<const char *, const Recordset *> further[] = {
        {"Addresses", &print.addresses}, {"Relatives", &print.relatives}, {"EmployersDataSet", &data.employers}, {"CodeNumbersDataSet", &data.codeNumbers},
        {"PatCodeWork", &data.codes}, {"Domiciled_address", &print.domicile}, {"FamilyDocDataSet", &data.familyDoctor}};
    for (const auto &[name, rows] : further)
        manager.AddXDataset(name, *rows);
}

#include "moc_patients_data.cpp"
