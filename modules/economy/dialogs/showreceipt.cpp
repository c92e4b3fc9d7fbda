#include "modules/economy/dialogs/showreceipt.h"
#include "controls/layout.h"
#include "controls/linktext.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "frames/addresses/addressformlist.h"
#include "modules/economy/session/trrefund.h"

using namespace ui;

namespace {
QString PatientLine(PatientID id)
{
    if (!id)
        return {};
    const Recordset patient = Ask(&IEcClient::GetPatient, id);
    return (FormatCodeNumber(patient.Text("CodeNumber"), patient.Text("CodeNumberType"), patient.Date("BirthDate")).trimmed() + "  "
            + patient.Text("Name").trimmed()).trimmed();
}

Item Value(const char *name, const QString &caption)
{
    return line(caption, MakeField<QLabel>(name));
}

QHBoxLayout *SideBySide(const Item &left, const Item &right)
{
    auto *const box = new QHBoxLayout;
    box->setSpacing(16);
    box->addLayout(column(left), 1);
    box->addLayout(column(right), 1);
    return box;
}

// Who is asked for what the patients have not paid of these visits.
QString Funders(const TTrMain &payment)
{
    QStringList funders;
    for (const TTrArticle &line : payment.articles->articles)
        if (line.trArticleClaimID) {
            const int agreement = Ask(&IEcClient::GetTrArticleClaimHead, line.trArticleClaimID).Int("EcContractID");
            funders << Ask(&IEcClient::GetEcContract, agreement).Text("Name");
        }
    funders.removeDuplicates();
    return funders.join(", ");
}

class TFormViewCancellation : public TZVStoredPosForm {
    Q_DECLARE_TR_FUNCTIONS(TFormViewCancellation)

public:
    explicit TFormViewCancellation(TTrCancellation &cancellation) : TZVStoredPosForm(nullptr, "FormViewCancellation")
    {
        setWindowTitle(tr("View cancellation"));
        helpContext = HelpContext(113037);
        QFormLayout *const values = form();
        AddValue(values, "LabelDate", tr("Date:"),
                 DateToDisplayString(false, cancellation.trDate) + ' ' + QLocale().toString(cancellation.trDate.ToQTime(),
                                                                                            RegionalFormats().longTime));
        AddValue(values, "LabelCashier", tr("Cashier:"), GetUserName(cancellation.createdBy));
        AddValue(values, "LabelSessionID", tr("Session ID:"), QString::number(cancellation.trSessionID));
        AddValue(values, "LabelNumber", "#", QString::number(cancellation.number));
        QLabel *const original = AddValue(values, "LabelOriginalNumber", tr("Original number:"), QString::number(cancellation.originalNumber));
        SetLinkText(original, original->text());
        AddValue(values, "LabelStatus", tr("Cancelling") + ':', FrameData()->GetTerm(TermID(cancellation.cancellationTypeID)).termName);
        auto *const comment = MakeField<QPlainTextEdit>("MemoComment");
        comment->setPlainText(cancellation.comment);
        comment->setReadOnly(true);
        QPushButton *const copy = button("ButtonCopy", tr("Copy"));
        setLayout(column(values, above(tr("Comment:"), comment), ButtonRow({.first = {copy}})));
        on(copy, &QPushButton::clicked, this, [&cancellation] { cancellation.Print(); });
        on(original, &QLabel::linkActivated, this,
           [&cancellation] { ShowTransaction(cancellation.orgTrMainID, cancellation.party, cancellation.ecCashRegName); });
        OKButton()->setFocus();
        resize(420, 320);
    }
};
}

TFormShowReceipt::TFormShowReceipt(std::unique_ptr<TTrMain> transaction, const IXMLEcModuleCommonSettings *settings, const ReceiptHandlers &handlers)
    : TZVStoredPosForm(nullptr, "FormShowReceipt"), transaction_(std::move(transaction)), handlers_(handlers),
      articles_(new DataGrid("cxGridArticles", {{"EcArticleCode", tr("Article no"), 60}, {"ArticleDate", tr("Visit date"), 70},
                                                {"ArticleName", tr("Article"), 0},
                                                {"SubFee", tr("Fee"), 75}, {"SubComp", tr("Reimb."), 75}})),
      items_(new DataGrid("cxGridItems", {{"Name", tr("Item"), 0}, {"SubFee", tr("Fee"), 70}, {"SubComp", tr("Reimb."), 70}})), LabelStatus(title({})),
      ButtonMore(button("ButtonMore", tr("&More >> "))), ButtonArticleCode(button("ButtonArticleCode", tr("Show &article code"))),
      ButtonItemCode(button("ButtonItemCode", tr("Show &item code"))), ButtonViewClaim(button("ButtonViewClaim", tr("&View claim"))),
      ButtonRefund(button("ButtonRefund", tr("&Refund"))), ButtonCancellation(button("ButtonCancellation", tr("&Cancellation")))
{
    setWindowTitle(tr("Previous registration"));
    helpContext = HelpContext(113035);
    useStoredSize = false;
    const TTrMain &payment = *transaction_;
    LabelStatus->setObjectName("LabelStatus");
    auto *const original = MakeField<QLabel>("LabelOriginal");
    QPushButton *const copy = button("ButtonCopy", tr("&Copy"));
    articles_->setMinimumSize(660, 90);
    more_ = MorePanel(settings && *settings ? settings->EcUnitCaption() : tr("Cash register unit"));
    setLayout(column(row(LabelStatus, original), MainGroup(), articles_, more_,
                     ButtonRow({.okCaption = tr("Close"), .okName = "ButtonClose", .cancelName = nullptr,
                                .first = {ButtonMore, ButtonViewClaim, copy, ButtonRefund, ButtonCancellation}})));
    ButtonRefund->setVisible(bool(handlers.OnRefund));
    ButtonCancellation->setVisible(bool(handlers.OnCancel));
    ShowStoredStatus();
    const auto *const refund = dynamic_cast<const TTrRefund *>(&payment);
    original->setVisible(refund);
    if (refund) {
        SetLinkText(original, tr("Original") + " # " + QString::number(refund->GetOriginalNumber()));
        on(original, &QLabel::linkActivated, this, [refund, known = settings ? *settings : IXMLEcModuleCommonSettings()] {
            ShowTransaction(refund->orgTrMainID, refund->party, refund->ecCashRegName, {}, known ? &known : nullptr);
        });
    }
    articles_->Show(Ask(&IEcClient::GetTransactionArticles, payment.trMainID));
    ShowArticle();
    ShowMore(refund);
    OKButton()->setFocus();

    on(articles_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TFormShowReceipt::ShowArticle);
    OnClick(ButtonMore, [this] { ShowMore(more_->isHidden()); });
    OnClick(ButtonArticleCode, [this] {
        TFormShowCodeSys codes(tr("Codesystem for article") + ' ' + articles_->Current().Text("ArticleName"));
        codes.FillArticleCodes(Ask(&IEcClient::GetTrArticleCodeValues, articles_->Current().Int("TrArticleID")));
        codes.ShowModal();
    });
    OnClick(ButtonItemCode, [this] {
        TFormShowCodeSys codes(tr("Code system for item") + ' ' + items_->Current().Text("Name"));
        codes.FillItemCodes(Ask(&IEcClient::GetTrArticleItemCodeValues, articles_->Current().Int("TrArticleID"), items_->Current().Int("EcItemID")));
        codes.ShowModal();
    });
    OnClick(ButtonViewClaim, [this] {
        handlers_.OnViewClaim(articles_->Current().Int("TrArticleClaimID"));
        accept();
    });
    OnClick(copy, [this] { transaction_->Print(); });
    OnClick(ButtonRefund, [this, &payment] {
        QString message = tr("Payment refunding is complete");
        if (const QString funders = Funders(payment); !funders.isEmpty())
            message += "\n\n" + tr("The visit is no longer claimed from %1. If it took place, register it anew on its day, with the free pass if there is one.").arg(funders);
        if (handlers_.OnRefund(payment.trMainID, payment.ecPaymentType, payment.patientID))
            Corrected(tr("Refunded"), message);
        else
            ShowStoredStatus();
    });
    OnClick(ButtonCancellation, [this, &payment] {
        if (handlers_.OnCancel(payment.trMainID, payment.ecCashRegID, payment.trSessionID, payment.patientID))
            Corrected(tr("Cancelled"), tr("Payment cancellation complete"));
        else
            ShowStoredStatus();
    });
}

TFormShowReceipt::~TFormShowReceipt() = default;

QWidget *TFormShowReceipt::MainGroup()
{
    const TTrMain &payment = *transaction_;
    QFormLayout *const left = form(), *const right = form();
    AddValue(left, "LabelNumber", tr("Number:"), "# " + QString::number(payment.number));
    AddValue(left, "LabelDate", tr("Payment date:"), DateTimeToShortString(payment.trDate));
    AddValue(left, "LabelCashReg", tr("Cash register:"), payment.ecCashRegName);
    AddValue(left, "LabelSessionID", tr("Session ID:"), QString::number(payment.trSessionID));
    AddValue(left, "LabelCashier", tr("Cashier:"), GetUserName(payment.createdBy));
    AddValue(right, "LabelPaymentType", tr("Payment type:"), PaymentKindName(payment.ecPaymentType));
    AddValue(right, "LabelFee", tr("Fee total:"), MoneyText(payment.subFee))->setFont(TextFont(TextStyle::Bold));
    if (payment.subTax > Amount())
        AddValue(right, "LabelTax", tr("VAT:"), MoneyText(payment.subTax));
    if (payment.ecPaymentType == pkInvoice) {
        AddValue(right, "LabelInvoiceStatus", tr("Invoice status:"), payment.invoiceStatus1 == "N" ? tr("New invoice") : payment.invoiceStatus1);
        AddValue(right, "LabelCreditStatus", tr("Credit status:"), payment.invoiceStatus2 == "N" ? tr("Unpaid") : payment.invoiceStatus2);
    }
    QFormLayout *const below = form();
    const QString prompt = tr("Paying party");
    if (payment.relativeID > 0)
        AddValue(below, "LabelPayingParty", prompt + tr(" - Relative:"), payment.relativeName);
    else if (payment.addressID)
        AddValue(below, "LabelPayingParty", prompt + tr(" - Company:"), TZVAddressFormList(this).GetAddressField(payment.addressID, "Name"));
    else
        AddValue(below, "LabelPayingParty", prompt + tr(" - Patient"), PatientLine(payment.patientID));
    if (payment.refundTypeID_Refunded > 0)
        AddValue(below, "LabelComment", tr("Comment:"), payment.comment);
    return group(tr("Payment"), SideBySide(left, right), below);
}

QWidget *TFormShowReceipt::MorePanel(const QString &ecUnitCaption)
{
    const Item patient = Value("LabelPatient", tr("Patient:"));
    patient_ = patient.layout->itemAt(0)->widget();
    QVBoxLayout *const details = column(
        Value("LabelOwnedBy", tr("Resp. care provider:")), Value("LabelCreatedBy", tr("Created by:")), Value("LabelEcUnit", ecUnitCaption + ':'),
        Value("LabelUnit", tr("ZRK-unit:")), Value("LabelAccount", tr("Account:")), Value("LabelArticleTax", tr("Article VAT:")),
        Value("LabelVisitDate", tr("Visit date:")), Value("LabelArticleReimb", tr("Article reimb:")), patient);
    details->setSpacing(0);
    return group(tr("Article"), SideBySide(details, column(items_, row(ButtonArticleCode, ButtonItemCode))));
}

// The buttons open dialogs and print: none of them is begun while another runs.
void TFormShowReceipt::OnClick(QPushButton *button, const std::function<void()> &work)
{
    on(button, &QPushButton::clicked, this, [this, work] {
        if (busy_)
            return;
        const QScopedValueRollback busy(busy_, true);
        work();
    });
}

// Read anew: a colleague may have refunded or cancelled it while it was on the screen.
void TFormShowReceipt::ShowStoredStatus()
{
    const Recordset head = Ask(&IEcClient::GetTransaction, transaction_->trMainID);
    const auto why = [&](const char *field) { return ": " + FrameData()->GetTerm(head.Get<TermID>(field)).termName; };
    ShowStatus(head.Int("RefundTypeID_Refunded") > 0           ? tr("Refunding") + why("RefundTypeID_Refunded")
               : head.Int("RefundTypeID_RefundedBy") > 0       ? tr("Refunded")
               : head.Int("CancellationTypeID_Canceled") > 0   ? tr("Cancelling") + why("CancellationTypeID_Canceled")
               : head.Int("CancellationTypeID_CanceledBy") > 0 ? tr("Cancelled") : QString());
}

void TFormShowReceipt::ShowStatus(const QString &status)
{
    LabelStatus->setText(status);
    LabelStatus->setVisible(!status.isEmpty());
    ButtonRefund->setEnabled(status.isEmpty());
    ButtonCancellation->setEnabled(status.isEmpty());
}

void TFormShowReceipt::Corrected(const QString &status, const QString &message)
{
    ShowStatus(status);
    OKButton()->setFocus();
    MessageDlgDefault(message, mtInformation, mbOK);
}

void TFormShowReceipt::ShowArticle()
{
    const Recordset line = articles_->Current();
    const TTrArticle *const article = transaction_->FindArticle(line.Int("TrArticleID"));
    items_->Show(article ? article->itemData : Recordset());
    const auto show = [this](const char *name, const QString &text) { more_->findChild<QLabel *>(name)->setText(text); };
    show("LabelOwnedBy", GetUserName(line.Get<UserDataID>("OwnedBy")));
    show("LabelCreatedBy", GetUserName(line.Get<UserDataID>("CreatedBy")));
    show("LabelEcUnit", line.Text("EcUnitName"));
    show("LabelUnit", line.Int("UnitID") > 0 ? FrameData()->GetUnit(line.Get<UnitID>("UnitID")).name : QString());
    show("LabelAccount", line.Text("Account"));
    show("LabelArticleTax", MoneyText(line.Get<Amount>("SubTax")));
    show("LabelVisitDate", DateToDisplayString(false, line.Date("ArticleDate")));
    show("LabelArticleReimb", MoneyText(line.Get<Amount>("SubComp") - line.Get<Amount>("SubFee")));
    show("LabelPatient", PatientLine(line.Get<PatientID>("PatientID")));
    patient_->setVisible(line.Int("PatientID") > 0);
    ButtonArticleCode->setEnabled(article);
    ButtonItemCode->setEnabled(items_->HasRecords());
    ButtonViewClaim->setEnabled(line.Int("TrArticleClaimID") > 0 && handlers_.OnViewClaim);
}

void TFormShowReceipt::ShowMore(bool on)
{
    more_->setVisible(on);
    if (on || isVisible())
        ButtonMore->setText(on ? tr("Less <<") : tr("More >>"));
    layout()->activate();
    resize(std::max(width(), minimumSizeHint().width()), minimumSizeHint().height() + 20);
    if (isVisible())
        EnsureFormOnScreen(this);
}

TFormShowCodeSys::TFormShowCodeSys(const QString &caption)
    : TZVStoredPosForm(nullptr, "FormShowCodeSys"), grid_(new DataGrid("cxGrid1", {{"CodeSysType", tr("Type"), 140}, {"CodeSysName", tr("Codes"), 0}}))
{
    setWindowTitle(caption);
    helpContext = HelpContext(113034);
    auto *const value = MakeField<QPlainTextEdit>("MemoValue");
    value->setReadOnly(true);
    setLayout(column(grid_, above(tr("Value:"), value), ButtonRow({.cancelName = nullptr})));
    on(grid_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this, value](TZVTreeListRow *row) {
        value->setPlainText(row ? grid_->At(row).Text("CodeValue") : QString());
    });
    resize(440, 360);
}

int TFormShowCodeSys::Fill(Recordset codes, bool ofItem)
{
    const QMap<int, QString> levels{{1, tr("Cash register")}, {3, tr("Care liable")}, {4, tr("Cash register unit")}, {5, tr("Article")}, {6, tr("ZRK Unit")}};
    Recordset list({{"CodeSysType"}, {"CodeSysName"}, {"CodeValue"}});
    for (codes.First(); !codes.Eof(); codes.Next())
        list.AddRow({ofItem ? tr("Item") : levels.value(codes.Int("InformationLevel")), FrameData()->GetTerm(codes.Get<TermID>("CodeSysID")).termName,
                     codes.Text("CodeValue")});
    grid_->GetColumn(0)->SetVisible(!ofItem);
    grid_->SubTreeList->setHeaderHidden(ofItem);
    grid_->Show(list);
    return list.RecordCount();
}

void ShowCancellation(int trMainID, const QString &ecCashRegName, TZVParty *party)
{
    if (TTrCancellation cancellation; cancellation.Load(trMainID, ecCashRegName, party))
        TFormViewCancellation{cancellation}.ShowModal();
}

#include "moc_showreceipt.cpp"
