#include "server/areas/documenttracking.h"
#include "core/base/moduleid.h"
#include "core/facade/docwatch.h"
#include "server/areas/signlists.h"
#include "server/people.h"
#include "server/server.h"

namespace {
const QString documentFields =
    ", c.DocName, c.Direction, c.Type, " + partnerName + ", dp.Name AS PersonName, dw.UserID, dw.WatchFrom, dw.DoneBefore, dw.Comment";
const QString documentJoins = QString("JOIN Document c ON c.DataRowID = r.DataRowID AND c.Version = r.LastVersion ") + documentPartners;

// Adds up numbers by key: "count" answers the key of a row, and what the row adds to each number.
template<size_t n> Recordset Tally(Recordset rows, const FieldDef &key, const char *const (&names)[n], const auto &count)
{
    QList<QVariantList> sums;
    for (; !rows.Eof(); rows.Next()) {
        const QVariantList row = count(rows);
        const auto sum = std::ranges::find_if(sums, [&](const QVariantList &known) { return known[0] == row[0]; });
        if (sum == sums.end())
            sums << row;
        else
            for (size_t i = 1; i <= n; ++i)
                (*sum)[i] = (*sum)[i].toInt() + row[i].toInt();
    }
    Recordset counts(QList{key});
    for (const char *name : names)
        counts.AddField({name, FieldType::Integer});
    for (const QVariantList &sum : sums)
        counts.AddRow(sum);
    counts.First();
    return counts;
}

class DocWatchServer : public ServerOf<IDocWatch> {
public:
    DocWatchServer(Store &store, const RecordClass &documents) : ServerOf(store), documents_(documents) {}

    std::array<Recordset, 5> GetDocumentTracking(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, 0);
        if (!call.MayUse(miDocWatch) && !call.MayUse(miDocument))
            throw ServerError(erInsufficientRights);
        return DocumentWithTracking(call, row);
    }

    Recordset GetTrackedForUser(const Ticket &ticket, UnitID unit, int limit, UserID tracker) override
    {
        Call call(store, ticket, miDocWatch);
        return Tracked(call, unit, limit, {" AND dw.UserID = ?", {tracker}});
    }
    Recordset GetTrackedAll(const Ticket &ticket, UnitID unit, int limit) override
    {
        Call call(store, ticket, miDocWatch);
        return Tracked(call, unit, limit, {});
    }
    Recordset GetTrackedUnassigned(const Ticket &ticket, UnitID unit, int limit) override
    {
        Call call(store, ticket, miDocWatch);
        // Documents whose tracker has left the clinic. The list of trackers does not offer such users.
        return Tracked(call, unit, limit, {" AND NOT EXISTS (SELECT 1 FROM UserAccount a JOIN UserUnit n ON n.UserID = a.UserID "
                                           "WHERE a.UserID = dw.UserID AND a.Active = 1)", {}});
    }
    Recordset GetTrackers(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miDocWatch);
        call.NeedUnit(unit);
        return UsersOfUnit(store, unit);
    }

    void SignDocument(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(store, ticket, miDocWatch, Call::Write);
        if (!call.MayUse(miDocument))
            throw ServerError(erInsufficientRights);
        DataRows(call).Sign(documents_, row, version);
        call.Commit();
    }
    Recordset GetDocumentsToSign(const Ticket &ticket) override { return ToSign(ticket, Signing::Own); }
    Recordset GetDocumentsToCountersign(const Ticket &ticket) override { return ToSign(ticket, Signing::Countersign); }
    Recordset GetDocumentsToSignForOthers(const Ticket &ticket) override { return ToSign(ticket, Signing::ForOthers); }

    Recordset GetTrackingCounts(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miDocWatch);
        return Tally(Tracked(call, unit, 0, {" AND dw.UserID = ? AND (dw.WatchFrom IS NULL OR dw.WatchFrom <= ?)", {call.user, Today()}}),
                     {"Direction", FieldType::String, 1}, {"WatchFromCount", "DoneBeforeCount"}, [](const Recordset &row) {
                         return QVariantList{row.Text("Direction"), 1, int(!row.IsNull("DoneBefore") && row.Date("DoneBefore") < Today())};
                     });
    }
    Recordset GetSignCounts(const Ticket &ticket) override
    {
        return Tally(ToSign(ticket, Signing::Own), {"Direction", FieldType::String, 1}, {"SignCount"},
                     [](const Recordset &row) { return QVariantList{row.Text("Direction"), 1}; });
    }

    Recordset GetStatusList(const Ticket &ticket, UnitID unit, int, int) override
    {
        Call call(store, ticket, miDocWatch);
        return Outstanding(call, unit);
    }
    Recordset GetStatusCounts(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miDocWatch);
        return Tally(Outstanding(call, unit), {"RowType", FieldType::Integer}, {"AllCount", "MyCount"},
                     [&](const Recordset &row) { return QVariantList{row.Int("RowType"), 1, int(row.Get<UserID>("OwnedByUserID") == call.user)}; });
    }

private:
    // The tracker of a document may not work at its unit: the document then stands in the list of the tracker's own unit. The statement says
    // twice that the document is tracked: the first condition lets SQLite begin with the few tracked ones, the second PostgreSQL.
    static Recordset Tracked(Call &call, UnitID unit, int limit, const WorkCondition &whose)
    {
        call.NeedUnit(unit);
        const QString worksAt = "EXISTS (SELECT 1 FROM UserUnit uu WHERE uu.UserID = dw.UserID AND uu.UnitID = %1)";
        return ReadWorkList(call, {"r.DataRowID IN (SELECT DataRowID FROM DocWatch) AND dw.DataRowID = r.DataRowID AND (r.UnitID = ? OR "
                                       + worksAt.arg('?') + " AND NOT " + worksAt.arg("r.UnitID") + ')' + whose.text, SqlValues{unit, unit} + whose.values},
                            {documentFields, documentJoins, QString("ORDER BY dw.DoneBefore NULLS LAST, v.DataDate, r.DataRowID LIMIT ?") + Store::allRows,
                             {limit > 0 ? limit : std::numeric_limits<int>::max()}});
    }
    Recordset ToSign(const Ticket &ticket, Signing kind)
    {
        Call call(store, ticket, miDocWatch);
        return ReadWorkList(call, WaitingForSignature(call, kind), {documentFields, documentJoins});
    }
    // The sum keeps the stores from using the index by unit, which has all its records: few documents are outstanding. Imported documents are
    // not listed, since the clinic that wrote them gets the answer.
    static Recordset Outstanding(Call &call, UnitID unit)
    {
        call.NeedUnit(unit);
        const QString rowType = QString("(CASE WHEN c.Direction = 'I' AND c.TBValidated = 1 AND c.Validated = 'U' THEN %1 "
                                        "WHEN c.TBConfirmed = 1 AND c.Confirmed = 0 THEN CASE WHEN c.Direction = 'I' THEN %2 ELSE %4 END "
                                        "WHEN c.TBAnswered = 1 AND c.Answered = 0 THEN CASE WHEN c.Direction = 'I' THEN %3 ELSE %5 END ELSE 0 END)")
                                    .arg(dsToEvaluate).arg(dsToConfirm).arg(dsToAnswer).arg(dsNotConfirmed).arg(dsNotAnswered);
        return ReadWorkList(call, {"c.Direction IN ('I', 'O') AND " DOCUMENT_IS_OUTSTANDING " AND " + rowType
                                       + " > 0 AND r.UnitID + 0 = ? AND COALESCE(r.ImportedFrom, '') = ''", {unit}},
                            {documentFields + ", r.OwnerID AS OwnedByUserID, c.Confirmed, c.TBConfirmed, c.TBValidated, c.TBAnswered, c.Validated, c.VPrio, "
                                 + rowType + " AS RowType:int", documentJoins, "ORDER BY v.DataDate, r.DataRowID"});
    }

    const RecordClass &documents_;
};
}

void AddDocumentTracking(Server &server)
{
    CoDocWatch::Provide([&server](const QString &host) { return std::make_shared<DocWatchServer>(server.StoreOf(host), server.Class(rcDocument)); });
}
