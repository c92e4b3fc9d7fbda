#include "modules/national_billing/bills/dkprint.h"
#include "core/facade/frameset.h"
#include "core/session/registrations.h"
#include "modules/national_billing/bills/economydk_utils.h"
#include "shell/printing/reportmanager.h"

namespace {
// One value of a printed row. Texts have no size: paper holds all of them.
struct PrintedValue {
    const char *name;
    FieldType type;
    QVariant value;

    PrintedValue(const char *name, const QString &text) : name(name), type(FieldType::Memo), value(text) {}
    PrintedValue(const char *name, int number) : name(name), type(FieldType::Integer), value(number) {}
    PrintedValue(const char *name, std::optional<double> number) : name(name), type(FieldType::Double), value(number ? QVariant(*number) : QVariant()) {}
    PrintedValue(const char *name, double number) : PrintedValue(name, std::optional(number)) {}
    PrintedValue(const char *name, bool yes) : name(name), type(FieldType::Boolean), value(yes) {}
    PrintedValue(const char *name, DateTime moment)
        : name(name), type(FieldType::DateTime), value(moment.IsEmpty() ? QVariant() : QVariant::fromValue(moment)) {}
    PrintedValue(const char *name, std::optional<Amount> amount)
        : name(name), type(FieldType::Currency), value(amount ? QVariant(amount->ToDouble()) : QVariant()) {}
};
using PrintedValues = QList<PrintedValue>;

// The fields are those that an empty record gives, so that a template finds them without any row. Records that belong to an agreement
// get its fields too.
template<class R, class Values> Recordset PrintSet(const std::vector<R> &records, Values valuesOf, int R::*agreementID = nullptr)
{
    QList<FieldDef> fields;
    for (const PrintedValue &value : valuesOf(R()))
        fields << FieldDef{value.name, value.type};
    Recordset printed(fields);
    DkAgreements agreements;
    if (agreementID) {
        AddAgreementPrintFields(printed);
        agreements = TEconomyDk::GetAgreements();
    }
    for (const R &record : records) {
        printed.Append();
        for (int field = 0; const PrintedValue &value : valuesOf(record))
            printed.Set(field++, value.value);
        if (agreementID && agreements.contains(record.*agreementID))
            CopyAgreementPrintFields(printed, agreements[record.*agreementID]);
        printed.Post();
    }
    printed.First();
    return printed;
}

TZVPerson UserOf(UserDataID id)
{
    return id ? FrameData()->GetUser(id) : TZVPerson();
}

Recordset BuildBillsPrintSet(const std::vector<DkBill> &bills)
{
    QHash<QString, QString> inconveniences;
    for (Recordset codes = Ask(&IEDkClient::GetInconvenienceCodes); !codes.Eof(); codes.Next())
        inconveniences[codes.Text("InconvenienceCode")] = codes.Text("InconvenienceText");
    return PrintSet(bills, [&](const DkBill &bill) -> PrintedValues {
        const TZVPerson responsible = UserOf(bill.responsible);
        return {{"BillID", bill.id}, {"Date", bill.billDate.Day()}, {"DateTime", bill.billDate}, {"Created", bill.created},
                {"InconvenienceCode", bill.inconvenienceCode}, {"InconvenienceText", inconveniences.value(bill.inconvenienceCode)},
                {"Speciality", bill.Speciality()}, {"ResponsibleName", responsible.name}, {"ResponsibleInitial", responsible.initial},
                {"PatientName", bill.name}, {"PatientCodeNr", bill.DisplayCodeID()}, {"Printed", bill.printed}, {"Complete", bill.closed},
                {"ReferralAgreementNr", bill.referralAgreementNr}, {"ReferralDate", bill.referralDate}, {"ReferralType", bill.referralType},
                {"PatientCardStatus", PatientCardStatusText(bill.CardStatus())}};
    }, &DkBill::agreementID);
}

Recordset BuildPatientArticlesPrintSet(const std::vector<DkPatientArticle> &lines)
{
    return PrintSet(lines, [](const DkPatientArticle &line) -> PrintedValues {
        const TZVPerson user = UserOf(line.responsible);
        return {{"InvoiceID", line.invoiceID}, {"BillID", line.billID}, {"ArticleNr", line.articleNr}, {"ArticleGroup", line.articleGroup},
                {"Quantity", line.quantity}, {"ArticleCode", line.articleCode}, {"ArticleText", line.articleText}, {"MainArticle", line.mainArticle},
                {"Reimbursement", std::optional(line.reimbursement.value_or(Amount()))}, {"PatientFee", std::optional(line.Fee())},
                {"Date", line.dataDate.Day()}, {"DateTime", line.dataDate}, {"TaxPercentage", line.taxPercentage},
                {"InconvenienceCode", line.inconvenienceCode}, {"UserName", user.name}, {"UserInitial", user.initial}};
    });
}

Recordset BuildInvoicesPrintSet(const std::vector<DkInvoice> &invoices, bool withPatientAddress)
{
    return PrintSet(invoices, [&](const DkInvoice &invoice) {
        const TZVPerson creator = UserOf(invoice.createdBy), responsible = UserOf(invoice.responsible);
        const PrintedValues values{{"InvoiceID", invoice.id}, {"CreatedByName", creator.name}, {"CreatedByInitial", creator.initial},
                                   {"ResponsibleName", responsible.name}, {"ResponsibleInitial", responsible.initial},
                                   {"InvoiceDate", invoice.invoiceDate}, {"InvoiceNr", invoice.nr}, {"Respite", invoice.respite}};
        if (!withPatientAddress)
            return values + PrintedValues{{"PatientName", invoice.name}, {"PatientCodeNr", invoice.DisplayCodeID()}};
        const Recordset person = Ask(&IFrameSet::GetPatient, MainRegistration(invoice.patientID));
        const TZVPatient patient = TZVPatient::FromRow(person);
        return values + PrintedValues{{"PatientName", patient.name}, {"PatientCodeNr", patient.GetCodeNumberText()},
                                      {"PatientCareOf", person.Text("CareOf")}, {"PatientAddress1", patient.address1},
                                      {"PatientAddress2", patient.address2}, {"PatientZipCode", patient.zipCode}, {"PatientCity", patient.city},
                                      {"PatientCountry", patient.country}, {"PatientPhoneNumber", patient.homePhone}};
    }, &DkInvoice::agreementID);
}

Recordset BuildCollectiveBillsPrintSet(const std::vector<DkCollectiveBill> &collectives)
{
    return PrintSet(collectives, [](const DkCollectiveBill &collective) -> PrintedValues {
        const TZVPerson creator = UserOf(collective.createdBy);
        return {{"Created", collective.created}, {"CreatedByName", creator.name}, {"CreatedByInitial", creator.initial},
                {"FromDate", collective.fromDate}, {"ToDate", collective.toDate}};
    }, &DkCollectiveBill::agreementID);
}

Recordset BuildStatisticsPrintSet(const TCollectiveBillStatistics &statistics)
{
    return PrintSet(std::vector{statistics}, [](const TCollectiveBillStatistics &all) -> PrintedValues {
        const auto &cards = all.cardCounts;
        return {{"CardUnknownCount", cards[pcsUnknown]}, {"CardRegisteredCount", cards[pcsRegistered]}, {"CardOutOfOrderCount", cards[pcsOutOfOrder]},
                {"CardUnreadableCount", cards[pcsUnreadable]}, {"CardForgottenCount", cards[pcsForgotten]}, {"CardNoCardCount", cards[pcsNoCard]},
                {"CardTelephoneCount", cards[pcsTelephone]}, {"CardHomeVisitCount", cards[pcsHomeVisit]}, {"TotalBillsCount", all.totalBillsCount},
                {"TotalReimbursement", std::optional(all.totalReimbursement)}, {"TotalDriven", std::optional<double>()}};
    });
}

bool PrintList(TZVParty *party, const QString &reportName, const QString &rowsName, const Recordset &rows)
{
    TZVReportManager manager(party, reportName);
    manager.AddMainDataSet(rowsName, rows);
    return manager.Execute();
}

bool PrintOneOfMany(TZVReportManager &manager, bool direct)
{
    manager.SetKeepLastReport(true);
    manager.SetDirectPrint(direct);
    return manager.Execute();
}
}

bool PrintBill(TZVParty *party, int id, bool direct)
{
    const Recordset row = Ask(&IEDkClient::GetBill, id);
    if (row.IsEmpty())
        return false;
    const auto bill = FromRow<DkBill>(row);
    const Recordset bills = BuildBillsPrintSet({bill});
    const Recordset lines = BuildPatientArticlesPrintSet(FromRows<DkPatientArticle>(Ask(&IEDkClient::GetPatientArticles, id)));
    TZVReportManager manager(party, "EconomyDk_Bill");
    manager.SetPatientID(bill.patientID);
    manager.careliableID = bill.responsible;
    manager.AddMainDataSet("PatientArticles", lines);
    manager.AddRelaDataset("Bill", bills);
    return PrintOneOfMany(manager, direct);
}

bool PrintBillList(TZVParty *party, const QString &reportName, const std::vector<DkBill> &bills)
{
    return PrintList(party, reportName, "Bill", BuildBillsPrintSet(bills));
}

bool PrintInvoices(TZVParty *party, const std::vector<DkInvoice> &invoices, bool direct)
{
    if (invoices.empty())
        return false;
    Recordset heads, lines;
    {
        const WaitCursor wait;
        QList<int> ids;
        for (const DkInvoice &invoice : invoices)
            ids << invoice.id;
        std::vector<DkPatientArticle> paid = TEconomyDk::GetInvoicesData(ids).lines;
        std::erase_if(paid, [](const DkPatientArticle &line) { return !line.Fee(); });
        std::ranges::stable_sort(paid, {}, &DkPatientArticle::dataDate);
        heads = BuildInvoicesPrintSet(invoices, true);
        lines = BuildPatientArticlesPrintSet(paid);
    }
    TZVReportManager manager(party, "EconomyDk_Invoice");
    manager.AddMainDataSet("Invoice", heads);
    manager.AddRelaDataset("PatientArticle", lines);
    manager.SetMasterFields("InvoiceID");
    return PrintOneOfMany(manager, direct);
}

bool PrintInvoice(TZVParty *party, int invoice, bool direct)
{
    return PrintInvoices(party, {TEconomyDk::GetInvoice(invoice)}, direct);
}

bool PrintInvoiceListReport(TZVParty *party, const QString &reportName, const std::vector<DkInvoice> &invoices)
{
    return PrintList(party, reportName, "Invoice", BuildInvoicesPrintSet(invoices, false));
}

bool PrintReferralList(TZVParty *party, const QString &reportName, const std::vector<DkReferral> &referrals)
{
    return PrintList(party, reportName, "Referrals", PrintSet(referrals, [](const DkReferral &referral) -> PrintedValues {
        return {{"Received", referral.received}, {"ReferralDate", referral.referralDate}, {"ReferralType", referral.type},
                {"ReferralTypeDescription", referral.typeDescription}, {"ReferralTypeText", referral.typeText},
                {"PatientCodeNr", referral.DisplayCodeID()}, {"PatientName", referral.name}, {"AgreementNr", referral.agreementNr},
                {"Careliable", referral.careliable}, {"Speciality", referral.Speciality()}, {"Summary", referral.summary}};
    }));
}

bool PrintArticles(TZVParty *party, const QString &reportName, const std::vector<DkArticle> &articles, const std::vector<DkArticleCode> &codes)
{
    const auto keyOf = [](const auto &row) -> PrintedValues {
        return {{"ArticleNr", row.nr}, {"InconvenienceCode", row.inconvenienceCode}, {"SpecialityType", row.specialityType},
                {"SpecialityNr", row.specialityNr}};
    };
    const Recordset printed = PrintSet(articles, [&](const DkArticle &article) {
        return keyOf(article) + PrintedValues{
            {"ArticleGroup", article.group}, {"MainArticle", IsJ(article.mainArticle)}, {"Local", IsJ(article.local)},
            {"ReimbursementBase", article.reimbursementBase}, {"PatientFee", article.patientFee},
            {"ReimbursementFactor", article.reimbursementBase ? std::optional(article.reimbursementFactor) : std::nullopt},
            {"TaxPercentage", article.patientFee ? std::optional(article.taxPercentage) : std::nullopt}};
    });
    const Recordset printedCodes = PrintSet(codes, [&](const DkArticleCode &code) {
        return keyOf(code) + PrintedValues{{"ArticleCode", code.code}, {"ArticleText", code.text}};
    });
    TZVReportManager manager(party, reportName);
    manager.AddMainDataSet("Articles", printed);
    if (!codes.empty())
        manager.AddRelaDataset("ArticleCodes", printedCodes);
    return manager.Execute();
}

bool PrintCollectiveBill(TZVParty *party, const DkCollectiveBill &collective, bool direct)
{
    Recordset bills, lines, head, statistics;
    {
        const WaitCursor wait;
        DkBillData data = TEconomyDk::GetCollectiveBillData(collective.id);
        std::ranges::stable_sort(data.bills, {}, &DkBill::billDate);
        std::ranges::stable_sort(data.lines, {}, &DkPatientArticle::dataDate);
        bills = BuildBillsPrintSet(data.bills);
        lines = BuildPatientArticlesPrintSet(data.lines);
        head = BuildCollectiveBillsPrintSet({collective});
        statistics = BuildStatisticsPrintSet(ComputeCollectiveBillStatistics(data));
    }
    TZVReportManager manager(party, "EconomyDk_CollectiveBill");
    manager.AddMainDataSet("Bills", bills);
    manager.AddRelaDataset("PatientArticles", lines);
    manager.SetMasterFields("BillID");
    manager.AddXDataset("CollectiveBill", head);
    manager.AddXDataset("Statistics", statistics);
    return PrintOneOfMany(manager, direct);
}

bool PrintCollectiveBillById(TZVParty *party, int collective, bool direct)
{
    const Recordset row = Ask(&IEDkClient::GetCollectiveBill, collective);
    return !row.IsEmpty() && PrintCollectiveBill(party, FromRow<DkCollectiveBill>(row), direct);
}

bool PrintCollectiveBillList(TZVParty *party, const QString &reportName, const std::vector<DkCollectiveBill> &collectives)
{
    return PrintList(party, reportName, "CollectiveBills", BuildCollectiveBillsPrintSet(collectives));
}

DateTime LatestArticleDate(const std::vector<DkPatientArticle> &lines, DateTime start)
{
    for (const DkPatientArticle &line : lines)
        start = std::max(start, line.dataDate.Day());
    return start;
}

DateTime LatestBillArticleDate(int bill, DateTime start)
{
    return LatestArticleDate(FromRows<DkPatientArticle>(Ask(&IEDkClient::GetPatientArticles, bill)), start);
}

QString TCollectiveBillStatistics::PercentText(PatientCardStatus status) const
{
    return totalBillsCount ? QLocale().toString(std::nearbyint(cardCounts[status] * 1000.0 / totalBillsCount) / 10) + " %" : "-";
}

TCollectiveBillStatistics ComputeCollectiveBillStatistics(const DkBillData &data)
{
    TCollectiveBillStatistics statistics{.totalBillsCount = int(data.bills.size())};
    for (const DkBill &bill : data.bills)
        ++statistics.cardCounts[bill.CardStatus()];
    for (const DkPatientArticle &line : data.lines)
        statistics.totalReimbursement += line.OfAll(line.reimbursement.value_or(Amount()));
    return statistics;
}
