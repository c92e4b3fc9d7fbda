#include "modules/economy/session/trarticle.h"
#include "core/base/guarded.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "core/session/together.h"
#include "modules/economy/session/ecprint.h"

QString GetSelectedItemDisplayName(const TSelectedItem &item)
{
    return item.primaryFunction == ifFreeFeeAndText && !item.extraText.trimmed().isEmpty() ? '"' + item.extraText + '"' : item.ecItemName;
}

bool CopiesCodes(Recordset codeDefinitions, const char *column)
{
    if (!codeDefinitions.IsOpen())
        return false;
    for (codeDefinitions.First(); !codeDefinitions.Eof(); codeDefinitions.Next())
        if (const QString rule = codeDefinitions.Text(column); !rule.isEmpty() && QString("M:O").contains(rule))
            return true;
    return false;
}

void AppendCodes(Recordset &codes, Recordset values, EcInformationLevel level)
{
    for (; !values.Eof(); values.Next()) {
        codes.Append();
        CopyFieldValues(codes, values, {"CodeSysID", "CodeValue"});
        codes.Set("InformationLevel", int(level));
        codes.Post();
    }
}

void DeleteStoredArticles(const QList<int> &trArticleIDs)
{
    for (const int id : trArticleIDs) {
        Recordset rows = Ask(&IEcClient::NewTrArticleDeletion);
        rows.Append();
        rows.Set("TrArticleID", id);
        rows.Set("DeletedBy", FrameData()->user.userDataID);
        rows.Set("DeletedDate", Now());
        rows.Post();
        Ask(&IEcClient::SaveTrArticleDeletion, rows);
    }
}

TTrArticle TTrArticle::CreateStored(int trArticleID, int payingPart)
{
    TTrArticle line;
    line.payingPart = payingPart;
    line.LoadFromRow(Ask(&IEcClient::GetTrArticle, trArticleID));
    return line;
}

void TTrArticle::LoadFromRow(const Recordset &row)
{
    stored = true;
    trArticleID = row.Int("TrArticleID");
    trArticleClaimID = row.Int("TrArticleClaimID");
    trMainID = row.Int("TrMainID");
    ecModuleID = row.Int("EcModuleID");
    ecArticleID = row.Int("EcArticleID");
    ecUnitID = row.Int("EcUnitID");
    articleName = row.Text("ArticleName");
    ecArticleCode = row.Text("EcArticleCode");
    ecUnitName = row.Text("EcUnitName");
    account = row.Text("Account");
    createdBy = row.Get<UserDataID>("CreatedBy");
    ownedBy = row.Get<UserDataID>("OwnedBy");
    unitID = row.Get<UnitID>("UnitID");
    patientID = row.Get<PatientID>("PatientID");
    addressID = row.Get<AddressID>("AddressID");
    created = row.Date("Created");
    articleDate = row.Date("ArticleDate");

    fee = row.Get<Amount>("SubFee");
    compensation = row.Get<Amount>("SubComp");
    tax = row.Get<Amount>("SubTax");
    units = row.Double("SubUnits");

    itemData = Ask(&IEcClient::GetTrArticleItems, trArticleID);
    for (Recordset items = itemData; !items.Eof(); items.Next())
        if (items.Bool("IsStatus")) {
            status = items.Text("Name");
            statusType = items.Text("EcItemTypeName");
        }
    if (addressID && patientID) {
        const Recordset patient = Ask(&IEcClient::GetPatient, patientID);
        patientInfo = FormatCodeNumber(patient.Text("CodeNumber"), patient.Text("CodeNumberType"), patient.Date("BirthDate")) + ' ' + patient.Text("Name");
    }
}

// Each main item, with its sub-items behind it.
TArrSelectedItem TTrArticle::AllItems() const
{
    TArrSelectedItem all;
    for (const TSelectedItem &item : mainItems) {
        all << item;
        std::ranges::copy_if(subItems, std::back_inserter(all), [&](const TSelectedItem &sub) { return sub.parentEcItemID == item.ecItemID; });
    }
    return all;
}

void TTrArticle::SetItems(const TArrSelectedItem &main, const TArrSelectedItem &sub)
{
    mainItems = main;
    subItems = sub;
    fee = compensation = tax = {};
    units = 0;
    for (const TSelectedItem &item : AllItems()) {
        fee += item.fee;
        compensation += item.compensation;
        tax += GetVatPart(item.fee, taxPercentage);
        units += item.units;
    }
    tax = tax.Rounded(2);       // as the server gives it for a stored line
}

void TTrArticle::SetCodeFlags(const Recordset &codeDefinitions)
{
    useArticleCodes_ = CopiesCodes(codeDefinitions, "EcArticleCode");
    useOwnerCodes_ = CopiesCodes(codeDefinitions, "EcOwnerCode");
    useEcUnitCodes_ = CopiesCodes(codeDefinitions, "EcUnitCode");
    useUnitCodes_ = CopiesCodes(codeDefinitions, "EcZRKUnitCode");
}

void TTrArticle::WriteArticle(Recordset &rows, PatientID patient, AddressID address) const
{
    rows.Append();
    rows.Set("EcModuleID", ecModuleID);
    rows.Set("EcArticleID", ecArticleID);
    rows.Set("EcArticleCode", ecArticleCode);
    rows.Set("ArticleName", articleName);
    rows.Set("ArticleDate", articleDate);
    rows.Set("CreatedBy", createdBy);
    rows.Set("Created", created);
    rows.Set("EcUnitID", ecUnitID);
    rows.Set("EcUnitName", ecUnitName);
    SetIfAny(rows, "OwnedBy", ownedBy.value);
    SetIfAny(rows, "UnitID", unitID.value);
    SetIfAny(rows, "PatientID", patient.value);
    SetIfAny(rows, "AddressID", address.value);
    SetFieldAsString(rows, "Account", account.trimmed(), true);
}

void TTrArticle::WriteCodes(Recordset &rows) const
{
    if (useOwnerCodes_ && ownedBy)
        AppendCodes(rows, Ask(&IEcClient::GetOwnerCodeValues, FrameData()->GetUser(ownedBy).userID, ecModuleID), ilOwner);
    if (useEcUnitCodes_)
        AppendCodes(rows, Ask(&IEcClient::GetEcUnitCodeValues, ecUnitID, ecModuleID), ilEcUnit);
    if (useArticleCodes_)
        AppendCodes(rows, Ask(&IEcClient::GetArticleCodeValues, ecArticleID), ilArticle);
    if (useUnitCodes_)
        AppendCodes(rows, Ask(&IEcClient::GetUnitCodeValues, unitID, ecModuleID), ilUnit);
}

void TTrArticle::WriteItems(Recordset &items, Recordset &codes, Recordset &functions) const
{
    int sortOrder = 0;
    for (const TSelectedItem &item : AllItems()) {
        items.Append();
        items.Set("EcItemID", item.ecItemID);
        items.Set("Name", GetSelectedItemDisplayName(item).left(nameSize));
        items.Set("SortOrder", ++sortOrder);
        items.Set("SubFee", item.fee);
        items.Set("SubComp", item.compensation);
        items.Set("SubTax", GetVatPart(item.fee, taxPercentage));
        items.Set("Units", item.units);
        SetIfAny(items, "ParentEcItemID", item.parentEcItemID);
        items.Post();

        // A sub-item may stand under several items; its codes are stored once.
        if (Recordset source = itemCodeSource; source.IsOpen() && !codes.Locate("EcItemID", item.ecItemID) && source.Locate("EcItemID", item.ecItemID))
            for (; !source.Eof() && source.Int("EcItemID") == item.ecItemID; source.Next()) {
                codes.Append();
                CopyFieldValues(codes, source, {"EcItemID", "CodeSysID", "CodeValue"});
                codes.Post();
            }
    }
    for (const TSelectedItem &item : mainItems)
        for (const auto &[function, value] : {std::pair(item.primaryFunction, item.extraText), std::pair(item.secondaryFunction, item.secExtraText)})
            if (function > 0 && !value.trimmed().isEmpty()) {
                functions.Append();
                functions.Set("EcItemID", item.ecItemID);
                functions.Set("FuncID", function);
                functions.Set("FuncValue", value);
                functions.Post();
            }
}

void TTrArticle::WriteClaim(Recordset &rows) const
{
    rows.Append();
    SetIfAny(rows, "TrArticleID", trArticleID);
    SetIfAny(rows, "Version", claimVersion);
    rows.Set("ReimbursementLevel", reimbursementLevel);
    rows.Set("Preliminary", preliminary);
    rows.Set("Ackumulate", ackumulate);
    rows.Set("NetCompensation", netCompensation);
    if (!preliminary) {
        rows.Set("ConfirmedBy", FrameData()->user.userDataID);
        rows.Set("Confirmed", Now());
    }
    rows.Post();
}

IEcClient::LineToPay TTrArticle::Unsaved(PatientID patient, AddressID address)
{
    IEcClient::LineToPay unsaved;
    if (stored)
        return unsaved;
    if (!trArticleID)
        trArticleID = Ask(&IEcClient::ReserveTrArticle);
    std::tie(unsaved.line, unsaved.claim) = Ask(&IEcClient::NewTrArticleWithClaim);
    auto &[article, codes, items, itemCodes, functions] = unsaved.line;
    WriteArticle(article, patient, address);
    article.Set("TrArticleID", trArticleID);
    article.Set("EditedArticleClaim", editedArticleClaim);
    if (!diagnoseCode.isEmpty()) {
        article.Set("DiagnoseCode", diagnoseCode);
        article.Set("DiagnoseName", diagnoseName);
    }
    article.Post();
    WriteCodes(codes);
    WriteItems(items, itemCodes, functions);
    for (const TSelectedItem &item : mainItems)
        if (item.freePass.HasChanges())
            unsaved.freePasses << item.freePass;
    if (ecContractID > 0) {
        unsaved.contract = ecContractID;
        unsaved.level = agreementLevel ? *agreementLevel : 0;
        WriteClaim(unsaved.claim);
    }
    return unsaved;
}

void TTrArticle::MarkStored(PatientID patient, AddressID address)
{
    if (stored)
        return;
    stored = true;
    patientID = patient;
    addressID = address;
    for (TSelectedItem &item : mainItems) {
        if (item.freePass.IsOpen())
            item.freePass.AcceptChanges();      // the other payer's part may have the same one
        if (item.ecItemTypeID == statusEcItemTypeID) {
            status = item.ecItemName;
            statusType = item.ecItemTypeName;
        }
    }
}

void TTrArticle::SaveClaimVersion(bool print, PatientID patient)
{
    {
        const WaitCursor wait;
        const IEcClient::LineToPay unsaved = Unsaved(patient, {});
        Recordset level;
        Together together;
        std::tie(trArticleID, trArticleClaimID, level) =
            Ask(&IEcClient::SaveNewTrArticleWithClaim, unsaved.line, unsaved.claim, unsaved.contract, trArticleClaimID);
        for (const Recordset &pass : unsaved.freePasses)
            Ask(&IEcClient::SaveRebateStatus, pass);
        together.Commit();
        MarkStored(patient, {});
        if (OnClaimSaved && !level.IsEmpty())
            OnClaimSaved(level);
    }
    if (print)
        guarded(nullptr, [this] { PrintSingleArticle(); });     // the line is stored, whatever the printer does
}

IEcClient::LineToPay TTrArticle::Reversal(int id, PatientID patient, AddressID address) const
{
    IEcClient::LineToPay reversal{.line = Ask(&IEcClient::NewTrArticle)};
    auto &[article, codes, items, itemCodes, functions] = reversal.line;
    WriteArticle(article, patient, address);
    article.Set("TrArticleID", id);
    article.Post();
    Recordset paid = itemData;
    for (paid.First(); !paid.Eof(); paid.Next()) {
        items.Append();
        CopyFieldValues(items, paid, {"EcItemID", "Name", "SortOrder", "ParentEcItemID"});
        for (const char *const sum : {"SubFee", "SubTax", "SubComp", "Units"})
            items.Set(sum, 0 - paid.Double(sum));
        items.Post();
    }
    return reversal;
}

Recordset TTrArticle::PrintRows()
{
    using enum FieldType;
    return Recordset(QList<FieldDef>{
        {"EcArticleID", Integer}, {"EcArticleCode", String, 15}, {"EcUnitName", String, 50}, {"ArticleName", String, 50}, {"Subfee", Currency},
        {"SubComp", Currency}, {"SubTax", Currency}, {"Units", Double}, {"Account", String, 10}, {"OwnerName", String, 50},
        {"PatientInfo", String, 50}, {"StatusType", String, 50}, {"Status", String, 50}, {"VisitDate", DateTime}});
}

void TTrArticle::AppendPrintRow(Recordset &rows) const
{
    const QVariantList values{ecArticleID, ecArticleCode, ecUnitName, articleName, fee, compensation, tax, units, account, GetUserName(ownedBy),
                              patientInfo, statusType, status};
    rows.Append();
    for (int field = 0; field < values.size(); ++field)
        rows.Set(field, values[field]);
    rows.Set("VisitDate", articleDate);
}

void TTrArticle::PrintSingleArticle() const
{
    const Recordset payer = FillPayingParty(patientID, addressID, 0).Rows();
    Recordset article = PrintRows();
    article.AddField({"CreatedBy", FieldType::String, 50});
    article.AddField({"CreatedByInit", FieldType::String, 10});
    AppendPrintRow(article);
    article.Set("CreatedBy", GetUserName(createdBy));
    article.Set("CreatedByInit", FrameData()->GetUser(createdBy).initial);
    article.Post();

    EcReportManager manager(party, "Economy_SingleArticle", patientID);
    manager.AddXDataset("Liable_for_payment", payer);
    manager.AddMainDataSet("Article", article);
    manager.Execute();
}
