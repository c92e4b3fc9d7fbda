#include "core/base/moduleid.h"
#include "core/facade/frameset.h"
#include "core/facade/overview.h"
#include "server/people.h"
#include "server/server.h"

namespace {
const QString withPhones = fields::user + QString(", d.Sex, d.CodeNumber, d.CodeNumberType, d.PhoneNumber, d.MobilePhone, d.Pager, d.Email");

class FrameSetServer : public ReadingServer<0, IFrameSet> {
public:
    using ReadingServer::ReadingServer;

    Recordset GetJournalTypes(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, 0);
        return JournalTypesOfUnit(store, unit);
    }

    int GetJournalTypeAccess(const Ticket &ticket, UnitID unit, CaseBookID caseBook) override
    {
        Call call(store, ticket, 0);
        call.NeedUnit(unit);
        return call.Access(caseBook, unit);
    }

    Recordset GetWorkForUsersInUnit(const Ticket &ticket, UnitID unit, CaseBookID caseBook) override
    {
        Call call(store, ticket, 0);
        call.NeedUnit(unit);
        const QList<UserID> others = call.WorksFor(unit, caseBook);
        Recordset users = UsersOfUnit(store, unit);
        Recordset found(users.Fields());
        for (users.First(); !users.Eof(); users.Next())
            if (others.contains(users.Get<UserID>("UserID")))
                found.AddRow({users.Value(0), users.Value(1), users.Value(2), users.Value(3), users.Value(4)});
        found.First();
        return found;
    }

    Recordset GetUnitUsers(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, 0);
        return UsersOfUnit(store, unit);
    }

    Recordset GetUnitTermCodes(const Ticket &ticket, UnitID unit) override { return Rows(ticket, "SELECT TermID, Code FROM Code WHERE OwnerKind = 'N' AND OwnerID = ? ORDER BY TermID", {unit}); }
    Recordset GetUserTermCodes(const Ticket &ticket, AnyUserID user) override
    {
        Call call(store, ticket, 0);
        return store.Read("SELECT TermID, Code FROM Code WHERE OwnerKind = 'U' AND OwnerID = ? ORDER BY TermID", {call.User(user)});
    }

    Recordset GetPartyUnits(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return OtherUnits(ticket, patient, caseBook, false); }
    Recordset GetPartyUnitsForMenu(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return OtherUnits(ticket, patient, caseBook, true); }

    void SaveUnitPrivateReason(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &type, const QString &comment) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedRead(caseBook);
        if (type != "E" && type != "C")
            throw ServerError(erNotEnoughParameters);
        LogAccess(call, patient, caseBook, UnitID(), true, type, comment);
        call.Commit();
    }

    Recordset GetPhoto(const Ticket &ticket, PatientID patient) override { return Rows(ticket, "SELECT Photo FROM PatientPhoto "
                                                                                               "WHERE PatientID = ?", {patient}); }
    Recordset GetSetting(const Ticket &ticket, const QString &name) override { return Rows(ticket, "SELECT Setting FROM SystemSetting "
                                                                                                   "WHERE Name = ?", {name}); }

    Recordset GetAutoCorrection(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return store.Read("SELECT AutoCorrectionID, KeySequence, Substitute, UserID FROM AutoCorrection WHERE UserID = ? "
                          "ORDER BY AutoCorrectionID", {call.user});
    }
    int SaveAutoCorrection(const Ticket &ticket, const Recordset &entries) override
    {
        Call call(store, ticket, 0, Call::Write);
        const int rows = call.Apply("AutoCorrection", entries, {{"UserID", call.user}}).rows;
        call.Commit();
        return rows;
    }

    Recordset GetUser(const Ticket &ticket, UserDataID user) override { return UserWithPhones(ticket, user); }
    Recordset GetNewestUser(const Ticket &ticket, UserID user) override { return UserWithPhones(ticket, user); }
    Recordset GetColleagues(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, 0);
        call.NeedUnit(unit);
        return store.Read("SELECT " + withPhones + " FROM UserUnit x JOIN UserAccount u ON u.UserID = x.UserID JOIN UserData d ON d.UserDataID = u.UserDataID "
                                                   "WHERE x.UnitID = ?", {unit});
    }
    Recordset GetUnit(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, 0);
        return FindUnit(store, unit);
    }
    Recordset GetPerson(const Ticket &ticket, PatientID patient) override { return Rows(ticket, QString("SELECT %1 FROM Patient p WHERE p.PatientID = ?").arg(fields::person), {patient}); }
    Recordset GetPatient(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0);
        return PatientSummary(store, patient, fields::registrations);
    }
    Recordset GetJournalTypeInfo(const Ticket &ticket) override
    {
        return Rows(ticket, "SELECT JournalTypeID, Name, UseTime, UnitPrivate FROM JournalType ORDER BY JournalTypeID");
    }

    std::pair<bool, bool> OpenCasebook(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedRead(caseBook);
        Close(call, patient, caseBook);             // an earlier reading, if the client ended before it could say so
        store.Insert("CasebookAccess", {{"AccessID", store.NextID("AccessID")}, {"SessionID", call.sessionID}, {"PatientID", patient},
                                        {"JournalTypeID", caseBook},
                                        {"UnitID", call.unit}, {"CreatedBy", call.userData}, {"AccessDateTime", call.now}});
        const bool open = !OtherUnits(call, patient, false).IsEmpty(), hidden = !OtherUnits(call, patient, true).IsEmpty();
        call.Commit();
        return {open, hidden};
    }

    void SaveUnitViews(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const Recordset &views) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedRead(caseBook);
        const Recordset reason = store.Read("SELECT PrivateAccessType, Description FROM UnitAccessLog WHERE PatientID = ? AND JournalTypeID = ? AND UnitID IS NULL "
                                            "AND CreatedBy IN (SELECT UserDataID FROM UserData WHERE UserID = ?) AND Created > ? "
                                            "ORDER BY Created DESC, UnitAccessID DESC LIMIT 1",
                                            {patient, caseBook, call.user, call.now.AddDays(-1)});
        const int reading = store.Value("SELECT AccessID FROM CasebookAccess "
                                        "WHERE SessionID = ? AND PatientID = ? AND JournalTypeID = ? AND CloseDateTime IS NULL",
                                        {call.sessionID, patient, caseBook}).toInt();
        QSet<std::pair<int, bool>> before;
        for (Recordset rows = store.Read("SELECT UnitID, Private FROM UnitView WHERE SessionID = ? AND AccessID = ?",
                                         {call.sessionID, reading}); !rows.Eof(); rows.Next())
            before << std::pair(rows.Int("UnitID"), rows.Bool("Private"));
        for (const auto &[unit, isPrivate] : before)        // also what a casebook of the person that is closed now has left open of this unit
            store.Run("DELETE FROM UnitView WHERE SessionID = ? AND UnitID = ? AND Private = ? AND JournalTypeID = ? AND PatientID IN " + fields::allRegistrations
                      + " AND AccessID NOT IN (SELECT AccessID FROM CasebookAccess WHERE SessionID = ? AND CloseDateTime IS NULL AND AccessID <> ?)",
                      {call.sessionID, unit, isPrivate, caseBook, patient, call.sessionID, reading});
        QSet<std::pair<int, bool>> now;
        for (int row = 0; row < views.RowCount(); ++row)
            if (views.State(row) != RowState::Deleted)
                now << std::pair(views.ValueAt(row, views.Field(u"UnitID")).toInt(), views.ValueAt(row, views.Field(u"Private")).toBool());
        for (const auto &[unit, isPrivate] : now) {
            if (isPrivate && reason.IsEmpty())      // private entries of another unit are opened only with a reason
                throw ServerError(erNoReadAccess);
            store.Put("UnitView", {{"SessionID", call.sessionID}, {"PatientID", patient}, {"JournalTypeID", caseBook}, {"UnitID", unit},
                                   {"Private", isPrivate}, {"AccessID", reading}});
            if (!before.contains(std::pair(unit, isPrivate)))
                LogAccess(call, patient, caseBook, UnitID(unit), isPrivate, isPrivate ? reason.Text("PrivateAccessType") : QString(),
                          isPrivate ? reason.Text("Description") : QString());
        }
        call.Commit();
    }

    void CloseCasebook(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, 0, Call::Write);
        Close(call, patient, caseBook);
        call.Commit();
    }

    Recordset LoadBranch(const Ticket &ticket, const QString &branch, AnyUserID user) override
    {
        Call call(store, ticket, 0);
        const UserID owner = OwnerOfBranch(call, branch, user);
        if (owner && owner != call.user
            && !store.Value("SELECT 1 FROM UserUnit a JOIN UserUnit b ON b.UnitID = a.UnitID WHERE a.UserID = ? AND b.UserID = ?",
                            {call.user, owner}).isValid())
            throw ServerError(erWrongUser);
        return store.Read("SELECT Setting FROM SettingBranch WHERE Branch = ? AND UserID = ?", {branch, owner});
    }

    void SaveBranch(const Ticket &ticket, const QString &branch, AnyUserID user, const QByteArray &setting) override
    {
        Call call(store, ticket, 0, Call::Write);
        const UserID owner = OwnerOfBranch(call, branch, user);
        if (owner && owner != call.user)
            throw ServerError(erWrongUser);
        if (!owner)
            call.NeedAdminLevel(branch == "dbCommon" || branch == "dbCommonPatAttrib" ? adSystem : adLocal);
        store.Put("SettingBranch", {{"Branch", branch}, {"UserID", owner}, {"Setting", setting}, {"Modified", call.now}, {"ModifiedBy", call.userData}});
        call.Commit();
    }

    Recordset GetDataRowVersions(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, 0);
        NeedVisible(call, row);
        return store.Read("SELECT DataRowID, Version, Created, CreatedBy, DataDate, UseTime, OwnedBy, SignedBy, SignedDate, Draft "
                          "FROM DataRowVersion WHERE DataRowID = ? ORDER BY Version", {row});
    }

    Recordset GetDataRowSignatures(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, 0);
        NeedVisible(call, row);
        return store.Read("SELECT Version, SignedBy, SignedDate, Kind FROM DataRowSignature WHERE DataRowID = ? ORDER BY Version, SignedDate, SignedBy", {row});
    }

private:
    void NeedVisible(Call &call, DataRowID row)
    {
        SqlValues values{row};
        const QString hidden = "SELECT 1 FROM DataRow r WHERE r.DataRowID = ? AND NOT (" + DataRows(call).Visible(myWork, values) + ")";
        if (store.Value(hidden, values).isValid())
            throw ServerError(erNoReadAccess);
    }

    Recordset UserWithPhones(const Ticket &ticket, AnyUserID user)
    {
        Call call(store, ticket, 0);
        return FindUser(store, user, withPhones);
    }

    // Those whose entries a casebook hides until they are opened in it. It lists what stands in the patient's other casebooks, too: an allergy that is
    // private there is missing here.
    Recordset OtherUnits(Call &call, PatientID patient, bool isPrivate)
    {
        return store.Read("SELECT DISTINCT r.UnitID FROM DataRow r JOIN JournalType j ON j.JournalTypeID = r.JournalTypeID "
                          "JOIN UnitJournalType a ON a.JournalTypeID = r.JournalTypeID AND a.UnitID = ? AND a.AccessType >= ? "
                          "WHERE r.PatientID IN " + fields::allRegistrations + " AND (r.PatientID = ? OR r.RecordClass IN ?) AND r.UnitID <> ? AND r.Private = ? "
                          "AND (r.Private = 1 OR j.UnitPrivate = 1) AND r.Deleted = 0 ORDER BY r.UnitID",
                          {call.unit, alRead, patient, patient, SqlValue::List(store.Tables().ClassesOfPerson()), call.unit, isPrivate});
    }

    Recordset OtherUnits(const Ticket &ticket, PatientID patient, CaseBookID caseBook, bool isPrivate)
    {
        Call call(store, ticket, 0);
        call.NeedRead(caseBook);
        return OtherUnits(call, patient, isPrivate);
    }

    // What is private to another unit and holds for the person warns in all his casebooks. Once opened it does so until the last of them is closed. The
    // other entries close with their own casebook. The next time the user is asked for a reason again, which the log keeps.
    void Close(Call &call, PatientID patient, CaseBookID caseBook)
    {
        store.Run("UPDATE CasebookAccess SET CloseDateTime = ? WHERE SessionID = ? AND PatientID = ? AND JournalTypeID = ? AND CloseDateTime IS NULL",
                  {call.now, call.sessionID, patient, caseBook});
        store.Run("DELETE FROM UnitView WHERE SessionID = ? AND NOT EXISTS (SELECT 1 FROM CasebookAccess a WHERE a.SessionID = UnitView.SessionID "
                  "AND a.JournalTypeID = UnitView.JournalTypeID AND a.CloseDateTime IS NULL "
                  "AND " + fields::PersonOf("a") + " = " + fields::PersonOf("UnitView") + ')',
                  {call.sessionID});
    }

    void LogAccess(Call &call, PatientID patient, CaseBookID caseBook, UnitID unit, bool isPrivate, const QString &type, const QString &comment)
    {
        store.Insert("UnitAccessLog", {{"UnitAccessID", store.NextID("UnitAccessID")}, {"Created", call.now}, {"CreatedBy", call.userData},
                                       {"PatientID", patient}, {"JournalTypeID", caseBook},
                                       {"UnitID", unit}, {"Private", isPrivate}, {"PrivateAccessType", type}, {"Description", comment}});
    }

    // "dbUser" and "dbUserCommandList" belong to a user, all other branches to everybody.
    UserID OwnerOfBranch(Call &call, const QString &branch, AnyUserID user)
    {
        const bool isPersonal = branch.startsWith("dbUser", Qt::CaseInsensitive);
        if (isPersonal != (user.value > 0))
            throw ServerError(erWrongUser);
        return isPersonal ? call.User(user) : UserID();
    }
};

class OverviewServer : public ServerOf<IOverview> {
public:
    using ServerOf::ServerOf;

    Recordset GetJournalTypes(const Ticket &ticket) override
    {
        const Call call(store, ticket, miOverView);
        return JournalTypesOfUnit(store, call.unit);
    }
    Recordset GetUnits(const Ticket &ticket) override
    {
        Call call(store, ticket, miOverView);
        return UnitsOfUser(call);
    }
};
}

void AddFrameSet(Server &server)
{
    server.Provide<CoFrameSet, IFrameSet, FrameSetServer>();
    server.Provide<CoOverview, IOverview, OverviewServer>();
}
