#include "modules/national_billing/bills/economydk_facade.h"
#include "core/base/rowvalues.h"
#include "core/facade/errors.h"
#include "core/facade/frameset.h"
#include "modules/national_billing/bills/dkmessages.h"
#include "modules/national_billing/bills/economydk_utils.h"
#include "modules/record/sending.h"

namespace {
int Send(const QString &message, AddressID receiver, UnitID unit, PatientID patient, AnyUserID sender, int receiverPerson, DateTime lastSent)
{
    const int id = Ask(&IEDkClient::SendMessage, message, receiver, unit, patient, sender, receiverPerson, lastSent);
    PostAppMessage({.number = amNotifyCode, .value = ncOutBoxChanged});
    return id;
}

using Finder = decltype(&IEDkClient::FindArticlesByNr);

std::vector<DkPatientArticle> Find(Finder find, const QString &text, const QString &inconvenienceCode, const QString &speciality)
{
    const auto [articles, codes] = Ask(find, text, inconvenienceCode, SpecialityNrOfText(speciality), SpecialityTypeOfText(speciality));
    return TEconomyDk::MakePatientArticles(articles, codes);
}

std::vector<DkPatientArticle> FindOrWiden(Finder find, QString &text, const QString &inconvenienceCode, const QString &speciality)
{
    std::vector<DkPatientArticle> found = Find(find, text, inconvenienceCode, speciality);
    if (!found.empty() || HasWildcard(text))
        return found;
    found = Find(find, text + '%', inconvenienceCode, speciality);
    if (!found.empty())
        text += '%';
    return found;
}

// The rows with these ids as one recordset of deleted rows, so that one call deletes all or none.
Recordset AsDeleted(Recordset (IEDkClient::*get)(const Ticket &, int), const QList<int> &ids)
{
    Recordset rows = Ask(get, 0);
    for (const int id : ids)
        if (const Recordset row = Ask(get, id); !row.IsEmpty())
            rows.AddRow(ValuesOfRow(row));
    DeleteAllRecords(rows);
    return rows;
}

// The row with what the change makes of it.
template<class R> Recordset Changed(Recordset row, const std::function<void(R &)> &change, const char *table)
{
    if (row.IsEmpty())
        throw ServerError(erNoRecordAffected, table);
    R record = FromRow<R>(row);
    change(record);
    ToRow(record, row);
    if (row.IsEditing())
        row.Post();
    return row;
}
}

DateTime FarAhead()
{
    return Now().AddMonths(20 * 12);
}

IEDkClient::BillStatusFilter MakeBillStatusFilter(int statuses)
{
    IEDkClient::BillStatusFilter filter;
    for (size_t i = 0; i < filter.size(); ++i)
        filter[i] = statuses >> i & 1;
    return filter;
}

IEDkClient::InvoiceStatusFilter MakeInvoiceStatusFilter(bool toBeHandled, bool printed, bool sent)
{
    return {toBeHandled, printed, sent};
}

std::shared_ptr<TEconomyDk> CurrentEconomyDk()
{
    static std::weak_ptr<TEconomyDk> shared;
    static Ticket login;
    std::shared_ptr<TEconomyDk> economy = shared.lock();
    if (std::exchange(login, FrameData()->ticket) != FrameData()->ticket || !economy)
        shared = economy = std::make_shared<TEconomyDk>();
    return economy;
}

// Bills

Recordset TEconomyDk::GetBillList(int agreement, PatientID patient, DateTime from, DateTime to, int statuses)
{
    return Ask(&IEDkClient::GetBillList, agreement, patient, from.Day(), to.Day().AddDays(1), MakeBillStatusFilter(statuses));
}

void TEconomyDk::ChangeBill(int id, const std::function<void(DkBill &)> &change)
{
    if (const Recordset bill = Changed(Ask(&IEDkClient::GetBill, id), change, "EDkBill"); bill.HasChanges())
        Ask(&IEDkClient::SaveBill, bill, Recordset());
}

void TEconomyDk::DeleteBills(const std::vector<DkBill> &bills)
{
    Recordset rows = Ask(&IEDkClient::GetBill, 0);
    for (const DkBill &bill : bills) {
        QVariantList values(rows.FieldCount());
        values[rows.Field(u"EDkBillID")] = bill.id;
        values[rows.Field(u"LastArticleID")] = bill.lastArticleID;
        rows.AddRow(values);
    }
    DeleteAllRecords(rows);
    Ask(&IEDkClient::SaveBill, rows, Recordset());
}

// Articles

Recordset TEconomyDk::GetArticle(const DkArticleKey &key)
{
    return Ask(&IEDkClient::GetArticle, key.nr, key.inconvenienceCode, key.specialityNr, key.specialityType);
}

Recordset TEconomyDk::GetArticleCode(const DkArticleKey &key)
{
    return Ask(&IEDkClient::GetArticleCode, key.nr, key.inconvenienceCode, key.specialityNr, key.specialityType);
}

Recordset TEconomyDk::SearchArticles(const QString &specialityType, const QString &specialityNr, QString &pattern)
{
    const QString typed = pattern.trimmed();
    Recordset found = Ask(&IEDkClient::SearchArticles, specialityType, specialityNr, typed.isEmpty() ? "%" : typed);
    if (!found.IsEmpty() || typed.isEmpty() || typed.contains('%'))
        return found;
    found = Ask(&IEDkClient::SearchArticles, specialityType, specialityNr, typed + '%');
    if (!found.IsEmpty())
        pattern = typed + '%';
    return found;
}

std::vector<DkPatientArticle> TEconomyDk::FindArticlesByCode(QString &text, const QString &inconvenienceCode, const QString &speciality)
{
    return FindOrWiden(&IEDkClient::FindArticlesByCode, text, inconvenienceCode, speciality);
}

std::vector<DkPatientArticle> TEconomyDk::FindArticlesByNr(QString &text, const QString &inconvenienceCode, const QString &speciality)
{
    return FindOrWiden(&IEDkClient::FindArticlesByNr, text, inconvenienceCode, speciality);
}

std::vector<DkPatientArticle> TEconomyDk::FindArticlesByText(const QString &text, const QString &inconvenienceCode, const QString &speciality)
{
    return Find(&IEDkClient::FindArticlesByText, text, inconvenienceCode, speciality);
}

std::vector<DkPatientArticle> TEconomyDk::MakePatientArticles(const Recordset &articles, const Recordset &codes)
{
    const auto keyOf = [](const auto &row) { return std::tuple(row.nr, row.inconvenienceCode, row.specialityType, row.specialityNr); };
    std::map<decltype(keyOf(DkArticle())), std::vector<DkArticleCode>> codesOf;
    for (const DkArticleCode &code : FromRows<DkArticleCode>(codes))
        codesOf[keyOf(code)].push_back(code);
    std::vector<DkPatientArticle> lines;
    for (const DkArticle &article : FromRows<DkArticle>(articles))
        for (const DkArticleCode &code : codesOf[keyOf(article)]) {
            DkPatientArticle &line = lines.emplace_back();
            line.articleNr = article.nr;
            line.articleGroup = article.group;
            line.inconvenienceCode = article.inconvenienceCode;
            line.reimbursement = article.PriceWithFactor();
            line.mainArticle = IsJ(article.mainArticle);
            line.patientFee = article.patientFee;
            line.taxPercentage = article.taxPercentage;
            line.articleCategory = article.category.trimmed();
            line.patientCardCategory = article.patientCardCategory.trimmed();
            line.specialityTypeCollectiveBill = article.specialityTypeCollectiveBill;
            line.specialityNrCollectiveBill = article.specialityNrCollectiveBill;
            line.articleCode = code.code;
            line.articleText = code.text;
        }
    return lines;
}

// Agreements

DkAgreements TEconomyDk::GetAgreements()
{
    DkAgreements all;
    for (const DkAgreement &agreement : FromRows<DkAgreement>(Ask(&IEDkClient::GetAgreements)))
        all[agreement.id] = agreement;
    return all;
}

DkAgreement TEconomyDk::GetAgreement(int id)
{
    const DkAgreements all = GetAgreements();
    if (!all.contains(id))
        throw Error(tr("No such Agreement"));
    return all[id];
}

std::vector<DkAgreement> TEconomyDk::GetUserAgreements(AnyUserID user)
{
    return FromRows<DkAgreement>(Ask(&IEDkClient::GetUserAgreements, user));
}

std::pair<QString, QString> TEconomyDk::GetAgreementCodeSystems(AddressID receiver)
{
    const Recordset codes = Ask(&IEDkClient::GetAgreementCodeSystems, receiver, receiver);
    return {codes.Text("OrganizationTypeCodeSys"), codes.Text("OrganizationNrCodeSys")};
}

std::vector<DkUser> TEconomyDk::GetUnitUsers(UnitID unit)
{
    Recordset users = Ask(&IFrameSet::GetUnitUsers, unit);
    users.SetSort("Initial");
    return FromRows<DkUser>(users);
}

// Invoices

DkInvoice TEconomyDk::GetInvoice(int id)
{
    const Recordset row = Ask(&IEDkClient::GetInvoice, id);
    if (row.IsEmpty())
        throw ServerError(erNoRecordAffected, "EDkInvoice");
    return FromRow<DkInvoice>(row);
}

int TEconomyDk::CreateInvoice(const DkInvoice &invoice, const QList<int> &bills)
{
    Recordset row = Ask(&IEDkClient::NewInvoice), listed = Ask(&IEDkClient::NewInvoiceBills);
    row.Append();
    ToRow(invoice, row);
    row.Post();
    for (const int bill : bills) {
        listed.Append();
        listed.Set("EDkBillID", bill);
        listed.Post();
    }
    return Ask(&IEDkClient::SaveInvoice, row, listed);
}

void TEconomyDk::ChangeInvoice(int id, const std::function<void(DkInvoice &)> &change)
{
    Ask(&IEDkClient::SaveInvoice, Changed(Ask(&IEDkClient::GetInvoice, id), change, "EDkInvoice"), Recordset());
}

DkBillData TEconomyDk::GetInvoicesData(const QList<int> &ids)
{
    QStringList numbers;
    for (const int id : ids)
        numbers << QString::number(id);
    const auto [bills, lines] = Ask(&IEDkClient::GetInvoicesData, '(' + numbers.join(',') + ')');
    return {FromRows<DkBill>(bills), FromRows<DkPatientArticle>(lines)};
}

void TEconomyDk::NeedOneBill(const DkBillData &invoice)
{
    if (invoice.bills.size() != 1)
        throw Error(tr("An invoice of several bills can not be sent: the message holds only one bill. Print it instead."));
}

void TEconomyDk::SendInvoice(const DkInvoice &seen, AddressID receiver, int receiverPerson, DateTime requisitionDate, const QString &requisitionNumber)
{
    DkInvoice invoice = GetInvoice(seen.id);
    invoice.addressID = receiver;
    DkBillData data = GetInvoiceData(seen.id);
    NeedOneBill(data);
    // A bill that the region has got keeps its referral as it was then.
    if (DkBill &bill = data.bills[0]; bill.referralID) {
        const auto referral = FromRow<DkReferral>(Ask(&IEDkClient::GetReferral, bill.referralID));
        bill.referralDate = referral.referralDate;
        bill.referralType = referral.type;
        bill.referralAgreementNr = referral.agreementNr;
    }
    Send(BuildInvoiceMessage(invoice, data, requisitionNumber, requisitionDate), receiver, GetAgreement(invoice.agreementID).unitID,
         invoice.patientID, invoice.createdBy, receiverPerson, seen.sentDate);
}

// Collective bills

std::vector<DkCollectiveBill> TEconomyDk::GetCollectiveBills(int agreement)
{
    return FromRows<DkCollectiveBill>(Ask(&IEDkClient::GetCollectiveBills, agreement, sinceEver, FarAhead()));
}

DkBillData TEconomyDk::GetCollectiveBillData(int id)
{
    const auto [bills, lines, counts] = Ask(&IEDkClient::GetCollectiveBillData, id);
    return {FromRows<DkBill>(bills), FromRows<DkPatientArticle>(lines), counts};
}

int TEconomyDk::SendCollectiveBill(const DkAgreement &agreement, const QString &message, AnyUserID sender)
{
    return Send(message, agreement.addressID, agreement.unitID, PatientID(), sender, 0, {});
}

// Referrals

Recordset TEconomyDk::GetReferralList(PatientID patient, int agreement, DateTime from, DateTime to)
{
    return Ask(&IEDkClient::GetReferralList, patient, agreement, from.Day(), to.Day());
}

bool TEconomyDk::DeleteReferrals(const QList<int> &ids)
{
    try {
        Ask(&IEDkClient::SaveReferral, AsDeleted(&IEDkClient::GetReferral, ids));
        return true;
    } catch (const FacadeError &error) {
        if (error.Number() != erReferralHasBills)
            throw;
        return false;
    }
}

std::vector<DkReferralType> TEconomyDk::GetReferralTypes(const QString &speciality)
{
    return FromRows<DkReferralType>(Ask(&IEDkClient::GetReferralTypes, SpecialityNrOfText(speciality), SpecialityTypeOfText(speciality)));
}

std::vector<DkPayment> TEconomyDk::GetPaymentList(int agreement)
{
    DkPayment sample;
    sample.id = sample.typeID = 1;
    sample.agreementID = agreement;
    sample.typeDescription = "Cash";
    sample.amount = Amount(1214.20);
    sample.paymentDate = DateTime(QDate(2008, 4, 13), QTime(10, 12, 11));
    sample.created = Now();
    sample.createdBy = FrameData()->user.userDataID;
    sample.name = "Prøvesen, Test";
    sample.codeNumber = "19121212T000";
    sample.codeNumberType = "C";
    sample.birthDate = QDate(1912, 12, 12);
    return {sample};
}
