#include "modules/economy/session/trmain.h"
#include "core/base/clinicforms.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"
#include "core/facade/answerlost.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/dialogs/smalldialogs.h"
#include "modules/economy/session/ecprint.h"
#include "reports/printdialog.h"

namespace {
constexpr char newInvoice[] = "N";
}

QString VisitDateText(const QList<DateTime> &dates)
{
    if (std::ranges::any_of(dates, [&](DateTime date) { return date.Day() != dates.first().Day(); }))
        return QObject::tr("Visit date differs between articles");
    return DateOnPaper(false, dates.value(0));
}

void TTrMainCustom::Begin(const TThisEcSession &session, TZVParty *ownParty)
{
    ecModuleID = session.ecModuleID;
    ecCashRegID = session.ecCashRegID;
    ecCashRegName = session.ecCashRegName;
    trSessionID = session.trSessionID;
    createdBy = FrameData()->user.userDataID;
    unitID = FrameData()->unitID;
    trDate = Now();
    party = ownParty;
}

void TTrMainCustom::ReadHead(const Recordset &head)
{
    isCopy = true;
    trMainID = head.Int("TrMainID");
    ecModuleID = head.Int("EcModuleID");
    ecCashRegID = head.Int("EcCashRegID");
    trSessionID = head.Int("TrSessionID");
    number = head.Int("Number");
    trDate = head.Date("TrDate");
    createdBy = head.Get<UserDataID>("CreatedBy");
    ecPaymentType = head.Int("EcPaymentType");
    patientID = head.Get<PatientID>("PatientID");
    addressID = head.Get<AddressID>("AddressID");
    unitID = head.Get<UnitID>("UnitID");
    comment = head.Text("Comment");
    if (const Recordset cashReg = Ask(&IEcClient::GetCashRegister, ecCashRegID); !cashReg.IsEmpty())
        ecCashRegName = cashReg.Text("Name");
}

void TTrMainCustom::AppendHead(Recordset &head)
{
    trDate = Now();
    head.Append();
    head.Set("EcModuleID", ecModuleID);
    head.Set("EcCashRegID", ecCashRegID);
    head.Set("TrSessionID", trSessionID);
    head.Set("TrDate", trDate);
    head.Set("CreatedBy", createdBy);
    head.Set("EcPaymentType", ecPaymentType);
    SetIfAny(head, "PatientID", patientID.value);
    SetIfAny(head, "AddressID", addressID.value);
    SetIfAny(head, "UnitID", unitID.value);
    SetFieldAsString(head, "Comment", comment, true);
}

Recordset TTrMainCustom::PrintHead(const QList<FieldDef> &further) const
{
    using enum FieldType;
    Recordset head(QList<FieldDef>{{"EcCashRegID", Integer}, {"EcCashRegName", String, 50}, {"TrDate", DateTime}, {"CreatedBy", String, 50},
                                   {"CreatedByInit", String, 10}, {"Nummber", Integer}, {"SessionID", String, 50}, {"Comment", Memo},
                                   {"Copy", Boolean}, {"Status", String, 50}} + further);
    head.Append();
    head.Set("EcCashRegID", ecCashRegID);
    head.Set("EcCashRegName", ecCashRegName);
    head.Set("TrDate", trDate);
    head.Set("CreatedBy", GetUserName(createdBy));
    head.Set("CreatedByInit", FrameData()->GetUser(createdBy).initial);
    head.Set("Nummber", number);
    head.Set("SessionID", QString::number(trSessionID));
    head.Set("Comment", comment);
    head.Set("Copy", isCopy);
    if (isCopy) {       // also when it was undone while it was shown: nobody must pay an invoice by the copy of a cancelled one
        const Recordset now = Ask(&IEcClient::GetTransaction, trMainID);
        head.Set("Status", now.Int("CancellationTypeID_CanceledBy") > 0 ? QObject::tr("Cancelled")
                               : now.Int("RefundTypeID_RefundedBy") > 0 ? QObject::tr("Refunded") : QString());
    }
    return head;
}

void TTrMainCustom::PrintWith(TZVReportManager &manager, bool direct) const
{
    manager.unitID = unitID;
    // Without a printer the print dialog still has the screen and a file.
    const bool hasPrinter = !Printers().names().isEmpty();
    manager.SetDirectPrint((direct || reportDefID > 0) && hasPrinter);
    manager.SetPrinterName(hasPrinter ? SelectPrinter(ecPaymentType, false) : QString());
    const auto usual = TZVppPrintDialog::KeepLastPrinter();
    if (reportDefID < 1)
        manager.Execute();
    else
        manager.PrintReportDef(reportDefID, manager.reportName);
}

// The money has changed hands. A caller that heard of an error now would let the cashier try again.
void TTrMainCustom::AfterStoring(bool print)
{
    guarded(nullptr, [&] {
        number = Ask(&IEcClient::GetTransactionNumber, trMainID).Int("Number");
        if (print && reportDefID >= 0)
            Print();
    });
}

std::unique_ptr<TTrMain> TTrMain::CreatePayment(const TThisEcSession &session, UserDataID createdBy, AddressID address, int relativeID,
                                                int ecPaymentTypeID, int ecPaymentType, TArticleArray *articles, TZVParty *party,
                                                int reportDefID, const QString &paymentName)
{
    auto payment = std::make_unique<TTrMain>();
    TTrMain &p = *payment;
    p.Begin(session, party);
    p.createdBy = createdBy;
    p.patientID = session.payment.patientID;
    p.addressID = address;
    p.relativeID = relativeID;
    p.ecPaymentTypeID = ecPaymentTypeID;
    p.ecPaymentType = ecPaymentType;
    if (articles)
        p.articles = articles;
    p.reportDefID = reportDefID;
    p.paymentName = paymentName;
    p.home = session.payment.home;
    p.relativeName = session.payment.relative.name;
    p.liablePayer = FillPayingParty(session.payment.patientID, address, relativeID);
    p.addressName = address ? p.liablePayer.name : session.Company().name;
    p.copyCashRegCodes_ = CopiesCodes(session.cashRegisterCodes, "EcCashRegCode");
    p.copyPaymentTypeCodes_ = CopiesCodes(session.cashRegisterCodes, "EcPaymentTypeCode");
    return payment;
}

int TTrMain::Save(int payingPart)
{
    if ((ecPaymentType == pkInvoice || ecPaymentType == pkInvoiceBasis) && !patientID && !addressID && relativeID < 1) {
        MessageDlgCaption(QObject::tr("New invoice"), QObject::tr("An  invoice or invoice basis must have a liable payer."), mtInformation, mbOK, {}, mbOK);
        return -1;
    }
    try {
        StorePayment(payingPart);
    } catch (const AnswerLost &) {
        if (!IsStored(payingPart))
            throw;
    }
    articles->ShowAsStored(payingPart);
    if (ecPaymentType == pkInvoice)
        guarded(nullptr, [this] { SaveInvoiceEvent(); });
    AfterStoring(true);
    return trMainID;
}

void TTrMain::StorePayment(int payingPart)
{
    const WaitCursor wait;
    auto [head, links, relative, codes] = Ask(&IEcClient::GetNewTransaction);
    AppendHead(head);
    for (const auto &[field, text] : {std::pair("State", home.state), {"City", home.city}, {"District", home.district}, {"StateCode", home.stateCode},
                                      {"CityCode", home.cityCode}, {"DistrictCode", home.districtCode}, {"ZipCode", home.zipCode}})
        head.Set(field, text);
    SetIfAny(head, "EcPaymentTypeID", ecPaymentTypeID);
    if (ecPaymentType == pkInvoice) {
        head.Set("InvoiceStatus1", invoiceStatus1 = newInvoice);
        head.Set("InvoiceStatus2", invoiceStatus2 = newInvoice);
    }
    head.Post();

    paidPart_ = payingPart;
    articles->addressID = addressID;
    QList<IEcClient::LineToPay> unsaved;
    for (TTrArticle &line : articles->articles) {
        if (line.payingPart != payingPart)
            continue;
        unsaved << line.Unsaved(articles->patientID, articles->addressID);
        links.Append();
        links.Set("TrArticleID", line.trArticleID);
        links.Post();
        subFee += line.fee;
        subComp += line.compensation;
        subTax += line.tax;
        subUnits += line.units;
    }
    if (relativeID > 0) {
        relative.Append();
        relative.Set("RelativeID", relativeID);
        relative.Set("Name", relativeName);
        relative.Post();
    }
    if (copyCashRegCodes_)
        AppendCodes(codes, Ask(&IEcClient::GetCashRegisterCodeValues, ecCashRegID), ilCashRegister);
    if (copyPaymentTypeCodes_)
        AppendCodes(codes, Ask(&IEcClient::GetPaymentTypeCodeValues, ecPaymentTypeID), ilPaymentType);
    trMainID = Ask(&IEcClient::SavePayment, head, links, relative, codes, unsaved);
}

// The lines say whether they are paid, and by which payment. While the server is silent nobody knows: tried again, they are refused then.
bool TTrMain::IsStored(int payingPart)
{
    try {
        const auto line = std::ranges::find(articles->articles, payingPart, &TTrArticle::payingPart);
        const int id = line == articles->articles.end() ? 0 : Ask(&IEcClient::GetTrArticle, line->trArticleID).Int("TrMainID");
        const Recordset payment = Ask(&IEcClient::GetTransaction, id);
        if (payment.IsEmpty() || payment.Int("TrSessionID") != trSessionID || payment.Get<UserDataID>("CreatedBy") != createdBy)
            return false;
        trMainID = id;
        return true;
    } catch (const FacadeError &) {
        return false;
    }
}

// What an invoice basis leads to is paid elsewhere, and credited there.
bool TTrMain::IsUnpaidInvoice() const
{
    return ecPaymentType == pkInvoiceBasis || (ecPaymentType == pkInvoice && invoiceStatus2 == newInvoice);
}

void TTrMain::SaveInvoiceEvent() const
{
    Recordset event = Ask(&IEcClient::GetNewInvoiceEvent);
    event.Append();
    event.Set("TrMainID", trMainID);
    event.Set("Created", Now());
    event.Set("CreatedBy", createdBy);
    event.Set("EventType", newInvoice);
    event.Set("EventDate", trDate.Day());
    event.Set("InvoiceStatus", newInvoice);
    event.Set("Amount", subFee);
    event.Post();
    Ask(&IEcClient::SaveInvoiceEvent, event);
}

bool TTrMain::Load(int id)
{
    const Recordset head = Ask(&IEcClient::GetTransaction, id);
    if (head.RecordCount() != 1)
        return false;
    ReadHead(head);
    ecPaymentTypeID = head.Int("EcPaymentTypeID");
    invoiceStatus1 = head.Text("InvoiceStatus1");
    invoiceStatus2 = head.Text("InvoiceStatus2");
    home.zipCode = head.Text("ZipCode");
    home.state = head.Text("State");
    home.city = head.Text("City");
    cancellationTypeID_CanceledBy = head.Int("CancellationTypeID_CanceledBy");
    cancellationTypeID_Canceled = head.Int("CancellationTypeID_Canceled");
    refundTypeID_RefundedBy = head.Int("RefundTypeID_RefundedBy");
    refundTypeID_Refunded = head.Int("RefundTypeID_Refunded");
    subFee = head.Get<Amount>("SubFee");
    subComp = head.Get<Amount>("SubComp");
    subTax = head.Get<Amount>("SubTax");
    subUnits = head.Double("SubUnits");
    relativeID = head.Int("RelativeID");
    relativeName = head.Text("RelativeName");

    articles = &(ownArticles_ = {});
    articles->patientID = patientID;
    articles->addressID = addressID;
    for (Recordset lines = Ask(&IEcClient::GetTransactionArticles, id); !lines.Eof(); lines.Next())
        articles->AddArticle().LoadFromRow(lines);
    return true;
}

// Beside the usual fields each type of item has two: the item's name, and what was entered for it.
Recordset TTrMain::PrintArticles(const std::vector<const TTrArticle *> &lines) const
{
    Recordset rows = TTrArticle::PrintRows();
    QHash<int, int> fieldOfType;
    const auto addType = [&](int type, const QString &name) {
        if (fieldOfType.contains(type) || name.isEmpty() || rows.HasField(name) || rows.HasField(QString(name + "Details")))
            return;
        fieldOfType[type] = rows.FieldCount();
        rows.AddField({name, FieldType::String, 50});
        rows.AddField({name + "Details", FieldType::String, 50});
    };
    for (const TEcItemTypeNameInfo &type : articles->itemTypeNames)
        addType(type.ecItemTypeID, type.name);
    if (isCopy)
        for (const TTrArticle *line : lines)
            for (Recordset items = line->itemData; !items.Eof(); items.Next())
                addType(items.Int("EcItemTypeID"), items.Text("EcItemTypeName"));

    for (const TTrArticle *line : lines) {
        line->AppendPrintRow(rows);
        Recordset functions = Ask(&IEcClient::GetTrArticleItemFuncs, line->trArticleID);
        for (Recordset items = Ask(&IEcClient::GetTrArticleItems, line->trArticleID); !items.Eof(); items.Next()) {
            const int field = fieldOfType.value(items.Int("EcItemTypeID"));
            if (!field)
                continue;
            rows.Set(field, items.Text("Name"));
            if (functions.Locate("EcItemID", items.Int("EcItemID")))
                rows.Set(field + 1, FormatItemFunctionValue(functions.Int("FuncID"), functions.Text("FuncValue")));
        }
        rows.Post();
    }
    return rows;
}

TPayingParty TTrMain::PayerToPrint() const
{
    TPayingParty payer = liablePayer;
    if (payer.address1.trimmed().isEmpty()) {
        if (addressID || relativeID <= 0)
            payer = FillPayingParty(patientID, addressID, 0);       // also on the copy that reminds him of his invoice
        else if (const Recordset relative = ReadRelative(patientID, relativeID); !relative.IsEmpty())
            payer = PayingPartyOf(QObject::tr("Relative"), relative);
        else                            // he is no relative any more
            payer = {QObject::tr("Relative"), relativeName};
    }
    payer.careOf = payer.careOf.trimmed().isEmpty() ? " " : QObject::tr("C/O") + ' ' + payer.careOf;
    return payer;
}

void TTrMain::Print()
{
    std::vector<const TTrArticle *> lines;
    QList<DateTime> dates;
    QSet<UserID> owners;
    for (const TTrArticle &line : articles->articles) {
        if (paidPart_ && line.payingPart != *paidPart_)
            continue;           // the other payer gets a receipt of his own
        lines.push_back(&line);
        dates << line.articleDate;
        if (line.ownedBy)
            owners << FrameData()->GetUser(line.ownedBy).userID;
    }
    std::ranges::sort(dates);

    using enum FieldType;
    Recordset head = PrintHead({{"ZipCode", String, 30}, {"City", String, 50}, {"State", String, 50}, {"EcPaymentType", String, 50},
                                {"EcPaymentItem", String, 50}, {"AddressName", String, 50}, {"FirstArticleDate", DateTime},
                                {"LastArticleDate", DateTime}, {"VisitDateStr", String, 50}});
    head.Set("ZipCode", home.zipCode);
    head.Set("City", home.city);
    head.Set("State", home.state);
    head.Set("EcPaymentType", PaymentKindName(ecPaymentType));
    head.Set("EcPaymentItem", paymentName);
    head.Set("AddressName", addressName);
    head.Set("FirstArticleDate", dates.value(0));
    head.Set("LastArticleDate", dates.value(dates.size() - 1));
    head.Set("VisitDateStr", VisitDateText(dates));
    head.Post();
    const Recordset payer = PayerToPrint().Rows(), rows = PrintArticles(lines);

    const QMap<int, QString> items{{pkCash, "Economy_card"}, {pkCard, "Economy_card"}, {pkInvoice, "Economy_Invoice"},
                                   {pkInvoiceBasis, "Economy_InvoiceBasis"}};
    EcReportManager manager(party, items.value(ecPaymentType), patientID);
    manager.SetAddressID(addressID);
    if (owners.size() == 1)
        manager.careliableID = *owners.begin();
    manager.AddXDataset("Payment_Main", head);
    manager.AddXDataset("Liable_for_payment", payer);
    manager.AddMainDataSet("Payment_Articles", rows);
    PrintWith(manager, true);
}
