#include "server/areas/signlists.h"
#include "core/base/moduleid.h"
#include "core/facade/attestation.h"
#include "server/people.h"
#include "server/server.h"

namespace {
const QString newestVersions = " FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion "
                               "JOIN JournalType jt ON jt.JournalTypeID = r.JournalTypeID ";

// Rows that note a discontinuation are not listed: they are signed with their record.
QString Where(Call &call, const WorkCondition &which, SqlValues &values)
{
    values << which.values;
    return " WHERE " + which.text + " AND r.Deleted = 0 AND r.CancelsDataRowID IS NULL AND " + DataRows(call).Visible({}, values) + ' ';
}

// Of the casebook types that the overviews show. The table d is the author of the newest version.
Recordset Count(Call &call, const QString &fields, const WorkCondition &which, const QString &groups = {})
{
    SqlValues values;
    const QString where = Where(call, WhereUnitWrites(call, which), values);
    return call.store.Read("SELECT " + fields + newestVersions + "JOIN UserData d ON d.UserDataID = v.CreatedBy" + where + groups, values);
}

Recordset RightsToSign(Call &call, Signing kind)
{
    return call.store.Read("SELECT SignForID, FromDate, ToDate FROM SignFor WHERE UserID = ? AND Kind = ? AND SignForID <> UserID ORDER BY SignForID",
                           {call.user, kind == Signing::Countersign ? "C" : "S"});
}

class AttestationServer : public ServerOf<IAttestation> {
public:
    AttestationServer(Store &store, const Server &server) : ServerOf(store), server_(server) {}

    Recordset GetOwnRecordsToSign(const Ticket &ticket) override { return List(ticket, Signing::Own); }
    Recordset GetRecordsToCountersign(const Ticket &ticket) override { return List(ticket, Signing::Countersign); }
    Recordset GetRecordsToSignForOthers(const Ticket &ticket) override { return List(ticket, Signing::ForOthers); }

    void Sign(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(store, ticket, miAttestation, Call::Write);
        const QVariant number = store.Value("SELECT RecordClass FROM DataRow WHERE DataRowID = ?", {row});
        if (!number.isValid() || !server_.HasClass(number.toInt()))
            throw ServerError(erDataRowNotFound);
        const RecordClass &type = server_.Class(number.toInt());
        if (type.Module() && !call.MayUse(type.Module()))
            throw ServerError(erInsufficientRights);
        DataRows(call).Sign(type, row, version);
        call.Commit();
    }

    Recordset GetOwnSignCounts(const Ticket &ticket) override
    {
        Call call(store, ticket, miAttestation);
        return Alphabetical(Count(call, "jt.Name AS JournalTypeName, COUNT(*) AS SignCount:int, "
                                        "SUM(CASE WHEN d.UserID = r.OwnerID THEN 0 ELSE 1 END) AS CreatedByOther:int",
                                  WaitingForSignature(call, Signing::Own), "GROUP BY jt.JournalTypeID, jt.Name"), "JournalTypeName");
    }
    Recordset GetCountersignCounts(const Ticket &ticket) override { return CountByPerson(ticket, Signing::Countersign); }
    Recordset GetSignForCounts(const Ticket &ticket) override { return CountByPerson(ticket, Signing::ForOthers); }

private:
    Recordset List(const Ticket &ticket, Signing kind)
    {
        Call call(store, ticket, miAttestation);
        return ReadWorkList(call, WhereUnitWrites(call, WaitingForSignature(call, kind)));
    }
    Recordset CountByPerson(const Ticket &ticket, Signing kind)
    {
        Call call(store, ticket, miAttestation);
        Recordset counts = Count(call, "r.OwnerID, COUNT(*) AS SignCount:int", WaitingForSignature(call, kind), "GROUP BY r.OwnerID");
        Recordset persons(QList<FieldDef>{{"SignForID", FieldType::Integer}, {"SignCount", FieldType::Integer}, {"FromDate", FieldType::DateTime},
                                          {"ToDate", FieldType::DateTime}});
        for (Recordset rights = RightsToSign(call, kind); !rights.Eof(); rights.Next())
            if (counts.Locate("OwnerID", rights.Value("SignForID")))
                persons.AddRow({rights.Value("SignForID"), counts.Value("SignCount"), rights.Value("FromDate"), rights.Value("ToDate")});
        persons.First();
        return persons;
    }

    const Server &server_;
};

class DraftServer : public ServerOf<IDraft> {
public:
    using ServerOf::ServerOf;

    Recordset GetDrafts(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miDraft);
        return ReadWorkList(call, WhereUnitWrites(call, Drafts(call, unit)));
    }
    Recordset GetWrittenDraftCount(const Ticket &ticket, UnitID unit, AnyUserID user) override
    {
        Call call(store, ticket, miDraft);
        return CountOf(call, unit, "d.UserID", call.User(user));
    }
    Recordset GetMyDraftCount(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miDraft);
        return CountOf(call, unit, "r.OwnerID", call.user);
    }

private:
    // The caller's own drafts of other units are included.
    static WorkCondition Drafts(Call &call, UnitID unit)
    {
        call.NeedUnit(unit);
        return {"r.SignState = ? AND (r.UnitID = ? OR r.OwnerID = ?)", {ssDraft, unit, call.user}};
    }
    static Recordset CountOf(Call &call, UnitID unit, const QString &whose, UserID user)
    {
        const WorkCondition drafts = Drafts(call, unit);
        return Count(call, "COUNT(*) AS DraftCount:int", {drafts.text + " AND " + whose + " = ?", drafts.values + SqlValues{user}});
    }
};
}

// The right to sign for a colleague must hold today, the right to countersign on the day of the record.
WorkCondition WaitingForSignature(Call &call, Signing kind)
{
    if (kind == Signing::Own)
        return {"r.OwnerID = ? AND r.SignState = ?", {call.user, ssWaiting}};
    QList<UserID> owners;
    WorkCondition days;
    for (Recordset rights = RightsToSign(call, kind); !rights.Eof(); rights.Next()) {
        const auto owner = rights.Get<UserID>("SignForID");
        const DateTime from = rights.Date("FromDate"), to = rights.Date("ToDate");
        const bool holdsToday = from <= Today() && (to.IsEmpty() || to >= Today());
        if (kind == Signing::Countersign || holdsToday)
            owners << owner;
        if (!from.IsEmpty()) {
            days.text += " AND (r.OwnerID <> ? OR COALESCE(v.DataDate, ?) >= ?)";
            days.values << owner << call.now << from;
        }
        if (!to.IsEmpty()) {
            days.text += " AND (r.OwnerID <> ? OR COALESCE(v.DataDate, ?) < ?)";
            days.values << owner << call.now << to.AddDays(1);
        }
    }
    if (kind == Signing::ForOthers)
        return {"r.OwnerID IN ? AND r.SignState = ?", {SqlValue::List(owners), ssWaiting}};
    return {"r.OwnerID IN ? AND r.SignState = ? AND r.Countersigned = 0" + days.text, SqlValues{SqlValue::List(owners), ssSigned} + days.values};
}

Recordset ReadWorkList(Call &call, const WorkCondition &which, const WorkSelect &more)
{
    SqlValues values;
    const QString where = Where(call, which, values);
    return call.store.Read(QString("SELECT ") + fields::record + ", r.ModuleID, jt.Name AS JournalTypeName, " + fields::patientInList + more.fields + newestVersions
                               + "JOIN Patient p ON p.PatientID = r.PatientID " + more.joins + where + more.tail,
                           values + more.tailValues);
}

WorkCondition WhereUnitWrites(const Call &call, WorkCondition which)
{
    which.text += " AND r.JournalTypeID IN (SELECT u.JournalTypeID FROM UnitJournalType u WHERE u.UnitID = ? AND u.AccessType >= ?)";
    which.values << call.unit << alChange;
    return which;
}

void AddSignLists(Server &server)
{
    CoAttestation::Provide([&server](const QString &host) { return std::make_shared<AttestationServer>(server.StoreOf(host), server); });
    server.Provide<CoDraft, IDraft, DraftServer>();
}
