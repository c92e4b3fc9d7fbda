#pragma once
#include "core/base/record.h"
#include "core/facade/group.h"
#include "frames/rowcommand.h"
#include "framework/ofmodule.h"

class TfrmPreViewRich;
class TZVTreeListRow;

// Patients who are treated together, and who treats them.
struct TreatmentGroup {
    int id = 0, version = 0;
    QString name, comment;
    DateTime startDate, endDate;
    TermID category, contactType;
    CaseBookID caseBookID;                      // where its meetings are written down
    bool deleted = false;

    QString CategoryText() const;
    QString Title() const;                      // "Promenad - [No category] - 2024-06-10"
    static constexpr auto Fields()
    {
        using G = TreatmentGroup;
        return std::tuple{Field{"GrGroupId", &G::id}, Field{"Name", &G::name}, Field{"StartDate", &G::startDate}, Field{"EndDate", &G::endDate},
                          Field{"CategoryId", &G::category}, Field{"JournalTypeId", &G::caseBookID}, Field{"ContactTypeId", &G::contactType},
                          Field{"Comment", &G::comment}, Field{"Deleted", &G::deleted}, Field{"RowVersion", &G::version}};
    }
};

// Who or what belongs to a group or takes part in a meeting.
struct GroupMember {
    enum Kind { User = 18, Resource = 6, Patient = 0 };     // their pictures in Common_Images16
    Kind kind = Patient;
    int id = 0;
    QString name;                               // of a patient with his number

    static GroupMember OfPatient(PatientID patient);
    bool Is(const GroupMember &other) const { return kind == other.kind && id == other.id; }
};
using GroupMembers = QList<GroupMember>;

GroupMembers PatientMembers(Recordset patients);
GroupMembers MembersOf(const GroupRows &groups, int group);     // users, then patients

// A meeting as the server gives it.
struct GroupMeeting {
    explicit GroupMeeting(const MeetingRows &rows);
    static GroupMeeting Read(int id);

    MeetingRows rows;
    int id = 0, creator = 0, minutes = 0;       // no id: it has been deleted
    DateTime start;
    QString description, comment, creatorName;
    QList<std::pair<int, QString>> otherGroups;

    QStringList OtherNames() const;
    GroupMembers Members(Recordset resources) const;        // users, rooms, patients; a room that is not in the list has no name
};

// Names those of the patients into whose casebooks the meeting has written, for whoever changes it afterwards; empty when there is none.
QString StaysWritten(int meeting, const GroupMembers &patients);

inline const RowCommand groupCommand{nullptr, "Groups|True"}, meetingCommand{nullptr, "Appoints|True"}, presenceCommand{nullptr, "Presence|True"};

class TZVGroupsData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miGroups, mfMini | mfMyWork | mfCaseBook | mfPatAdmin};
    explicit TZVGroupsData(QObject *container);

    static bool Names(const TZVModuleParamCommand &command, const char *parameter);
    static QString TimeText(DateTime start, int minutes);
    static QString AppointmentLabel(const GroupMeeting &meeting);

    // They answer the row of the group, and the booked rows. The comments may be about any of the patients, and are not told in the casebook of one.
    Recordset FillGroupPreview(TfrmPreViewRich &preview, int group, bool full) const;
    Recordset FillAppointmentPreview(TfrmPreViewRich &preview, int meeting, bool full) const;
    bool ShowAppointmentCards(int meeting);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;

private:
    QAction *act0FViewGroups, *act0BNewGroup;
};
