#include "modules/national_billing/bills/invoice_dialogs.h"
#include "controls/addresscards.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "core/facade/answerlost.h"
#include "core/session/registrations.h"
#include "modules/national_billing/bills/bill_dialogs.h"
#include "modules/national_billing/bills/dkprint.h"

using namespace ui;

namespace {
// As paper and message name him
QWidget *CardOf(PatientID patient)
{
    auto *const card = new TZVPatientAddressCard;
    card->setObjectName("PatientAddressCard");
    InitPatientCard(card);
    FillPatientCard(card, FrameData()->LoadPatient(MainRegistration(patient)));
    return card;
}

void OfferUsers(QComboBox *combo, int agreement, UserID chosen = FrameData()->user.userID)
{
    FillAgreementUserCombo(combo, agreement);
    SelectAgreementUser(combo, chosen);
}

DkInvoice NewInvoiceOf(int agreement, PatientID patient)
{
    DkInvoice invoice;
    invoice.agreementID = agreement;
    invoice.patientID = patient;
    return invoice;
}

// The invoice that the user has made of exactly these bills; 0 when there is none.
int OwnInvoiceOf(const QList<int> &bills)
{
    const int id = Ask(&IEDkClient::GetBill, bills.front()).Int("InvoiceID");
    if (!id || TEconomyDk::GetInvoice(id).createdBy != FrameData()->user.userDataID)
        return 0;
    QList<int> invoiced;
    for (const DkBill &bill : TEconomyDk::GetInvoiceData(id).bills)
        invoiced << bill.id;
    return std::ranges::is_permutation(invoiced, bills) ? id : 0;
}

// False when a colleague has invoiced one of the bills meanwhile. The lists hear of it either way.
// When the answer to it was lost, the next OK goes on with the invoice that was stored.
bool Store(TZVEconomyDkData &module, DkInvoice &invoice, const QList<int> &bills, const TZVDropDownMonthCalendar *date, const QComboBox *responsible)
{
    invoice.invoiceDate = date->GetDate();
    invoice.responsible = GetAgreementUserRow(responsible).value().userDataID;
    const bool stored = UnlessOvertaken([&] {
        CheckSamePerson(*module.GetParty(), invoice.patientID);
        if (const int made = invoice.answerLost ? OwnInvoiceOf(bills) : 0) {
            TEconomyDk::ChangeInvoice(made, [&](DkInvoice &before) {
                before.invoiceDate = invoice.invoiceDate;
                before.responsible = invoice.responsible;
            });
            invoice.id = made;
            return;
        }
        try {
            invoice.id = TEconomyDk::CreateInvoice(invoice, bills);
        } catch (const AnswerLost &) {
            invoice.answerLost = true;
            throw;
        }
    });
    module.PostPrivateUpdate(dpInvoices);
    return stored;
}

// The message names only articles with a reimbursement. Once it is sent, nobody would miss the fees of the others.
bool MayLeaveOutFees(const QList<int> &bills)
{
    QStringList leftOut;
    bool hasOthers = false;
    for (const int bill : bills)
        for (const DkPatientArticle &line : FromRows<DkPatientArticle>(Ask(&IEDkClient::GetPatientArticles, bill))) {
            hasOthers |= line.reimbursement.has_value();
            if (!line.reimbursement && line.Fee())
                leftOut << line.articleText;
        }
    if (!hasOthers) {
        MessageDlgDefault(TfrmEconomyDk_Send_Invoice::tr("No article has a reimbursement, so the message would be empty. Print a patient invoice."),
                          mtError, mbOK);
        return false;
    }
    const QString question = TfrmEconomyDk_Send_Invoice::tr("The message leaves out articles without a reimbursement: %1. Send the invoice without them?");
    return leftOut.isEmpty() || MessageDlgHelp(question.arg(leftOut.join(", ")), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes;
}
}

// To the patient, on paper

QList<Column<DkBill>> TfrmEconomyDk_Bill_Patient_Invoice::Columns()
{
    return {BillDateColumn(85), BillTimeColumn(40), {"IncCode", tr("IncCode"), 40, &DkBill::inconvenienceCode}, CareProviderColumn(60).AutoWidth(),
            BillReferralColumn()};
}

TfrmEconomyDk_Bill_Patient_Invoice::TfrmEconomyDk_Bill_Patient_Invoice(QWidget *owner, TZVEconomyDkData &module, const QList<int> &ticked, int agreement,
                                                                       PatientID patient)
    : TZVStoredPosForm(owner, "frmEconomyDk_Bill_Patient_Invoice"), module_(module), invoice_(NewInvoiceOf(agreement, patient)),
      edtInvoiceDate(DayField("edtInvoiceDate")), cbxResponsible(MakeField<QComboBox>("cbxResponsible", {}, Wide::LongChoice)),
      TreeList(new TZVTreeList), rows_(TreeList, Columns(), &DkBill::id)
{
    setWindowTitle(tr("Patient invoice"));
    helpContext = HelpContext(125104);
    TreeList->setObjectName("TreeList");
    TreeList->SetOptions(tgoChecked);
    TreeList->SubTreeList->setProperty("blankTicks", true);
    TreeList->SubTreeList->SetMultiSelect(true);
    TreeList->GetColumn(TreeList->GetColCount() - 1)->SetGlyph(EconomyDk_Images().Get(diReferral));
    OfferUsers(cbxResponsible, agreement);
    setLayout(column(CardOf(patient), line(tr("InvoiceDate"), edtInvoiceDate), line(tr("Responsible"), cbxResponsible), above(tr("Bills"), TreeList),
                     ButtonRow({.onOK = [this] { return StoreAndPrint(); }})));
    rows_.look = [ticked](const DkBill &bill, TZVTreeListRow &row) { row.SetChecked(ticked.contains(bill.id)); };
    std::vector<DkBill> bills = FromRows<DkBill>(TEconomyDk::GetBillList(agreement, patient, sinceEver, FarAhead(), bsToBeInvoiced));
    std::erase_if(bills, [patient](const DkBill &bill) { return bill.patientID != patient; });      // an invoice is of one registration
    rows_.Load(std::move(bills));
    // Bills that a colleague has invoiced meanwhile are not replaced by whichever stands first.
    if (TreeList->GetCheckedCount() || ticked.isEmpty())
        TreeList->SelectFirstRow();
    edtInvoiceDate->setFocus();
    if (!PositionRestored())
        resize(460, 480);
}

bool TfrmEconomyDk_Bill_Patient_Invoice::StoreAndPrint()
{
    if (!invoice_.id) {
        if (!GetAgreementUserRow(cbxResponsible))
            return Refuse(cbxResponsible, tr("Responsible is missing"));
        QList<int> bills;
        for (const DkBill *const bill : rows_.Chosen())
            bills << bill->id;
        if (bills.isEmpty())
            return Refuse(TreeList, tr("No bill is selected."));
        if (!Store(module_, invoice_, bills, edtInvoiceDate, cbxResponsible))
            return false;
        for (QWidget *const settled : std::initializer_list<QWidget *>{edtInvoiceDate, cbxResponsible, TreeList})
            settled->setEnabled(false);
    }
    if (PrintInvoice(module_.GetParty(), invoice_.id, false)) {
        TEconomyDk::ChangeInvoice(invoice_.id, [](DkInvoice &printed) { printed.printDate = Now(); });
        module_.PostPrivateUpdate(dpInvoices);
    }
    return true;
}

// To an address, as a message

TfrmEconomyDk_Send_Invoice::TfrmEconomyDk_Send_Invoice(QWidget *owner, TZVEconomyDkData &module, const QList<int> &bills, int agreement, PatientID patient)
    : TZVStoredPosForm(owner, "frmEconomyDk_Send_Invoice"), module_(module), invoice_(NewInvoiceOf(agreement, patient)), bills_(bills),
      cbxReceiverAdress(MakeField<QComboBox>("cbxReceiverAdress", {}, Wide::Name)),
      cbxReceiverPerson(MakeField<QComboBox>("cbxReceiverPerson", {}, Wide::Name)),
      cbxResponsible(MakeField<QComboBox>("cbxResponsible", {}, Wide::LongChoice)),
      edRequisitionNumber(MakeField<QLineEdit>("edRequisitionNumber", {}, Wide::LongChoice)),
      edRequisitionDate(MakeField<TZVDropDownMonthCalendar>("edRequisitionDate")), edtInvoiceDate(DayField("edtInvoiceDate"))
{
    setWindowTitle(tr("Send invoice"));
    helpContext = HelpContext(125105);
    useStoredSize = false;
    edRequisitionDate->SetAllowEmpty(true);
    FillAddressCombo(cbxReceiverAdress);
    OfferUsers(cbxResponsible, agreement);
    setLayout(column(CardOf(patient), group(tr(" Receiver ").trimmed(), line(tr("Adress"), cbxReceiverAdress), line(tr("Person"), cbxReceiverPerson)),
                     line(tr("Requisition number"), edRequisitionNumber), line(tr("Requisition date"), edRequisitionDate),
                     line(tr("InvoiceDate"), edtInvoiceDate), line(tr("Responsible"), cbxResponsible), ButtonRow({.onOK = [this] { return StoreAndSend(); }})));
    on(ChoiceBox::Of(cbxReceiverAdress), &ChoiceBox::Settled, this,
       [this] { FillAddressPersonCombo(cbxReceiverPerson, AddressID(cbxReceiverAdress->currentData().toInt())); });
    cbxReceiverAdress->setFocus();
}

TfrmEconomyDk_Send_Invoice::TfrmEconomyDk_Send_Invoice(QWidget *owner, TZVEconomyDkData &module, const DkInvoice &stored)
    : TfrmEconomyDk_Send_Invoice(owner, module, {}, stored.agreementID, stored.patientID)
{
    invoice_ = stored;
    for (const DkBill &bill : TEconomyDk::GetInvoiceData(stored.id).bills)
        bills_ << bill.id;
    edtInvoiceDate->hide();
    cbxResponsible->hide();
}

bool TfrmEconomyDk_Send_Invoice::Check()
{
    const AddressID receiver(cbxReceiverAdress->currentData().toInt());
    if (!receiver)
        return Refuse(cbxReceiverAdress, tr("You must choose a receiver!"));
    if (!AddressHasEID(receiver))
        return Refuse(cbxReceiverAdress, tr("There is no EID specified for the selected address!"));
    if (!invoice_.id && !GetAgreementUserRow(cbxResponsible))
        return Refuse(cbxResponsible, tr("Responsible is missing!"));
    if (edRequisitionDate->IsDateEmpty() || edRequisitionDate->GetDate() > Now())
        return Refuse(edRequisitionDate, tr("A valid requisitiondate is missing!"));
    return true;
}

bool TfrmEconomyDk_Send_Invoice::StoreAndSend()
{
    if (!Check())
        return false;
    if (bills_.isEmpty() && OnBeforeSave)
        OnBeforeSave(bills_);
    if (bills_.isEmpty() || !MayLeaveOutFees(bills_))       // asked first: a bill that has been invoiced cannot be corrected
        return false;
    if (!invoice_.id) {
        if (!Store(module_, invoice_, bills_, edtInvoiceDate, cbxResponsible))
            return false;
        edtInvoiceDate->setEnabled(false);
        cbxResponsible->setEnabled(false);
    }
    const auto tell = qScopeGuard([this] { module_.PostPrivateUpdate(dpInvoices); });        // also when a colleague was faster
    const int person = cbxReceiverPerson->currentIndex() < 0 ? -1 : cbxReceiverPerson->currentData().toInt();
    TEconomyDk::SendInvoice(invoice_, AddressID(cbxReceiverAdress->currentData().toInt()), person, edRequisitionDate->GetDate(), edRequisitionNumber->text());
    return true;
}

// To everybody

TfrmEconomyDkBatchInvoicing::TfrmEconomyDkBatchInvoicing(QWidget *owner, TZVEconomyDkData &module, int agreement, DateTime from, DateTime to)
    : TZVStoredPosForm(owner, "frmEconomyDkBatchInvoicing"), module_(module), edtFrom(DayField("edtFrom")),
      edtTo(DayField("edtTo")), edtInvoiceDate(DayField("edtInvoiceDate")),
      cbxAgreement(MakeField<QComboBox>("cbxAgreement", {}, Wide::LongChoice)), cbxResponsible(MakeField<QComboBox>("cbxResponsible", {}, Wide::LongChoice))
{
    setWindowTitle(tr("Batch invoicing"));
    helpContext = HelpContext(125101);
    useStoredSize = false;
    edtFrom->SetDate(from);
    edtTo->SetDate(to);
    FillAgreementCombo(cbxAgreement);
    SelectAgreement(cbxAgreement, agreement);
    FillUsers();
    setLayout(column(line(tr("From"), edtFrom), line(tr("To"), edtTo), line(tr("InvoiceDate"), edtInvoiceDate), line(tr("Agreement"), cbxAgreement),
                     line(tr("Responsible"), cbxResponsible), ButtonRow({.onOK = [this] { return Create(); }})));
    on(ChoiceBox::Of(cbxAgreement), &ChoiceBox::Settled, this, [this] { FillUsers(); });
}

void TfrmEconomyDkBatchInvoicing::FillUsers()
{
    if (const std::optional<DkUser> before = GetAgreementUserRow(cbxResponsible))
        responsible_ = before->userID;
    OfferUsers(cbxResponsible, GetAgreementRow(cbxAgreement).value_or(DkAgreement()).id, responsible_);
}

bool TfrmEconomyDkBatchInvoicing::Create()
{
    const DateTime from = edtFrom->GetDate(), to = edtTo->GetDate(), date = edtInvoiceDate->GetDate();
    const std::optional<DkAgreement> agreement = GetAgreementRow(cbxAgreement);
    const std::optional<DkUser> responsible = GetAgreementUserRow(cbxResponsible);
    if (to < from)
        return Refuse(edtFrom, tr("From must be before or on same date as to"));
    if (to > Today())
        return Refuse(edtTo, tr("To must be before or same date as today"));
    if (date < to)
        return Refuse(edtInvoiceDate, tr("Invoicedate must be after or on same date as to"));
    if (!agreement)
        return Refuse(cbxAgreement, tr("Agreement is missing"));
    if (!responsible)
        return Refuse(cbxResponsible, tr("Responsible is missing"));
    QStringList leftOut;                // nobody could add an article to what has been invoiced
    for (const DkBill &bill : FromRows<DkBill>(TEconomyDk::GetBillList(agreement->id, {}, from, to, bsToBeCompleted)))
        if (bill.toBeInvoiced && bill.billDate >= from && bill.billDate < to.AddDays(1))
            leftOut << ShownText(bill.billDate.ToQDate()) + ' ' + bill.DisplayCodeID() + ' ' + bill.name;
    if (!leftOut.isEmpty())
        MessageDlgDefault(tr("These bills are still to be completed, so they are not invoiced:\r\n%1").arg(leftOut.join("\r\n")), mtInformation, mbOK);
    const WaitCursor wait;
    const Recordset made = Ask(&IEDkClient::CreateInvoiceBatch, date, from, to, agreement->id, responsible->userDataID);
    module_.PostPrivateUpdate(dpInvoices);
    module_.OpenInvoiceBatch(FromRows<DkInvoice>(made), true);
    return true;
}

#include "moc_invoice_dialogs.cpp"
