#include "modules/planner/patient/bookingrows.h"
#include "core/base/allday.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/session/userrights.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/overview/smalldialogs.h"
#include "modules/planner/planner_data.h"

int ListedAppointment::Key() const { return user ? user.value : firstRoomKey + room; }
bool ListedAppointment::StandsAsListed() const { return !TZVplannerData::GetAsShown(id, version, Key(), start).IsEmpty(); }
bool ListedAppointment::MayArriveAsListed() const { return !TZVplannerData::GetAsShown(id, version, Key(), start, true).IsEmpty(); }

QString ListedAppointment::When() const
{
    return (start.Day() == Today() ? "*" : "") + DateToDisplayString(false, start) + ' '
         + (IsAllDay(start, stop) ? TZVplannerData::tr("All Day") : TimeToShortString(start));
}

QString ListedAppointment::Participant() const
{
    // As in the appointment book, which tells colleagues of one name apart. It lacks the units whose book the user may not see.
    const TzvPlannerResource *const resource = TZVplannerData::GetUnitsCache()->FindBooked(unit, Key());
    return resource ? resource->name : FrameData()->GetUserByUserID(user).name;
}

QString ListedAppointment::TypeName() const
{
    if (meeting)
        return TZVPlannerSource::tr("Group Meeting");
    const TzvSlotCode *const type = TZVplannerData::GetSlotCode(code);
    return type ? type->name : QString();
}

QColor ListedAppointment::TypeColor() const
{
    const TzvSlotCode *const type = TZVplannerData::GetSlotCode(code);
    return type ? type->color : QColor();
}

// The group's own view names its patients. Who may not use the groups sees when and where they meet.
QString ListedAppointment::ViewCommand() const
{
    return meeting && TZVUserRights::Instance()->IsModuleAllowed(miGroups) ? OpenFrameText(miGroups, mcView, vsView, DataRowID(meeting), "Appoints|True")
                                                                           : viewAppointmentCommand.Text(miPlanner, mcView, vsView, id);
}

std::vector<ListedAppointment> OncePerLink(std::vector<ListedAppointment> appointments)
{
    QSet<QString> seen;
    std::vector<ListedAppointment> once;
    for (ListedAppointment &appointment : appointments)
        if (!IsPlannerID(appointment.linkID) || !seen.contains(appointment.linkID)) {
            seen << appointment.linkID;
            once.push_back(std::move(appointment));
        }
    return once;
}

QString PatientsTogether(const QString &appointment)
{
    QStringList names;
    for (Recordset patients = GetAppointment(appointment).patients; !patients.Eof(); patients.Next())
        names << TZVplannerData::GetPatientText(FrameData()->LoadPatient(patients.Get<PatientID>("PatientID")));
    return names.join('\n');
}

void SetCancelType(const QString &appointment, int reason)
{
    const PlannerRows rows = GetAppointment(appointment);
    if (!rows)
        return;
    const QString link = rows.items.Text("TmItemLinkID");
    if (IsPlannerID(link))
        CancelLinkedAppointments(link, reason);
    else
        CancelAppointment(appointment, reason);
    TZVplannerData::ReloadRows(IsPlannerID(link) ? GetLinkedAppointments(link) : rows.items);
}

std::optional<int> AskCancelReason(QWidget *owner, const QString &appointments)
{
    TfrmCancelList dialog(owner, QString(appointments).remove('\r'));
    return dialog.exec() == mrOk && dialog.GetReasonID() >= 0 ? std::optional(dialog.GetReasonID()) : std::nullopt;
}

bool AskUncancel(const QString &participant, bool ticked)
{
    const QString question = ticked ? TZVplannerData::tr("Do you want to uncancel all checked appointments?")
                                    : TZVplannerData::tr("Do you want to uncancel this appointment for %1?").arg(participant);
    return MessageDlgDefault(question, mtConfirmation, mbYes | mbNo) == mrYes;
}

QString OtherAppointments(PatientID patient)
{
    return Ask(&ITmClient::HasOtherAppointments, patient) ? TZVplannerData::tr("There are others at another unit, not listed here.") : QString();
}

int PriorityImage(const QString &priority)
{
    enum { high = 2, low = 3 };
    return priority == "H" ? high : priority == "L" ? low : -1;
}

QString JoinReason(const QString &why, const QString &todo)
{
    return why.isEmpty() || todo.isEmpty() ? why + todo : why + " / " + todo;
}

QString IDInNotice(const QString &text)
{
    const qsizetype open = text.indexOf('{'), close = text.indexOf('}');
    return open >= 0 && open < close ? text.mid(open, close - open + 1).toUpper() : QString();
}

void WriteFlag(const TZVCustomSettings &settings, const QString &name, bool on)
{
    settings.WriteString(name, on ? "-1" : "0");
}
