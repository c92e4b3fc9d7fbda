#include "modules/national_billing/bills/invoice_list.h"
#include "controls/fields/numberfield.h"
#include "core/base/dates.h"
#include "frames/patientcards.h"
#include "modules/national_billing/bills/bill_dialogs.h"
#include "modules/national_billing/bills/dkchecklist.h"
#include "modules/national_billing/bills/dkpreviews.h"
#include "modules/national_billing/bills/dkprint.h"
#include "modules/national_billing/bills/invoice_dialogs.h"

using namespace ui;

QList<Column<DkInvoice>> TfrmEconomyDkMyWorkInvoices::Columns(TfrmEconomyDkMyWorkInvoices *frame)
{
    using I = DkInvoice;
    using C = Column<I>;
    return {{"Date", tr("Date"), 85, &I::invoiceDate, [](const I &invoice) { return DateToDisplayString(false, invoice.invoiceDate); }},
            {"InvoiceNr", tr("InvoiceNr"), 58, &I::nr},
            {"PatientID", tr("PatientID"), 90, &I::codeNumber, &I::DisplayCodeID},
            {"PatientName", tr("PatientName"), 160, &I::name},
            C("Agreement", tr("Agreement"), 70, &I::agreementID, [frame](const I &invoice) { return frame->AgreementName(invoice.agreementID); }).ByText(),
            {"Respite", tr("Respite"), 42, &I::respite},
            StateColumn<I>("State", InvoiceStateImage),
            C("Filler", {}, 0, &I::id, [](const I &) { return QString(); }).AutoWidth()};
}

TfrmEconomyDkMyWorkInvoices::TfrmEconomyDkMyWorkInvoices(QWidget *parent)
    : DkAgreementList(parent, tr("Invoices (DK)"), Columns(this), &DkInvoice::id, "Invoices", dpInvoices),
      clbInvoiceSelection(new DkCheckList("clbInvoiceSelection", {tr("To be handled"), tr("Printed"), tr("Sent")}, 1)),
      cbxDebitor(MakeField<QComboBox>("cbxDebitor", {}, Wide::LongChoice)), cbxAddress(MakeField<QComboBox>("cbxAddress", {}, Wide::LongChoice)),
      btnPatient(button("btnPatient", tr("Patient..."))), lblPatientCodeNumber(MakeField<QLabel>("lblPatientCodeNumber")),
      lblPatientName(MakeField<QLabel>("lblPatientName")), edtInvoiceNr(MakeField<QLineEdit>("edtInvoiceNr", {}, Wide::Code)),
      edtBillNr(MakeField<QLineEdit>("edtBillNr", {}, Wide::Code))
{
    helpContext = 125010;
    TreeList->GetColumn(TreeList->GetColCount() - 2)->SetGlyph(EconomyDk_Images().Get(diPrinted));
    AddTool(ttView, [this] { View(); });
    AddTool("btnSendInvoice", tr("Send invoice..."), "outbox", [this] { Send(); });
    AddSettingsTool();

    for (const auto &[icon, text] : {std::pair("dash", tr("None")), {"patient", tr("Patient")}, {"people", tr("Patients, group 2")},
                                     {"people", tr("Patients, excl group 2")}, {"address", tr("Address")}})
        cbxDebitor->addItem(Icon(icon), text);
    QPushButton *const btnClear = button("btnClear", tr("Clear"));
    grpInvoices = group(tr("Invoices"), areas(clbInvoiceSelection));
    grpDebitor = group(tr("Debitor"), areas(cbxDebitor, cbxAddress, lblPatientCodeNumber, lblPatientName, btnPatient));
    ShowSlidePanel(column(group(tr("Selection"), AgreementLine(), SpecialityLine()), grpInvoices, grpDebitor, line(tr("InvoiceNr"), edtInvoiceNr),
                          line(tr("BillNr"), edtBillNr), row(btnClear, btnUpdate, stretch()), stretch()));
    ShowDebtor(dbNone);

    selecting_.setSingleShot(true);
    selecting_.setInterval(600);
    on(&selecting_, &QTimer::timeout, this, [this] { RefreshAndFocus(); });
    on(clbInvoiceSelection, &QListWidget::itemChanged, this, [this] { selecting_.start(); });
    on(cbxDebitor, &QComboBox::currentIndexChanged, this, [this](int index) { ChooseDebtor(Debtor(index)); });
    on(btnPatient, &QPushButton::clicked, this, [this] { ChooseDebtor(dbPatient); });
    on(cbxAddress, &QComboBox::currentIndexChanged, this, [this] { Refresh(); });
    for (QComboBox *const combo : {cbxDebitor, cbxAddress})
        combo->installEventFilter(this);
    for (QLineEdit *const number : {edtInvoiceNr, edtBillNr}) {
        SetMask(number, "[0-9.]*");
        on(number, &QLineEdit::textChanged, this, [this] { ShowNumbers(); });
    }
    on(btnClear, &QPushButton::clicked, this, [this] {
        edtInvoiceNr->clear();
        edtBillNr->clear();
        ShowDebtor(dbNone);
        Refresh();
    });
}

void TfrmEconomyDkMyWorkInvoices::InitFrame()
{
    // A stored layout still speaks of the batch when the program has long forgotten it.
    if (SettingToBool(TZVModuleParamCommand(GetCommandParams()).params.GetValue("NewInvoiceBatch"), false))
        batch_ = Module().TakeInvoiceBatch();
    if (batch_) {
        setWindowTitle(tr("New invoices"));
        ZVSlidePanel->hide();
        SetHidesRows(ZVSlidePanel->SlideScrollBox->widget(), false);
        Rows.look = [](const DkInvoice &, TZVTreeListRow &row) { row.SetChecked(true); };
    }
    DkAgreementList::InitFrame();
    Rows.look = {};
}

// Selecting

// An arrow key would choose the next item at once, and with it open the patient search or load the list.
bool TfrmEconomyDkMyWorkInvoices::eventFilter(QObject *combo, QEvent *event)
{
    if (event->type() == QEvent::KeyPress && (combo == cbxDebitor || combo == cbxAddress)) {
        const auto *const key = static_cast<QKeyEvent *>(event);
        const bool chooses = (key->key() >= Qt::Key_Home && key->key() <= Qt::Key_PageDown) || (!key->text().isEmpty() && key->text().front().isPrint());
        if (chooses && !(key->modifiers() & Qt::AltModifier)) {
            static_cast<QComboBox *>(combo)->showPopup();
            return true;
        }
    }
    return DkAgreementList::eventFilter(combo, event);
}

void TfrmEconomyDkMyWorkInvoices::ChooseDebtor(Debtor debtor)
{
    const PatientID patient = debtor == dbPatient ? ChoosePatient() : PatientID();
    if (debtor == dbPatient && !patient) {
        const QSignalBlocker quiet(cbxDebitor);
        return cbxDebitor->setCurrentIndex(debtor_);
    }
    ShowDebtor(debtor, patient);
    if (debtor != dbAddress)
        Refresh();
}

void TfrmEconomyDkMyWorkInvoices::ShowDebtor(Debtor debtor, PatientID patient)
{
    const QSignalBlocker quiet(cbxDebitor);
    cbxDebitor->setCurrentIndex(debtor_ = debtor);
    patient_ = patient;
    const TZVPerson person = patient ? FrameData()->LoadPerson(patient) : TZVPerson();
    lblPatientCodeNumber->setText(patient ? person.GetCodeNumberText() : QString());
    lblPatientName->setText(person.name);
    for (QWidget *const ofPatient : std::initializer_list<QWidget *>{lblPatientCodeNumber, lblPatientName, btnPatient})
        ofPatient->setVisible(debtor == dbPatient);
    cbxAddress->setVisible(debtor == dbAddress);
    if (debtor == dbAddress)
        FillAddressCombo(cbxAddress);
}

// A number is looked for whatever else is selected.
void TfrmEconomyDkMyWorkInvoices::ShowNumbers()
{
    const bool byInvoice = !edtInvoiceNr->text().isEmpty(), byBill = !edtBillNr->text().isEmpty();
    grpInvoices->setEnabled(!byInvoice && !byBill);
    grpDebitor->setEnabled(!byInvoice && !byBill);
    edtInvoiceNr->setEnabled(!byBill);
    edtBillNr->setEnabled(!byInvoice);
}

std::vector<DkInvoice> TfrmEconomyDkMyWorkInvoices::Load()
{
    std::vector<DkInvoice> invoices;
    const auto byNumber = [&](auto list, const QLineEdit *number) {
        invoices = FromRows<DkInvoice>(Ask(list, AgreementID(), QString::number(ReadWholeNumber(number->text()))));
    };
    if (batch_ && !batch_->empty()) {           // always the same invoices, but with what has been printed and sent since
        const DkInvoice &one = batch_->front();
        invoices = FromRows<DkInvoice>(Ask(&IEDkClient::GetInvoiceList, one.agreementID, PatientID(), AddressID(), 0, one.invoiceDate, one.invoiceDate,
                                           MakeInvoiceStatusFilter(true, true, true)));
        std::erase_if(invoices, [&](const DkInvoice &invoice) { return invoice.batchID != one.batchID; });
    } else if (batch_ || !AgreementID()) {
        return {};
    } else if (!edtBillNr->text().isEmpty()) {
        byNumber(&IEDkClient::GetInvoiceListByBillNr, edtBillNr);
    } else if (!edtInvoiceNr->text().isEmpty()) {
        byNumber(&IEDkClient::GetInvoiceListByInvoiceNr, edtInvoiceNr);
    } else {
        const DkCheckList &states = *clbInvoiceSelection;
        invoices = FromRows<DkInvoice>(Ask(&IEDkClient::GetInvoiceList, AgreementID(), patient_,
                                           AddressID(debtor_ == dbAddress ? cbxAddress->currentData().toInt() : 0),
                                           (debtor_ == dbGroup2) - (debtor_ == dbNotGroup2), sinceEver, FarAhead(),
                                           MakeInvoiceStatusFilter(states.IsTicked(0), states.IsTicked(1), states.IsTicked(2))));
    }
    std::ranges::reverse(invoices);
    return invoices;
}

void TfrmEconomyDkMyWorkInvoices::Preview(const DkInvoice &invoice)
{
    ShowInvoicePreview(*PreView, invoice.id, dpList);
}

void TfrmEconomyDkMyWorkInvoices::UpdateButtons()
{
    DkAgreementList::UpdateButtons();
    Tool("btnSendInvoice")->setEnabled(Rows.Chosen().size() == 1);
}

// Printing and sending

void TfrmEconomyDkMyWorkInvoices::Print()
{
    const std::vector<DkInvoice> ticked = CheckedRows();
    if (ticked.empty()) {
        const auto told = ReadForPaper();
        PrintInvoiceListReport(GetParty(), "EconomyDk_Invoice_List_MyWork", std::vector(Rows.Records()));
        return;
    }
    const auto tell = qScopeGuard([this] { PostPrivateUpdate(dpInvoices); });
    if (!PrintInvoiceList(GetParty(), ticked))
        return;
    const DateTime now = Now();
    for (const DkInvoice &invoice : ticked)
        TEconomyDk::ChangeInvoice(invoice.id, [now](DkInvoice &printed) { printed.printDate = now; });
}

void TfrmEconomyDkMyWorkInvoices::Send()
{
    const std::vector<DkInvoice> chosen = ChosenRows();
    if (chosen.empty())
        return;
    TEconomyDk::NeedOneBill(TEconomyDk::GetInvoiceData(chosen.front().id));
    TfrmEconomyDk_Send_Invoice(this, Module(), chosen.front()).ShowModal();
}

// The view

TfrmEconomyDkViewInvoice::TfrmEconomyDkViewInvoice(QWidget *parent) : ViewFrame(parent, tr("View Invoice (DK)"), {nullptr, "Module|Invoices"})
{
    helpContext = 125011;
    SetCanPrint(true);
    Tool("btnEdit")->setVisible(false);
}

Recordset TfrmEconomyDkViewInvoice::ShowRow(int)
{
    ShowInvoicePreview(*PreView, key.Number(), dpView);
    return Ask(&IEDkClient::GetInvoice, key.Number());
}

void TfrmEconomyDkViewInvoice::Print()
{
    if (!PrintInvoice(GetParty(), key.Number(), false))
        return;
    TEconomyDk::ChangeInvoice(key.Number(), [](DkInvoice &printed) { printed.printDate = Now(); });
    PostPrivateUpdate(dpInvoices);
}

void TfrmEconomyDkViewInvoice::GetDataRowLinks(TZVDataRowLinkList &links)
{
    links.AddLink()->moduleID = GetModuleID();
}

#include "moc_invoice_list.cpp"
