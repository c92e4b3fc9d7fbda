#include "modules/national_billing/bills/dkmessages.h"
#include "core/base/clinicclock.h"
#include "core/base/dates.h"
#include "core/base/storedtext.h"
#include "formats/messages/zrkmessage.h"
#include "modules/national_billing/bills/economydk_utils.h"

namespace {
using Lines = std::vector<const DkPatientArticle *>;

// Also on an invoice: its receiver knows no lines without a reimbursement. The printed one has them.
std::map<int, Lines> ReimbursedLines(const DkBillData &data)
{
    std::map<int, Lines> ofBill;
    for (const DkPatientArticle &line : data.lines)
        if (line.reimbursement)
            ofBill[line.billID].push_back(&line);
    return ofBill;
}

void WriteAgreement(const ZRKMessage::TXMLDkAgreementType &node, const DkBillData &data)
{
    const DkAgreement agreement = TEconomyDk::GetAgreement(data.bills.empty() ? 0 : data.bills.front().agreementID);
    node.SetAgreementName(agreement.name);
    node.SetAgreementShortName(agreement.CutName());
    node.SetAgreementNo(agreement.agreementNr);
    node.SetAccountNo(agreement.accountNr);
    node.SetPaymentNo(agreement.paymentNr);
    node.SetOrganizationType(agreement.organizationType);
    node.SetOrganizationNo(agreement.organizationNumber);
}

// With a comma at every desk.
QString InDanish(const QString &number)
{
    return StoredNumber(number).replace('.', ',');
}

QString SentAmount(Amount amount)
{
    return InDanish(FixedText(amount));
}

void WriteArticle(const ZRKMessage::TXMLDkArticle &node, const DkPatientArticle &line)
{
    node.SetArticleGroup(line.articleGroup.left(1));
    node.SetArticleNo(QString::number(line.articleNr));
    node.SetInconvenienceCode(line.inconvenienceCode);
    node.SetMainArticle(line.mainArticle);
    node.SetDateTime(ZonedXMLDateTime(line.dataDate));
    node.SetText(line.articleText);
    node.Child("Quantity").SetNodeText(InDanish(XMLText(line.quantity)));     // in single precision 0,1 would be 0,100000001490116
    node.SetReimbursement(SentAmount(*line.reimbursement));
    node.SetFee(SentAmount(line.patientFee.value_or(Amount())));
    node.SetTaxPercentage(SentAmount(Amount(line.taxPercentage)));
    node.SetFeeIncludingTax(SentAmount(line.FeeWithTax()));
    if (!line.specialityTypeCollectiveBill.isEmpty())
        node.SetSpecialityType(line.specialityTypeCollectiveBill);
    if (!line.specialityNrCollectiveBill.isEmpty())
        node.SetSpecialityNo(line.specialityNrCollectiveBill);
}

void WriteBill(const ZRKMessage::TXMLDkBillType &node, const DkBill &bill, const Lines &lines)
{
    node.SetBillNo(QString::number(bill.id));
    node.SetInconvenienceCode(bill.inconvenienceCode);
    node.SetSpecialityType(SpecialityTypeOfText(bill.Speciality()));
    node.SetSpecialityNo(SpecialityNrOfText(bill.Speciality()));
    node.SetBillDate(DateTimeToXMLDate(bill.billDate));
    if (!bill.referralAgreementNr.trimmed().isEmpty()) {
        const auto referral = node.Referral();
        referral.SetDate(DateTimeToXMLDate(bill.referralDate));
        referral.SetType(bill.referralType.left(1));
        referral.SetAgreementNo(bill.referralAgreementNr);
    }
    node.SetStatisticValue(bill.statisticValue);
    const auto patient = node.BillPatient();
    const auto [firstName, surname] = SplitPatientName(bill.name, bill.nameMark);
    if (bill.codeNumberType == "C")
        patient.SetCodeNumber(bill.codeNumber);
    patient.SetSex(bill.sex.left(1));
    patient.SetBirthDate(DateTimeToXMLDate(bill.birthDate));
    patient.SetFirstName(firstName);
    patient.SetSurName(surname);
    for (const DkPatientArticle *line : lines)
        WriteArticle(node.DkArticle().Add(), *line);
}

ZRKMessage::TXMLZRKMessage NewMessage()
{
    const auto message = NewZRKMessage();
    message.OwnerDocument().SetEncoding("UTF-8");
    return message;
}
}

QString ZonedXMLDateTime(DateTime moment)
{
    const int minutes = QDateTime(moment.ToQDate(), moment.ToQTime(), ClinicZone()).offsetFromUtc() / 60;
    return DateTimeToXML(moment) + (minutes ? QString::asprintf("%c%02d:%02d", minutes < 0 ? '-' : '+', std::abs(minutes) / 60, std::abs(minutes) % 60) : "Z");
}

QString BuildCollectiveBillMessage(const DkBillData &data)
{
    std::map<int, Lines> lines = ReimbursedLines(data);
    std::map<int, QList<std::pair<QString, int>>> categories;
    Recordset counts = data.categoryCounts;
    for (counts.First(); !counts.Eof(); counts.Next())
        if (const QString category = counts.Text("ArticleCategory"); !category.trimmed().isEmpty())
            categories[counts.Int("EDkBillID")].emplaceBack(category, counts.Int("ArticleCount"));

    const auto message = NewMessage();
    const auto body = message.Body().ZRKEconomyDkCollectiveBill();
    WriteAgreement(body.Agreement(), data);
    for (const DkBill &bill : data.bills) {
        const auto node = body.Bill().Add();
        WriteBill(node, bill, lines[bill.id]);
        node.BillPatient().SetPatientGroup(bill.patientGroup.left(1));
        node.BillPatient().SetHealthInsuranceGroup(bill.healthInsuranceGroup.left(1));
        for (const auto &[category, count] : categories[bill.id]) {
            const auto counted = node.ArticleCategory().Add();
            counted.SetCategory(category);
            counted.SetCount(count);
        }
    }
    return message.XML();
}

QString BuildInvoiceMessage(const DkInvoice &invoice, const DkBillData &data, const QString &requisitionNumber, DateTime requisitionDate)
{
    TEconomyDk::NeedOneBill(data);
    const auto message = NewMessage();
    const auto body = message.Body().ZRKEconomyDkInvoice();
    WriteAgreement(body.Agreement(), data);
    if (requisitionDate > sinceEver)
        body.SetRequisitionDate(DateTimeToXMLDate(requisitionDate));
    body.SetRequisitionNumber(requisitionNumber);
    const auto head = body.Invoice();
    head.SetInvoiceNo(QString::number(invoice.nr));
    head.SetCreated(DateTimeToXMLDate(invoice.created));
    head.SetDate(DateTimeToXMLDate(invoice.invoiceDate));
    head.SetRespite(invoice.respite);
    const auto [type, number] = TEconomyDk::GetAgreementCodeSystems(invoice.addressID);
    body.Organization_Reciever().SetOrgType(type);
    body.Organization_Reciever().SetOrgNo(number);
    const DkBill &bill = data.bills.at(0);
    WriteBill(body.Bill(), bill, ReimbursedLines(data)[bill.id]);
    return message.XML();
}
