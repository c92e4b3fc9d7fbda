#include "modules/economy/session/trrefund.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/dialogs/selectdialogs.h"
#include "modules/economy/session/ecprint.h"

namespace {
struct Reason {
    int typeID;
    QString typeName, comment;
    bool print;
};

std::optional<Reason> AskReason(const Recordset &types, const QString &prompt, const QString &caption, const QString &noTypes)
{
    if (types.IsEmpty()) {
        MessageDlgCaption(caption, noTypes, mtError, mbOK, {}, mbOK);
        return {};
    }
    TFormCancelAndRefundType dialog(prompt, types);
    if (dialog.ShowModal() != mrOk)
        return {};
    return Reason{dialog.Current().Int("TermID"), dialog.Current().Text("TermName"), dialog.Comment(), !dialog.NoPrintOut};
}
}

TTrRefund::TTrRefund(const TThisEcSession &session, const TTrMain &payment, int refundKind, TZVParty *ownParty)
    : orgTrMainID(payment.trMainID), payment_(&payment)
{
    Begin(session, ownParty);
    patientID = payment.patientID;
    addressID = payment.addressID;
    relativeID = payment.relativeID;
    relativeName = payment.relativeName;
    ecPaymentType = refundKind;
}

bool TTrRefund::Save()
{
    const auto reason = AskReason(Ask(&IEcClient::GetRefundTypes), QObject::tr("Select refund type"), QObject::tr("Refund"),
                                  QObject::tr("No refund types were found. Refund can not be executed."));
    if (!reason)
        return false;
    refundTypeID = reason->typeID;
    refundTypeName = reason->typeName;
    comment = reason->comment;
    if (!TellIfOvertaken(QObject::tr("Refund"), [&] { Store(); }))
        return false;
    bool isRead = false;
    guarded(nullptr, [&] {
        ReadReversals();
        isRead = true;
    });
    AfterStoring(reason->print && isRead);
    return true;
}

void TTrRefund::Store()
{
    const WaitCursor wait;
    auto [head, links, relative, codes] = Ask(&IEcClient::GetNewTransaction);
    QList<IEcClient::LineToPay> unsaved;
    for (const TTrArticle &line : payment_->articles->articles) {
        reversals_ << Ask(&IEcClient::ReserveTrArticle);
        const PatientID patient = patientID ? patientID : line.patientID;       // a company pays for several
        unsaved << line.Reversal(reversals_.last(), patient, addressID);
        links.Append();
        links.Set("TrArticleID", reversals_.last());
        links.Post();
    }
    AppendHead(head);
    head.Post();
    trMainID = Ask(&IEcClient::SaveRefund, head, links, orgTrMainID, TermID(refundTypeID), unsaved);
}

void TTrRefund::ReadReversals()
{
    auto id = reversals_.cbegin();
    for (const TTrArticle &line : payment_->articles->articles) {
        TTrArticle &reversal = articles->AddStoredArticle(*id++, addressID ? ppOther : ppPatient);
        reversal.patientInfo = line.patientInfo;
        subTax += reversal.tax;
    }
}

int TTrRefund::GetOriginalNumber() const
{
    const Recordset row = Ask(&IEcClient::GetTransactionNumber, orgTrMainID);
    return row.RecordCount() == 1 ? row.Int("Number") : -1;
}

bool TTrRefund::Load(int id)
{
    const Recordset refund = Ask(&IEcClient::GetRefund, id);
    if (refund.RecordCount() != 1 || !TTrMain::Load(id))
        return false;
    orgTrMainID = refund.Int("OrgTrMainID");
    refundTypeID = refund.Int("RefundTypeID");
    if (Recordset types = Ask(&IEcClient::GetRefundTypes); types.Locate("TermID", refundTypeID))
        refundTypeName = types.Text("TermName");
    return true;
}

void TTrRefund::Print()
{
    using enum FieldType;
    TPayingParty payer = FillPayingParty(patientID, addressID, relativeID);
    if (payer.careOf.isEmpty())
        payer.careOf = relativeName;    // he is no relative any more
    Recordset head = PrintHead({{"ZipCode", String, 30}, {"City", String, 50}, {"State", String, 50}, {"Tax", Currency}, {"EcPaymentType", String, 50},
                                {"RefundTypeName", String, 50}, {"AddressName", String, 50}, {"OriginalNummber", Integer}});
    head.Set("ZipCode", home.zipCode);
    head.Set("City", home.city);
    head.Set("State", home.state);
    head.Set("Tax", subTax);
    head.Set("EcPaymentType", PaymentKindName(ecPaymentType));
    head.Set("RefundTypeName", refundTypeName);
    head.Set("AddressName", addressID ? payer.name : QString());
    head.Set("OriginalNummber", GetOriginalNumber());
    head.Post();
    Recordset rows = TTrArticle::PrintRows();
    for (const TTrArticle &line : articles->articles) {
        line.AppendPrintRow(rows);
        rows.Post();
    }
    const Recordset payerRows = payer.Rows();

    EcReportManager manager(party, "Economy_RefundCard", patientID);
    manager.AddXDataset("Payment_Main", head);
    manager.AddXDataset("Liable_for_payment", payerRows);
    manager.AddMainDataSet("Payment_Articles", rows);
    PrintWith(manager);
}

TTrCancellation::TTrCancellation(const TThisEcSession &session, PatientID patient, int original, TZVParty *ownParty) : orgTrMainID(original)
{
    Begin(session, ownParty);
    patientID = patient;
    ecPaymentType = pkCash;             // the server takes that of the payment
    LoadOriginal();
}

void TTrCancellation::LoadOriginal()
{
    TTrMain original;
    original.Load(orgTrMainID);
    originalSubFee = original.subFee;
    originalNumber = original.number;
    addressID = original.addressID;
    original.liablePayer = FillPayingParty(original.patientID, original.addressID, original.relativeID);
    payer = original.PayerToPrint();
    QStringList names;
    QList<DateTime> dates;
    for (const TTrArticle &line : original.articles->articles) {
        names << line.articleName.trimmed();
        dates << line.articleDate;
    }
    articleNames = names.join(", ");
    visitDateText = VisitDateText(dates);
}

bool TTrCancellation::Save()
{
    const auto reason = AskReason(Ask(&IEcClient::GetCancellationTypes), QObject::tr("Select cancellation type"), QObject::tr("Cancellation"),
                                  QObject::tr("No cancellation types were found. Cancellation could not be executed."));
    if (!reason)
        return false;
    cancellationTypeID = reason->typeID;
    comment = reason->comment;
    const bool stored = TellIfOvertaken(QObject::tr("Cancellation"), [&] {
        const WaitCursor wait;
        Recordset head = Ask(&IEcClient::GetNewTransaction)[0];
        AppendHead(head);
        head.Post();
        trMainID = std::get<int>(Ask(&IEcClient::SaveCancellation, head, orgTrMainID, TermID(cancellationTypeID)));
    });
    if (stored)
        AfterStoring(reason->print);
    return stored;
}

bool TTrCancellation::Load(int id, const QString &cashRegName, TZVParty *ownParty)
{
    const Recordset head = Ask(&IEcClient::GetTransaction, id), cancellation = Ask(&IEcClient::GetCancellation, id);
    if (head.RecordCount() != 1 || cancellation.RecordCount() != 1)
        return false;
    ecCashRegName = cashRegName;
    party = ownParty;
    ReadHead(head);
    orgTrMainID = cancellation.Int("OrgTrMainID");
    cancellationTypeID = cancellation.Int("CancellationTypeID");
    LoadOriginal();
    return true;
}

void TTrCancellation::Print()
{
    using enum FieldType;
    Recordset head = PrintHead({{"OriginalNummber", Integer}, {"VisitDateStr", String, 50}, {"Articles", String, 500}, {"SubFee", Currency}});
    head.Set("OriginalNummber", originalNumber);
    head.Set("VisitDateStr", visitDateText);
    head.Set("Articles", articleNames);
    head.Set("SubFee", originalSubFee);
    head.Post();
    const Recordset payerRows = payer.Rows();

    EcReportManager manager(party, "Economy_CancellationCard", patientID);
    manager.AddXDataset("Payment_Main", head);
    manager.AddXDataset("Liable_for_payment", payerRows);
    PrintWith(manager);
}
