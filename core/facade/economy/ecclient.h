#pragma once
#include "core/facade/remote.h"

// The cash register: catalogue, sessions, payments, summations and claims. "module" is an EcModuleID. "from" and "to" are days, and the
// whole last day counts. A field that ends in "By" holds a user data id. Money is read with rows.Get<Amount>.
//
// [item]     = EcItemID, EcItemName, EcItemTypeID, EcItemTypeName, Fee, Compensation, ReplaceFee, TaxPercentage, PrimaryFunction,
//              PrimFuncPara, SecondaryFunction, SecFuncPara, SubEcItemTypeID
// [article]  = EcArticleID, Name, ShortName, EcArticleCode, Account, TaxPercentage, PayingPart
// [ecUnit]   = EcUnitID, EcUnitName, EcContractID, EcContractName, EcPriceLevelID, EcCategoryID, ExtFilterValue
// [register] = EcModuleID, EcModuleName, EcCashRegID, EcCashRegName
// [code]     = CodeSysID, CodeValue
// [main]     = TrMainID, EcModuleID, EcCashRegID, TrSessionID, Number, TrDate, CreatedBy, EcPaymentType, EcPaymentTypeID, PatientID,
//              AddressID, RelativeID, UnitID, RelativeName, ZipCode, City, District, State, CityCode, DistrictCode, StateCode,
//              InvoiceStatus1, InvoiceStatus2, Comment, SubFee, SubComp, SubTax, SubUnits; CancellationTypeID_Canceled and
//              RefundTypeID_Refunded (it undoes another), CancellationTypeID_CanceledBy and RefundTypeID_RefundedBy (another undoes it)
// [line]     = TrArticleID, EcModuleID, EcArticleID, EcUnitID, EcArticleCode, ArticleName, EcUnitName, Account, ArticleDate, Created,
//              CreatedBy, OwnedBy, UnitID, PatientID, AddressID, TrMainID, EditedArticleClaim, SubFee, SubComp, SubTax, SubUnits, DeletedBy,
//              DeletedDate, TrArticleClaimID, PatientName, CodeNumber
// [person]   = BirthDate, PhoneNumber, CareOf, Address1, Address2, PatientZipCode, PatientCity, PatientState, Country
// [newClaim] = TrArticleClaimID, Version, TrArticleID, ReimbursementLevel, Preliminary, Ackumulate, NetCompensation, ConfirmedBy, Confirmed
// [claim]    = TrArticleClaimID, TrArticleID, EcArticleID, EcArticleCode, ArticleName, Version, ReimbursementLevel, Ackumulate, SubComp,
//              SubFee, SubUnits, ClaimedComp, NetCompensation, OwnedBy, EcUnitID, EcUnitName, PatientID, ClaimedPatientID (whom the claim
//              names), PatientName, CodeNumber, StoredNumber (for the funder's file), TrDate, Number, Created, ArticleDate, Preliminary,
//              ConfirmedBy, Cancelled (also: refunded), DiagnoseCode and DiagnosisGone (only of new claims and in a basis, for the funder)
// [event]    = TrSessionID, EcCashRegID, EventDate, EventType, UserID, Amount
// [session]  = EcCashRegID, EcCashRegName, TrSessionID, Start, Stop, Diff, ClosedByID
// [sums]     = SubFee, SubTax, TrArticleCount, TrMainCount; always one row
// [rebate]   = TrRebateStatusID, PatientID, EcModuleID, EcItemID, FuncID, EcCashRegID, Data, ValidFrom, ValidTo, New, Created, CreatedBy
// [contract] = EcContractID, EcModuleID, Name, AgreementID, AgreementCode, AddressID, CurrentReimbLevel, ReimbursementLimit1,
//              ReimbursementLimit2, InitialReimbursement, AckReimbursement, ManualLevelShift, Active
// [level]    = EcContractID, CurrentReimbLevel; a row when the call changed what the agreement has used up, else none
class IEcClient {
public:
    static constexpr char remoteName[] = "IEcClient";
    virtual ~IEcClient() = default;

    // 0: TrArticleID (reserved, or none), EcModuleID, EcArticleID, EcArticleCode, ArticleName, ArticleDate, CreatedBy, Created, OwnedBy,
    //    UnitID, EcUnitID, EcUnitName, PatientID, AddressID, Account, EditedArticleClaim, DiagnoseCode, DiagnoseName
    // 1: CodeSysID, InformationLevel, CodeValue        2: EcItemID, Name, SortOrder, SubFee, SubComp, SubTax, Units, ParentEcItemID
    // 3: EcItemID, CodeSysID, CodeValue                4: EcItemID, FuncID, FuncValue
    using NewLine = std::array<Recordset, 5>;
    // What is stored together, all or nothing: a new line with its reserved id, or one that gets another payer, or none; its claim if it has
    // a contract.
    struct LineToPay {
        NewLine line;
        Recordset claim;        // [newClaim], names its line
        int contract = 0;
        int level = 0;          // of reimbursement, that the register knows its agreement to be at; 0: whichever
        QList<Recordset> freePasses;    // [rebate]; those that were entered for it. Several lines may have the same one
    };

    // Modules and registers
    virtual Recordset GetEcModules(const Ticket &ticket) = 0;                                   // EcModuleID, Name
    virtual Recordset GetEcModule(const Ticket &ticket, int module) = 0;        // EcModuleID, Name, EcItemTypeID, StatusEcItemTypeID, Settings
    virtual Recordset GetCashRegisters(const Ticket &ticket, int module) = 0;                   // EcCashRegID, Name
    virtual Recordset GetCashRegister(const Ticket &ticket, int cashReg) = 0;                   // the same
    virtual Recordset GetUnitCashRegisters(const Ticket &ticket, UnitID unit) = 0;              // [register] that the session's user may use
    virtual Recordset GetUserCashRegisters(const Ticket &ticket, AnyUserID user) = 0;           // [register], at every unit
    virtual Recordset GetCashRegisterEcUnits(const Ticket &ticket, int cashReg) = 0;            // [ecUnit]
    virtual Recordset GetModuleEcUnits(const Ticket &ticket, int module) = 0;                   // [ecUnit]
    virtual Recordset GetEcUnitOwners(const Ticket &ticket, int module) = 0;                    // EcUnitID, UserID, Name
    virtual Recordset GetEcUnitUnits(const Ticket &ticket, int module) = 0;                     // EcUnitID, UnitID, Name
    // EcPaymentTypeID, EcModuleID, Name, Type, Tag, ReportDefID, EcArticleID, SortOrder, Active
    virtual Recordset GetPaymentTypes(const Ticket &ticket, int module, bool activeOnly) = 0;
    virtual Recordset GetRefundTypes(const Ticket &ticket) = 0;                                 // TermID, TermName
    virtual Recordset GetCancellationTypes(const Ticket &ticket) = 0;                           // the same
    virtual Recordset GetPriceLevels(const Ticket &ticket, int module) = 0;                     // EcPriceLevelID, Name, CompUnitPrice, Active
    virtual Recordset GetFeeCalculationList(const Ticket &ticket, int module) = 0;              // EcFeeCalculateID
    virtual Recordset GetFeeCalculation(const Ticket &ticket, int rule) = 0;    // EcFeeCalculateID, Name, Expr, ExprVar, VAT, FeeIncludesVAT

    // Catalogue
    virtual Recordset GetArticles(const Ticket &ticket, int module) = 0;                        // [article]
    virtual Recordset GetArticlesNotExcluded(const Ticket &ticket, int cashReg) = 0;            // [article]
    virtual Recordset GetItems(const Ticket &ticket, int module) = 0;                           // [item], EcItemTag, Units, Active
    virtual Recordset GetArticleItems(const Ticket &ticket, int module) = 0;                    // EcArticleID, Type, [item]; by article and order
    // EcArticleID, EcItemID, EcItemTypeID, SortOrder, Fee, Compensation, ReplaceFee, Account, ExtFilterValue, CompLevel, Ackumulate,
    // NetCompensation; by article and order
    virtual Recordset GetArticleItemPrices(const Ticket &ticket, int module) = 0;
    virtual Recordset GetArticleCategories(const Ticket &ticket, int module) = 0;               // EcCategoryID, Name, Active
    virtual Recordset GetCashRegisterCategories(const Ticket &ticket, int cashReg) = 0;         // the same
    virtual Recordset GetCashRegisterArticleCategories(const Ticket &ticket, int cashReg) = 0;  // EcCategoryID, EcArticleID
    virtual Recordset GetStructureArticles(const Ticket &ticket, int module) = 0;               // EcStructureArticleID, Name
    virtual Recordset GetStructureArticleLines(const Ticket &ticket, int module) = 0;   // EcStructureArticleID, EcArticleID, PayingPart, SortOrder
    virtual Recordset GetStructureArticleCategories(const Ticket &ticket, int module) = 0;      // EcStructureArticleID, EcCategoryID
    // Name, ShortName, EcArticleCode, EcModuleID, TaxPercentage, Account; EcItemID, SortOrder
    virtual std::array<Recordset, 2> NewArticle(const Ticket &ticket) = 0;
    virtual std::array<Recordset, 2> GetArticle(const Ticket &ticket, int article) = 0;         // the same, with the EcArticleID
    virtual int SaveArticle(const Ticket &ticket, const Recordset &article, const Recordset &items) = 0;
    virtual void AddArticleToCategory(const Ticket &ticket, int article, int category, int sortOrder) = 0;

    // Codes for the bookkeeping
    // EcModuleID, CodeSysID, EcCashRegCode, EcPaymentTypeCode, EcArticleCode, EcOwnerCode, EcUnitCode, EcZRKUnitCode
    virtual Recordset GetCashRegisterCodes(const Ticket &ticket, int module) = 0;
    virtual Recordset GetCashRegisterCodeValues(const Ticket &ticket, int cashReg) = 0;         // [code]
    virtual Recordset GetPaymentTypeCodeValues(const Ticket &ticket, int paymentType) = 0;
    virtual Recordset GetArticleCodeValues(const Ticket &ticket, int article) = 0;
    virtual Recordset GetEcUnitCodeValues(const Ticket &ticket, int ecUnit, int module) = 0;
    virtual Recordset GetOwnerCodeValues(const Ticket &ticket, AnyUserID owner, int module) = 0;
    virtual Recordset GetUnitCodeValues(const Ticket &ticket, UnitID unit, int module) = 0;
    virtual Recordset GetItemCodes(const Ticket &ticket, int module) = 0;                       // EcItemID, [code]; by item

    // The patient
    virtual Recordset GetPatient(const Ticket &ticket, PatientID patient) = 0;  // PatientID, Name, CodeNumberType, CodeNumber, BirthDate, PhoneNumber
    // RelativeID, Name, Address1, Address2, ZipCode, City, State, Country, CareOf, PhoneNumber
    virtual Recordset GetPatientRelatives(const Ticket &ticket, PatientID patient) = 0;
    virtual Recordset GetPatientEcCodes(const Ticket &ticket, int module, PatientID patient) = 0;       // Code, TermName, Alert
    virtual Recordset NewPatientPayingParty(const Ticket &ticket) = 0;                          // PatientID, AddressID, RelativeID
    virtual Recordset GetPatientPayingParty(const Ticket &ticket, PatientID patient) = 0;
    virtual void SavePatientPayingParty(const Ticket &ticket, const Recordset &party) = 0;      // a new, changed or deleted row
    virtual Recordset GetRebateStatus(const Ticket &ticket, int module, PatientID patient) = 0;         // [rebate]; no patient: no rows
    // [rebate], EcItemName, CreatedByName; those that have not ended
    virtual Recordset GetPatientFeeCategories(const Ticket &ticket, PatientID patient, int module) = 0;
    virtual void SaveRebateStatus(const Ticket &ticket, const Recordset &rebates) = 0;

    // Sessions. SaveSession itself writes the events 1, 2 and 101 of a new one; event 6 gets the cash total of its moment and closes the
    // session. Those three events and the Stop are passed over when they are sent afterwards.
    virtual std::tuple<DateTime, int> GetOpenSession(const Ticket &ticket, int cashReg) = 0;    // Start, TrSessionID or 0
    virtual int GetLastSessionID(const Ticket &ticket, int cashReg) = 0;                        // the last closed one, or 0
    virtual Recordset GetNewSession(const Ticket &ticket) = 0;                                  // Start, EcCashRegID
    virtual Recordset GetSession(const Ticket &ticket, int session) = 0;                        // TrSessionID, EcCashRegID, Start, Stop
    virtual int SaveSession(const Ticket &ticket, const Recordset &session) = 0;
    virtual Recordset GetSessionsFrom(const Ticket &ticket, int module, DateTime from) = 0;     // [session]
    virtual Recordset GetNewSessionEvents(const Ticket &ticket) = 0;                            // [event]
    virtual Recordset GetSessionEvents(const Ticket &ticket, int session) = 0;
    virtual Recordset GetCashRegisterEvents(const Ticket &ticket, int cashReg, DateTime from) = 0;
    virtual void SaveSessionEvents(const Ticket &ticket, const Recordset &events) = 0;          // the appended ones
    // [sums]. Kind 0, no user and an empty list stand for all.
    virtual Recordset GetSessionArticleSums(const Ticket &ticket, int session, int paymentKind, AnyUserID user, const QList<int> &articles) = 0;
    virtual Recordset GetPeriodArticleSums(const Ticket &ticket, DateTime from, DateTime to, int paymentKind, AnyUserID user, const QList<int> &articles) = 0;
    // ccSameSession, ccInOtherSession, ccByOtherSession, rCount, rSubFee, rSubTax; the refunded sums are positive
    virtual Recordset GetSessionCorrectionTotals(const Ticket &ticket, int session) = 0;
    virtual Recordset GetSessionNumberRange(const Ticket &ticket, int session) = 0;     // MinTrDate, MaxTrDate, MinNumber, MaxNumber; or no row

    // Article lines
    virtual NewLine NewTrArticle(const Ticket &ticket) = 0;
    // The id for a new line. A line that is sent again with the same id, because an answer was lost, is not stored twice.
    virtual int ReserveTrArticle(const Ticket &ticket) = 0;
    virtual int SaveNewTrArticle(const Ticket &ticket, const NewLine &line) = 0;
    virtual void SaveTrArticles(const Ticket &ticket, const QList<LineToPay> &lines) = 0;       // they wait for a later payment
    virtual Recordset GetTrArticle(const Ticket &ticket, int line) = 0;                         // [line]
    virtual int SaveTrArticle(const Ticket &ticket, const Recordset &line) = 0;                 // date and payer; answers the number of rows
    // EcItemID, EcItemTypeID, EcItemTypeName, Name, SubFee, SubComp, SubTax, Units, SortOrder, ParentEcItemID, IsStatus
    virtual Recordset GetTrArticleItems(const Ticket &ticket, int line) = 0;
    virtual Recordset GetTrArticleItemFuncs(const Ticket &ticket, int line) = 0;                // EcItemID, FuncID, FuncValue
    virtual Recordset GetTrArticleCodeValues(const Ticket &ticket, int line) = 0;               // InformationLevel, [code]; level 1 from its payment
    virtual Recordset GetTrArticleItemCodeValues(const Ticket &ticket, int line, int item) = 0;         // [code]
    virtual Recordset GetTrArticleItemCodes(const Ticket &ticket, int line) = 0;                // EcItemID, CodeValue
    virtual Recordset GetPendingArticles(const Ticket &ticket, int module, PatientID patient) = 0;      // [line], OwnedByName, OwnedByInit
    virtual Recordset GetPatientsWithPendingArticles(const Ticket &ticket, int module) = 0;     // PatientID, CodeNumber, Name, ArticleCount
    // TrArticleID, ArticleDate, CreatedBy, SubFee, EcArticleCode, ArticleName, CodeNumber, Name, DeletedBy; deleted ones too
    virtual Recordset GetCompanyPendingArticles(const Ticket &ticket, int module, AddressID company) = 0;
    virtual Recordset NewTrArticleDeletion(const Ticket &ticket) = 0;                           // TrArticleID, DeletedBy, DeletedDate
    virtual void SaveTrArticleDeletion(const Ticket &ticket, const Recordset &deletions) = 0;

    // Payments, refunds and cancellations
    // head: EcModuleID, EcCashRegID, TrDate, CreatedBy, State, City, District, StateCode, CityCode, DistrictCode, ZipCode, PatientID,
    // AddressID, UnitID, EcPaymentType, EcPaymentTypeID, InvoiceStatus1, InvoiceStatus2, TrSessionID, Comment;
    // lines: TrArticleID; relative: RelativeID, Name; codes: CodeSysID, InformationLevel, CodeValue
    virtual std::array<Recordset, 4> GetNewTransaction(const Ticket &ticket) = 0;
    virtual int SavePayment(const Ticket &ticket, const Recordset &head, const Recordset &lines, const Recordset &relative,
                            const Recordset &codes, const QList<LineToPay> &unsaved) = 0;
    virtual int SaveRefund(const Ticket &ticket, const Recordset &head, const Recordset &lines, int payment, TermID refundType,
                           const QList<LineToPay> &unsaved) = 0;
    // [level], TrMainID. The kind of payment and the negated lines are taken from the cancelled one.
    virtual std::tuple<Recordset, int> SaveCancellation(const Ticket &ticket, const Recordset &head, int payment, TermID cancellationType) = 0;
    virtual Recordset GetNewInvoiceEvent(const Ticket &ticket) = 0;     // TrMainID, Created, CreatedBy, EventType, EventDate, InvoiceStatus, Amount
    virtual int SaveInvoiceEvent(const Ticket &ticket, const Recordset &events) = 0;
    virtual Recordset GetTransaction(const Ticket &ticket, int payment) = 0;                    // [main]
    virtual Recordset GetTransactionNumber(const Ticket &ticket, int payment) = 0;              // Number
    virtual Recordset GetTransactionArticles(const Ticket &ticket, int payment) = 0;            // [line]
    virtual Recordset GetRefund(const Ticket &ticket, int payment) = 0;                 // OrgTrMainID, RefundTypeID; no row for other kinds
    virtual Recordset GetCancellation(const Ticket &ticket, int payment) = 0;           // OrgTrMainID, CancellationTypeID; the same
    virtual Recordset GetPatientPayments(const Ticket &ticket, int module, PatientID patient) = 0;      // [main]
    // TrMainID, ArticleName, ArticleDate, AddressID (only on a company's invoice), SubFee; without the lines of cancellations
    virtual Recordset GetPatientPaymentArticles(const Ticket &ticket, int module, PatientID patient) = 0;
    virtual Recordset GetCompanyInvoices(const Ticket &ticket, int module, AddressID company, DateTime from, DateTime to) = 0;      // [main]
    // [main], [person], TrDateFloor, CreatedByName, Initial, AddressName, PatientName, CodeNumber, CashRegName;
    // [line] without module, claim, diagnosis and deletion, [person], StatusItemName. With a session: only that one, whatever the days.
    virtual std::array<Recordset, 2> GetTransactionList(const Ticket &ticket, int module, DateTime from, DateTime to, int session) = 0;

    // Summations
    virtual Recordset GetSummationTypes(const Ticket &ticket, int module) = 0;          // EcSummationTypeID, Name, Description, Mode, Active
    virtual Recordset GetUnsummedSessions(const Ticket &ticket, int module, int type) = 0;      // [session]
    // Of these sessions, which the user has seen, those that are in none yet. 0 when there was nothing to sum
    virtual int CreateModuleSummation(const Ticket &ticket, int module, DateTime to, int type, const QList<int> &sessions) = 0;
    virtual int CreateCashRegisterSummation(const Ticket &ticket, int cashReg, DateTime to, int type, const QList<int> &sessions) = 0;
    // TrSummationID, EcModuleID, EcSummationTypeID, EcCashRegID, ToDate, Created, CreatedBy, Comment
    virtual Recordset GetSummations(const Ticket &ticket, int module, DateTime from, int type) = 0;
    virtual Recordset GetSummation(const Ticket &ticket, int summation) = 0;                    // the same
    virtual Recordset GetSummationSessions(const Ticket &ticket, int summation) = 0;            // [session]
    virtual Recordset GetSummationPaymentTotals(const Ticket &ticket, int summation) = 0;       // EcPaymentType, SubFee, SubTax
    virtual Recordset GetSummationRefundTotals(const Ticket &ticket, int summation) = 0;        // cCount, rSubFee, rSubTax
    virtual Recordset GetSummationCashEvents(const Ticket &ticket, int summation) = 0;          // EventType, Amount
    // TrSessionID of the register's last session in an earlier summation of this type
    virtual Recordset GetSummationOpeningSession(const Ticket &ticket, int cashReg, int summation, int type) = 0;
    virtual Recordset GetFileExports(const Ticket &ticket, int module) = 0;                     // EcFileExportID, PluginReportID
    virtual int SaveExportFile(const Ticket &ticket, int fileExport, int summation, const QString &description, const QString &text) = 0;
    virtual Recordset GetSummationExportLogs(const Ticket &ticket, int summation) = 0;          // TrFileExportLogID, Description
    virtual Recordset GetExportLog(const Ticket &ticket, int log) = 0;                          // Description, Created, CreatedBy, ExportFile

    // Agreements and claims
    virtual Recordset GetEcContracts(const Ticket &ticket, int module, bool activeOnly) = 0;    // [contract]; what has ended is still claimed
    virtual Recordset GetEcContract(const Ticket &ticket, int contract) = 0;
    virtual Recordset GetModuleEcContractsByAddress(const Ticket &ticket, int module, AddressID address) = 0;
    virtual Recordset GetContractEcUnits(const Ticket &ticket, int contract) = 0;               // EcUnitID
    virtual std::tuple<NewLine, Recordset> NewTrArticleWithClaim(const Ticket &ticket) = 0;     // and [newClaim]
    // TrArticleID, TrArticleClaimID, [level]. With the id of a claim: its new version, and the claim names the one that it corrects.
    virtual std::tuple<int, int, Recordset> SaveNewTrArticleWithClaim(const Ticket &ticket, const NewLine &line, const Recordset &claim, int contract, int claimID) = 0;
    // TrArticleClaimID, [level]; for a line that is stored already
    virtual std::tuple<int, Recordset> SaveTrArticleClaim(const Ticket &ticket, const Recordset &claim, int contract, int line, int claimID) = 0;
    virtual Recordset GetTrArticleClaimHead(const Ticket &ticket, int claim) = 0;               // TrArticleClaimID, LastVersion, EcContractID
    virtual Recordset GetTrArticleClaim(const Ticket &ticket, int claim, int version) = 0;      // [newClaim]; 0, 0: no rows
    // [claim], EcModuleID, OriginalTrArticleID, CreatedBy, Confirmed
    virtual Recordset GetTrArticleClaimVersion(const Ticket &ticket, int claim, int version) = 0;
    virtual Recordset GetTrArticleClaimVersions(const Ticket &ticket, int claim) = 0;           // TrArticleClaimID, Version, CreatedBy, Created
    virtual Recordset GetTrArticleClaims(const Ticket &ticket, int contract, DateTime from, DateTime to) = 0;       // [claim]
    virtual Recordset GetNewTrArticleClaims(const Ticket &ticket, int contract, DateTime to) = 0;       // [claim]; in no basis yet
    virtual Recordset GetUnconfirmedTrArticleClaims(const Ticket &ticket, int contract, DateTime to) = 0;           // [newClaim]
    virtual void SaveTrArticleClaimConfirmation(const Ticket &ticket, const Recordset &claims) = 0;
    // [newClaim], PatientID, ArticleDate, EcArticleCode, ArticleName, EcContractName, EcModuleName, DiagnoseCode, DiagnoseName, DiagnosisGone (only to himself);
    // those of that care provider that stand in no basis
    virtual Recordset GetPatientTrArticleClaims(const Ticket &ticket, AnyUserID owner, PatientID patient) = 0;
    // TrArticleID, DiagnoseCode, DiagnoseName; erNoReadAccess for a diagnosis that is another care provider's
    virtual Recordset GetTrArticleForDiagnosis(const Ticket &ticket, int line) = 0;
    virtual void SaveTrArticleDiagnosis(const Ticket &ticket, const Recordset &rows, bool confirm) = 0;     // changed rows of either of the two
    // Of the claims of these lines, which the user has seen, the confirmed ones that are in none yet. 0 when there was nothing to claim
    virtual int CreateTrClaimBasis(const Ticket &ticket, int contract, DateTime to, const QList<int> &lines) = 0;
    virtual Recordset GetTrClaimBasis(const Ticket &ticket, int basis) = 0;     // TrClaimBasisID, EcContractID, ToDate, Created, CreatedBy, Comment
    // TrClaimBasisID, Created, Name (the agreement's), CreatedBy, Comment
    virtual Recordset GetTrClaimBases(const Ticket &ticket, int module, DateTime from) = 0;
    virtual Recordset GetTrClaimBasisClaims(const Ticket &ticket, int basis) = 0;               // [claim]

    // For the reports: the articles that were sold, their items, and the types of those in their order
    virtual Recordset GetSessionArticles(const Ticket &ticket, int session) = 0;                // EcArticleID, Name
    virtual Recordset GetSessionArticleItems(const Ticket &ticket, int session) = 0;            // EcItemTypeID, EcItemID, Name, EcArticleID
    virtual Recordset GetSessionItemTypes(const Ticket &ticket, int session) = 0;               // EcItemTypeID, Name, Type
    virtual Recordset GetPeriodArticles(const Ticket &ticket, int module, DateTime from, DateTime to) = 0;      // the same three
    virtual Recordset GetPeriodArticleItems(const Ticket &ticket, int module, DateTime from, DateTime to) = 0;
    virtual Recordset GetPeriodItemTypes(const Ticket &ticket, int module, DateTime from, DateTime to) = 0;
    virtual Recordset GetInvoiceArticles(const Ticket &ticket, int payment) = 0;                // TrArticleID
    virtual Recordset GetCompaniesWithInvoices(const Ticket &ticket, int module, DateTime from, DateTime to) = 0;       // Name, AddressID
    virtual Recordset GetCompaniesWithPendingArticles(const Ticket &ticket, int module, DateTime to) = 0;
};

using CoEcClient = Remote<IEcClient>;
