#include "modules/economy/accounting/accounting.h"
#include "controls/fields/typedfield.h"
#include "controls/pane.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/session/economyfunctions.h"

using namespace ui;

namespace {
enum SessionEvent {
    evOpened = 1, evIncoming, evDeposit, evDeficit, evSurplus, evCashPayments, evClosed, evLogOn,
    evStartChange = 101, evMoreChange = 103, evLessChange,
};

// The log, and what it adds to the figures.
Recordset ReadEvents(TCurrentAccounting &figures)
{
    using enum FieldType;
    Recordset events({{"EventDate", DateTime}, {"EventDescr", String, 80}, {"Amount", Currency}, {"UserName", String, 50},
                      {"EventType", Integer}, {"UserId", Integer}});
    Recordset rows = Ask(&IEcClient::GetSessionEvents, figures.trSessionID);
    for (rows.First(); !rows.Eof(); rows.Next()) {
        const int type = rows.Int("EventType");
        const auto user = rows.Get<UserID>("UserID");
        const auto amount = rows.Get<Amount>("Amount");
        const bool hasAmount = type != evOpened && type != evClosed && type != evLogOn;
        events.AddRow({rows.Value("EventDate"), SessionEventText(type), hasAmount ? QVariant(amount.ToDouble()) : QVariant(),
                       FrameData()->GetUserByUserID(user).name, type, user.value});
        if (!figures.userIDs.contains(user))
            figures.userIDs << user;
        if (type == evIncoming)
            figures.incomingBalance += amount;
        else if (type >= evDeposit && type <= evSurplus)
            figures.depositsAndCorrections += amount;
        else if (type >= evStartChange)
            figures.changeAmount += amount;
    }
    return events;
}

void ReadPayments(TCurrentAccounting &f)
{
    const auto sums = [&](int kind, UserID user = {}) {
        const EcArticleSums read = ReadSessionArticleSums(f.trSessionID, kind, user);
        return std::pair(read.subFee, read.subTax);
    };
    std::tie(f.cashTotal, f.cashTax) = sums(pkCash);
    std::tie(f.cardTotal, f.cardTax) = sums(pkCard);
    std::tie(f.invoiceTotal, f.invoiceTax) = sums(pkInvoice);
    f.invoiceBasisTotal = sums(pkInvoiceBasis).first;
    f.myCash = sums(pkCash, FrameData()->user.userID).first;
    f.myCard = sums(pkCard, FrameData()->user.userID).first;
    f.accumulatedCash = f.incomingBalance + f.depositsAndCorrections + f.cashTotal;
    f.cashRegTotal = f.accumulatedCash + f.changeAmount;

    const Recordset corrections = Ask(&IEcClient::GetSessionCorrectionTotals, f.trSessionID);
    f.ccSameSession = corrections.Int("ccSameSession");
    f.ccInOtherSession = corrections.Int("ccInOtherSession");
    f.ccByOtherSession = corrections.Int("ccByOtherSession");
    f.rCount = corrections.Int("rCount");
    f.rSubFee = corrections.Get<Amount>("rSubFee");
    f.rSubTax = corrections.Get<Amount>("rSubTax");

    const Recordset range = Ask(&IEcClient::GetSessionNumberRange, f.trSessionID);
    f.minTrDate = range.Date("MinTrDate").Day();
    f.maxTrDate = range.Date("MaxTrDate").Day();
    f.minNumber = range.Int("MinNumber");
    f.maxNumber = range.Int("MaxNumber");
}
}

TFrameAccounting::TFrameAccounting(int ecCashRegID, const QString &cashRegName, bool allowCashOperations, int ecModuleID, const QString &ecModuleName)
    : allowCashOperations_(allowCashOperations), ecModuleID_(ecModuleID), ecModuleName_(ecModuleName), figures_{ecCashRegID, cashRegName},
      cxGridEvents(new DataGrid("cxGridEvents",
                                {{"EventDate", tr("When"), 100,
                                  [](const Recordset &row) { return DateTimeToShortString(row.Date("EventDate")); }},
                                                 {"EventDescr", tr("Event description"), 0}, {"Amount", tr("AmountX"), 80},
                                                 {"UserName", tr("User name"), 100}}))
{
    setObjectName("FrameAccounting");
    ButtonMore = button("ButtonMore", {});
    ButtonStandardReport = button("ButtonStandardReport", tr("Standard report"));
    ButtonDefinedReport = button("ButtonDefinedReport", tr("Defined report"));
    ButtonCloseSession = button("ButtonCloseSession", tr("&Close session"));
    const TCurrentAccounting &f = figures_;
    const auto period = [&f] { return f.minNumber < 1 ? QString() : DateToDisplayString(false, f.minTrDate) + " - " + DateToDisplayString(false, f.maxTrDate); };
    QGroupBox *const session = group(
        tr("Session"), Value("LabelSessionID", tr("Session ID:"), [&f] { return QString::number(f.trSessionID); }),
        Value("LabelNumber", tr("Number:"),
              [&f] { return f.minNumber < 1 ? tr("No payments registered") : QString("%1 - %2").arg(f.minNumber).arg(f.maxNumber); }),
        Value("LabelPeriod", tr("Period:"), period));
    QScrollArea *const balances = page(session, Balances(), row(ButtonMore, ButtonStandardReport, ButtonDefinedReport));
    balances->setFixedWidth(380);
    balances->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    cashBox_ = CashBoxChanges();
    QVBoxLayout *const log = column(cxGridEvents, cashBox_);
    log->setContentsMargins(0, 16, 16, 16);
    log->setStretch(0, 1);
    auto *const sides = new QHBoxLayout(this);
    sides->setContentsMargins(0, 0, 0, 0);
    sides->addWidget(balances);
    sides->addLayout(log, 1);
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
    Layout();

    on(ButtonMore, &QPushButton::clicked, this, [this] {
        detailed_ = !detailed_;
        Layout();
    });
    on(ButtonStandardReport, &QPushButton::clicked, this, [this] {
        TFormCloseSessionConfirm dialog;
        dialog.setWindowTitle(tr("Detail report"));
        if (dialog.ShowModal() != mrOk)
            return;
        Refresh();          // a colleague takes payments too: the parts of the report would not add up
        OnStandardReport(figures_, events_, dialog.Options());
    });
    on(ButtonDefinedReport, &QPushButton::clicked, this, [this] {
        OnDefinedReport(figures_.ecCashRegID, figures_.cashRegName, figures_.trSessionID, ecModuleName_, ecModuleID_);
    });
    on(ButtonCloseSession, &QPushButton::clicked, this, &TFrameAccounting::CloseSession);
}

Item TFrameAccounting::Value(const char *name, const QString &caption, std::function<QString()> text)
{
    auto *const label = MakeField<QLabel>(name);
    label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    values_.emplace_back(label, std::move(text));
    return line(caption, label);
}

QWidget *TFrameAccounting::Balances()
{
    using F = TCurrentAccounting;
    const F &f = figures_;
    const auto sum = [this](const char *name, const QString &caption, std::function<Amount()> amount) {
        return Value(name, caption, [amount] { return MoneyText(amount(), 2); });
    };
    const auto money = [&](const char *name, const QString &caption, Amount F::*member) { return sum(name, caption, [&f, member] { return f.*member; }); };
    const auto count = [&](const char *name, const QString &caption, int F::*member) { return Value(name, caption, [&f, member] { return QString::number(f.*member); }); };
    const auto bold = [this](const Item &line) {
        values_.last().first->setFont(TextFont(TextStyle::Bold));
        return line;
    };
    const Item cancellations = count("LabelCancellations", tr("No of cancellations:"), &F::ccSameSession);
    short_ = group(tr("Cash register balance"), money("LabelAckumulatedCash", tr("Ackumulated cash payments:"), &F::accumulatedCash),
                   money("LabelCardTotal", tr("Card registrations:"), &F::cardTotal), money("LabelChange", tr("Current change amount:"), &F::changeAmount),
                   bold(money("LabelCashTotal", tr("Cash total:"), &F::cashRegTotal)));
    other_ = group(tr("Other"), count("LabelCancelledInOther", tr("Cancelled in other session:"), &F::ccInOtherSession),
                   count("LabelCancelledByOther", tr("Cancelled by other session:"), &F::ccByOtherSession));
    other_->setObjectName("GroupBoxOther");
    details_ = pane(column(
        group(tr("Cash register balance"), bold(money("LabelCashTotalDetail", tr("Cash total:"), &F::cashRegTotal)),
              money("LabelMyCash", tr("- My registrations:"), &F::myCash), sum("LabelOthersCash", tr("- Others:"), [&f] { return f.cashTotal - f.myCash; }),
              money("LabelDeposits", tr("Deposits and corrections:"), &F::depositsAndCorrections),
              money("LabelIncoming", tr("Incoming balance:"), &F::incomingBalance),
              money("LabelChangeDetail", tr("Current change amount:"), &F::changeAmount), cancellations, money("LabelRefunded", tr("Refunded:"), &F::rSubFee)),
        group(tr("Non cash registration"), money("LabelCardTotalDetail", tr("Card registrations:"), &F::cardTotal),
              money("LabelMyCard", tr("- My registrations:"), &F::myCard), sum("LabelOthersCard", tr("- Others:"), [&f] { return f.cardTotal - f.myCard; }),
              money("LabelInvoiceTotal", tr("Invoice total:"), &F::invoiceTotal),
              money("LabelInvoiceBasisTotal", tr("Invoice basis total:"), &F::invoiceBasisTotal)),
        group(tr("VAT"), sum("LabelPaymentsTax", tr("Cash and card payments:"), [&f] { return f.cardTax + f.cashTax; }),
              money("LabelInvoiceTax", tr("Invoices:"), &F::invoiceTax), money("LabelRefundedTax", tr("Reversed by refunds:"), &F::rSubTax),
              bold(sum("LabelTaxTotal", tr("VAT total:"), [&f] { return f.cardTax + f.cashTax + f.invoiceTax; }))),
        other_), 0);
    QVBoxLayout *const both = areas(short_, details_);
    both->setContentsMargins(0, 10, 0, 0);
    return pane(both);
}

QWidget *TFrameAccounting::CashBoxChanges()
{
    fields_ = {{new AmountEdit("EditDeposit"), evDeposit, -1}, {new AmountEdit("EditDeficit"), evDeficit, -1}, {new AmountEdit("EditSurplus"), evSurplus, 1},
               {new AmountEdit("EditIncreaseChange"), evMoreChange, 1}, {new AmountEdit("EditDecreaseChange"), evLessChange, -1}};
    for (const CashField &field : std::as_const(fields_))
        on(field.edit, &QLineEdit::returnPressed, this, [this, field] {
            ReadAmount(field.edit->text()) ? RegisterEvent(field) : field.edit->clear();
        });
    QPushButton *const first = button("ButtonRegisterEvent", tr("Register"));
    on(first, &QPushButton::clicked, this, [this] {
        const auto filled = std::ranges::find_if(fields_, [](const CashField &field) { return field.edit->Value() > Amount(); });
        if (filled != fields_.end())
            RegisterEvent(*filled);
    });
    return pane(column(group(tr("Cash box changes"), line(tr("Deposit:"), fields_[0].edit), line(tr("Deficit:"), fields_[1].edit), line(tr("Surplus:"), fields_[2].edit),
                             line(tr("Increase change:"), fields_[3].edit), line(tr("Decrease change:"), fields_[4].edit)),
                       row(first, stretch(), ButtonCloseSession)), 0);
}

void TFrameAccounting::LoadSession(int trSessionID, int ecCashRegID)
{
    if (ecCashRegID != figures_.ecCashRegID) {
        MessageDlgDefault(tr("Wrong cashregid!"), mtWarning, mbOK);
        return;
    }
    figures_.trSessionID = trSessionID;
    Refresh();
}

// The user comes back from another tab, where he may have paid or cancelled in this session.
void TFrameAccounting::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    QTimer::singleShot(0, this, [this] {
        if (sessionOpen_ && isVisible())
            guarded(this, [this] { Refresh(); });
    });
}

// Enter in a field registers its amount. One that does not fit would be passed over without a word.
void TFrameAccounting::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        guarded(this, [this] { TypedField::Check(this); });
    QWidget::keyPressEvent(event);
}

void TFrameAccounting::Refresh()
{
    const Recordset session = Ask(&IEcClient::GetSession, figures_.trSessionID);
    sessionOpen_ = !session.IsEmpty() && session.IsNull("Stop");
    if (!sessionOpen_ && OnSessionClosed)       // here, or by a colleague
        OnSessionClosed();
    TCurrentAccounting figures{figures_.ecCashRegID, figures_.cashRegName, figures_.trSessionID};
    events_ = ReadEvents(figures);
    ReadPayments(figures);
    figures_ = figures;
    cxGridEvents->Show(events_);
    cxGridEvents->SetSelectedRow(cxGridEvents->GetRowCount() - 1);
    for (const auto &[label, text] : std::as_const(values_))
        label->setText(text());
    Layout();
}

void TFrameAccounting::Layout()
{
    cashBox_->setVisible(allowCashOperations_ && sessionOpen_);
    short_->setVisible(!detailed_);
    details_->setVisible(detailed_);
    other_->setVisible(figures_.ccInOtherSession > 0 || figures_.ccByOtherSession > 0);
    ButtonMore->setText(detailed_ ? tr("Less <<") : tr("More >>"));
    ButtonStandardReport->setVisible(bool(OnStandardReport));
    ButtonDefinedReport->setVisible(bool(OnDefinedReport));
}

bool TFrameAccounting::SaveEvents(const QList<std::pair<int, Amount>> &events)
{
    Recordset rows = Ask(&IEcClient::GetNewSessionEvents);
    for (const auto &[type, amount] : events) {
        rows.Append();
        rows.Set("TrSessionID", figures_.trSessionID);
        rows.Set("EcCashRegID", figures_.ecCashRegID);
        rows.Set("EventDate", Now());
        rows.Set("EventType", type);
        rows.Set("UserID", FrameData()->user.userID);
        rows.Set("Amount", amount);
        rows.Post();
    }
    return TellIfOvertaken(tr("Cash register"), [&] { Ask(&IEcClient::SaveSessionEvents, rows); });
}

void TFrameAccounting::RegisterEvent(const CashField &field)
{
    if (!sessionOpen_)
        return;
    if (const Amount amount = field.edit->Value(); field.sign < 0) {
        Refresh();                      // a colleague may have paid something back
        if (amount > figures_.cashRegTotal)
            return void(Refuse(field.edit, tr("There is %1 in the cash box.").arg(MoneyText(figures_.cashRegTotal))));
    }
    if (SaveEvents({{field.eventType, field.edit->Value() * field.sign}}))
        field.edit->clear();            // at once: the money must not be taken out again when the figures cannot be read
    Refresh();
    cxGridEvents->setFocus();
}

void TFrameAccounting::CloseSession()
{
    // What is still in a field could not be registered any more, and would be missing from the balance of the next session.
    if (!TypedField::Check(this))
        return;
    const auto typed = std::ranges::find_if(fields_, [](const CashField &field) { return field.edit->Value() != Amount(); });
    if (typed != fields_.end())
        return void(Refuse(typed->edit, tr("This amount has not been registered yet.")));
    if (MessageDlgCaption(tr("Close session"), tr("Do you want to close current session?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    TFormCloseSessionConfirm dialog;
    if (dialog.ShowModal() != mrOk)
        return;
    // A colleague may have closed it and opened the next.
    if (std::get<int>(Ask(&IEcClient::GetOpenSession, figures_.ecCashRegID)) != figures_.trSessionID) {
        MessageDlgCaption(tr("Close session"), tr("The session has already been closed."), mtInformation, mbOK, {}, mbOK);
    } else if (SaveEvents({{evCashPayments, GetSessionFeeSum(figures_.trSessionID, pkCash, {})}, {evClosed, {}}})) {
        Recordset session = Ask(&IEcClient::GetSession, figures_.trSessionID);
        session.Set("Stop", Now());
        session.Post();
        Ask(&IEcClient::SaveSession, session);
    }
    Refresh();
    if (OnStandardReport)
        OnStandardReport(figures_, events_, dialog.Options());
}

#include "moc_accounting.cpp"
