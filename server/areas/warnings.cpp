#include "server/areas/warnings.h"
#include "core/facade/attention.h"
#include "core/facade/warning.h"
#include "server/server.h"

namespace {
constexpr char warningTable[] = "Warning", attentionTable[] = "Attention";

template<const char *table> void NeedTextOrCode(Call &call, DataRowID id, int version)
{
    if (!call.store.Value(QString("SELECT 1 FROM %1 WHERE DataRowID = ? AND Version = ? AND (COALESCE(Text, '') <> '' "
                                  "OR COALESCE(ATCCode, '') <> '')").arg(table), {id, version}).isValid())
        throw ServerError(erTextOrATCCodeRequired);
}

constexpr TableColumn warningColumns[] = {Text("Text", 200), Text("ATCCode", 8), Text("ATCCodeDesc", 100), Memo("Comment")};
constexpr RecordClass warning{.number = rcWarning, .table = warningTable, .classID = "{91E21717-56A3-4135-8498-ED7F69027940}",
                              .canceledError = erWarningCanceled, .columns = warningColumns, .maySave = NeedTextOrCode<warningTable>, .ofPerson = true};
constexpr TableColumn attentionColumns[] = {Text("Category", 1), Text("Text", 200), Text("ATCCode", 8), Text("ATCCodeDesc", 100), Memo("Comment")};
constexpr RecordClass attention{.number = rcAttention, .table = attentionTable, .classID = "{BA162160-93A3-4CCB-ADE3-242C6A1FD128}",
                                .canceledError = erAttentionCanceled, .columns = attentionColumns, .maySave = NeedTextOrCode<attentionTable>, .ofPerson = true};

class WarningServer : public ServerOf<IWarning> {
public:
    using ServerOf::ServerOf;

    int GetWarningCount(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return GetLatestWarnings(ticket, patient, caseBook, 0).RecordCount();
    }
    void CancelWarning(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) override
    {
        CancelRecord(store, ticket, warning, row, version, by, date, comment);
    }
    Recordset GetLatestWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, warning.Module());
        return DataRows(call).List(warning, patient, caseBook, {.where = "r.CancelDataRowID IS NULL", .limit = limit});
    }
};

class AttentionServer : public ServerOf<IAttention> {
public:
    using ServerOf::ServerOf;

    int GetAttentionCount(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, attention.Module());
        return DataRows(call).List(attention, patient, caseBook, {.where = "r.CancelDataRowID IS NULL"}).RecordCount();
    }
    void CancelAttention(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) override
    {
        CancelRecord(store, ticket, attention, row, version, by, date, comment);
    }
};

Recordset Codes(Call &call, const RecordClass &type, PatientID patient, CaseBookID caseBook, const char *more = "",
                const char *where = "", const SqlValues &which = {})
{
    SqlValues values{DataRows(call).Whose(type, patient), type.number};
    const QString visible = DataRows(call).Visible(caseBook, values);
    // A substance has a code for each use, such as tablets and ointment. Whoever has chosen one by its name means all of them.
    return call.store.Read(QString("SELECT COALESCE(s.AtcCode, c.ATCCode) AS ATCCode:text8, r.CancelDataRowID%1 FROM DataRow r "
                                   "JOIN %2 c ON c.DataRowID = r.DataRowID AND c.Version = r.LastVersion "
                                   "LEFT JOIN AtcCode a ON a.AtcCode = c.ATCCode AND LENGTH(a.AtcCode) = 7 "
                                   "LEFT JOIN AtcCode s ON s.Description = a.Description AND LENGTH(s.AtcCode) = 7 "
                                   "WHERE r.PatientID IN ? AND r.RecordClass = ? AND r.Deleted = 0 AND ").arg(more, type.table) + visible
                                   + where, values + which);
}
}

Recordset WarningCodes(Call &call, PatientID patient, CaseBookID caseBook)
{
    return Codes(call, warning, patient, caseBook, ", c.Text, c.Comment");
}

Recordset AttentionCodes(Call &call, PatientID patient, CaseBookID caseBook, const QString &categories)
{
    return Codes(call, attention, patient, caseBook, ", c.Category, c.Text, c.Comment, r.DataRowID", " AND ? LIKE '%' || c.Category || '%'", {categories});
}

Recordset CurrentAttentions(Call &call, PatientID patient, CaseBookID caseBook, const QString &categories)
{
    return Codes(call, attention, patient, caseBook, ", c.Category, c.Text, c.Comment, (SELECT v.DataDate FROM DataRowVersion v "
                 "WHERE v.DataRowID = c.DataRowID AND v.Version = c.Version) AS Since:day",
                 " AND r.CancelDataRowID IS NULL AND c.Category IN ? ORDER BY Since DESC NULLS LAST, r.DataRowID DESC",
                 {SqlValue::List(categories.split("", Qt::SkipEmptyParts))});
}

void AddWarnings(Server &server)
{
    server.Add(warning).Provide<CoWarning, IWarning, WarningServer>();
    server.Add(attention).Provide<CoAttention, IAttention, AttentionServer>();
}
