#include "modules/national_billing/bills/dkpreviews.h"
#include "controls/imagelists.h"
#include "controls/lists/rowmodel.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/session/codenumber.h"
#include "core/session/registrations.h"
#include "framework/moduleframe.h"
#include "modules/national_billing/bills/economydk_utils.h"

namespace {
QString DayText(DateTime day)
{
    return DateToDisplayString(false, day);
}

// A preview while it is written.
class DkPreview {
    Q_DECLARE_TR_FUNCTIONS(DkPreview)

public:
    explicit DkPreview(TfrmPreViewRich &preview) : preview_(preview)
    {
        preview.ClearPreview();         // nothing stays of the row before when this one cannot be read
        preview.BeginUpdate();
    }
    ~DkPreview() { preview_.EndUpdate(); }

    void Bill(int id);
    void Invoice(int id, DkPreviewKind kind);
    void Referral(int id, DkPreviewKind kind);
    void Article(const DkArticleKey &key, DkPreviewKind kind);
    void Payment(int id);
    void CollectiveBill() { Head(EconomyDk_Images().Get(diCollectivelyBilled), {tr("CollectiveBill (DK)")}); }

private:
    void Head(const QIcon &image, const QStringList &captions);
    void Row(const QString &label, const QString &text = {}) { preview_.AddTextRow(label, text); }
    void ImageRow(const QString &label, DkImage image, const QString &text);
    // The width 0 takes the rest. The columns named in 'numbers' stand right.
    RichTable TableRow(const QString &label, const QList<QStringList> &rows, const QList<int> &widths, const QList<int> &numbers = {},
                       bool hasHeadings = false);
    void InvoiceArticles(std::vector<DkPatientArticle> lines);

    static QString TypeText(const DkReferral &referral);
    static QString AgreementText(int id) { return TEconomyDk::GetAgreements().value(id).DisplayName(); }

    const WaitCursor wait_;
    TfrmPreViewRich &preview_;
};

void DkPreview::Head(const QIcon &image, const QStringList &captions)
{
    preview_.Head->SetCols(3);
    preview_.Head->SetImage(image);
    for (int i = 0; i < captions.size(); ++i)
        preview_.Head->GetColumn(i)->SetCaption(captions[i]);
}

void DkPreview::ImageRow(const QString &label, DkImage image, const QString &text)
{
    RichWriter cell = preview_.AddTableRow(label);
    cell.AddPicture(CopyImageToPicture(EconomyDk_Images(), image), rpText);
    cell.AddText("  " + text, rtText, -1);
}

RichTable DkPreview::TableRow(const QString &label, const QList<QStringList> &rows, const QList<int> &widths, const QList<int> &numbers, bool hasHeadings)
{
    const RichTable table = preview_.AddTableRow(label).AddTable(int(rows.size()), int(rows.first().size()));
    table.SetSpacing(3, 0);
    table.SetWidths(QTextLength::FixedLength, widths);
    for (int row = 0; row < rows.size(); ++row)
        for (int column = 0; column < rows[row].size(); ++column)
            if (const QString &text = rows[row][column]; !text.isEmpty())
                table.Cell(row, column).AddText(text, hasHeadings && !row ? rtTitle10Bold : rtText, numbers.contains(column) ? rpRightAlign : rpDefault);
    return table;
}

QString DkPreview::TypeText(const DkReferral &referral)
{
    return referral.type + ", " + referral.typeDescription + (referral.typeText.isEmpty() ? "" : "\r\n" + referral.typeText);
}

void DkPreview::Bill(int id)
{
    const Recordset row = Ask(&IEDkClient::GetBill, id);
    if (row.IsEmpty())
        return;
    const DkBill bill = FromRow<DkBill>(row);
    Head(Icon("economy"), {tr("Bill (DK)"), DayText(bill.billDate), FrameData()->GetUser(bill.responsible).initial});
    Amount ofPatient, ofInsurance;
    bool isReimbursed = false;
    QList<QStringList> lines;
    for (const DkPatientArticle &line : FromRows<DkPatientArticle>(Ask(&IEDkClient::GetPatientArticles, id))) {
        ofPatient += line.OfAll(line.FeeWithTax());
        ofInsurance += line.OfAll(line.reimbursement.value_or(Amount()));
        isReimbursed |= line.reimbursement.has_value();
        lines << QStringList{line.quantity == 1 ? QString() : ShownText(line.quantity) + '*', QString::number(line.articleNr), line.articleText};
    }
    if (lines.isEmpty()) {
        Row(tr("No Articles"));
    } else {
        Row(tr("Private"), MoneyText(ofPatient));
        Row(tr("Health Insurance"), isReimbursed ? MoneyText(ofInsurance) : MoneyText(ofInsurance).replace('0', '-'));
        TableRow(tr("Articles"), lines, {32, 48, 0}, {0, 1});
    }
    ImageRow(tr("PatientCard"), PatientCardImage(bill.CardStatus()), PatientCardStatusText(bill.CardStatus()));
    if (bill.referralID > 0) {
        const auto referral = FromRow<DkReferral>(Ask(&IEDkClient::GetReferral, bill.referralID));
        Row(tr("Referral"), (DayText(referral.referralDate) + "  " + referral.careliable).trimmed() + "\r\n" + TypeText(referral));
        Row(tr("ReferralBillCount"), QString::number(referral.billCount));
    }
}

void DkPreview::Invoice(int id, DkPreviewKind kind)
{
    const Recordset row = Ask(&IEDkClient::GetInvoice, id);
    if (row.IsEmpty())
        return;
    const auto invoice = FromRow<DkInvoice>(row);
    Head(EconomyDk_Images().Get(diInvoiced), {tr("Invoice (DK)"), DayText(invoice.invoiceDate), NameAndNumber(FrameData()->LoadPerson(MainRegistration(invoice.patientID)))});
    const DkBillData data = TEconomyDk::GetInvoiceData(id);
    if (data.lines.empty())
        return Row(tr("No Articles"));
    if (kind == dpView) {
        Row(tr("InvoiceNr"), QString::number(invoice.nr));
        Row(tr("Agreement"), AgreementText(invoice.agreementID));
        Row(tr("Respite"), QString::number(invoice.respite) + ' ' + tr("days"));
        if (const DateTime last = std::max(invoice.printDate, invoice.sentDate); !last.IsEmpty())
            ImageRow({}, InvoiceStateImage(invoice), DayText(last));
    }
    InvoiceArticles(data.lines);
}

void DkPreview::InvoiceArticles(std::vector<DkPatientArticle> lines)
{
    std::ranges::stable_sort(lines, {}, &DkPatientArticle::dataDate);
    Amount net, tax;
    QList<QStringList> rows{{tr("BillId"), tr("Date"), tr("Quantity"), tr("No"), tr("Text"), tr("Fee incl VAT"), {}}};
    for (const DkPatientArticle &line : lines) {
        const Amount lineNet = line.OfAll(line.Fee()), lineGross = line.OfAll(line.FeeWithTax());
        net += lineNet;
        tax += lineGross - lineNet;
        rows << QStringList{{}, DayText(line.dataDate), ShownText(line.quantity), QString::number(line.articleNr), line.articleText,
                            line.patientFee ? MoneyText(lineGross) : QString(), line.taxPercentage ? "*" : ""};
    }
    TableRow(tr("Total"), {{tr("Fee excl VAT"), MoneyText(net), tr("VAT"), MoneyText(tax), tr("Fee incl VAT"), MoneyText(net + tax), {}}},
             {86, 92, 50, 92, 100, 92, 0}, {1, 2, 3, 4, 5});
    const RichTable table = TableRow(tr("Articles"), rows, {52, 84, 68, 52, 0, 96, 16}, {2, 3, 5}, true);
    for (int row = 0; const DkPatientArticle &line : lines)
        table.Cell(++row, 0).AddText(QString::number(line.billID), rtLink, rpDefault, line.billID,
                                     OpenFrameText(miEconomyDk, mcView, vsView, DataRowID(line.billID), "Module|MyWorkBill"));
}

void DkPreview::Referral(int id, DkPreviewKind kind)
{
    const Recordset row = Ask(&IEDkClient::GetReferral, id);
    if (row.IsEmpty())
        return;
    const auto referral = FromRow<DkReferral>(row);
    Head(EconomyDk_Images().Get(diReferral), {tr("Referral (DK)"), DayText(referral.referralDate), NameAndNumber(FrameData()->LoadPerson(referral.patientID))});
    if (kind == dpView) {
        Row(tr("Received"), DayText(referral.received));
        Row(tr("Agreement"), AgreementText(referral.agreementID));
    }
    Row(tr("Type"), TypeText(referral));
    Row({});
    if (kind == dpView) {
        Row(tr("ReferralDate"), DayText(referral.referralDate));
        Row(tr("AgreementNr"), referral.agreementNr);
        Row(tr("Care provider"), referral.careliable);
        Row(tr("Speciality"), referral.Speciality());
    }
    Row(tr("Summary"), referral.summary);
}

void DkPreview::Article(const DkArticleKey &key, DkPreviewKind kind)
{
    const Recordset row = TEconomyDk::GetArticle(key);
    if (row.IsEmpty())
        return;
    const auto article = FromRow<DkArticle>(row);
    const QString nr = QString::number(article.nr);
    Head(Icon("economy"), {tr("Articles (DK)"), QStringList{nr, article.inconvenienceCode, article.specialityType, article.specialityNr}.join("  ")});
    if (kind == dpView) {
        const auto amountWith = [this](const QString &label, std::optional<Amount> amount, const QString &percentLabel, double percent) {
            Row(label, amount ? MoneyText(*amount) : QString());
            Row(percentLabel, amount ? FixedText(Amount(percent)) + '%' : QString());
        };
        Row(tr("ArticleNr"), nr);
        Row(tr("InconvenienceCode"), article.inconvenienceCode);
        Row(tr("Speciality"), SpecialityText(article.specialityType, article.specialityNr));
        Row(tr("ArticleGroup"), article.group);
        Row(tr("MainArticle"), YesNoText(IsJ(article.mainArticle)));
        Row(tr("Local"), YesNoText(IsJ(article.local)));
        amountWith(tr("ReimbursementBase"), article.reimbursementBase, tr("ReimbursementFactor"), article.reimbursementFactor);
        amountWith(tr("PatientFee"), article.patientFee, tr("TaxPercentage"), article.taxPercentage);
        Row({});
    }
    QList<QStringList> codes;
    for (const DkArticleCode &code : FromRows<DkArticleCode>(TEconomyDk::GetArticleCode(key)))
        codes << QStringList{code.code, code.text};
    if (codes.isEmpty())
        Row(tr("No ArticleCodes"));
    else if (codes.size() == 1)
        Row(tr("ArticleCodes"), codes.first().join("  "));
    else
        TableRow(tr("ArticleCodes"), codes, {64, 0});
}

void DkPreview::Payment(int id)
{
    for (const DkPayment &payment : TEconomyDk::GetPayments())
        if (payment.id == id) {
            Head(Icon("economy"), {tr("Payment (DK)"), DayText(payment.paymentDate)});
            Row(tr("Amount"), MoneyText(payment.amount));
        }
}
}

void ShowBillPreview(TfrmPreViewRich &preview, int bill)
{
    DkPreview(preview).Bill(bill);
}

void ShowInvoicePreview(TfrmPreViewRich &preview, int invoice, DkPreviewKind kind)
{
    DkPreview(preview).Invoice(invoice, kind);
}

void ShowReferralPreview(TfrmPreViewRich &preview, int referral, DkPreviewKind kind)
{
    DkPreview(preview).Referral(referral, kind);
}

void ShowArticlePreview(TfrmPreViewRich &preview, const QString &articleKeyText, DkPreviewKind kind)
{
    DkPreview(preview).Article(ParseArticleKeyText(articleKeyText), kind);
}

void ShowPaymentPreview(TfrmPreViewRich &preview, int payment)
{
    DkPreview(preview).Payment(payment);
}

void ShowCollectiveBillPreviewHead(TfrmPreViewRich &preview)
{
    DkPreview(preview).CollectiveBill();
}

QString DateTimeToLongString(DateTime moment)
{
    return DayText(moment) + ' ' + QLocale().toString(moment.ToQTime(), RegionalFormats().longTime);
}
