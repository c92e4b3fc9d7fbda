#pragma once
#include "core/base/record.h"
#include "frames/rowcommand.h"

class TZVCustomSettings;

// What the reception, the waiting lists, a patient's appointments and the minis share.

// An appointment of one user or room, as the server lists it.
struct ListedAppointment {
    QString id, linkID, why, todo;
    UnitID unit;
    UserID user;
    int version = 0, room = 0, code = 0, patientCount = 0, dataRowCount = 0, meeting = 0;     // of a group, which has the patients
    DateTime start, stop;
    std::optional<int> cancelType;
    bool arrived = false, notified = false, isPrivate = false, interpreterNeeded = false;

    static constexpr auto Fields()
    {
        using A = ListedAppointment;
        return std::tuple{Field{"TmItemID", &A::id}, Field{"TmItemVersion", &A::version}, Field{"TmItemLinkID", &A::linkID},
                          Field{"Why", &A::why}, Field{"Todo", &A::todo},
                          Field{"UnitID", &A::unit}, Field{"UserID", &A::user}, Field{"TmResourceID", &A::room}, Field{"TmCodeID", &A::code},
                          Field{"PatientCount", &A::patientCount}, Field{"DataRowCount", &A::dataRowCount}, Field{"AppStart", &A::start},
                          Field{"AppStop", &A::stop}, Field{"CancelType", &A::cancelType}, Field{"Arrived", &A::arrived},
                          Field{"Notified", &A::notified}, Field{"Private", &A::isPrivate}, Field{"InterpreterNeeded", &A::interpreterNeeded},
                          Field{"GrAppointmentID", &A::meeting}};
    }

    int Key() const;                    // of the user's or the room's column
    bool StandsAsListed() const;        // if not, the user was told: ask before changing it
    bool MayArriveAsListed() const;     // the same before marking an arrival, which a colleague may have marked already
    QString When() const;               // with a mark for today
    QString Participant() const;        // the user's name or the room's
    QString TypeName() const;
    QColor TypeColor() const;           // none without a known type
    QString ViewCommand() const;
};

// Several rows of one link are one appointment to the patient: the first stands for all.
std::vector<ListedAppointment> OncePerLink(std::vector<ListedAppointment> appointments);

QString PatientsTogether(const QString &appointment);       // a line for each
QString OtherAppointments(PatientID patient);       // tells that there are some elsewhere, which the user may not read

constexpr int uncancel = -1;
void SetCancelType(const QString &appointment, int reason);     // for all who take part in it; open planners follow
std::optional<int> AskCancelReason(QWidget *owner, const QString &appointments);
bool AskUncancel(const QString &participant, bool ticked);       // or all that are ticked

int PriorityImage(const QString &priority);                     // in the shared small pictures; -1 for the normal one
QString JoinReason(const QString &why, const QString &todo);
QString IDInNotice(const QString &text);                        // the first GUID in it, or nothing
void WriteFlag(const TZVCustomSettings &settings, const QString &name, bool on);

inline const RowCommand viewAppointmentCommand{"TmAppointmentID", "ViewType|vPlannerItem"};
inline const RowCommand viewPlaceCommand{"TmWaitingID", "ViewType|vWaitingItem"}, editPlaceCommand{"TmWaitingID", "EditType|eWaitingItem"};
