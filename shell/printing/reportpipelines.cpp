#include "core/base/clinicforms.h"
#include "core/facade/classadmin.h"
#include "core/facade/report.h"
#include "core/session/codenumber.h"
#include "framework/captions.h"
#include "reports/zvreport.h"
#include "shell/printing/reportmanager.h"

// What every printout can use besides the module's own rows: patient, person the user works for, user, unit and address.

void TZVReportManager::AddStandard(TZVReport &report, const QString &name, Recordset rows, const QMap<QString, QString> &aliases)
{
    rows.First();
    report.AddPipeline(standard_[name] = rows, name, false, name, aliases);
}

// One row with a field for each code system, which templates call by its name: "UnitCodes.EAN".
void TZVReportManager::AddCodes(TZVReport &report, const QString &name, Recordset terms, Recordset codes)
{
    Recordset row;
    QMap<QString, QString> aliases;
    const auto field = [](const Recordset &rows) { return "F" + rows.Text("TermID"); };
    for (terms.First(); !terms.Eof(); terms.Next()) {
        row.AddField({field(terms), FieldType::String, 50});
        aliases[MakeValidComponentName(terms.Text("TermName").trimmed())] = field(terms);
    }
    if (!row.IsOpen())
        return;
    row.Append();
    for (codes.IsOpen() ? codes.First() : void(); codes.IsOpen() && !codes.Eof(); codes.Next())
        if (row.HasField(field(codes)))
            row.Set(field(codes), codes.Text("Code"));
    row.Post();
    AddStandard(report, name, row, aliases);
}

void TZVReportManager::AddPatient(TZVReport &report)
{
    const ClinicForms forms;            // who has no number is known by his birth date
    const TZVFrameData &session = *party->GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    const PatientID patient = patientID_ ? patientID_ : party->GetPatient().patientID;
    const CaseBookID caseBook = party->GetCaseBookID();

    Recordset row = facade->GetPatient(session.ticket, patient);
    if (!row.IsEmpty()) {
        const TZVPatient person = patientID_ ? TZVPatient::FromRow(row) : party->GetPatient();
        row.Edit();
        row.Set("DisplayCodeNumber", FormatCodeNumber(row.Text("CodeNumber"), row.Text("CodeNumberType"), row.Date("BirthDate")));
        row.Set("Identity", IdentityText(person));
        row.Set("FirstName", person.firstName);
        row.Set("SurName", person.surname);
        row.Post();
    }
    AddStandard(report, "Patient", row);
    AddStandard(report, "ActivePatientAddr", facade->GetPatientAddress(session.ticket, patient));
    AddCodes(report, "PatientCodes", facade->GetPatientCodeTerms(session.ticket), facade->GetPatientCodes(session.ticket, patient));
    if (patient && caseBook) {
        Recordset attendance = facade->GetPatientSchoolAttendance(session.ticket, patient);
        attendance.SetOnFilterRecord([today = Today()](const Recordset &one) { return one.Date("StartDate") <= today && today <= one.Date("EndDate"); });
        attendance.SetFiltered(true);
        AddStandard(report, "PatientSchoolAttendance", attendance);
        AddStandard(report, "PatientSchoolAttendanceTeachers",
                    CoClassAdmin::CreateRemote(session.host)->GetClassMembers(session.ticket, attendance.Get<SchoolClassID>("ClassID")));
    }
    if (patientID_ || !caseBook)
        return;
    AddStandard(report, "PatientWarnings", facade->GetPatientWarnings(session.ticket, patient, caseBook));
    Recordset attentions(QList<FieldDef>{{"Text", FieldType::String, 40}, {"ATCCode", FieldType::String, 8}, {"ATCCodeDesc", FieldType::String, 100},
                                         {"Comment", FieldType::Memo}, {"Category", FieldType::String, 1}, {"CategoryText", FieldType::String, 40}});
    for (Recordset all = facade->GetPatientAttentions(session.ticket, patient, caseBook); !all.Eof(); all.Next()) {
        const QString category = all.Text("Category");
        attentions.AddRow({all.Value("Text"), all.Value("ATCCode"), all.Value("ATCCodeDesc"), all.Value("Comment"), category,
                           category.isEmpty() ? QString() : WarningTypeCaption(category[0])});
    }
    AddStandard(report, "PatientAttentions", attentions);
}

void TZVReportManager::AddPipelines(TZVReport &report, bool patient, bool careliable, bool user, bool unit)
{
    const TZVFrameData &session = *party->GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    const Ticket &ticket = session.ticket;
    if (patient)
        AddPatient(report);
    const Recordset userSystems = careliable || user ? facade->GetUserCodeTerms(ticket) : Recordset();
    const auto addUser = [&](const QString &name, AnyUserID id) {
        AddStandard(report, name, facade->GetUser(ticket, id));
        AddCodes(report, name + "Codes", userSystems, id.value ? facade->GetUserCodes(ticket, id) : Recordset());
    };
    if (careliable)
        addUser("Careliable", careliableID.value > 0 ? careliableID : party->workFor.userDataID);
    if (user)
        addUser("User", party->GetCurrentUser().userDataID);
    if (unit) {
        const UnitID id = unitID ? unitID : session.unitID;
        AddStandard(report, "Unit", facade->GetUnit(ticket, id));
        AddCodes(report, "UnitCodes", facade->GetUnitCodeTerms(ticket), facade->GetUnitCodes(ticket, id));
    }
    if (addressID_)
        AddCodes(report, "AddressCodes", facade->GetAddressCodeTerms(ticket), facade->GetAddressCodes(ticket, addressID_));
}
