#include "modules/school_health/classes/classadmin_minis.h"
#include "modules/school_health/school.h"

using namespace school;

SchoolMini::SchoolMini(QWidget *parent, const QString &caption) : GridMini(parent, caption)
{
    SetMessageFlags(hfAnyParty);
    ReloadAlsoOn(amText);
}

QList<MiniGroup> TfrmClassAdminMiniAtt::Load(int)
{
    MiniGroup group{.widths = {165, 70, 150}};
    for (Recordset one = Ask(&IClassAdmin::GetAttendancesOfPupil, GetParty()->GetPatient().patientID, {}); !one.Eof(); one.Next()) {
        const bool isCurrent = Holds(one, Today());
        group.rows.append({(isCurrent ? "*" : "") + PeriodText(one), one.Text("Name"), one.Text("AddressName")});
        if (isCurrent)
            group.SetFont(HighLightFont());
    }
    return {group};
}

QList<MiniGroup> TfrmClassAdminMiniCurrAtt::Load(int)
{
    MiniGroup group{.widths = {150, 200}};
    Recordset attendance = Ask(&IClassAdmin::GetAttendancesOfPupil, GetParty()->GetPatient().patientID, {});
    int current = 0;
    for (; !attendance.Eof(); attendance.Next())
        if (Holds(attendance, Today())) {
            group.rows.append({attendance.Text("Name") + ' ' + attendance.Text("AddressName"), {}});
            current = attendance.RecNo();
        }
    if (!current)
        return {};
    attendance.MoveTo(current);

    QString label = tr("Contact persons:");
    for (Recordset person = Ask(&IClassAdmin::GetClassMembers, attendance.Get<SchoolClassID>("ClassID")); !person.Eof(); person.Next())
        group.rows.append({std::exchange(label, {}), person.Text("Name")});
    label = tr("Mentors:");
    for (Recordset mentor = Ask(&IClassAdmin::GetPupilMentors, attendance.Get<PatientID>("PatientID")); !mentor.Eof(); mentor.Next())
        if (Overlaps(mentor, attendance))
            group.rows << QStringList(2, QString()) << QStringList{std::exchange(label, {}), mentor.Text("Name")};
    return {group};
}

QList<MiniGroup> TfrmClassAdminMiniActivity::Load(int)
{
    MiniGroup group{.widths = {180, 270, 30, 145, 145}};
    for (Recordset one = Ask(&IClassAdmin::GetSchoolNoteStatistics, FrameData()->unitID); !one.Eof(); one.Next()) {
        const auto duration = [&](const char *hours, const char *minutes) { return tr("(%1 Hours %2 Minutes)").arg(one.Text(hours), one.Text(minutes)); };
        const bool hasOwn = one.Int("Red") > 0;
        group.rows.append({one.Text("School"), one.Text("Heading"), one.Text("NrOfNotes"), duration("NrOfHours", "NrOfMinutes"),
                           hasOwn ? duration("NrOfHoursByMe", "NrOfMinutesByMe") : QString()});
        if (hasOwn)
            group.Cell(1).font = group.Cell(4).font = HighLightFont();
    }
    return {group};
}

#include "moc_classadmin_minis.cpp"
