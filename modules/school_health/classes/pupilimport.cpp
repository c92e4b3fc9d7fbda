#include "modules/school_health/classes/pupilimport.h"
#include "core/base/msgdialogs.h"
#include "core/facade/classadmin.h"
#include "core/facade/getpatient.h"

namespace {
void Place(IClassAdmin &admin, const Ticket &ticket, const Recordset &year, PatientID pupil, SchoolClassID schoolClass, const QString &grade)
{
    Recordset periods = admin.GetAttendancesOfPupil(ticket, pupil, year.Get<SchoolYearID>("SchoolYearID"));
    const bool movesLater = periods.Date("StartDate") > Today();        // the latest stands first
    while (!periods.Eof() && (periods.Date("StartDate") > Today() || periods.Date("EndDate") < Today()))
        periods.Next();
    const bool stays = !periods.Eof() && periods.Get<SchoolClassID>("ClassID") == schoolClass;
    // A move that is planned stays. Who was to leave is in the file, so he is there for the rest of the year.
    const auto end = stays && movesLater ? periods.Date("EndDate") : year.Date("EndDate");
    if (stays && periods.Text("Grade") == grade && periods.Date("EndDate") == end)
        return;
    if (periods.Eof() || (!stays && periods.Date("StartDate") < Today())) {
        if (!periods.Eof()) {
            periods.Set("EndDate", Today().AddDays(-1));
            periods.Post();
        }
        periods.Append();
        periods.Set("PatientID", pupil);
        periods.Set("StartDate", Today());
    }
    periods.Set("EndDate", end);
    periods.Set("ClassID", schoolClass);
    periods.Set("Grade", grade);
    periods.Post();
    admin.SaveSchoolTransfer(ticket, periods);
}
}

PupilImport PupilImport::Run(const QString &host, const Ticket &ticket, const QString &text)
{
    const auto admin = CoClassAdmin::CreateRemote(host);
    Recordset year = admin->GetSchoolYears(ticket);
    while (!year.Eof() && (year.Date("StartDate") > Today() || year.Date("EndDate") < Today()))
        year.Next();
    if (year.Eof())
        throw Error(tr("Today is in no school year."));
    // The schools send the classes of the next year before it begins.
    if (MessageDlgHelp(tr("The pupils are moved to their classes of the school year %1 today.\nDo you want to go on?").arg(year.Text("Name")),
                       mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return {};
    Recordset school = admin->GetUnitSchools(ticket, {});
    if (school.IsEmpty())
        school = admin->GetSchools(ticket);
    QMultiHash<QString, SchoolClassID> classes;
    for (; !school.Eof(); school.Next())
        for (Recordset one = admin->GetSchoolClasses(ticket, year.Get<SchoolYearID>("SchoolYearID"), school.Get<AddressID>("AddressID"),
                                                     false); !one.Eof(); one.Next())
            classes.insert(one.Text("Name").toUpper(), one.Get<SchoolClassID>("ClassID"));

    PupilImport result;
    int number = 0;
    for (const QString &line : text.split('\n')) {
        ++number;
        if (line.trimmed().isEmpty())
            continue;
        try {
            const QStringList cells = line.split(';');
            const QString name = cells[0].trimmed().toUpper(), codeNumber = cells.value(1).trimmed(), grade = cells.value(2).trimmed();
            if (cells.size() != 3 || codeNumber.isEmpty() || grade.size() > 3)
                throw Error(tr("It is not class;code number;grade."));
            if (classes.count(name) != 1)
                throw Error(classes.contains(name) ? tr("Several schools have this class.") : tr("There is no such class."));
            const Recordset pupil = CoGetPatient::CreateRemote(host)->FindPatientByCodeNumber(ticket, codeNumber);
            if (pupil.RecordCount() != 1)
                throw Error(pupil.IsEmpty() ? tr("Nobody has this code number.") : tr("Several patients have this code number."));
            Place(*admin, ticket, year, pupil.Get<PatientID>("PatientID"), classes.value(name), grade);
            ++result.placed;
        } catch (const Error &error) {
            result.refused << tr("Line %1: %2").arg(number).arg(QString::fromUtf8(error.what()));
        }
    }
    return result;
}
