#include "modules/cases_groups/groups/groups_data.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "framework/modulemenus.h"
#include "modules/cases_groups/groups/groups_appcards.h"
#include "modules/cases_groups/groups/groups_appedit.h"
#include "modules/cases_groups/groups/groups_edit.h"
#include "modules/cases_groups/groups/groups_overview.h"
#include "modules/cases_groups/groups/groups_presence.h"
#include "modules/cases_groups/groups/groups_view.h"

namespace {
QString PatientText(const QString &codeNumber, const QString &codeNumberType, DateTime birthDate, const QString &name)
{
    return FormatCodeNumber(codeNumber, codeNumberType, birthDate) + ", " + name;
}

GroupMember PatientOfRow(const Recordset &row)
{
    return {GroupMember::Patient, row.Int("PatientId"), PatientText(row.Text("CodeNumber"), row.Text("CodeNumberType"),
                                                                    row.Date("BirthDate"), row.Text("Name"))};
}

QString NameLines(Recordset rows)
{
    QStringList names;
    for (rows.First(); !rows.Eof(); rows.Next())
        names << rows.Text("Name");
    return names.join("\r\n");
}

QString NameLines(const GroupMembers &members, GroupMember::Kind kind)
{
    QStringList names;
    for (const GroupMember &member : members)
        if (member.kind == kind)
            names << member.name;
    return names.join("\r\n");
}

void WritePreview(TfrmPreViewRich &preview, const QString &caption, const QList<std::pair<QString, QString>> &rows, bool deleted = false)
{
    preview.BeginUpdate();
    preview.Deleted = deleted;
    preview.Head->SetCols(2);
    preview.Head->SetImage(Icon("people"));
    preview.Head->GetColumn(0)->SetCaption(caption);
    for (const auto &[label, text] : rows)
        if (!text.isEmpty())
            preview.AddTextRow(label, text);
    preview.EndUpdate();
}
}

QString TreatmentGroup::CategoryText() const
{
    const QString text = FrameData()->GetTerm(category).termName;
    return text.isEmpty() ? TZVGroupsData::tr("[No category]") : text;
}

QString TreatmentGroup::Title() const
{
    QString title = name + " - " + CategoryText();
    for (const DateTime day : {startDate, endDate})
        if (!day.IsEmpty())
            title += " - " + DateToDisplayString(false, day);
    return title;
}

GroupMember GroupMember::OfPatient(PatientID id)
{
    const TZVPatient patient = FrameData()->LoadPatient(id);
    return {Patient, id.value, PatientText(patient.codeNumber, patient.codeNumberType, patient.birthDate, patient.name)};
}

GroupMembers PatientMembers(Recordset patients)
{
    GroupMembers members;
    for (patients.First(); !patients.Eof(); patients.Next())
        members << PatientOfRow(patients);
    return members;
}

GroupMembers MembersOf(const GroupRows &groups, int group)
{
    Recordset patients = groups[1], user = groups[2];
    for (Recordset *const rows : {&patients, &user}) {
        rows->SetFilter(QString("GrGroupId = %1").arg(group));
        rows->SetFiltered(true);
    }
    GroupMembers users;
    for (user.First(); !user.Eof(); user.Next())
        users << GroupMember{GroupMember::User, user.Int("UserId"), user.Text("Name")};
    return users + PatientMembers(patients);
}

GroupMeeting::GroupMeeting(const MeetingRows &given) : rows(given)
{
    for (Recordset &part : rows)
        part.First();
    auto [group, booked, patients] = rows;
    id = booked.Int("GrAppointmentId");
    creator = group.Int("CreatorGrGroupId");
    start = booked.Date("AppStart");
    minutes = id ? DiffMinutes(booked.Date("AppStop"), start) : 0;
    description = booked.Text("Description");
    comment = booked.Text("Todo");
    for (; !group.Eof(); group.Next())
        if (group.Int("GrGroupId") == creator)
            creatorName = group.Text("Name");
        else
            otherGroups.emplace_back(group.Int("GrGroupId"), group.Text("Name"));
}

GroupMeeting GroupMeeting::Read(int id)
{
    return GroupMeeting(Ask(&IGroup::GetAppointment, id));
}

QStringList GroupMeeting::OtherNames() const
{
    QStringList names;
    for (const auto &[group, name] : otherGroups)
        names << name;
    return names;
}

GroupMembers GroupMeeting::Members(Recordset resources) const
{
    GroupMembers users, rooms;
    for (Recordset booked = rows[1]; !booked.Eof(); booked.Next())
        if (const auto user = booked.Get<UserID>("UserId"))
            users << GroupMember{GroupMember::User, user.value, FrameData()->GetUserByUserID(user).name};
        else if (const int room = booked.Int("TMResourceId"); resources.IsOpen())
            rooms << GroupMember{GroupMember::Resource, room, resources.Locate("TMResourceId", room) ? resources.Text("Name") : QString()};
    return users + rooms + PatientMembers(rows[2]);
}

QString StaysWritten(int meeting, const GroupMembers &patients)
{
    Recordset written = Ask(&IGroup::GetAppointmentData, meeting);
    QStringList names;
    for (const GroupMember &patient : patients)
        if (written.Locate("PatientId", patient.id))
            names << patient.name;
    if (names.isEmpty())
        return {};
    return TZVGroupsData::tr("What was written from this appointment stays as it is in these casebooks. Correct it there if it is wrong.") + "\r\n\r\n"
           + names.join("\r\n");
}

TZVGroupsData::TZVGroupsData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("Groups"));
    SetImage(Icon("people"));
    act0FViewGroups = AddAction("act0FViewGroups", "catOverView", tr("Groups"), tr("Groups"), Icon("people"), [this] { OpenFrame(mcOverView); });
    act0BNewGroup = AddAction("act0BNewGroup", "catNew", tr("Group"), tr("New group"), Icon("people", "newoverlay"),
                              [this] { ExecuteCommand(groupCommand.Text(miGroups, mcNew, vsNew)); });
    MainMenu->mnuCreate->addAction(act0BNewGroup);
    MainMenu->mnuVisa->addAction(act0FViewGroups);
}

bool TZVGroupsData::Names(const TZVModuleParamCommand &command, const char *parameter)
{
    return !command.params.GetValue(parameter).trimmed().isEmpty();
}

QString TZVGroupsData::TimeText(DateTime start, int minutes)
{
    return QString("%1 - %2 %3").arg(DateTimeToShortString(start), QString::number(minutes), tr("min"));
}

QString TZVGroupsData::AppointmentLabel(const GroupMeeting &meeting)
{
    return tr("Appointment: ") + DateTimeToShortString(meeting.start) + " - " + QString::number(meeting.minutes) + tr("min");
}

Recordset TZVGroupsData::FillGroupPreview(TfrmPreViewRich &preview, int id, bool full) const
{
    const WaitCursor wait;
    const bool isMyWork = GetParty()->GetContainerKind() == ckMyWork;
    const auto [row, patients, users] = Ask(&IGroup::GetGroup, id);
    if (row.IsEmpty())
        return preview.ClearPreview(), row;
    const auto group = FromRow<TreatmentGroup>(row);
    const QString duration = DateToDisplayString(false, group.startDate) + " - " + DateToDisplayString(false, group.endDate);
    WritePreview(preview, tr("Groups"),
                 {{tr("Name:"), group.name}, {tr("Duration:"), group.startDate.IsEmpty() ? QString() : duration},
                  {tr("Category:"), FrameData()->GetTerm(group.category).termName}, {tr("Comment:"), isMyWork ? group.comment : QString()},
                  {tr("Users:"), full ? NameLines(users) : QString()}, {tr("Patients:"), full ? NameLines(patients) : QString()}}, group.deleted);
    return row;
}

Recordset TZVGroupsData::FillAppointmentPreview(TfrmPreViewRich &preview, int id, bool full) const
{
    const WaitCursor wait;
    const bool isMyWork = GetParty()->GetContainerKind() == ckMyWork;
    const GroupMeeting meeting = GroupMeeting::Read(id);
    if (!meeting.id)
        return preview.ClearPreview(), meeting.rows[1];
    const GroupMembers members = full ? meeting.Members(Ask(&IGroup::GetResources, FrameData()->unitID)) : GroupMembers();
    WritePreview(preview, tr("Appointments"),
                 {{tr("Appointment:"), TimeText(meeting.start, meeting.minutes)}, {tr("Group:"), meeting.creatorName},
                  {tr("Description:"), meeting.description},
                  {tr("Comment:"), isMyWork ? meeting.comment : QString()}, {tr("Additional groups:"), meeting.OtherNames().join("\r\n")},
                  {tr("Users:"), NameLines(members, GroupMember::User)}, {tr("Resources:"), NameLines(members, GroupMember::Resource)},
                  {tr("Patients:"), full ? NameLines(meeting.rows[2]) : QString()}});
    return meeting.rows[1];
}

bool TZVGroupsData::ShowAppointmentCards(int meeting)
{
    TZVAppCards dialog(QApplication::activeWindow(), GetParty());
    return dialog.Prepare(meeting) && dialog.ShowModal() == mrOk;
}

QWidget *TZVGroupsData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    const int id = command.param.GetDataRowID().value;
    const auto names = [&](const char *parameter) { return Names(command.param, parameter); };
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmGroupsMini(parent);
    case mcSettings: return new TZVGroupsSettingsFrame(parent);
    case mcGetPatient: return new TfrmGroupsGetPatient(parent);
    case mcOverView: return new TfrmGroupsOverView(parent);
    case mcView: return new TfrmGroupsView(parent);
    case mcNew: case mcEdit:
        if (names("Groups"))
            return new TfrmGroupsEdit(parent);
        if (names("Appoints"))
            return new TfrmGroupsAppEdit(parent);
        return names("Presence") && command.GetFrameKind() == mcNew ? new TfrmGroupsPresDataEdit(parent) : nullptr;
    case mcPreView: {
        auto preview = std::make_unique<TfrmPreViewRich>(parent);
        if (names("Appoints"))
            FillAppointmentPreview(*preview, id, false);
        else if (names("Groups"))
            FillGroupPreview(*preview, id, false);
        return preview.release();
    }
    case mcCustom1: ShowAppointmentCards(id); return nullptr;
    default: return nullptr;
    }
}

ModuleMenu *TZVGroupsData::GetMainMenu(int containerKind)
{
    if (containerKind == ckCaseBook) {
        MoveMenuItemToCategory(act0FViewGroups, mcaPatAdm);
        MainMenu->mnuCreate->removeAction(act0BNewGroup);
    }
    return MainMenu;
}

void TZVGroupsData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (GetParty()->GetContainerKind() == ckMyWork)
        navigator.AddModuleItem(ngAdministration, GetModuleID(), act0BNewGroup, 0, act0FViewGroups);
    else
        navigator.AddModuleItem(ngPatient, GetModuleID(), nullptr, -1, act0FViewGroups);
}

#include "moc_groups_data.cpp"
