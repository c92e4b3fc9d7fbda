#include "server/areas/economy/economy.h"

namespace economy {
namespace {
void AddEvent(Call &call, int session, int cashReg, int type, const SqlValue &amount = 0)
{
    call.store.Insert("TrSessionEvent", {{"TrSessionEventID", call.store.NextID("TrSessionEventID")}, {"TrSessionID", session}, {"EcCashRegID", cashReg},
                                         {"EventDate", call.now}, {"EventType", type}, {"UserID", call.user}, {"Amount", amount}});
}

// The server adds up the total: with the client's, a payment between reading and closing would be missing from the box for good.
void Close(Call &call, int session, int cashReg)
{
    const qint64 total = call.store.Value("SELECT SUM(SubFee) FROM TrMain WHERE TrSessionID = ? AND EcPaymentType = ?", {session, cash}).toLongLong();
    AddEvent(call, session, cashReg, evCashTotal, total);
    AddEvent(call, session, cashReg, evClosed);
    call.store.Run("UPDATE TrSession SET Stop = ? WHERE TrSessionID = ?", {call.now, session});
}

int Open(Call &call, int cashReg)
{
    Store &store = call.store;
    NeedRegister(call, cashReg);
    if (store.Value("SELECT 1 FROM TrSession WHERE EcCashRegID = ? AND Stop IS NULL", {cashReg}).isValid())
        throw ServerError(erCashSessionOpen);
    const int last = LastSession(store, cashReg), session = store.NextID("TrSessionID");
    store.Insert("TrSession", {{"TrSessionID", session}, {"EcCashRegID", cashReg}, {"Start", call.now}});
    AddEvent(call, session, cashReg, evOpened);
    for (const auto &[type, which] : {std::pair(evBalance, "<"), std::pair(evChange, ">")})
        if (const qint64 left = store.Value(QString("SELECT SUM(Amount) FROM TrSessionEvent WHERE TrSessionID = ? "
                                                    "AND EventType %1 100").arg(which), {last}).toLongLong())
            AddEvent(call, session, cashReg, type, left);
    return session;
}
}

void NeedRegister(Call &call, int cashReg)
{
    if (!call.store.Value("SELECT 1 FROM EcCashRegUser WHERE EcCashRegID = ? AND UserID = ?", {cashReg, call.user}).isValid())
        throw ServerError(erInsufficientRights);
}

Recordset NeedOpenSession(Call &call, int session)
{
    const Recordset row = call.store.Read("SELECT s.EcCashRegID, r.EcModuleID, s.Stop FROM TrSession s JOIN EcCashReg r ON r.EcCashRegID = s.EcCashRegID "
                                          "WHERE s.TrSessionID = ?", {session});
    if (row.IsEmpty())
        throw ServerError(erCashSessionNotFound);
    NeedRegister(call, row.Int("EcCashRegID"));
    if (!row.IsNull("Stop"))
        throw ServerError(erCashSessionClosed);
    return row;
}

int LastSession(Store &store, int cashReg)
{
    return store.Value("SELECT MAX(TrSessionID) FROM TrSession WHERE EcCashRegID = ? AND Stop IS NOT NULL", {cashReg}).toInt();
}

int SaveSession(Call &call, const Recordset &session)
{
    const SentRow row = Only(session, erMultipleTrSessions);
    const int id = row.Int("TrSessionID");
    if (id <= 0)
        return Open(call, row.Int("EcCashRegID"));
    if (row["Stop"].isValid() && !call.store.Value("SELECT Stop FROM TrSession WHERE TrSessionID = ?", {id}).isValid())
        Close(call, id, NeedOpenSession(call, id).Int("EcCashRegID"));
    return id;
}

void SaveEvents(Call &call, const Recordset &events)
{
    Store &store = call.store;
    QMap<int, int> closing;
    for (const SentRow &row : Touched(events)) {
        const int session = row.Int("TrSessionID"), type = row.Int("EventType");
        if (row.State() != RowState::New)
            throw ServerError(erPaymentUnchangeable);
        if (type == evOpened || type == evBalance || type == evChange)
            continue;
        const int cashReg = NeedOpenSession(call, session).Int("EcCashRegID");
        if (type == evCashTotal || type == evClosed)
            closing[session] = cashReg;
        else if (type != evLogOn)
            AddEvent(call, session, cashReg, type, SqlValue::Of(Money("Amount"), row["Amount"]));
        else if (!store.Value("SELECT 1 FROM TrSessionEvent WHERE TrSessionID = ? AND EventType = ? AND UserID = ?", {session, type, call.user}).isValid())
            AddEvent(call, session, cashReg, type);
    }
    for (const auto &[session, cashReg] : closing.asKeyValueRange())
        Close(call, session, cashReg);
}

int NextBatch(Store &store, const char *key)
{
    int id = 0;
    do
        id = store.NextID(key);
    while (store.Value("SELECT 1 FROM TrSummation WHERE TrSummationID = ? UNION SELECT 1 FROM TrClaimBasis WHERE TrClaimBasisID = ?", {id, id}).isValid());
    return id;
}

int CreateSummation(Call &call, int module, int cashReg, DateTime to, int type, const QList<int> &seen)
{
    Store &store = call.store;
    Recordset sessions = store.Read("SELECT s.TrSessionID FROM EcSummationType t JOIN EcCashReg r ON r.EcModuleID = t.EcModuleID "
                                    "JOIN TrSession s ON s.EcCashRegID = r.EcCashRegID "
                                    "WHERE t.EcSummationTypeID = ? AND t.EcModuleID = ? AND ? IN (0, r.EcCashRegID) AND s.Stop < ? AND s.TrSessionID IN ? "
                                    "AND NOT EXISTS (SELECT 1 FROM TrSummationSession y WHERE y.EcSummationTypeID = t.EcSummationTypeID AND y.TrSessionID = s.TrSessionID)",
                                    {type, module, cashReg, After(to), SqlValue::List(seen)});
    if (sessions.IsEmpty())
        return 0;
    const int id = NextBatch(store, "TrSummationID");
    store.Insert("TrSummation", {{"TrSummationID", id}, {"EcModuleID", module}, {"EcSummationTypeID", type}, {"EcCashRegID", cashReg}, {"ToDate", to.Day()},
                                 {"Created", call.now}, {"CreatedBy", call.userData}});
    for (; !sessions.Eof(); sessions.Next())
        store.Insert("TrSummationSession", {{"EcSummationTypeID", type}, {"TrSessionID", sessions.Int(0)}, {"TrSummationID", id}});
    return id;
}

int SaveExportFile(Call &call, int fileExport, int summation, const QString &description, const QString &text)
{
    Store &store = call.store;
    // A plug-in gets a bare number, which may be that of a claim basis.
    if (!store.Value("SELECT 1 FROM TrSummation s JOIN EcFileExport f ON f.EcModuleID = s.EcModuleID WHERE s.TrSummationID = ? AND f.EcFileExportID = ?",
                     {summation, fileExport}).isValid())
        throw ServerError(erNoRecordAffected, "TrSummation");
    // The same answer again must not be booked twice.
    if (const int known = store.Value("SELECT TrFileExportLogID FROM TrFileExportLog WHERE TrSummationID = ? AND EcFileExportID = ? AND Description = ? "
                                      "AND ExportFile = ?", {summation, fileExport, description, text}).toInt())
        return known;
    const int id = store.NextID("TrFileExportLogID");
    store.Insert("TrFileExportLog", {{"TrFileExportLogID", id}, {"EcFileExportID", fileExport}, {"TrSummationID", summation}, {"Description", description},
                                     {"ExportFile", text}, {"Created", call.now}, {"CreatedBy", call.userData}});
    return id;
}
}
