#include "server/server.h"

// None of these may become a record class: a copy of the casebook would take payments and claims to other clinics.
namespace {
constexpr TableColumn moduleID = Ref(Int("EcModuleID"), "EcModule");
constexpr TableColumn cashRegID = Ref(Int("EcCashRegID"), "EcCashReg");
constexpr TableColumn ecUnitID = Ref(Int("EcUnitID"), "EcUnit");
constexpr TableColumn itemID = Ref(Int("EcItemID"), "EcItem");
constexpr TableColumn articleID = Ref(Int("EcArticleID"), "EcArticle");
constexpr TableColumn categoryID = Ref(Int("EcCategoryID"), "EcCategory");
constexpr TableColumn structureID = Ref(Int("EcStructureArticleID"), "EcStructureArticle");
constexpr TableColumn contractID = Ref(Int("EcContractID"), "EcContract");
constexpr TableColumn summationTypeID = Ref(Int("EcSummationTypeID"), "EcSummationType");
constexpr TableColumn sessionID = Ref(Int("TrSessionID"), "TrSession");
constexpr TableColumn mainID = Ref(Int("TrMainID"), "TrMain");
constexpr TableColumn lineID = Ref(Int("TrArticleID"), "TrArticle");
constexpr TableColumn summationID = Ref(Int("TrSummationID"), "TrSummation");
constexpr TableColumn patientID = Ref(Int("PatientID"), "Patient");
constexpr TableColumn addressID = Ref(OrNull(Int("AddressID")), "Address");
constexpr TableColumn userID = Ref(Int("UserID"), "UserAccount");
constexpr TableColumn unitID = Ref(Int("UnitID"), "Unit");
constexpr TableColumn codeSysID = Ref(Int("CodeSysID"), "Term");
constexpr TableColumn relativeID = OrNull(Int("RelativeID"));      // no Ref: relatives can be deleted
constexpr TableColumn name = Text("Name", 50), codeValue = Text("CodeValue", 50), active = Bool("Active"), sortOrder = Int("SortOrder");
constexpr TableColumn created = Time("Created"), createdBy = Int("CreatedBy");

constexpr Table catalogue[] = {
    {"EcModule", {Key(Int("EcModuleID"), 100), name, OrNull(Int("EcItemTypeID")), OrNull(Int("StatusEcItemTypeID")), Memo("Settings"), Int("LastNumber")}},
    {"EcContract",
     {Key(Int("EcContractID")), moduleID, name, Int("AgreementID"), Text("AgreementCode", 10), addressID, Int("CurrentReimbLevel"),
      Money("ReimbursementLimit1"), Money("ReimbursementLimit2"), Money("InitialReimbursement"), Money("AckReimbursement"), Bool("ManualLevelShift"),
      active}},
    {"EcPriceLevel", {Key(Int("EcPriceLevelID")), moduleID, name, Money("CompUnitPrice"), active}},
    {"EcCategory", {Key(Int("EcCategoryID")), moduleID, name, active}},
    {"EcUnit",
     {Key(Int("EcUnitID")), moduleID, Text("EcUnitName", 50), OrNull(contractID), Ref(OrNull(Int("EcPriceLevelID")), "EcPriceLevel"),
      OrNull(categoryID), Text("ExtFilterValue", 10)}},
    {"EcUnitOwner", {Key(ecUnitID), Key(userID)}},
    {"EcUnitUnit", {Key(ecUnitID), Key(unitID)}},
    {"EcCashReg", {Key(Int("EcCashRegID")), moduleID, name}},
    {"EcCashRegUnit", {Key(cashRegID), Key(unitID)}},
    {"EcCashRegUser", {Key(cashRegID), Key(userID)}},
    {"EcCashRegEcUnit", {Key(cashRegID), Key(ecUnitID)}},
    {"EcCashRegCategory", {Key(cashRegID), Key(categoryID)}},
    {"EcItemType", {Key(Int("EcItemTypeID")), moduleID, name, OrNull(Int("Type")), sortOrder, active}},
    {"EcItem",
     {Key(Int("EcItemID")), Ref(Int("EcItemTypeID"), "EcItemType"), Text("EcItemName", 50), Text("EcItemTag", 20), Money("Fee"), Money("Compensation"),
      Real("Units"), Real("TaxPercentage"), Bool("ReplaceFee"), Int("PrimaryFunction"), Int("SecondaryFunction"), Text("PrimFuncPara", 250),
      Text("SecFuncPara", 250), Ref(OrNull(Int("SubEcItemTypeID")), "EcItemType"), Text("ExtFilterValue", 10), OrNull(Int("CompLevel")),
      Bool("Ackumulate"), Bool("NetCompensation"), active}},
    {"EcArticle",
     {Key(Int("EcArticleID")), moduleID, name, Text("ShortName", 10), Text("EcArticleCode", 15), Text("Account", 10), Real("TaxPercentage"),
      Int("PayingPart"), active}},
    {"EcArticleItem", {Key(articleID), Key(itemID), sortOrder}},
    {"EcCashRegExclusion", {Key(cashRegID), Key(articleID)}},
    {"EcArticleCategory", {Key(categoryID), Key(articleID), sortOrder}},
    {"EcStructureArticle", {Key(Int("EcStructureArticleID")), moduleID, name}},
    {"EcStructureArticleLine", {Key(structureID), Key(sortOrder), articleID, Int("PayingPart")}},
    {"EcStructureArticleCategory", {Key(categoryID), Key(structureID)}},
    {"EcPaymentType",
     {Key(Int("EcPaymentTypeID")), moduleID, name, Int("Type"), Text("Tag", 20), Ref(OrNull(Int("ReportDefID")), "ReportDef"), OrNull(articleID),
      sortOrder, active}},
    {"EcFeeCalculate", {Key(Int("EcFeeCalculateID")), moduleID, name, Memo("Expr"), Memo("ExprVar"), Real("VAT"), Bool("FeeIncludesVAT")}},
    {"EcCodeRule",
     {Key(moduleID), Key(codeSysID), Text("EcCashRegCode", 3), Text("EcPaymentTypeCode", 3), Text("EcArticleCode", 3), Text("EcOwnerCode", 3),
      Text("EcUnitCode", 3), Text("EcZRKUnitCode", 3)}},
    // Of a register (R), payment type (T), article (A), item (I) or cash-register unit (E).
    {"EcCode", {Key(Text("OwnerKind", 1)), Key(Int("OwnerID")), Key(codeSysID), codeValue}},
    {"EcPatientCode", {Key(moduleID), Key(Ref(Int("TermID"), "Term")), Bool("Alert")}},
    {"EcSummationType", {Key(Int("EcSummationTypeID")), moduleID, name, Text("Description", 100), Int("Mode"), active}},
    {"EcFileExport", {Key(Int("EcFileExportID")), moduleID, Guid("PluginReportID")}},
};

constexpr Table registered[] = {
    {"TrSession", {Key(Int("TrSessionID")), cashRegID, Time("Start"), Time("Stop")}, {"EcCashRegID, Stop"}, true},
    {"TrSessionEvent", {Key(Int("TrSessionEventID")), sessionID, cashRegID, Time("EventDate"), Int("EventType"), userID, Money("Amount")},
     {"TrSessionID", "EcCashRegID, EventDate"}},
    {"TrMain",
     {Key(Int("TrMainID")), moduleID, cashRegID, sessionID, Int("Number"), Time("TrDate"), createdBy, Int("EcPaymentType"),
      Ref(OrNull(Int("EcPaymentTypeID")), "EcPaymentType"), OrNull(patientID), addressID, relativeID, OrNull(unitID), Text("RelativeName", 250),
      Text("ZipCode", 10), Text("City", 50), Text("District", 50), Text("State", 50), Text("CityCode", 20), Text("DistrictCode", 20),
      Text("StateCode", 20), Text("InvoiceStatus1", 1), Text("InvoiceStatus2", 1), Memo("Comment"), Money("SubFee"), Money("SubComp"), Money("SubTax"),
      Real("SubUnits"), Ref(OrNull(Int("OrgTrMainID")), "TrMain"), Ref(OrNull(Int("RefundTypeID")), "Term"),
      Ref(OrNull(Int("CancellationTypeID")), "Term")},
     {"TrSessionID", "PatientID, EcModuleID", "AddressID, EcModuleID, TrDate", "EcModuleID, TrDate", "unique OrgTrMainID WHERE OrgTrMainID IS NOT NULL"}},
    {"TrMainCode", {Key(mainID), Key(Int("InformationLevel")), Key(codeSysID), codeValue}},
    {"TrInvoiceEvent",
     {Key(Int("TrInvoiceEventID")), mainID, created, createdBy, Text("EventType", 1), Text("InvoiceStatus", 1), Time("EventDate"), Money("Amount")},
     {"TrMainID"}},
    {"TrArticle",
     {Key(Int("TrArticleID")), moduleID, articleID, Int("EcUnitID"), Text("EcArticleCode", 15), Text("ArticleName", 50), Text("EcUnitName", 50),
      Text("Account", 10), Day("ArticleDate"), created, createdBy, OrNull(Int("OwnedBy")), OrNull(unitID), OrNull(patientID), addressID, OrNull(mainID),
      Bool("EditedArticleClaim"), Text("DiagnoseCode", 10), Text("DiagnoseName", 500), Money("SubFee"), Money("SubComp"), Money("SubTax"),
      Real("SubUnits"), OrNull(Int("DeletedBy")), Time("DeletedDate")},
     {"TrMainID, EcArticleID", "PatientID, TrMainID", "AddressID, TrMainID", "EcArticleID, TrMainID"}},
    {"TrArticleCode", {Key(lineID), Key(Int("InformationLevel")), Key(codeSysID), codeValue}},
    {"TrArticleItemCode", {Key(lineID), Key(itemID), Key(codeSysID), codeValue}},
    {"TrArticleItem",
     {Key(lineID), Key(sortOrder), itemID, OrNull(Int("ParentEcItemID")), name, Money("SubFee"), Money("SubComp"), Money("SubTax"), Real("Units")}},
    {"TrArticleItemFunc", {Key(lineID), Key(itemID), Key(Int("FuncID")), Text("FuncValue", 250)}},
    {"TrClaimBasis", {Key(Int("TrClaimBasisID")), contractID, Day("ToDate"), created, createdBy, Memo("Comment")}},
    {"TrArticleClaim", {Key(Int("TrArticleClaimID")), contractID, Int("LastVersion")}, {}, true},
    // TrClaimBasisID: the basis that claimed it. CancelClaimBasisID: the one that told of its cancellation. ClaimedPatientID: the registration
    // that the funder was told; empty in bases of earlier versions of the program, which told that of the line.
    {"TrArticleClaimVersion",
     {Key(Ref(Int("TrArticleClaimID"), "TrArticleClaim")), Key(Int("Version")), lineID, created, createdBy, Int("ReimbursementLevel"), Bool("Ackumulate"),
      Bool("NetCompensation"), Bool("Preliminary"), Time("Confirmed"), OrNull(Int("ConfirmedBy")), Ref(OrNull(Int("TrClaimBasisID")), "TrClaimBasis"),
      Ref(OrNull(Int("CancelClaimBasisID")), "TrClaimBasis"), Ref(OrNull(Int("ClaimedPatientID")), "Patient")},
     {"unique TrArticleID", "TrClaimBasisID", "CancelClaimBasisID WHERE CancelClaimBasisID IS NOT NULL"}},
    {"TrSummation", {Key(Int("TrSummationID")), moduleID, summationTypeID, OrNull(cashRegID), Day("ToDate"), created, createdBy, Memo("Comment")}},
    {"TrSummationSession", {Key(summationTypeID), Key(sessionID), summationID}, {"TrSummationID"}},
    {"TrFileExportLog",
     {Key(Int("TrFileExportLogID")), Ref(Int("EcFileExportID"), "EcFileExport"), summationID, Text("Description", 100), Memo("ExportFile"), created,
      createdBy},
     {"TrSummationID"}},
    {"TrRebateStatus",
     {Key(Int("TrRebateStatusID")), patientID, moduleID, itemID, Int("FuncID"), OrNull(cashRegID), Text("Data", 50), Day("ValidFrom"), Day("ValidTo"),
      Bool("New"), created, createdBy},
     {"PatientID"}},
    {"PatientPayingParty", {Key(patientID), addressID, relativeID}},
};
}

void AddEconomyTables(Server &server)
{
    server.Add(catalogue).Add(registered);
}
