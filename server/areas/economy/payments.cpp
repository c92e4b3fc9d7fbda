#include "server/areas/economy/economy.h"
#include "server/people.h"

namespace economy {
namespace {
void NeedChanged(int rows)
{
    if (!rows)
        throw ServerError(erPaymentUnchangeable);
}

QList<int> LinesOf(Store &store, int payment)
{
    QList<int> lines;
    for (Recordset rows = store.Read("SELECT TrArticleID FROM TrArticle WHERE TrMainID = ? ORDER BY TrArticleID", {payment}); !rows.Eof(); rows.Next())
        lines << rows.Int(0);
    return lines;
}

// The head of a payment, refund or cancellation. Register, number, time and cashier are the server's to say.
int SaveHead(Call &call, const Recordset &head, SqlColumns ours)
{
    Store &store = call.store;
    const SentRow row = Only(head, erMultipleTrMains);
    if (row.State() != RowState::New)
        throw ServerError(erPaymentUnchangeable);
    const Recordset session = NeedOpenSession(call, row.Int("TrSessionID"));
    if (session.Int("EcCashRegID") != row.Int("EcCashRegID"))
        throw ServerError(erCashSessionNotFound);
    const int id = store.NextID("TrMainID"), module = session.Int("EcModuleID");
    const int number = store.Value("UPDATE EcModule SET LastNumber = LastNumber + 1 WHERE EcModuleID = ? RETURNING LastNumber", {module}).toInt();
    ours += SqlColumns{{"TrMainID", id}, {"EcModuleID", module}, {"Number", number}, {"TrDate", call.now}, {"CreatedBy", call.userData}};
    store.Insert("TrMain", row.Columns(store, "TrMain", sent::head, ours));
    return id;
}

void SumUp(Store &store, int payment)
{
    const auto sum =
        [](const char *column) { return QString("%1 = (SELECT COALESCE(SUM(a.%1), 0) FROM TrArticle a "
                                                "WHERE a.TrMainID = TrMain.TrMainID)").arg(column); };
    store.Run(QString("UPDATE TrMain SET %1, %2, %3, %4 WHERE TrMainID = ?").arg(sum("SubFee"), sum("SubComp"), sum("SubTax"), sum("SubUnits")), {payment});
}

// Puts lines that wait to be paid on this payment. They must be the patient's, under whichever registration, or, on an invoice to a company, which
// names no patient, the company's.
void Link(Store &store, int payment, const Recordset &lines)
{
    const Recordset head = store.Read("SELECT EcModuleID, PatientID, AddressID FROM TrMain WHERE TrMainID = ?", {payment});
    const int patient = head.Int("PatientID");
    const char *const ofPayer = patient ? "a.PatientID IN ?" : "a.AddressID = ?";
    const SqlValue payer = patient ? SqlValue::List(RegistrationsOf(store, PatientID(patient))) : SqlValue(head.Int("AddressID"));
    for (const SentRow &line : Present(lines))
        NeedChanged(store.Run(QString("UPDATE TrArticle AS a SET TrMainID = ?, PatientID = COALESCE(a.PatientID, NULLIF(?, 0)) "
                                      "WHERE a.TrArticleID = ? AND a.EcModuleID = ? AND (a.PatientID IS NULL OR %1) AND %2").arg(ofPayer, pending),
                              {payment, patient, line.Int("TrArticleID"), head.Int("EcModuleID"), payer}));
    SumUp(store, payment);
}

// A payment that can still be cancelled or refunded, and the columns that its correction copies.
struct Original {
    Original(Store &store, int id) : row(store.Read("SELECT m.* FROM TrMain m WHERE m.TrMainID = ?", {id}))
    {
        if (row.IsEmpty() || !row.IsNull("CancellationTypeID") || store.Value("SELECT 1 FROM TrMain WHERE OrgTrMainID = ?", {id}).isValid())
            throw ServerError(erPaymentUnchangeable);
        columns = {{"OrgTrMainID", id}, {"PatientID", row.Int("PatientID")}, {"AddressID", row.Int("AddressID")}, {"RelativeID", row.Int("RelativeID")},
                   {"RelativeName", row.Text("RelativeName")}};
        // The correction has the same place, so that a report on one state has both.
        for (const char *place : {"ZipCode", "City", "District", "State", "CityCode", "DistrictCode", "StateCode"})
            columns.emplace_back(place, row.Text(place));
    }

    const Recordset row;
    SqlColumns columns;
};

void NeedReason(TermID type)
{
    if (!type)      // this type is what tells a correction from a payment
        throw ServerError(erNotEnoughParameters);
}

void CopyNegated(Call &call, int line, int payment)
{
    Store &store = call.store;
    const int copy = store.NextID("TrArticleID");
    const char *const same =
        "EcModuleID, EcArticleID, EcUnitID, EcArticleCode, ArticleName, EcUnitName, Account, ArticleDate, OwnedBy, "
        "UnitID, PatientID, AddressID";
    store.Run(QString("INSERT INTO TrArticle (TrArticleID, TrMainID, Created, CreatedBy, SubFee, SubComp, SubTax, SubUnits, %1) "
                      "SELECT ?, ?, ?, ?, -SubFee, -SubComp, -SubTax, -SubUnits, %1 FROM TrArticle WHERE TrArticleID = ?").arg(same),
              {copy, payment, call.now, call.userData, line});
    store.Run("INSERT INTO TrArticleItem (TrArticleID, SortOrder, EcItemID, ParentEcItemID, Name, SubFee, SubComp, SubTax, Units) "
              "SELECT ?, SortOrder, EcItemID, ParentEcItemID, Name, -SubFee, -SubComp, -SubTax, -Units FROM TrArticleItem WHERE TrArticleID = ?", {copy, line});
    for (const auto &[table, fields] : {std::pair("TrArticleCode", sent::code + 0), std::pair("TrArticleItemCode", sent::itemCode + 0)})
        store.Run(QString("INSERT INTO %1 (TrArticleID, %2) SELECT ?, %2 FROM %1 WHERE TrArticleID = ?").arg(table, fields), {copy, line});
}
}

int SaveLine(Call &call, const IEcClient::NewLine &line)
{
    Store &store = call.store;
    const SentRow row = Only(line[0], erMultipleTrArticles);
    const int reserved = row.Int("TrArticleID");
    if (reserved && store.Value("SELECT 1 FROM TrArticle WHERE TrArticleID = ?", {reserved}).isValid())
        throw ServerError(erPaymentUnchangeable);
    const int id = reserved ? reserved : store.NextID("TrArticleID");
    SqlColumns ours{{"TrArticleID", id}, {"Created", call.now}, {"CreatedBy", call.userData}};
    if (row["DiagnoseCode"].toString().trimmed().isEmpty())     // claims without a diagnosis are counted by the null
        ours.emplace_back("DiagnoseCode", nullptr);
    store.Insert("TrArticle", row.Columns(store, "TrArticle", sent::line, ours));
    for (const SentRow &item : Present(line[2]))
        store.Insert("TrArticleItem", item.Columns(store, "TrArticleItem", sent::item, {{"TrArticleID", id}}));
    const struct {
        const Recordset &rows;
        const char *table, *fields;
    } below[] = {{line[1], "TrArticleCode", sent::code}, {line[3], "TrArticleItemCode", sent::itemCode}, {line[4], "TrArticleItemFunc", sent::itemFunc}};
    for (const auto &[rows, table, fields] : below)
        for (const SentRow &one : Present(rows))
            store.Put(table, one.Columns(store, table, fields, {{"TrArticleID", id}}));
    const auto sum =
        [](const char *column) { return QString("(SELECT COALESCE(SUM(i.%1), 0) FROM TrArticleItem i "
                                                "WHERE i.TrArticleID = TrArticle.TrArticleID)").arg(column); };
    store.Run(QString("UPDATE TrArticle SET SubFee = %1, SubComp = %2, SubTax = %3, SubUnits = %4 WHERE TrArticleID = ?")
                  .arg(sum("SubFee"), sum("SubComp"), sum("SubTax"), sum("Units")), {id});
    return id;
}

int ChangeLines(Call &call, const Recordset &lines)
{
    const QList<SentRow> rows = Touched(lines);
    for (const SentRow &row : rows) {
        if (row.State() != RowState::Changed)
            throw ServerError(erPaymentUnchangeable);
        const auto change = [&](const char *column, const SqlValue &value) {
            if (row.Wrote(column))
                NeedChanged(call.store.Run(QString("UPDATE TrArticle AS a SET %1 = ? WHERE a.TrArticleID = ? AND %2").arg(column, pending),
                                           {value, row.Int("TrArticleID")}));
        };
        change("ArticleDate", SqlValue::Of(Day("ArticleDate"), row["ArticleDate"]));
        change("AddressID", row.Int("AddressID") > 0 ? SqlValue(row.Int("AddressID")) : SqlValue(nullptr));
    }
    return int(rows.size());
}

void DeleteLines(Call &call, const Recordset &deletions)
{
    for (const SentRow &row : Present(deletions)) {
        const int line = row.Int("TrArticleID");
        NeedChanged(call.store.Run(QString("UPDATE TrArticle AS a SET DeletedBy = ?, DeletedDate = ? WHERE a.TrArticleID = ? AND %1").arg(pending),
                                   {call.userData, call.now, line}));
        WithdrawClaims(call, {line});
    }
}

void SaveFreePasses(Call &call, const Recordset &passes)
{
    QList<PatientID> his;               // those of all his registrations stand in one list
    for (const SentRow &row : Touched(passes)) {
        const PatientID patient(row.Int("PatientID"));
        if (!patient)
            throw ServerError(erNotEnoughParameters);
        if (his.isEmpty())
            his = RegistrationsOf(call.store, patient);
        if (!his.contains(patient))
            throw ServerError(erMultipleRecords);
    }
    call.Apply("TrRebateStatus", passes);
}

void SaveUnsaved(Call &call, const QList<IEcClient::LineToPay> &lines)
{
    QMap<int, int> levels;          // by agreement: the level before these lines; none when it has ended
    for (const auto &unsaved : lines)
        if (unsaved.contract && !levels.contains(unsaved.contract))
            levels[unsaved.contract] = call.store.Value("SELECT CurrentReimbLevel FROM EcContract WHERE EcContractID = ? AND Active = 1", {unsaved.contract}).toInt();
    QSet<QByteArray> passes;
    for (const auto &[line, claim, contract, level, freePasses] : lines) {
        for (const Recordset &pass : freePasses)
            if (const QByteArray sent = pass.Save(); !passes.contains(sent)) {
                passes << sent;
                SaveFreePasses(call, pass);
            }
        if (const QList<SentRow> rows = Present(line[0]); !rows.isEmpty())
            rows.first().State() == RowState::New ? SaveLine(call, line) : ChangeLines(call, line[0]);
        if (!contract)
            continue;
        if (level && level != levels[contract])
            throw FacadeError(erPaymentUnchangeable, QCoreApplication::translate("EconomyServer",
                "The agreement has ended or has another reimbursement level now, so nothing was saved. Delete its articles from the new payment and choose them again."));
        SaveClaim(call, claim, contract, Only(claim, erMultipleTrArticles).Int("TrArticleID"), 0);
    }
}

int SavePayment(Call &call, const Recordset &head, const Recordset &lines, const Recordset &relative, const Recordset &codes)
{
    Store &store = call.store;
    SqlColumns payer;
    for (const SentRow &row : Present(relative))
        payer = {{"RelativeID", row.Int("RelativeID")}, {"RelativeName", row["Name"].toString()}};
    const int id = SaveHead(call, head, payer);
    Link(store, id, lines);
    for (const SentRow &code : Present(codes))
        store.Put("TrMainCode", code.Columns(store, "TrMainCode", sent::code, {{"TrMainID", id}}));
    return id;
}

int SaveRefund(Call &call, const Recordset &head, const Recordset &lines, int payment, TermID type)
{
    NeedReason(type);
    Store &store = call.store;
    const int id = SaveHead(call, head, Original(store, payment).columns + SqlColumns{{"RefundTypeID", type}});
    Link(store, id, lines);
    WithdrawClaims(call, LinesOf(store, payment));
    return id;
}

std::tuple<Recordset, int> SaveCancellation(Call &call, const Recordset &head, int payment, TermID type)
{
    Store &store = call.store;
    NeedReason(type);
    const Original original(store, payment);
    if (Only(head, erMultipleTrMains).Int("EcCashRegID") != original.row.Int("EcCashRegID"))
        throw ServerError(erOtherCashRegister);
    // The kind of payment is the original's. The client sends "cash" for every cancellation, and that of a card payment would count as cash from the
    // box.
    const int id = SaveHead(call, head, original.columns + SqlColumns{{"CancellationTypeID", type}, {"EcPaymentType", original.row.Int("EcPaymentType")},
                                                                      {"EcPaymentTypeID", original.row.Int("EcPaymentTypeID")}});
    const QList<int> lines = LinesOf(store, payment);
    for (const int line : lines)
        CopyNegated(call, line, id);
    store.Run(QString("INSERT INTO TrMainCode (TrMainID, %1) SELECT ?, %1 FROM TrMainCode WHERE TrMainID = ?").arg(sent::code), {id, payment});
    SumUp(store, id);
    return {WithdrawClaims(call, lines), id};
}

int SaveInvoiceEvents(Call &call, const Recordset &events)
{
    Store &store = call.store;
    const QList<SentRow> rows = Present(events);
    for (const SentRow &row : rows) {
        NeedRegister(call, store.Value("SELECT EcCashRegID FROM TrMain WHERE TrMainID = ?", {row.Int("TrMainID")}).toInt());
        store.Insert("TrInvoiceEvent", row.Columns(store, "TrInvoiceEvent", sent::invoiceEvent,
                                                   {{"TrInvoiceEventID", store.NextID("TrInvoiceEventID")}, {"Created", call.now},
                                                    {"CreatedBy", call.userData}}));
    }
    return int(rows.size());
}
}
