#include "modules/economy/dialogs/paymenttype.h"
#include "controls/fields/typedfield.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/richtext/richview.h"
#include "modules/economy/session/articlearray.h"
#include "modules/economy/session/ecsession.h"

using namespace ui;

TFormPaymentType::TFormPaymentType(QWidget *owner)
    : TZVStoredPosForm(owner, "FormPaymentType"), RadioButtonPatient(MakeField<QRadioButton>("RadioButtonPatient", tr("&Patient"))),
      RadioButtonPayingParty(MakeField<QRadioButton>("RadioButtonPayingParty", tr("Compan&y:"))),
      RadioButtonRelative(MakeField<QRadioButton>("RadioButtonRelative", tr("Relative:"))),
      CheckBoxShowPrinterSettings(MakeField<QCheckBox>("CheckBoxShowPrinterSettings", tr("Show printer s&ettings"))), grid_(new TZVTreeList),
      EditAdjustedFee(new AmountEdit("EditAdjustedFee")), preview_(new TRichView), LabelPayingParty(MakeField<QLabel>("LabelPayingParty")),
      LabelRelative(MakeField<QLabel>("LabelRelative")), payerImage_(new QLabel), payerName_(MakeField<QLabel>("LabelPayer")),
      ButtonRegister(button("ButtonRegister", tr("&Register"))), ButtonNoPrint(button("ButtonNoPrint", tr("Register &without printing"))),
      ButtonSave(button("ButtonSave", tr("&Save only")))
{
    helpContext = HelpContext(113043);
    grid_->setObjectName("cxGridPaymentType");
    grid_->AddColumn({}, 100).SetAutoWidth(true);
    grid_->AddColumn({}, 65).SetAlignment(1);
    grid_->SubTreeList->setHeaderHidden(true);
    preview_->setObjectName("RichViewReceipt");
    preview_->setFocusPolicy(Qt::ClickFocus);
    payerName_->setFont(TextFont(TextStyle::Bold));
    RadioButtonPatient->setChecked(true);
    QPushButton *const reset = button("ButtonCancelAndReset", tr("C&ancel and reset"));
    payers_ = group(tr("Paying party"), areas(row(RadioButtonPatient, MakeField<QLabel>("LabelPatient")), row(RadioButtonPayingParty, LabelPayingParty),
                                              row(RadioButtonRelative, LabelRelative)));
    auto *const sides = new QHBoxLayout;
    sides->setSpacing(16);
    sides->addLayout(column(group(tr("Payment type"), grid_, line(tr("Adjusted fee:"), EditAdjustedFee)), payers_, areas(CheckBoxShowPrinterSettings)), 4);
    sides->addWidget(group(tr("Current registration"), row(payerImage_, payerName_), preview_, row(stretch(), reset)), 5);
    setLayout(column(sides, ButtonRow({.cancelCaption = tr("&Cancel"), .okName = nullptr, .first = {ButtonRegister, ButtonNoPrint, ButtonSave}})));

    on(ButtonRegister, &QPushButton::clicked, this, [this] { Finish(Register); });
    on(ButtonNoPrint, &QPushButton::clicked, this, [this] { Finish(RegisterWithoutPrinting); });
    on(ButtonSave, &QPushButton::clicked, this, [this] { Finish(SaveOnly); });
    on(reset, &QPushButton::clicked, this, [this] { done(mrAbort); });
    on(grid_->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] { Finish(noPrintDefault_ ? RegisterWithoutPrinting : Register); });
    on(grid_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
        UpdateButtons();
        ShowPreview();
    });
    for (QRadioButton *const payer : {RadioButtonPatient, RadioButtonPayingParty, RadioButtonRelative})
        on(payer, &QRadioButton::toggled, this, [this](bool on) {
            if (on)
                PayerChosen();
        });
    resize(780, 420);
}

void TFormPaymentType::Setup(const TArticleArray &articles, int partyKind, bool noPrintDefault, bool companyInvoiceFromCashReg,
                             const QString &adjustedFeeCaption, const IXMLEcModuleCommonSettings &settings, Recordset paymentTypes,
                             const TThisEcSession &session)
{
    hasPatient_ = bool(session.payment.patientID);
    disableSaveOnly_ = settings.DisableSaveOnlyArticle();
    companyInvoiceFromCashReg_ = companyInvoiceFromCashReg;
    noPrintDefault_ = noPrintDefault;
    for (const TTrArticle &article : articles.articles)
        if (article.payingPart == partyKind)
            articles_.push_back({article.fee, article.compensation, article.tax, article.articleName, article.ecArticleCode});
    for (paymentTypes.First(); !paymentTypes.Eof(); paymentTypes.Next()) {
        PaymentType type{paymentTypes.Int("EcPaymentTypeID"), paymentTypes.Int("Type"), paymentTypes.Int("ReportDefID"),
                         OnGetArticle ? paymentTypes.Int("EcArticleID") : 0, paymentTypes.Text("Name")};
        if (InvoiceMode && type.type != pkInvoice && type.type != pkInvoiceBasis)
            continue;
        TZVTreeListRow *const row = grid_->AddRow(0, false, type.name);
        row->SetTag(int(types_.size()));
        if (type.ecArticleID > 0) {
            type.article = OnGetArticle(type.ecArticleID);
            row->GetCell(1)->SetText(MoneyText(type.article.fee));
        }
        types_.push_back(type);
    }

    const bool adjustable = settings.EnableEditableFee() && !adjustedFeeCaption.isEmpty();
    EditAdjustedFee->setVisible(adjustable);
    if (adjustable)
        CaptionOf(EditAdjustedFee)->setText(QString(adjustedFeeCaption).replace('&', "&&"));

    if (partyKind == ppOther && !session.Company().addressID && OnGetCompany)
        OnGetCompany();
    findChild<QLabel *>("LabelPatient")->setText(session.payment.patientName + "  " + session.payment.personalId);      // the dialog covers his card
    LabelPayingParty->setText(session.Company().addressID ? session.Company().name : QString());
    LabelRelative->setText(session.payment.relative.id > 0 ? session.payment.relative.name : QString());
    RadioButtonRelative->setEnabled(hasPatient_);
    if (InvoiceMode || (session.Company().addressID && partyKind == ppOther))
        RadioButtonPayingParty->setChecked(true);
    payers_->setVisible(!InvoiceMode);
    ShowPayer();
    ShowPreview();
    if (!grid_->isHidden())
        grid_->setFocus();
    else
        (ButtonSave->isDefault() ? ButtonSave : CancelButton())->setFocus();
}

void TFormPaymentType::HideRelative()
{
    RadioButtonRelative->hide();
    LabelRelative->hide();
}

bool TFormPaymentType::SelectPaymentType(int ecPaymentTypeID)
{
    const auto found = std::ranges::find(types_, ecPaymentTypeID, &PaymentType::ecPaymentTypeID);
    grid_->SetSelectedRow(int(found - types_.begin()));
    return found != types_.end();
}

TFormPaymentType::PaymentType TFormPaymentType::Current() const
{
    const TZVTreeListRow *const row = grid_->GetFocusedRow();
    return row ? types_.at(row->GetTag()) : PaymentType();
}

void TFormPaymentType::PayerChosen()
{
    const bool company = RadioButtonPayingParty->isChecked();
    QLabel *const name = company ? LabelPayingParty : LabelRelative;
    if (!InvoiceMode && !RadioButtonPatient->isChecked() && name->text().trimmed().isEmpty()) {
        if (const auto &choose = company ? OnGetCompany : OnGetRelative)
            guarded(this, [&] { name->setText(choose()); });
        if (name->text().trimmed().isEmpty())
            return RadioButtonPatient->setChecked(true);
    }
    ShowPayer();
}

void TFormPaymentType::ShowPayer()
{
    const bool patient = RadioButtonPatient->isChecked(), company = RadioButtonPayingParty->isChecked();
    setWindowTitle(tr("Payment type") + (patient ? tr(" - Patient") : company ? tr(" - Other") : tr(" - Relative")));
    payerName_->setText(patient ? tr("Patient") : (company ? LabelPayingParty : LabelRelative)->text());
    payerImage_->setPixmap(patient || company ? ZVImageModule().Economy_16.Get(patient ? 1 : 0).pixmap(16) : QPixmap());
    UpdateButtons();
}

void TFormPaymentType::UpdateButtons()
{
    const bool company = RadioButtonPayingParty->isChecked();
    const bool canRegister = !types_.empty() && (!company || companyInvoiceFromCashReg_ || InvoiceMode);
    // The type is chosen first: Enter pressed once too often would pay in cash.
    for (QPushButton *const button : {ButtonRegister, ButtonNoPrint})
        button->setEnabled(canRegister && grid_->GetFocusedRow());
    grid_->setVisible(canRegister);
    ButtonSave->setText(company ? tr("&Save for company invoice") : tr("&Save only"));
    ButtonSave->setEnabled(!InvoiceMode && (company ? !LabelPayingParty->text().trimmed().isEmpty()
                                                    : RadioButtonPatient->isChecked() && hasPatient_ && !disableSaveOnly_));
    (types_.empty() ? CancelButton() : !canRegister ? ButtonSave : noPrintDefault_ ? ButtonNoPrint : ButtonRegister)->setDefault(true);
}

void TFormPaymentType::ShowPreview()
{
    std::vector<ArticlePrice> lines = articles_;
    if (const PaymentType type = Current(); type.ecArticleID > 0)
        lines.push_back(type.article);
    preview_->Clear();
    const RichTable table = preview_->Writer().AddTable(int(lines.size()) + 4, 2);
    table.SetWidths(QTextLength::PercentageLength, {65, 35});
    int row = 0;
    const auto add = [&](const QString &label, const QString &amount, int style = rtText) {
        table.Cell(row, 0).AddText(label, style, rpDefault);
        table.Cell(row++, 1).AddText(amount, style, rpRightAlign);
    };
    ArticlePrice total;
    for (const ArticlePrice &line : lines) {
        add((line.code.trimmed() + ' ' + line.name).trimmed(), MoneyText(line.fee));
        total.fee += line.fee;
        total.tax += line.tax;
        total.compensation += line.compensation;
    }
    add({}, "_____________");
    add(tr("Total:"), MoneyText(total.fee), rtTitle10Bold);
    add(tr("VAT:"), MoneyText(total.tax));
    add(tr("Reimbursement:"), MoneyText(total.compensation));
}

void TFormPaymentType::Finish(Mode mode)
{
    if (!TypedField::Check(this))           // a double click comes here, too
        return;
    if (!grid_->GetFocusedRow())
        grid_->SelectFirstRow();            // what is only saved is paid later, in whatever way
    RegisterMode = mode;
    accept();
}

#include "moc_paymenttype.cpp"
