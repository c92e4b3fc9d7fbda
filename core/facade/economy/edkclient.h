#pragma once
#include "core/facade/remote.h"

// Danish billing. Everything keeps to the agreements of the session's unit: a row of another unit is not found.
// [bill], [line], [article], [code], [agreement], [invoice], [collective] = all columns of EDkBill, EDkPatientArticle, EDkArticle,
//     EDkArticleCode, EDkAgreement, EDkInvoice, EDkCollectiveBill
// [referral] = all columns of EDkReferral, ReferralType, ReferralTypeDescription, ReferralBillCount
// [patient] = Name, NMark, Title, Sex, CodeNumber, CodeNumberType, BirthDate
// Bills and invoices are listed for a person, under whichever registration; referrals for one registration.
// A save fails with erNoRecordAffected when a colleague has invoiced, claimed or deleted the bill meanwhile.
class IEDkClient {
public:
    static constexpr char remoteName[] = "IEDkClient";
    virtual ~IEDkClient() = default;
    using Two = std::array<Recordset, 2>;
    using Three = std::array<Recordset, 3>;
    using BillStatusFilter = std::array<int, 5>;        // 1 wanted: to be completed, invoiced, collectively billed; invoiced; collectively billed
    using InvoiceStatusFilter = std::array<int, 3>;     // to be handled, printed, sent

    virtual Recordset GetBill(const Ticket &ticket, int bill) = 0;                          // [bill], InvoiceID, LastArticleID
    virtual Recordset NewBill(const Ticket &ticket) = 0;
    virtual int ReserveBill(const Ticket &ticket) = 0;                                      // an EDkBillID
    // With closed lines the stored ones stay. Takes the deleted rows of a list too. A new bill keeps its reserved id.
    virtual int SaveBill(const Ticket &ticket, const Recordset &bill, const Recordset &lines) = 0;
    // [bill], [patient], ToBeCompleted, ToBeInvoiced, ToBeCollectivelyBilled, CollectivelyBilled, InvoiceID, LastArticleID,
    // PatientGroup, HealthInsuranceGroup. All five flags: every bill.
    virtual Recordset GetBillList(const Ticket &ticket, int agreement, PatientID patient, DateTime from, DateTime before, BillStatusFilter wanted) = 0;
    virtual Recordset GetPatientArticles(const Ticket &ticket, int bill) = 0;               // [line], by SortOrder
    virtual Recordset NewPatientArticles(const Ticket &ticket) = 0;
    virtual bool CheckPatientDate(const Ticket &ticket, PatientID patient, DateTime day) = 0;       // whether the patient's card was read that day

    // The number of a speciality stands before its type, but not in SearchArticles. "%" and "_" in a pattern are wildcards.
    virtual Recordset GetArticle(const Ticket &ticket, int nr, const QString &inconvenienceCode, const QString &specialityNr, const QString &specialityType) = 0;
    virtual Recordset GetArticleCode(const Ticket &ticket, int nr, const QString &inconvenienceCode, const QString &specialityNr, const QString &specialityType) = 0;
    virtual Recordset NewArticles(const Ticket &ticket) = 0;
    virtual Recordset NewArticleCodes(const Ticket &ticket) = 0;
    // Anybody may add a local article and its first codes; all else is for administrators.
    virtual void SaveArticles(const Ticket &ticket, const Recordset &articles) = 0;
    virtual void SaveArticleCodes(const Ticket &ticket, const Recordset &codes) = 0;
    virtual Recordset SearchArticles(const Ticket &ticket, const QString &specialityType, const QString &specialityNr, const QString &codePattern) = 0;
    // [article], [code]
    virtual Two FindArticlesByCode(const Ticket &ticket, const QString &pattern, const QString &inconvenienceCode, const QString &specialityNr, const QString &specialityType) = 0;
    virtual Two FindArticlesByNr(const Ticket &ticket, const QString &pattern, const QString &inconvenienceCode, const QString &specialityNr, const QString &specialityType) = 0;
    virtual Two FindArticlesByText(const Ticket &ticket, const QString &pattern, const QString &inconvenienceCode, const QString &specialityNr, const QString &specialityType) = 0;
    virtual Recordset GetArticleGroups(const Ticket &ticket) = 0;                           // ArticleGroup, Description
    // ArticleCategory, ArticleCount: the lines on the referral's other bills
    virtual Recordset GetArticleCategoryCount(const Ticket &ticket, int referral, int bill) = 0;
    virtual Recordset GetInconvenienceCodes(const Ticket &ticket) = 0;                      // InconvenienceCode, InconvenienceText
    virtual Recordset GetSpecialities(const Ticket &ticket, int withArticles) = 0;          // SpecialityType, SpecialityNr, Name; -1 or 0

    virtual Recordset GetAgreementSpecialities(const Ticket &ticket, int agreement) = 0;
    virtual Recordset GetAgreements(const Ticket &ticket) = 0;
    virtual Recordset GetUserAgreements(const Ticket &ticket, AnyUserID user) = 0;
    virtual Recordset GetAgreementUsers(const Ticket &ticket, int agreement) = 0;           // UserDataID, UserID, Name, Initial, Title
    // OrganizationTypeCodeSys, OrganizationNrCodeSys: despite the name, the codes of a receiver's address
    virtual Recordset GetAgreementCodeSystems(const Ticket &ticket, AddressID ofType, AddressID ofNumber) = 0;

    virtual Recordset GetInvoice(const Ticket &ticket, int invoice) = 0;
    virtual Recordset NewInvoice(const Ticket &ticket) = 0;
    virtual Recordset NewInvoiceBills(const Ticket &ticket) = 0;                            // EDkInvoiceID, EDkBillID
    virtual int SaveInvoice(const Ticket &ticket, const Recordset &invoice, const Recordset &bills) = 0;    // with closed bills the stored ones stay
    // [invoice], [patient]. Health-insurance group 2: 1 only, -1 without, 0 all.
    virtual Recordset GetInvoiceList(const Ticket &ticket, int agreement, PatientID patient, AddressID address, int group2, DateTime from, DateTime to, InvoiceStatusFilter wanted) = 0;
    virtual Recordset GetInvoiceListByBillNr(const Ticket &ticket, int agreement, const QString &number) = 0;
    virtual Recordset GetInvoiceListByInvoiceNr(const Ticket &ticket, int agreement, const QString &number) = 0;
    virtual Two GetInvoicesData(const Ticket &ticket, const QString &invoices) = 0;         // "(3,5)": [bill], [patient]; [line], EDkInvoiceID
    virtual Recordset CreateInvoiceBatch(const Ticket &ticket, DateTime invoiceDate, DateTime fromDay, DateTime toDay, int agreement, UserDataID responsible) = 0;

    // Of all bills that were completed until toDay and that nobody has claimed. They count as claimed from now on, so send it within the same Together.
    virtual int CreateCollectiveBill(const Ticket &ticket, DateTime fromDay, DateTime toDay, int agreement) = 0;
    virtual Recordset GetCollectiveBill(const Ticket &ticket, int collective) = 0;
    virtual Recordset GetCollectiveBills(const Ticket &ticket, int agreement, DateTime createdFrom, DateTime createdTo) = 0;
    // [bill], [patient], PatientGroup, HealthInsuranceGroup; [line]; EDkBillID, ArticleCategory, ArticleCount
    virtual Three GetCollectiveBillData(const Ticket &ticket, int collective) = 0;
    // An invoice, or exactly the bills of one unsent collective bill, which thereby is sent. Answers the MsgOutID.
    // lastSent: the SentDate of the invoice as its sender has seen it; refused when it has been sent since.
    virtual int SendMessage(const Ticket &ticket, const QString &messageXml, AddressID address, UnitID unit, PatientID patient, AnyUserID sender, int person,
                            DateTime lastSent) = 0;

    virtual Recordset GetReferral(const Ticket &ticket, int referral) = 0;
    virtual Recordset NewReferral(const Ticket &ticket) = 0;
    virtual int SaveReferral(const Ticket &ticket, const Recordset &referrals) = 0;         // deletes too; erReferralHasBills
    virtual Recordset GetReferralList(const Ticket &ticket, PatientID patient, int agreement, DateTime fromDay, DateTime toDay) = 0;    // and [patient]
    virtual Recordset GetReferralTypes(const Ticket &ticket, const QString &specialityNr, const QString &specialityType) = 0;   // ReferralTypeID, ReferralType, Description

    // All columns of EDkPatientData, PatientGroupDescription, HealthInsuranceGroupDescription, and ShortName and Name of the agreement
    virtual Recordset GetPatientData(const Ticket &ticket, PatientID patient) = 0;
    virtual void SavePatientData(const Ticket &ticket, const Recordset &data) = 0;
    virtual Recordset GetPatientGroups(const Ticket &ticket) = 0;                           // PatientGroup, Description, SortOrder
    virtual Recordset GetHealthInsuranceGroups(const Ticket &ticket) = 0;                   // HealthInsuranceGroup, Description
    virtual Recordset GetAddressPersons(const Ticket &ticket, AddressID address) = 0;       // all columns of AddressPerson
    virtual Recordset GetValidationDll(const Ticket &ticket) = 0;                           // DLL
};

using CoEDkClient = Remote<IEDkClient>;
