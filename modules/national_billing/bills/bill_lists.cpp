#include "modules/national_billing/bills/bill_lists.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "core/base/dates.h"
#include "core/session/registrations.h"
#include "modules/national_billing/bills/bill_dialogs.h"
#include "modules/national_billing/bills/dkchecklist.h"
#include "modules/national_billing/bills/dkpreviews.h"
#include "modules/national_billing/bills/dkprint.h"
#include "modules/national_billing/bills/invoice_dialogs.h"

namespace {
constexpr char generalPractice[] = "80";        // its bills are not completed by hand
constexpr DkBillStatus listedStatuses[] = {bsToBeInvoiced, bsToBeCompleted, bsToBeCollectivelyBilled, bsInvoiced, bsCollectivelyBilled};

int InvoicingImage(const DkBill &bill)
{
    return bill.IsInvoiced() ? diInvoiced : bill.toBeInvoiced ? diToDo : diNothingToDo;
}

int ClaimImage(const DkBill &bill)
{
    if (bill.IsCollectivelyBilled())
        return diCollectivelyBilled;
    return bill.toBeCollectivelyBilled ? diToBeCollectivelyBilled : bill.toBeCompleted ? diToDo : diNothingToDo;
}

bool CanComplete(const DkBill &bill)
{
    return bill.toBeCompleted || bill.toBeCollectivelyBilled;
}

QList<int> IDs(const std::vector<DkBill> &bills)
{
    QList<int> ids;
    for (const DkBill &bill : bills)
        ids << bill.id;
    return ids;
}
}

QList<Column<DkBill>> TfrmEconomyDkBills::Columns(TfrmEconomyDkBills *frame)
{
    using B = DkBill;
    using C = Column<B>;
    return {BillDateColumn(85), BillTimeColumn(40),
            {"PatientId", tr("PatientId"), 80, &B::codeNumber, &B::DisplayCodeID},
            C("PatientName", tr("PatientName"), 110, &B::name).AutoWidth(),
            {"IncCode", tr("IncCode"), 40, &B::inconvenienceCode},
            C("Agreement", tr("Agreement"), 60, &B::agreementID, [frame](const B &bill) { return frame->AgreementName(bill.agreementID); }).ByText(),
            CareProviderColumn(60),
            StateColumn<B>("Invoicing", InvoicingImage), StateColumn<B>("Claim", ClaimImage), BillReferralColumn(),
            StateColumn<B>("PatientCard", [](const B &bill) { return PatientCardImage(bill.CardStatus()); }),
            {"BillId", tr("BillId"), 60, &B::id},
            C("Filler", {}, 30, &B::id, [](const B &) { return QString(); }).AutoWidth()};
}

TfrmEconomyDkBills::TfrmEconomyDkBills(QWidget *parent, const QString &viewName, QWidget *states)
    : DkAgreementList(parent, tr("Bills (DK)"), Columns(this), &DkBill::id, viewName, dpBills), grpDateSelection(new QWidget),
      edtFrom(ui::DayField("edtFrom")), edtTo(ui::DayField("edtTo")), viewName_(viewName),
      cbxDateSelection(ui::MakeField<QComboBox>("cbxDateSelection", {}, ui::Wide::Choice)),
      cbxMonth(ui::MakeField<QComboBox>("cbxMonth", {}, ui::Wide::Choice)),
      spnYear(ui::MakeField<QSpinBox>("spnYear")), spnWeek(ui::MakeField<QSpinBox>("spnWeek")), lblWeekDates(ui::MakeField<QLabel>("lblWeekDates"))
{
    using namespace ui;
    helpContext = 125005;
    for (const auto &[at, image] : {std::pair(colInvoicing, diInvoiced), {colClaim, diCollectivelyBilled}, {colReferral, diReferral}, {colCard, diCard}})
        TreeList->GetColumn(at)->SetGlyph(EconomyDk_Images().Get(image));
    Rows.group = [this](const DkBill &) { return Rows.headings.empty() ? QString() : Rows.headings.front().group; };
    AddTools();

    const QDate today = Today().ToQDate();
    cbxDateSelection->addItems({tr("Interval"), tr("Month"), tr("Week")});
    for (int month = 1; month <= 12; ++month)
        cbxMonth->addItem(MonthName(month, QLocale::ShortFormat), month);
    cbxMonth->setCurrentIndex(today.month() - 1);
    spnYear->setRange(2000, 2050);
    spnYear->setValue(today.year());
    spnWeek->setRange(1, 53);
    spnWeek->setValue(today.weekNumber());
    edtFrom->SetDate(Today().AddMonths(-2));
    grpDateSelection->setObjectName("grpDateSelection");
    grpDateSelection->setLayout(areas(group(tr("Date selection"), cbxDateSelection, line(tr("From"), edtFrom), line(tr("To"), edtTo), line(tr("Year"), spnYear),
                                            line(tr("Month"), cbxMonth), line(tr("Week"), spnWeek), lblWeekDates)));
    QGroupBox *const selection = group(tr("Selection"), AgreementLine(), SpecialityLine());
    ShowSlidePanel(states ? column(selection, states, grpDateSelection, row(btnUpdate, stretch()), stretch())
                          : column(selection, grpDateSelection, row(btnUpdate, stretch()), stretch()));
    ShowDateSelection();

    selecting_.setSingleShot(true);
    selecting_.setInterval(600);
    on(&selecting_, &QTimer::timeout, this, [this] { focusAfterSelecting_ ? RefreshAndFocus() : Refresh(); });
    const auto changed = [this] {
        ShowDateSelection();
        RefreshSoon(false);
    };
    // Around New Year today's week may belong to the other year.
    on(cbxDateSelection, &QComboBox::currentIndexChanged, this, [=, this] {
        int weekYear = 0;
        today.weekNumber(&weekYear);
        const bool byWeek = cbxDateSelection->currentIndex() == dsWeek;
        if (byWeek ? spnYear->value() == today.year() && spnWeek->value() == today.weekNumber()
                   : spnYear->value() == weekYear && cbxMonth->currentIndex() == today.month() - 1)
            spnYear->setValue(byWeek ? weekYear : today.year());
        changed();
    });
    on(cbxMonth, &QComboBox::currentIndexChanged, this, changed);
    for (QSpinBox *const number : {spnYear, spnWeek})
        on(number, &QSpinBox::valueChanged, this, changed);
    for (TZVDropDownMonthCalendar *const date : {edtFrom, edtTo})
        on(date, &TZVDropDownMonthCalendar::EditValueChanged, this, changed);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() != Qt::Key_Delete)
            return;
        key->accept();
        if (Tool("btnDelete")->isEnabled())
            Delete();
    });
    Events().SetOnNewWithData([this](TModuleID sender, const QString &news) {
        if (sender == miCardReader)
            CardWasRead(news);
    });
}

void TfrmEconomyDkBills::AddTools()
{
    AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew, DataRowID(-1), rowCommand.parameters + ":AgreementId|" + QString::number(AgreementID())); });
    AddTool(ttEdit, WithCurrent([this](const DkBill &bill) { OpenRow(mcEdit, vsEdit, bill); }));
    AddTool(ttView, [this] { View(); });
    AddTool("btnComplete", tr("Complete"), "billcompleted", [this] { Complete(); });
    AddTool(ttDelete, [this] { Delete(); });
    AddTool("btnPatientInvoice", tr("Patient invoice..."), "invoice", [this] { Invoice<TfrmEconomyDk_Bill_Patient_Invoice>(); });
    AddTool("btnSendInvoice", tr("Send invoice..."), "outbox", [this] { Invoice<TfrmEconomyDk_Send_Invoice>(); });
    AddTool("btnBatchInvoicing", tr("Batch invoicing..."), "invoice", [this] {
        TfrmEconomyDkBatchInvoicing(this, Module(), AgreementID(), edtFrom->GetDate(), edtTo->GetDate()).ShowModal();
    });
    AddTool("btnCollectiveBill", tr("Collective bill..."), "collectivebill", [this] {
        TfrmEconomyDkModal_Collective_Bill(this, Module(), AgreementID()).ShowModal();
    });
    QAction *const card = AddTool("btnPatientCard", tr("PatientCard"), "cardreader", [] {});
    auto *const statuses = new QMenu(this);
    statuses->setObjectName("ppmPatientCard");
    FillPatientCardMenu(statuses, [this](PatientCardStatus status) { SetCardStatus(status); });
    card->setMenu(statuses);
    static_cast<QToolButton *>(ToolBar()->widgetForAction(card))->setPopupMode(QToolButton::InstantPopup);
    AddSettingsTool();
}

void TfrmEconomyDkBills::InitFrame()
{
    canValidate_ = Module().GetEconomyDk().LoadValidationDll();
    DkAgreementList::InitFrame();
}

void TfrmEconomyDkBills::PrivateUpdate(int value)
{
    DkAgreementList::PrivateUpdate(value);
    if (value == dpInvoices || value == dpCollectiveBills)
        ReloadSoon();
}

// The patient's list and that of "My work" each remember their own preview strip.
void TfrmEconomyDkBills::LoadLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::LoadLocalSettings(settings);
    ZVPreViewSlide1->LoadState(settings, viewName_ + "PreView");
}

void TfrmEconomyDkBills::SaveLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveLocalSettings(settings);
    ZVPreViewSlide1->SaveState(settings, viewName_ + "PreView");
}

// Selecting

void TfrmEconomyDkBills::AgreementChanged()
{
    DkAgreementList::AgreementChanged();
    const std::optional<DkAgreement> agreement = GetAgreementRow(cbxAgreement);
    Tool("btnComplete")->setVisible(edtSpeciality->text() != generalPractice);
    TreeList->GetColumn(colReferral)->SetVisible(!agreement || agreement->showReferral);
}

void TfrmEconomyDkBills::ShowDateSelection()
{
    const int selection = cbxDateSelection->currentIndex();
    edtFrom->setVisible(selection == dsInterval);
    edtTo->setVisible(selection == dsInterval);
    spnYear->setVisible(selection != dsInterval);
    cbxMonth->setVisible(selection == dsMonth);
    spnWeek->setVisible(selection == dsWeek);
    lblWeekDates->setVisible(selection == dsWeek);
    if (selection == dsWeek)
        spnWeek->setMaximum(WeeksInYear(spnYear->value()));
    lblWeekDates->setText(WeekDatesText(spnYear->value(), spnWeek->value()));
}

std::pair<DateTime, DateTime> TfrmEconomyDkBills::DateRange() const
{
    if (grpDateSelection->isHidden())
        return {sinceEver, Today().AddDays(20).AddMonths(12)};
    switch (cbxDateSelection->currentIndex()) {
    case dsMonth: return MonthDates(spnYear->value(), cbxMonth->currentIndex() + 1);
    case dsWeek: return WeekDates(spnYear->value(), spnWeek->value());
    default: return {edtFrom->GetDate(), edtTo->GetDate()};
    }
}

void TfrmEconomyDkBills::RefreshSoon(bool focus)
{
    focusAfterSelecting_ = focus;
    selecting_.start();
}

void TfrmEconomyDkBills::CardWasRead(const QString &news)
{
    if (const PatientID own = GetParty()->GetPatient().patientID; !own || own == PatientOfCardRead(news))
        ReloadSoon();
}

// Showing

std::vector<DkBill> TfrmEconomyDkBills::Load()
{
    const QString title = GetListTitle();
    Rows.headings.clear();
    if (!title.isEmpty())
        Rows.headings.push_back({.group = title, .always = true});
    std::vector<DkBill> bills = FromRows<DkBill>(GetBillList());
    std::ranges::reverse(bills);
    return bills;
}

void TfrmEconomyDkBills::Preview(const DkBill &bill)
{
    ShowBillPreview(*PreView, bill.id);
}

void TfrmEconomyDkBills::UpdateButtons()
{
    DkAgreementList::UpdateButtons();
    const std::vector<const DkBill *> chosen = Rows.Chosen();
    const auto all = [&](auto test) { return !chosen.empty() && std::ranges::all_of(chosen, [&](const DkBill *bill) { return test(*bill); }); };
    const bool oneInvoice = all([&](const DkBill &bill) {
        return bill.toBeInvoiced && bill.agreementID == chosen.front()->agreementID && bill.patientID == chosen.front()->patientID;
    });
    Tool("btnNew")->setEnabled(canValidate_ && Tool("btnNew")->isEnabled());
    Tool("btnComplete")->setEnabled(all(CanComplete));
    Tool("btnPatientInvoice")->setEnabled(oneInvoice);
    Tool("btnSendInvoice")->setEnabled(oneInvoice && chosen.size() == 1);
    Tool("btnDelete")->setEnabled(all([](const DkBill &bill) { return !bill.IsLocked(); }));
    Tool("btnPatientCard")->setEnabled(!chosen.empty() && !all([](const DkBill &bill) { return IsSetByProgram(bill.CardStatus()); }));
    Tool("btnEdit")->setEnabled(Tool("btnDelete")->isEnabled() && Tool("btnNew")->isEnabled() && Current() && !Current()->IsLocked());
}

bool TfrmEconomyDkBills::PrintCard(const DkBill &bill, bool direct)
{
    return PrintBill(GetParty(), bill.id, direct);
}

void TfrmEconomyDkBills::PrintList()
{
    const auto told = ReadForPaper();
    PrintBillList(GetParty(), GetReportName(), Rows.Records());
}

// Changing

// All lists show what was done, also when it ended in a refusal.
void TfrmEconomyDkBills::ChangeBills(const std::vector<DkBill> &bills, const std::function<void()> &change)
{
    const auto tell = qScopeGuard([this] { PostPrivateUpdate(dpBills); });
    UnlessOvertaken([&] {
        for (const DkBill &bill : bills)
            CheckSamePerson(*GetParty(), bill.patientID);
        change();
        TreeList->UncheckAll();         // or the next button would take them as well
    });
}

void TfrmEconomyDkBills::DeleteRows(const std::vector<DkBill> &bills)
{
    ChangeBills(bills, [&] {
        TEconomyDk::DeleteBills(bills);
        for (const DkBill &bill : bills)
            PostDataRowDeleted(DataRowID(bill.id));
    });
}

void TfrmEconomyDkBills::Complete()
{
    std::vector<DkBill> bills = ChosenRows();
    std::erase_if(bills, std::not_fn(CanComplete));
    if (bills.empty())
        return;
    DateTime earliest;
    for (const DkBill &bill : bills)
        earliest = LatestBillArticleDate(bill.id, earliest);
    TfrmEconomyDk_Bill_Complete dialog(this, earliest, earliest);
    if (dialog.ShowModal() != mrOk)
        return;
    ChangeBills(bills, [&, date = dialog.GetDate()] {
        for (const DkBill &listed : bills)
            TEconomyDk::ChangeBill(listed.id, [&](DkBill &bill) {
                bill.closed = date;
                bill.closedBy = date.IsEmpty() ? UserDataID() : FrameData()->user.userDataID;
            });
    });
}

void TfrmEconomyDkBills::SetCardStatus(PatientCardStatus status)
{
    const std::vector<DkBill> bills = ChosenRows();
    ChangeBills(bills, [&] {
        for (const DkBill &listed : bills)
            TEconomyDk::ChangeBill(listed.id, [&](DkBill &bill) {
                if (!IsSetByProgram(bill.CardStatus()))
                    bill.SetCardStatus(status);
            });
    });
}

template<class Dialog> void TfrmEconomyDkBills::Invoice()
{
    const std::vector<DkBill> bills = ChosenRows();
    if (bills.empty() || Dialog(this, Module(), IDs(bills), bills.front().agreementID, bills.front().patientID).ShowModal() != mrOk)
        return;
    TreeList->UncheckAll();
    UpdateButtons();
}

// Of a patient

TfrmEconomyDkPatientBills::TfrmEconomyDkPatientBills(QWidget *parent) : TfrmEconomyDkBills(parent, "PatientBill")
{
    for (const int column : {colPatientId, colPatientName})
        TreeList->GetColumn(column)->SetVisible(false);
    for (const char *const name : {"btnBatchInvoicing", "btnCollectiveBill"})
        Tool(name)->setVisible(false);
    Rows.group = [this](const DkBill &bill) { return bill.patientID == GetParty()->GetPatient().patientID ? QString() : tr("Double registered"); };
    TreeList->SubTreeList->WhyEmpty = {};       // the agreement is that of a new bill
    SetHidesRows(cbxAgreement, false);
}

Recordset TfrmEconomyDkPatientBills::GetBillList() const
{
    const auto [from, to] = DateRange();
    const PatientID patient = GetParty()->GetPatient().patientID;
    return TEconomyDk::GetBillList(0, patient, from, to, patient ? bsAny : 0);       // no patient would mean everybody
}

// Of an agreement

TfrmEconomyDkMyWorkBills::TfrmEconomyDkMyWorkBills(QWidget *parent)
    : TfrmEconomyDkBills(parent, "MyWorkBill",
                         new DkCheckList("clbBillSelection", {tr("To be invoiced"), tr("To be completed"), tr("To be collectively billed"),
                                                              tr("Invoiced"), tr("Collectively billed")}, 3)),
      clbBillSelection(static_cast<DkCheckList *>(findChild<QListWidget *>("clbBillSelection")))
{
    TreeList->GetColumn(0)->SetWidth(110);          // the dates stand indented below the heading
    TreeList->GetColumn(colFiller)->SetVisible(false);
    grpDateSelection->hide();
    on(clbBillSelection, &QListWidget::itemChanged, this, [this] {
        grpDateSelection->setVisible(Statuses() & (bsInvoiced | bsCollectivelyBilled));         // what is done with grows for ever
        RefreshSoon(true);
    });
}

int TfrmEconomyDkMyWorkBills::Statuses() const
{
    int statuses = 0;
    for (int i = 0; i < clbBillSelection->count(); ++i)
        statuses |= clbBillSelection->IsTicked(i) ? listedStatuses[i] : 0;
    return statuses;
}

Recordset TfrmEconomyDkMyWorkBills::GetBillList() const
{
    const auto [from, to] = DateRange();
    return TEconomyDk::GetBillList(AgreementID(), {}, from, to, Statuses());
}

QString TfrmEconomyDkMyWorkBills::GetListTitle() const
{
    QStringList title;
    if (AgreementID())
        title << cbxAgreement->currentText();
    for (int i = 0; Statuses() != bsAny && i < clbBillSelection->count(); ++i)
        if (clbBillSelection->IsTicked(i))
            title << clbBillSelection->item(i)->text();
    return title.join(", ");
}

#include "moc_bill_lists.cpp"
