#include "core/base/moduleid.h"
#include "core/facade/economy/edkclient.h"
#include "formats/messages/zrkmessage.h"
#include "server/areas/edkclient.h"
#include "server/msgout.h"
#include "server/people.h"

namespace {
constexpr TableColumn Own(TableColumn column) { return Key(column, 0); }
constexpr TableColumn patientID = Ref(Int("PatientID"), "Patient"), agreementID = Ref(Int("AgreementID"), "EDkAgreement"),
                      addressID = Ref(OrNull(Int("AddressID")), "Address"), referralTypeID = Ref(Int("ReferralTypeID"), "EDkReferralType"),
                      billID = Ref(Int("EDkBillID"), "EDkBill"), responsibleID = Ref(Int("Responsible"), "UserData"),
                      inconvenienceCode = Text("InconvenienceCode", 3),
                      specialityType = Text("SpecialityType", 3), specialityNr = Text("SpecialityNr", 4),
                      claimedType = Text("SpecialityTypeCollectiveBill", 3), claimedNr = Text("SpecialityNrCollectiveBill", 4);

// Bills are no record classes: a copy of the casebook would contain them, and the other clinic would claim the same care again.
constexpr Table tables[] = {
    {"EDkAgreement",
     {Key(Int("AgreementID")), Text("ShortName", 50), Text("Name", 100), Text("AgreementNr", 6), Text("AccountNr", 20), Text("PaymentNr", 20),
      Int("CreditorNumber"), Text("InvoiceType", 2), Text("OrganizationType", 8), Text("OrganizationNumber", 20), addressID, Ref(Int("UnitID"), "Unit"),
      Text("DefaultInconvienienceCode", 3), Bool("CollectiveBillMonthly"), Bool("ShowBenefit"), Bool("ShowDate"), Bool("ShowReferral"),
      Bool("AutoComplete"), Int("Respite"), Int("LastInvoiceNr")}},
    {"EDkAgreementUser", {Own(agreementID), Own(Ref(Int("UserID"), "UserAccount"))}},
    {"EDkAgreementSpeciality", {Own(agreementID), Own(Int("SortOrder")), specialityType, specialityNr}},
    {"EDkSpeciality", {Own(specialityType), Own(specialityNr), Text("Name", 50)}},
    {"EDkReferralType", {Key(Int("ReferralTypeID")), Text("ReferralType", 1), Text("Description", 50)}},
    {"EDkSpecialityReferralType", {Own(specialityType), Own(specialityNr), Own(referralTypeID)}},
    {"EDkInconvenienceCode", {Own(inconvenienceCode), Text("InconvenienceText", 50)}},
    {"EDkArticleGroup", {Own(Text("ArticleGroup", 1)), Text("Description", 50)}},
    {"EDkHealthInsuranceGroup", {Own(Text("HealthInsuranceGroup", 1)), Text("Description", 50)}},
    {"EDkPatientGroup", {Own(Text("PatientGroup", 1)), Text("Description", 50), Int("SortOrder")}},
    {"EDkArticle",
     {Own(Int("ArticleNr")), Own(inconvenienceCode), Own(specialityType), Own(specialityNr), Text("ArticleNrFold", 10), Text("ArticleGroup", 1),
      Text("ArticleCategory", 1), Text("PatientCardCategory", 1), Text("MainArticle", 1), Text("Local", 1), OrNull(Money("ReimbursementBase")),
      OrNull(Money("PatientFee")), Real("ReimbursementFactor"), Real("TaxPercentage"), claimedType, claimedNr},
     {"SpecialityNr, SpecialityType, InconvenienceCode"}},
    {"EDkArticleCode",
     {Own(Int("ArticleNr")), Own(inconvenienceCode), Own(specialityType), Own(specialityNr), Own(Text("ArticleCode", 6)), Text("ArticleCodeFold", 6),
      Text("ArticleText", 31), Text("ArticleTextFold", 31)}},
    {"EDkValidationDll", {Key(Int("EDkValidationDllID")), Blob("DLL")}},

    {"EDkPatientData", {Own(patientID), Text("PatientGroup", 1), Text("HealthInsuranceGroup", 1), OrNull(agreementID), Text("BillStatisticValue", 6)}},
    {"EDkReferral",
     {Key(Int("ReferralID")), patientID, agreementID, referralTypeID, Text("ReferralTypeText", 350), Day("Received"), Day("ReferralDate"),
      Text("AgreementNr", 25), Text("Careliable", 40), specialityType, specialityNr, Memo("Summary"), Time("Created"), Int("CreatedBy"),
      Int("RowVersion")},
     {"AgreementID, Received", "PatientID"}},
    {"EDkCollectiveBill",
     {Key(Int("EDkCollectiveBillID")), agreementID, Day("FromDate"), Day("ToDate"), Ref(OrNull(Int("MsgOutID")), "MessageOut"), Time("Created"),
      Int("CreatedBy")},
     {"AgreementID", "MsgOutID"}},
    {"EDkBill",
     {Key(Int("EDkBillID")), patientID, agreementID, responsibleID, Time("BillDate"), inconvenienceCode, specialityType, specialityNr,
      Text("StatisticValue", 6), FromZero(Int("PatientCardStatus")), Ref(OrNull(Int("ReferralID")), "EDkReferral"), Day("ReferralDate"),
      Text("ReferralType", 1), Text("ReferralAgreementNr", 25), Time("Closed"), Time("Printed"), OrNull(Int("ClosedBy")),
      Ref(OrNull(Int("EDkCollectiveBillID")), "EDkCollectiveBill"), Time("Created"), Int("CreatedBy")},
     {"PatientID", "AgreementID, BillDate", "ReferralID", "EDkCollectiveBillID"}},
    // Bills as a file of a former program has written them. One that is different by now, or deleted, is left alone when the file is loaded again.
    {"EDkLoadedBill", {Own(Int("EDkBillID")), Blob("Content")}, {}, true},
    {"EDkPatientArticle",
     {Key(Int("EDkPatientArticleID")), billID, Int("SortOrder"), Int("ArticleNr"), Text("ArticleCode", 6), Text("ArticleText", 31),
      Text("ArticleGroup", 1), Text("ArticleCategory", 1), Text("PatientCardCategory", 1), inconvenienceCode, Bool("MainArticle"), Time("DataDate"),
      Real("Quantity"), Real("TaxPercentage"), OrNull(Money("Reimbursement")), OrNull(Money("PatientFee")), OrNull(Money("BenefitValue")),
      Money("AlternativeFee"), responsibleID, claimedType, claimedNr, Time("Created"), Int("CreatedBy")},
     {"EDkBillID"}},
    {"EDkInvoice",
     {Key(Int("EDkInvoiceID")), Int("InvoiceNr"), agreementID, patientID, responsibleID, Int("Respite"), addressID, OrNull(Int("BatchID")),
      Day("InvoiceDate"), Time("PrintDate"), Time("SentDate"), Ref(OrNull(Int("MsgOutID")), "MessageOut"), Time("Created"), Int("CreatedBy")},
     {"AgreementID, InvoiceDate", "MsgOutID"}},
    {"EDkInvoiceBill", {Own(billID), Ref(Int("EDkInvoiceID"), "EDkInvoice")}, {"EDkInvoiceID"}},
};

// Pieces of statements, about the bill b with its invoice row x, and the patient p.
#define PATIENT "p.Name, p.NMark, p.Title, p.Sex, p.CodeNumber, p.CodeNumberType, p.BirthDate"
#define BILLS \
    "FROM EDkBill b LEFT JOIN EDkInvoiceBill x ON x.EDkBillID = b.EDkBillID LEFT JOIN EDkPatientData d ON d.PatientID = b.PatientID " NAMED_BY("b")
#define GROUPS "d.PatientGroup, d.HealthInsuranceGroup"
#define REIMBURSED "EXISTS (SELECT 1 FROM EDkPatientArticle l WHERE l.EDkBillID = b.EDkBillID AND l.Reimbursement IS NOT NULL)"
#define TO_COMPLETE "(b.Closed IS NULL AND " REIMBURSED ")"
#define TO_CLAIM "(b.Closed IS NOT NULL AND b.EDkCollectiveBillID IS NULL AND " REIMBURSED ")"
#define TO_INVOICE \
    "(x.EDkInvoiceID IS NULL AND EXISTS (SELECT 1 FROM EDkPatientArticle l WHERE l.EDkBillID = b.EDkBillID AND (l.PatientFee <> 0 OR l.AlternativeFee <> 0)))"
// Every save of a bill writes all its lines anew, so the number of the last line tells whether the bill was changed.
#define LAST_ARTICLE "(SELECT MAX(l.EDkPatientArticleID) FROM EDkPatientArticle l WHERE l.EDkBillID = b.EDkBillID) AS LastArticleID:int"
#define FLAG(condition, name) "CASE WHEN " condition " THEN 1 ELSE 0 END AS " name ":bool"
#define OF_UNIT "AgreementID IN (SELECT a.AgreementID FROM EDkAgreement a WHERE a.UnitID = ?)"
#define ARTICLE_KEY "ArticleNr = ? AND InconvenienceCode = ? AND SpecialityNr = ? AND SpecialityType = ?"
#define CODE_OF_ARTICLE \
    "c.ArticleNr = a.ArticleNr AND c.InconvenienceCode = a.InconvenienceCode AND c.SpecialityType = a.SpecialityType AND c.SpecialityNr = a.SpecialityNr"
#define REFERRAL \
    "SELECT r.*, t.ReferralType, t.Description AS ReferralTypeDescription:text50, " \
    "(SELECT COUNT(*) FROM EDkBill b WHERE b.ReferralID = r.ReferralID) AS ReferralBillCount:int"
#define REFERRALS " FROM EDkReferral r JOIN EDkReferralType t ON t.ReferralTypeID = r.ReferralTypeID JOIN Patient p ON p.PatientID = r.PatientID "

// Bills have a copy of what is sent of their referral. Only bills that are still to be sent, or to be sent anew, get a corrected referral.
void CopyReferral(Store &store, const QString &bills, int id)
{
    store.Run("UPDATE EDkBill SET (ReferralDate, ReferralType, ReferralAgreementNr) = (SELECT r.ReferralDate, t.ReferralType, r.AgreementNr" REFERRALS
              "WHERE r.ReferralID = EDkBill.ReferralID) WHERE ReferralID IS NOT NULL AND " + bills, {id});
}

// Writing calls wait for each other, so that what one has checked is still true when it writes.
struct Writing : Call {
    Writing(Store &store, const Ticket &ticket) : Call(store, ticket, miEconomyDk, Call::Write) { Alone("Billing"); }
};

[[noreturn]] void Overtaken(const char *table)
{
    throw ServerError(erNoRecordAffected, table);
}

Recordset NeedAgreement(Call &call, int agreement)
{
    const Recordset row = call.store.Read("SELECT a.* FROM EDkAgreement a WHERE a.AgreementID = ? AND a.UnitID = ?", {agreement, call.unit});
    if (row.IsEmpty())
        throw ServerError(erNoAccessToUnit);
    return row;
}

// The rows that a save touches, deleted ones too.
struct Touched {
    const Recordset &rows;
    int row;

    RowState State() const { return rows.State(row); }
    QVariant Value(const char *field) const { return rows.ValueAt(row, FieldKey(field).In(rows)); }
    int Int(const char *field) const { return Value(field).toInt(); }
    SqlValues ArticleKey() const
    {
        return {Int("ArticleNr"), Value("InconvenienceCode").toString(), Value("SpecialityNr").toString(), Value("SpecialityType").toString()};
    }
};

std::vector<Touched> TouchedRows(const Recordset &rows)
{
    std::vector<Touched> touched;
    for (int row = 0; rows.IsOpen() && row < rows.RowCount(); ++row)
        if (rows.State(row) != RowState::Untouched)
            touched.push_back({rows, row});
    return touched;
}

QString Like(const QString &pattern)
{
    return Store::Fold(pattern).replace('\\', "\\\\");
}

DateTime Since(DateTime from)
{
    return from.IsEmpty() ? DateTime(0) : from;
}

Recordset ReadBill(Call &call, int bill)
{
    return call.store.Read("SELECT b.*, x.EDkInvoiceID AS InvoiceID:int, " LAST_ARTICLE " " BILLS "WHERE b.EDkBillID = ? AND b." OF_UNIT, {bill, call.unit});
}

Recordset ReadInvoices(Call &call, const QString &where, const SqlValues &values)
{
    return call.store.Read("SELECT i.*, " PATIENT " FROM EDkInvoice i " NAMED_BY("i") "WHERE " + where + " AND i." OF_UNIT
                           " ORDER BY i.InvoiceDate, i.InvoiceNr", values + SqlValues{call.unit});
}

// What the server itself gives a new invoice.
SqlColumns NumberInvoice(Call &call, int agreement, PatientID patient, int batch)
{
    const Recordset terms = NeedAgreement(call, agreement);
    const int number = terms.Int("LastInvoiceNr") + 1;
    call.store.Run("UPDATE EDkAgreement SET LastInvoiceNr = ? WHERE AgreementID = ?", {number, agreement});
    return {{"InvoiceNr", number}, {"Respite", terms.Int("Respite")}, {"AgreementID", agreement}, {"PatientID", patient},
            {"BatchID", batch}, {"Created", call.now}, {"CreatedBy", call.userData}};
}

// Refuses changes of what has been invoiced or claimed.
void CheckSavedBill(Call &call, int id, const Recordset &before, bool linesChanged)
{
    const Recordset now = ReadBill(call, id);
    if (now.IsEmpty())
        throw ServerError(erNoAccessToUnit);
    if (!now.IsNull("ReferralID")) {
        const QVariant referred = call.store.Value("SELECT PatientID FROM EDkReferral WHERE ReferralID = ?", {now.Int("ReferralID")});
        if (!referred.isValid())
            Overtaken("EDkReferral");
        if (referred.toInt() != now.Int("PatientID"))
            throw ServerError(erPatientChanged);
    }
    if (!before.IsOpen())
        return;
    const auto differs = [&](const char *field) { return before.Text(field) != now.Text(field); };
    if (differs("PatientID"))
        throw ServerError(erPatientChanged);
    const bool claimed = !before.IsNull("EDkCollectiveBillID"), locked = claimed || !before.IsNull("InvoiceID");
    if ((locked && (linesChanged || differs("AgreementID"))) || (claimed && differs("Closed")))
        Overtaken("EDkBill");
}

// The unsent collective bill that has these bills and no others.
int ClaimOf(Call &call, const TXMLNode &body, UnitID unit)
{
    QList<int> sent, claimed;
    for (const TXMLNode &node : body.ChildNodes())
        if (node.IsElement() && node.NodeName() == "Bill")
            sent << node.Child("BillNo").NodeText().toInt();
    const int claim = call.store.Value("SELECT c.EDkCollectiveBillID FROM EDkBill b JOIN EDkCollectiveBill c ON c.EDkCollectiveBillID = b.EDkCollectiveBillID "
                                       "WHERE b.EDkBillID = ? AND c.MsgOutID IS NULL AND c." OF_UNIT, {sent.value(0), unit}).toInt();
    Recordset bills = call.store.Read("SELECT b.EDkBillID FROM EDkBill b WHERE b.EDkCollectiveBillID = ? ORDER BY b.EDkBillID", {claim});
    for (; !bills.Eof(); bills.Next())
        claimed << bills.Int(0);
    std::ranges::sort(sent);
    if (!claim || sent != claimed)
        Overtaken("EDkCollectiveBill");
    return claim;
}

class EDkClientServer : public ReadingServer<miEconomyDk, IEDkClient> {
public:
    using ReadingServer::ReadingServer;

    // Bills

    Recordset GetBill(const Ticket &ticket, int bill) override
    {
        Call call(store, ticket, miEconomyDk);
        return ReadBill(call, bill);
    }
    Recordset NewBill(const Ticket &ticket) override { return Rows(ticket, "SELECT b.* FROM EDkBill b WHERE b.EDkBillID = 0"); }

    int ReserveBill(const Ticket &ticket) override
    {
        Call call(store, ticket, miEconomyDk, Call::Write);
        const int id = store.NextID("EDkBillID");
        call.Commit();
        return id;
    }

    int SaveBill(const Ticket &ticket, const Recordset &bills, const Recordset &lines) override
    {
        Writing call(store, ticket);
        const bool linesChanged = !TouchedRows(lines).empty();
        const std::vector<Touched> touched = TouchedRows(bills);
        const auto isNew = [](const Touched &bill) { return bill.State() == RowState::New || bill.Int("EDkBillID") <= 0; };
        if (touched.size() > 1 && (linesChanged || std::ranges::any_of(touched, isNew)))
            throw ServerError(erMultipleRecords);
        const auto stored = [&](int id) {
            const Recordset bill = ReadBill(call, id);
            if (bill.IsEmpty())
                Overtaken("EDkBill");
            return bill;
        };
        std::map<int, Recordset> saved;         // by id: the bill before this save; closed for a new bill
        for (const Touched &bill : touched) {
            if (isNew(bill))
                continue;
            const int id = bill.Int("EDkBillID");
            const Recordset before = stored(id);
            if (bill.State() != RowState::Deleted)
                saved[id] = before;
            else if (!before.IsNull("InvoiceID") || !before.IsNull("EDkCollectiveBillID") || before.Int("LastArticleID") != bill.Int("LastArticleID"))
                Overtaken("EDkBill");
            else
                store.Run("DELETE FROM EDkPatientArticle WHERE EDkBillID = ?", {id});
        }
        int id = touched.empty() ? 0 : store.Apply("EDkBill", bills, {},
                                                   {{"Created", call.now}, {"CreatedBy", call.userData},
                                                    {"EDkCollectiveBillID", nullptr}}).id;
        if (const int reserved = touched.empty() || !isNew(touched[0]) ? 0 : touched[0].Int("EDkBillID"); reserved > 0) {
            store.Run("UPDATE EDkBill SET EDkBillID = ? WHERE EDkBillID = ?", {reserved, id});
            id = reserved;
        }
        if (touched.empty() && !bills.IsEmpty()) {      // only lines of the bill have changed
            id = bills.Int("EDkBillID");
            saved[id] = stored(id);
        }
        if (id)
            saved.try_emplace(id);
        for (const auto &[bill, before] : saved)
            CheckSavedBill(call, bill, before, linesChanged);
        if (id && linesChanged)
            call.Apply("EDkPatientArticle", lines, {{"EDkBillID", id}});
        call.Commit();
        return id;
    }

    Recordset GetBillList(const Ticket &ticket, int agreement, PatientID patient, DateTime from, DateTime before, BillStatusFilter wanted) override
    {
        Call call(store, ticket, miEconomyDk);
        // What still waits is not hidden by its age.
        QString where = "(b.BillDate >= ? AND b.BillDate < ? OR " TO_COMPLETE " OR " TO_INVOICE " OR " TO_CLAIM ") AND b." OF_UNIT;
        SqlValues values{Since(from), before, call.unit};
        Narrow(where, values, "b.AgreementID = ?", agreement);
        Narrow(where, values, "b.PatientID IN " + fields::allRegistrations, patient.value);
        if (std::ranges::count(wanted, 0))
            where += AnyOf(wanted, {TO_COMPLETE, TO_INVOICE, TO_CLAIM, "x.EDkInvoiceID IS NOT NULL", "b.EDkCollectiveBillID IS NOT NULL"});
        return store.Read("SELECT b.*, " PATIENT ", " FLAG(TO_COMPLETE, "ToBeCompleted") ", " FLAG(TO_INVOICE, "ToBeInvoiced") ", "
                          FLAG(TO_CLAIM, "ToBeCollectivelyBilled") ", " FLAG("b.EDkCollectiveBillID IS NOT NULL", "CollectivelyBilled")
                          ", x.EDkInvoiceID AS InvoiceID:int, " GROUPS ", " LAST_ARTICLE " " BILLS "WHERE " + where + " ORDER BY b.BillDate, b.EDkBillID", values);
    }

    Recordset GetPatientArticles(const Ticket &ticket, int bill) override
    {
        return OfUnit(ticket, "SELECT l.* FROM EDkPatientArticle l JOIN EDkBill b ON b.EDkBillID = l.EDkBillID WHERE l.EDkBillID = ? AND b." OF_UNIT
                              " ORDER BY l.SortOrder, l.EDkPatientArticleID", {bill});
    }
    Recordset NewPatientArticles(const Ticket &ticket) override { return GetPatientArticles(ticket, 0); }

    bool CheckPatientDate(const Ticket &ticket, PatientID patient, DateTime day) override
    {
        Call call(store, ticket, miEconomyDk);
        return store.Value("SELECT 1 FROM CardReaderLogg WHERE UnitID = ? AND Created >= ? AND Created < ? AND PatientID = ?",
                           {call.unit, day.Day(), day.Day().AddDays(1), patient}).isValid();
    }

    // Articles

    Recordset GetArticle(const Ticket &ticket, int nr, const QString &code, const QString &ofNr, const QString &ofType) override
    {
        return Rows(ticket, "SELECT a.* FROM EDkArticle a WHERE " ARTICLE_KEY, {nr, code, ofNr, ofType});
    }
    Recordset GetArticleCode(const Ticket &ticket, int nr, const QString &code, const QString &ofNr, const QString &ofType) override
    {
        return Rows(ticket, "SELECT c.* FROM EDkArticleCode c WHERE " ARTICLE_KEY " ORDER BY c.ArticleCode", {nr, code, ofNr, ofType});
    }
    Recordset NewArticles(const Ticket &ticket) override { return GetArticle(ticket, -1, {}, {}, {}); }
    Recordset NewArticleCodes(const Ticket &ticket) override { return GetArticleCode(ticket, -1, {}, {}, {}); }

    void SaveArticles(const Ticket &ticket, const Recordset &articles) override
    {
        Writing call(store, ticket);
        for (const Touched &article : TouchedRows(articles)) {
            if (article.State() != RowState::New || article.Value("Local").toString() != "J")
                call.NeedAdminLevel(adLocal);
            if (article.State() == RowState::New && store.Value("SELECT 1 FROM EDkArticle WHERE " ARTICLE_KEY, article.ArticleKey()).isValid())
                throw ServerError(erArticleExists);
            if (article.State() == RowState::Deleted)
                store.Run("DELETE FROM EDkArticleCode WHERE " ARTICLE_KEY, article.ArticleKey());
        }
        call.Apply("EDkArticle", articles);
        call.Commit();
    }

    void SaveArticleCodes(const Ticket &ticket, const Recordset &codes) override
    {
        Writing call(store, ticket);
        for (const Touched &code : TouchedRows(codes)) {
            const QVariant local = store.Value("SELECT a.Local FROM EDkArticle a WHERE " ARTICLE_KEY, code.ArticleKey());
            if (!local.isValid())
                Overtaken("EDkArticle");
            if (local.toString() != "J" || store.Value("SELECT 1 FROM EDkArticleCode WHERE " ARTICLE_KEY, code.ArticleKey()).isValid())
                call.NeedAdminLevel(adLocal);
        }
        call.Apply("EDkArticleCode", codes);
        call.Commit();
    }

    Recordset SearchArticles(const Ticket &ticket, const QString &ofType, const QString &ofNr, const QString &pattern) override
    {
        return Rows(ticket, "SELECT a.* FROM EDkArticle a WHERE a.SpecialityNr = ? AND a.SpecialityType = ? AND EXISTS (SELECT 1 FROM EDkArticleCode c WHERE "
                            CODE_OF_ARTICLE " AND c.ArticleCodeFold LIKE ? ESCAPE '\\') ORDER BY a.ArticleNr, a.InconvenienceCode",
                            {ofNr, ofType, Like(pattern)});
    }
    Two FindArticlesByCode(const Ticket &ticket, const QString &pattern, const QString &code, const QString &ofNr, const QString &ofType) override
    {
        return Find(ticket, "c.ArticleCodeFold", {code, ofNr, ofType, Like(pattern)});
    }
    Two FindArticlesByNr(const Ticket &ticket, const QString &pattern, const QString &code, const QString &ofNr, const QString &ofType) override
    {
        static const QRegularExpression zeros("^0+(?=.)");          // agreements print 101 as 0101
        return Find(ticket, "a.ArticleNrFold", {code, ofNr, ofType, Like(QString(pattern).remove(zeros))});
    }
    Two FindArticlesByText(const Ticket &ticket, const QString &pattern, const QString &code, const QString &ofNr, const QString &ofType) override
    {
        return Find(ticket, "c.ArticleTextFold", {code, ofNr, ofType, Like(pattern)});
    }

    Recordset GetArticleGroups(const Ticket &ticket) override { return Rows(ticket, "SELECT g.* FROM EDkArticleGroup g ORDER BY g.ArticleGroup"); }
    Recordset GetArticleCategoryCount(const Ticket &ticket, int referral, int bill) override
    {
        return OfUnit(ticket, "SELECT l.ArticleCategory, COUNT(*) AS ArticleCount:int FROM EDkBill b JOIN EDkPatientArticle l ON l.EDkBillID = b.EDkBillID "
                              "WHERE b.ReferralID = ? AND b.EDkBillID <> ? AND b." OF_UNIT " GROUP BY l.ArticleCategory ORDER BY l.ArticleCategory NULLS LAST",
                      {referral, bill});
    }
    Recordset GetInconvenienceCodes(const Ticket &ticket) override
    {
        return Rows(ticket, "SELECT c.* FROM EDkInconvenienceCode c ORDER BY c.InconvenienceCode");
    }
    Recordset GetSpecialities(const Ticket &ticket, int withArticles) override
    {
        return Rows(ticket, "SELECT s.* FROM EDkSpeciality s WHERE ? = 0 OR EXISTS (SELECT 1 FROM EDkArticle a WHERE a.SpecialityNr = s.SpecialityNr "
                            "AND a.SpecialityType = s.SpecialityType) ORDER BY s.SpecialityType, s.SpecialityNr", {withArticles});
    }

    // Agreements

    Recordset GetAgreementSpecialities(const Ticket &ticket, int agreement) override
    {
        return OfUnit(ticket, "SELECT x.SpecialityType, x.SpecialityNr, s.Name FROM EDkAgreementSpeciality x LEFT JOIN EDkSpeciality s ON "
                              "s.SpecialityType = x.SpecialityType AND s.SpecialityNr = x.SpecialityNr WHERE x.AgreementID = ? AND x." OF_UNIT
                              " ORDER BY x.SortOrder", {agreement});
    }
    Recordset GetAgreements(const Ticket &ticket) override
    {
        return Alphabetical(OfUnit(ticket, "SELECT a.* FROM EDkAgreement a WHERE a.UnitID = ? ORDER BY a.AgreementID", {}), "ShortName");
    }
    Recordset GetUserAgreements(const Ticket &ticket, AnyUserID user) override
    {
        Call call(store, ticket, miEconomyDk);
        return Alphabetical(store.Read("SELECT a.* FROM EDkAgreement a JOIN EDkAgreementUser u ON u.AgreementID = a.AgreementID WHERE u.UserID = ? "
                                       "AND a.UnitID = ? ORDER BY a.AgreementID", {call.User(user), call.unit}), "ShortName", {"AgreementNr"});
    }
    Recordset GetAgreementUsers(const Ticket &ticket, int agreement) override
    {
        return Alphabetical(OfUnit(ticket, QString("SELECT %1 FROM EDkAgreementUser x JOIN UserAccount u ON u.UserID = x.UserID JOIN UserData d ON "
                                                   "d.UserDataID = u.UserDataID WHERE x.AgreementID = ? AND u.Active = 1 AND x." OF_UNIT).arg(fields::user),
                                   {agreement}), "Name", {"Initial", "Title"});
    }
    Recordset GetAgreementCodeSystems(const Ticket &ticket, AddressID ofType, AddressID ofNumber) override
    {
        Call call(store, ticket, miEconomyDk);
        const QHash<QString, QString> systems = SystemSetting(store, "Server");
        const QList<FieldDef> fields{{"OrganizationTypeCodeSys", FieldType::String, 50}, {"OrganizationNrCodeSys", FieldType::String, 50}};
        const auto code = [&](AddressID address, const FieldDef &system) -> QVariant {
            return store.Value("SELECT Code FROM Code WHERE OwnerKind = 'A' AND OwnerID = ? AND TermID = ?",
                               {address, systems.value(system.name).toInt()}).toString();
        };
        Recordset codes(fields);
        codes.AddRow({code(ofType, fields[0]), code(ofNumber, fields[1])});
        codes.First();
        return codes;
    }

    // Invoices

    Recordset GetInvoice(const Ticket &ticket, int invoice) override
    {
        return OfUnit(ticket, "SELECT i.* FROM EDkInvoice i WHERE i.EDkInvoiceID = ? AND i." OF_UNIT, {invoice});
    }
    Recordset NewInvoice(const Ticket &ticket) override { return GetInvoice(ticket, 0); }
    Recordset NewInvoiceBills(const Ticket &ticket) override
    {
        return Rows(ticket, "SELECT x.EDkInvoiceID, x.EDkBillID FROM EDkInvoiceBill x WHERE x.EDkBillID = 0");
    }

    int SaveInvoice(const Ticket &ticket, const Recordset &invoice, const Recordset &bills) override
    {
        Writing call(store, ticket);
        if (invoice.RowCount() > 1)
            throw ServerError(erMultipleRecords);
        if (invoice.IsEmpty())          // invoices are never deleted, since their numbers must have no gaps
            Overtaken("EDkInvoice");
        const Touched row{invoice, 0};
        int id = row.Int("EDkInvoiceID");
        if (id > 0 && row.State() != RowState::New) {
            if (ReadInvoices(call, "i.EDkInvoiceID = ?", {id}).IsEmpty())
                Overtaken("EDkInvoice");
            store.Apply("EDkInvoice", invoice, {}, {{"InvoiceNr", 0}, {"Respite", 0}, {"AgreementID", 0}, {"PatientID", 0}, {"BatchID", 0}});    // never change
        } else if (TouchedRows(bills).empty()) {
            throw ServerError(erNotEnoughParameters);
        } else {
            id = store.Apply("EDkInvoice", invoice, {}, NumberInvoice(call, row.Int("AgreementID"), PatientID(row.Int("PatientID")), 0)).id;
        }
        const Recordset stored = ReadInvoices(call, "i.EDkInvoiceID = ?", {id});
        if (stored.IsNull("InvoiceDate"))       // lists find invoices by this date
            throw ServerError(erFieldMissing, "InvoiceDate");
        for (const Touched &listed : TouchedRows(bills)) {
            const Recordset bill = ReadBill(call, listed.Int("EDkBillID"));
            if (bill.IsEmpty() || !bill.IsNull("InvoiceID") || bill.Int("AgreementID") != stored.Int("AgreementID"))
                Overtaken("EDkBill");
            if (bill.Int("PatientID") != stored.Int("PatientID"))
                throw ServerError(erMultiplePatients);
            store.Insert("EDkInvoiceBill", {{"EDkBillID", bill.Int("EDkBillID")}, {"EDkInvoiceID", id}});
        }
        call.Commit();
        return id;
    }

    Recordset GetInvoiceList(const Ticket &ticket, int agreement, PatientID patient, AddressID address, int group2, DateTime from, DateTime to,
                             InvoiceStatusFilter wanted) override
    {
        Call call(store, ticket, miEconomyDk);
        QString where = "i.AgreementID = ? AND i.InvoiceDate >= ? AND i.InvoiceDate <= ?";
        SqlValues values{agreement, Since(from).Day(), to};
        Narrow(where, values, "i.PatientID IN " + fields::allRegistrations, patient.value);
        Narrow(where, values, "i.AddressID = ?", address.value);
        if (group2)
            where += QString(" AND %1 EXISTS (SELECT 1 FROM EDkPatientData d WHERE d.PatientID = i.PatientID "
                             "AND d.HealthInsuranceGroup = '2')").arg(group2 < 0 ? "NOT" : "");
        where += AnyOf(wanted, {"(i.PrintDate IS NULL AND i.SentDate IS NULL)", "i.PrintDate IS NOT NULL", "i.SentDate IS NOT NULL"});
        return ReadInvoices(call, where, values);
    }
    Recordset GetInvoiceListByBillNr(const Ticket &ticket, int agreement, const QString &number) override
    {
        Call call(store, ticket, miEconomyDk);
        return ReadInvoices(call,
                            "i.AgreementID = ? AND i.EDkInvoiceID IN (SELECT x.EDkInvoiceID FROM EDkInvoiceBill x WHERE x.EDkBillID = ?)",
                            {agreement, number.toInt()});
    }
    Recordset GetInvoiceListByInvoiceNr(const Ticket &ticket, int agreement, const QString &number) override
    {
        Call call(store, ticket, miEconomyDk);
        return ReadInvoices(call, "i.AgreementID = ? AND i.InvoiceNr = ?", {agreement, number.toInt()});
    }

    Two GetInvoicesData(const Ticket &ticket, const QString &invoices) override
    {
        Call call(store, ticket, miEconomyDk);
        QList<int> ids;
        bool isList = invoices.startsWith('(') && invoices.endsWith(')');
        if (isList && invoices != "()")
            for (const QString &number : invoices.sliced(1).chopped(1).split(',')) {
                bool isNumber = false;
                ids << number.toInt(&isNumber);
                isList &= isNumber;
            }
        if (!isList)
            throw ServerError(erNotEnoughParameters);
        const SqlValues values{SqlValue::List(ids), call.unit};
        const QString where = "WHERE x.EDkInvoiceID IN ? AND b." OF_UNIT " ORDER BY b.BillDate, b.EDkBillID";
        return {store.Read("SELECT b.*, " PATIENT ", x.EDkInvoiceID AS InvoiceID:int " BILLS + where, values),
                store.Read("SELECT l.*, x.EDkInvoiceID " BILLS "JOIN EDkPatientArticle l ON l.EDkBillID = b.EDkBillID " + where + ", l.SortOrder", values)};
    }

    Recordset CreateInvoiceBatch(const Ticket &ticket, DateTime invoiceDate, DateTime fromDay, DateTime toDay, int agreement, UserDataID responsible) override
    {
        Writing call(store, ticket);
        NeedAgreement(call, agreement);
        Recordset bills = store.Read("SELECT b.EDkBillID, b.PatientID " BILLS "WHERE b.AgreementID = ? AND b.BillDate >= ? AND b.BillDate < ? AND " TO_INVOICE
                                     " AND NOT " TO_COMPLETE " ORDER BY p.NameFold, b.PatientID", {agreement, Since(fromDay).Day(), toDay.Day().AddDays(1)});
        const int batch = store.NextID("BatchID");
        int invoice = 0;
        for (PatientID patient; !bills.Eof(); bills.Next()) {
            if (const auto next = bills.Get<PatientID>("PatientID"); std::exchange(patient, next) != next) {
                invoice = store.NextID("EDkInvoiceID");
                store.Insert("EDkInvoice", NumberInvoice(call, agreement, patient, batch)
                                               + SqlColumns{{"EDkInvoiceID", invoice}, {"Responsible", call.UserData(responsible)},
                                                            {"InvoiceDate", invoiceDate.Day()}});
            }
            store.Insert("EDkInvoiceBill", {{"EDkBillID", bills.Int("EDkBillID")}, {"EDkInvoiceID", invoice}});
        }
        const Recordset made = ReadInvoices(call, "i.AgreementID = ? AND i.InvoiceDate = ? AND i.BatchID = ?", {agreement, invoiceDate.Day(), batch});
        call.Commit();
        return made;
    }

    // Collective bills

    int CreateCollectiveBill(const Ticket &ticket, DateTime fromDay, DateTime toDay, int agreement) override
    {
        Writing call(store, ticket);
        NeedAgreement(call, agreement);
        const int id = store.NextID("EDkCollectiveBillID");
        // One that found no bills was not sent. Whoever forms the next one may have chosen the wrong week.
        store.Run("DELETE FROM EDkCollectiveBill WHERE AgreementID = ? AND MsgOutID IS NULL AND NOT EXISTS "
                  "(SELECT 1 FROM EDkBill b WHERE b.EDkCollectiveBillID = EDkCollectiveBill.EDkCollectiveBillID)", {agreement});
        store.Insert("EDkCollectiveBill", {{"EDkCollectiveBillID", id}, {"AgreementID", agreement}, {"FromDate", Since(fromDay).Day()}, {"ToDate", toDay.Day()},
                                           {"Created", call.now}, {"CreatedBy", call.userData}});
        // All that is left, since a bill that is completed late, or whose claim was refused, would be in no other one.
        store.Run("UPDATE EDkBill SET EDkCollectiveBillID = ? WHERE EDkBillID IN (SELECT b.EDkBillID FROM EDkBill b WHERE b.AgreementID = ? AND "
                  "b.Closed < ? AND " TO_CLAIM ")", {id, agreement, toDay.Day().AddDays(1)});
        call.Commit();
        return id;
    }
    Recordset GetCollectiveBill(const Ticket &ticket, int collective) override
    {
        return OfUnit(ticket, "SELECT c.* FROM EDkCollectiveBill c WHERE c.EDkCollectiveBillID = ? AND c." OF_UNIT, {collective});
    }
    Recordset GetCollectiveBills(const Ticket &ticket, int agreement, DateTime from, DateTime to) override
    {
        return OfUnit(ticket, "SELECT c.* FROM EDkCollectiveBill c WHERE c.AgreementID = ? AND c.Created >= ? AND c.Created <= ? AND c." OF_UNIT
                              " ORDER BY c.Created, c.EDkCollectiveBillID", {agreement, Since(from), to});
    }
    Three GetCollectiveBillData(const Ticket &ticket, int collective) override
    {
        Call call(store, ticket, miEconomyDk);
        const SqlValues values{collective, call.unit};
        const QString where = "WHERE b.EDkCollectiveBillID = ? AND b." OF_UNIT, order = " ORDER BY b.BillDate, b.EDkBillID";
        const QString lines = " FROM EDkBill b JOIN EDkPatientArticle l ON l.EDkBillID = b.EDkBillID " + where;
        return {store.Read("SELECT b.*, " PATIENT ", " GROUPS " " BILLS + where + order, values),
                store.Read("SELECT l.*" + lines + order + ", l.SortOrder", values),
                store.Read("SELECT l.EDkBillID, l.ArticleCategory, COUNT(*) AS ArticleCount:int" + lines
                           + " GROUP BY l.EDkBillID, l.ArticleCategory ORDER BY l.EDkBillID, l.ArticleCategory NULLS LAST", values)};
    }

    // Any user of the module may send bills for colleagues, so only messages of billing are accepted.
    int SendMessage(const Ticket &ticket, const QString &messageXml, AddressID address, UnitID unit, PatientID patient, AnyUserID sender, int person,
                    DateTime lastSent) override
    {
        Writing call(store, ticket);
        const Outgoing message{MessageBody(messageXml), unit, address, sender, RegistrationsOf(store, patient).first(), person};
        NeedDeliverable(call, message);
        int claim = 0, invoice = 0;
        if (message.body.NodeName() == collectiveBillMessage) {
            claim = ClaimOf(call, message.body, unit);
        } else if (message.body.NodeName() != "ZRKEconomyDkInvoice") {
            throw ServerError(erMessageTypeNotFound);
        } else {
            const Recordset bill = ReadBill(call, message.body.Child("Bill").Child("BillNo").NodeText().toInt());
            if (bill.IsNull("InvoiceID"))
                Overtaken("EDkInvoice");
            if (bill.Get<PatientID>("PatientID") != patient)
                throw ServerError(erOtherPatientInMessage);
            invoice = bill.Int("InvoiceID");
            if (store.Read("SELECT i.SentDate FROM EDkInvoice i WHERE i.EDkInvoiceID = ?", {invoice}).Date("SentDate") != lastSent)
                throw FacadeError::RowChanged(QCoreApplication::translate("EDkClientServer", "This invoice has been sent meanwhile, so it was not sent again."));
        }
        const int id = WriteMessage(call, message);
        store.Run("UPDATE EDkCollectiveBill SET MsgOutID = ? WHERE EDkCollectiveBillID = ?", {id, claim});
        store.Run("UPDATE EDkInvoice SET MsgOutID = ?, AddressID = ?, SentDate = ? WHERE EDkInvoiceID = ?", {id, address, call.now, invoice});
        call.Commit();
        return id;
    }

    // Referrals

    Recordset GetReferral(const Ticket &ticket, int referral) override
    {
        return OfUnit(ticket, REFERRAL REFERRALS "WHERE r.ReferralID = ? AND r." OF_UNIT, {referral});
    }
    Recordset NewReferral(const Ticket &ticket) override { return GetReferral(ticket, 0); }

    int SaveReferral(const Ticket &ticket, const Recordset &referrals) override
    {
        Writing call(store, ticket);
        for (const Touched &referral : TouchedRows(referrals)) {
            NeedAgreement(call, referral.Int("AgreementID"));
            const int id = referral.Int("ReferralID");
            if (id <= 0)
                continue;
            const QVariant patient = store.Value("SELECT PatientID FROM EDkReferral WHERE ReferralID = ? AND " OF_UNIT, {id, call.unit});
            if (!patient.isValid())
                Overtaken("EDkReferral");
            if (patient.toInt() != referral.Int("PatientID"))
                throw ServerError(erPatientChanged);
            if (referral.State() == RowState::Deleted && store.Value("SELECT 1 FROM EDkBill WHERE ReferralID = ?", {id}).isValid())
                throw ServerError(erReferralHasBills);
        }
        const int id = call.Apply("EDkReferral", referrals).id;
        for (const Touched &referral : TouchedRows(referrals))
            CopyReferral(store, "ReferralID = ? AND EDkCollectiveBillID IS NULL", referral.Int("ReferralID"));
        call.Commit();
        return id;
    }

    Recordset GetReferralList(const Ticket &ticket, PatientID patient, int agreement, DateTime fromDay, DateTime toDay) override
    {
        QString where = "r.AgreementID = ? AND r.Received >= ? AND r.Received <= ?";
        SqlValues values{agreement, Since(fromDay).Day(), toDay};
        Narrow(where, values, "r.PatientID = ?", patient.value);        // a bill takes no referral of his other registration
        return OfUnit(ticket, REFERRAL ", " PATIENT REFERRALS "WHERE " + where + " AND r." OF_UNIT " ORDER BY r.Received DESC, r.ReferralID DESC", values);
    }
    Recordset GetReferralTypes(const Ticket &ticket, const QString &ofNr, const QString &ofType) override
    {
        return Rows(ticket, "SELECT t.* FROM EDkSpecialityReferralType x JOIN EDkReferralType t ON t.ReferralTypeID = x.ReferralTypeID "
                            "WHERE x.SpecialityNr = ? AND x.SpecialityType = ? ORDER BY t.ReferralType", {ofNr, ofType});
    }

    // Patients and receivers

    Recordset GetPatientData(const Ticket &ticket, PatientID patient) override
    {
        return Rows(ticket, "SELECT d.*, g.Description AS PatientGroupDescription:text50, h.Description AS HealthInsuranceGroupDescription:text50, "
                            "a.ShortName, a.Name FROM EDkPatientData d LEFT JOIN EDkPatientGroup g ON g.PatientGroup = d.PatientGroup "
                            "LEFT JOIN EDkHealthInsuranceGroup h ON h.HealthInsuranceGroup = d.HealthInsuranceGroup "
                            "LEFT JOIN EDkAgreement a ON a.AgreementID = d.AgreementID WHERE d.PatientID = ?", {patient});
    }
    void SavePatientData(const Ticket &ticket, const Recordset &data) override
    {
        Writing call(store, ticket);
        if (const int patient = OwnerOf(data, "PatientID", erPatientMissing, erMultiplePatients)) {
            if (data.State(0) == RowState::New)         // a colleague may have entered the patient's groups meanwhile
                store.Run("DELETE FROM EDkPatientData WHERE PatientID = ?", {patient});
            call.Apply("EDkPatientData", data, {{"PatientID", patient}});
        }
        call.Commit();
    }
    Recordset GetPatientGroups(const Ticket &ticket) override { return Rows(ticket, "SELECT g.* FROM EDkPatientGroup g ORDER BY g.SortOrder, g.PatientGroup"); }
    Recordset GetHealthInsuranceGroups(const Ticket &ticket) override
    {
        return Rows(ticket, "SELECT g.* FROM EDkHealthInsuranceGroup g ORDER BY g.HealthInsuranceGroup");
    }
    Recordset GetAddressPersons(const Ticket &ticket, AddressID address) override
    {
        return Alphabetical(Rows(ticket, "SELECT p.* FROM AddressPerson p WHERE p.AddressID = ?", {address}), "Name");
    }
    Recordset GetValidationDll(const Ticket &ticket) override
    {
        return Rows(ticket, "SELECT v.DLL FROM EDkValidationDll v ORDER BY v.EDkValidationDllID DESC LIMIT 1");
    }

private:
    // The session's unit is the last value.
    Recordset OfUnit(const Ticket &ticket, const QString &select, const SqlValues &values)
    {
        Call call(store, ticket, miEconomyDk);
        return store.Read(select, values + SqlValues{call.unit});
    }
    Two Find(const Ticket &ticket, const QString &column, const SqlValues &values)
    {
        Call call(store, ticket, miEconomyDk);
        const QString found = " FROM EDkArticle a JOIN EDkArticleCode c ON " CODE_OF_ARTICLE " WHERE a.InconvenienceCode = ? AND a.SpecialityNr = ? AND "
                              "a.SpecialityType = ? AND " + column + " LIKE ? ESCAPE '\\'";
        return {store.Read("SELECT e.* FROM EDkArticle e WHERE e.InconvenienceCode = ? AND e.SpecialityNr = ? AND e.SpecialityType = ? AND "
                           "e.ArticleNr IN (SELECT a.ArticleNr" + found + ") ORDER BY e.ArticleNr", values.first(3) + values),
                store.Read("SELECT c.*" + found + " ORDER BY c.ArticleNr, c.ArticleCode", values)};
    }
    static void Narrow(QString &where, SqlValues &values, const QString &condition, int id)
    {
        if (id <= 0)
            return;
        where += " AND " + condition;
        values << id;
    }
    static QString AnyOf(std::span<const int> wanted, const QStringList &conditions)
    {
        QStringList any{"1 = 0"};
        for (size_t i = 0; i < wanted.size(); ++i)
            if (wanted[i])
                any << conditions[qsizetype(i)];
        return " AND (" + any.join(" OR ") + ')';
    }
};
}

void ReleaseBills(Store &store, int message)
{
    store.Run("UPDATE EDkInvoice SET SentDate = NULL WHERE MsgOutID = ?", {message});
    const QString claimed = "EDkCollectiveBillID IN (SELECT EDkCollectiveBillID FROM EDkCollectiveBill WHERE MsgOutID = ?)";
    CopyReferral(store, claimed, message);
    store.Run("UPDATE EDkBill SET EDkCollectiveBillID = NULL WHERE " + claimed, {message});
    store.Run("DELETE FROM EDkCollectiveBill WHERE MsgOutID = ?", {message});
}

void SendInvoiceAfterAll(Store &store, int message)
{
    if (store.Run("UPDATE EDkInvoice SET SentDate = ? WHERE MsgOutID = ?", {Now(), message}))
        return;
    const Recordset invoice = store.Read("SELECT m.Msg FROM MessageOut m WHERE m.MsgOutID = ? AND m.MsgType = 'ZRKEconomyDkInvoice'", {message});
    if (!invoice.IsEmpty() && store.Value("SELECT 1 FROM EDkInvoiceBill x JOIN EDkInvoice i ON i.EDkInvoiceID = x.EDkInvoiceID WHERE x.EDkBillID = ? AND "
                                          "i.MsgOutID IS NOT NULL",
                                          {MessageBody(invoice.Text("Msg")).Child("Bill").Child("BillNo").NodeText().toInt()}).isValid())
        throw Error(QCoreApplication::translate("MessageNetwork", "This message cannot be restored: its invoice has been sent anew in another one."));
}

void AddEDkClient(Server &server)
{
    server.Add(tables).Provide<CoEDkClient, IEDkClient, EDkClientServer>();
}
