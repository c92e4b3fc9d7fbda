#pragma once
#include "core/facade/economy/edkclient.h"
#include "core/session/ask.h"
#include "modules/national_billing/bills/economydk_rows.h"

class TValidationDll;

inline constexpr char dkInvoiceMessage[] = "ZRKEconomyDkInvoice", dkCollectiveBillMessage[] = "ZRKEconomyDkCollectiveBill";
inline constexpr DateTime sinceEver{0};
DateTime FarAhead();                    // the other end of a list without dates

enum DkBillStatus { bsToBeCompleted = 1, bsToBeInvoiced = 2, bsToBeCollectivelyBilled = 4, bsInvoiced = 8, bsCollectivelyBilled = 16, bsAny = 31 };
IEDkClient::BillStatusFilter MakeBillStatusFilter(int statuses);
IEDkClient::InvoiceStatusFilter MakeInvoiceStatusFilter(bool toBeHandled, bool printed, bool sent);

// The bills of invoices or of a collective bill, with their lines.
struct DkBillData {
    std::vector<DkBill> bills;
    std::vector<DkPatientArticle> lines;        // bill after bill, in their order
    Recordset categoryCounts;                   // of a collective bill: EDkBillID, ArticleCategory, ArticleCount
};

// What the frames ask of the Danish economy server, where that is more than Ask(&IEDkClient::GetBill, id).
class TEconomyDk {
    Q_DECLARE_TR_FUNCTIONS(TEconomyDk)

public:
    // Both tell the user what went wrong. The library is fetched once for each login.
    bool LoadValidationDll();
    bool ValidateBill(const DkBill &bill, const std::vector<DkPatientArticle> &lines);

    // Agreement 0 and no patient stand for all; the last day counts whole.
    static Recordset GetBillList(int agreement, PatientID patient, DateTime from, DateTime to, int statuses);
    static void ChangeBill(int id, const std::function<void(DkBill &)> &change);        // reads it anew; the lines stay
    static void DeleteBills(const std::vector<DkBill> &bills);                          // as they were listed, all or none

    static Recordset GetArticle(const DkArticleKey &key);
    static Recordset GetArticleCode(const DkArticleKey &key);
    // When nothing is found these three try again with "%" behind the text, which then is what the caller's text holds.
    static Recordset SearchArticles(const QString &specialityType, const QString &specialityNr, QString &pattern);
    static std::vector<DkPatientArticle> FindArticlesByCode(QString &text, const QString &inconvenienceCode, const QString &speciality);
    static std::vector<DkPatientArticle> FindArticlesByNr(QString &text, const QString &inconvenienceCode, const QString &speciality);
    static std::vector<DkPatientArticle> FindArticlesByText(const QString &text, const QString &inconvenienceCode, const QString &speciality);
    static std::vector<DkPatientArticle> MakePatientArticles(const Recordset &articles, const Recordset &codes);       // one for each code

    static DkAgreements GetAgreements();
    static DkAgreement GetAgreement(int id);                                            // throws when the unit has no such agreement
    static std::vector<DkAgreement> GetUserAgreements(AnyUserID user);                  // by short name
    static std::pair<QString, QString> GetAgreementCodeSystems(AddressID receiver);     // its organisation type and number
    static std::vector<DkUser> GetUnitUsers(UnitID unit);                               // by initials

    static DkInvoice GetInvoice(int id);                                                // throws when there is none
    static int CreateInvoice(const DkInvoice &invoice, const QList<int> &bills);
    static void ChangeInvoice(int id, const std::function<void(DkInvoice &)> &change);
    static DkBillData GetInvoicesData(const QList<int> &ids);
    static DkBillData GetInvoiceData(int id) { return GetInvoicesData({id}); }
    static void NeedOneBill(const DkBillData &invoice);                                 // throws: a message has room for no more
    // Refused when it has been sent since it was seen.
    static void SendInvoice(const DkInvoice &seen, AddressID receiver, int receiverPerson, DateTime requisitionDate, const QString &requisitionNumber);

    static std::vector<DkCollectiveBill> GetCollectiveBills(int agreement);
    static DkBillData GetCollectiveBillData(int id);
    static int SendCollectiveBill(const DkAgreement &agreement, const QString &message, AnyUserID sender);

    static Recordset GetReferralList(PatientID patient, int agreement, DateTime from, DateTime to);
    static bool DeleteReferrals(const QList<int> &ids);                                 // all or none; false when a bill names one of them
    static bool DeleteReferral(int id) { return DeleteReferrals({id}); }
    static std::vector<DkReferralType> GetReferralTypes(const QString &speciality);

    // The server keeps no payments: one row shows what the list will look like.
    static std::vector<DkPayment> GetPaymentList(int agreement);
    static std::vector<DkPayment> GetPayments() { return GetPaymentList(0); }

private:
    std::shared_ptr<TValidationDll> validationDll_;
};

// One for each login, shared by all containers; it lives as long as somebody holds it.
std::shared_ptr<TEconomyDk> CurrentEconomyDk();
