#include "modules/national_billing/bills/bill_dialogs.h"
#include "controls/fields/monthcalendar.h"
#include "controls/uihelpers.h"
#include "core/base/dates.h"
#include "core/session/together.h"
#include "frames/rowfilters.h"
#include "modules/national_billing/bills/dkmessages.h"

using namespace ui;

// Columns

QList<Column<DkReferral>> ReferralColumns(bool withPatient)
{
    using R = DkReferral;
    using C = Column<R>;
    using T = TfrmEconomyDkBillReferrals;
    QList<C> columns{{"Received", T::tr("Received"), 85, &R::received, [](const R &row) { return DateToDisplayString(false, row.received); }},
                     {"ReferralDate", T::tr("ReferralDate"), 75, &R::referralDate, [](const R &row) { return DateToDisplayString(false, row.referralDate); }},
                     C("Type", T::tr("Type"), 100, &R::type, [](const R &row) { return row.type + ", " + row.typeDescription; }).AutoWidth()};
    if (withPatient)
        columns << C("PatientCodeID", T::tr("PatientCodeID"), 80, &R::codeNumber, &R::DisplayCodeID)
            << C("PatientName", T::tr("PatientName"), 160, &R::name).AutoWidth();
    return columns << C("AgreementNr", T::tr("AgreementNr"), 80, &R::agreementNr) << C("Careliable", T::tr("Care provider"), 80, &R::careliable)
                   << C("Speciality", T::tr("Speciality"), 60, &R::specialityNr, &R::Speciality);
}

Column<DkBill> BillDateColumn(int width)
{
    return {"Date", TZVEconomyDkData::tr("Date"), width, &DkBill::billDate, [](const DkBill &bill) { return DateToDisplayString(false, bill.billDate); }};
}

Column<DkBill> BillTimeColumn(int width)
{
    return {"Time", TZVEconomyDkData::tr("Time"), width, &DkBill::billDate, [](const DkBill &bill) { return TimeToShortString(bill.billDate); }};
}

Column<DkBill> CareProviderColumn(int width)
{
    return Column<DkBill>("Responsible", TZVEconomyDkData::tr("Care provider"), width, &DkBill::responsible,
                          [](const DkBill &bill) { return FrameData()->GetUser(bill.responsible).initial; }).ByText();
}

Column<DkBill> BillReferralColumn()
{
    return StateColumn<DkBill>("Referral", [](const DkBill &bill) { return bill.HasReferral() ? diReferral : -1; });
}

// Completing

TfrmEconomyDk_Bill_Complete::TfrmEconomyDk_Bill_Complete(QWidget *owner, DateTime earliest, DateTime date)
    : TZVStoredPosForm(owner, "frmEconomyDk_Bill_Complete"), earliest_(earliest.Day()), edtDate(MakeField<TZVDropDownMonthCalendar>("edtDate"))
{
    setWindowTitle(tr("Complete Bill"));
    useStoredSize = false;
    edtDate->SetAllowEmpty(true);
    edtDate->SetDate(date);
    edtDate->OnValidate = [this](DateTime &, QString &text) {
        if (edtDate->IsDateEmpty() && !text.trimmed().isEmpty()) {
            wasNoDate_ = true;
            text = DateToDisplayString(false, earliest_);
        }
    };
    on(edtDate, &QLineEdit::textEdited, this, [this] { wasNoDate_ = false; });
    // Only while the calendar is open: it would move a typed date without a word.
    on(edtDate, &TZVDropDownMonthCalendar::InitPopup, this, [this] { edtDate->GetCalendar()->SetMinDate(earliest_); });
    on(edtDate, &TZVDropDownMonthCalendar::PopUpClose, this, [this](bool selected) {
        wasNoDate_ &= !selected;
        edtDate->GetCalendar()->SetMinDate(sinceEver);
    });
    setLayout(column(line(tr("Date of completion"), edtDate), ButtonRow({.onOK = [this] { return Check(); }, .helpName = nullptr})));
}

DateTime TfrmEconomyDk_Bill_Complete::GetDate() const
{
    return DateOrEmpty(edtDate);
}

bool TfrmEconomyDk_Bill_Complete::Check()
{
    const bool noDate = std::exchange(wasNoDate_, false) || (edtDate->IsDateEmpty() && !edtDate->text().trimmed().isEmpty());
    if (!noDate && (edtDate->IsDateEmpty() || GetDate() >= earliest_))
        return true;
    edtDate->SetDate(earliest_);
    return Refuse(edtDate, noDate ? tr("Not a valid date")
                                  : tr("Date of completion may not be before latest date of patientarticle (%s)").replace("%s", DateToDisplayString(false, earliest_)));
}

// The collective bill

TfrmEconomyDkModal_Collective_Bill::TfrmEconomyDkModal_Collective_Bill(QWidget *owner, TZVEconomyDkData &module, int agreement)
    : TZVStoredPosForm(owner, "frmEconomyDkModal_Collective_Bill"), module_(module), cbxAgreement(MakeField<QComboBox>("cbxAgreement", {}, Wide::LongChoice)),
      cbxMonth(MakeField<QComboBox>("cbxMonth", {}, Wide::LongChoice)), spnYear(MakeField<QSpinBox>("spnYear")), spnWeek(MakeField<QSpinBox>("spnWeek")),
      lblWeekDates(MakeField<QLabel>("lblWeekDates"))
{
    setWindowTitle(tr("Collective bill"));
    helpContext = HelpContext(125103);
    useStoredSize = false;
    const QDate today = Today().ToQDate();
    int weekYear = 0;
    FillAgreementCombo(cbxAgreement);
    SelectAgreement(cbxAgreement, agreement);
    for (int month = 1; month <= 12; ++month)
        cbxMonth->addItem(MonthName(month, QLocale::LongFormat));
    cbxMonth->setCurrentIndex(today.month() - 1);
    spnWeek->setRange(1, 53);
    spnWeek->setValue(today.weekNumber(&weekYear));
    spnYear->setRange(today.year() - 10, today.year() + 10);
    spnYear->setValue(weekYear);
    setLayout(column(line(tr("Agreement"), cbxAgreement), line(tr("Year"), spnYear), line(tr("Month"), cbxMonth), line(tr("Week"), spnWeek), form(lblWeekDates),
                     ButtonRow({.onOK = [this] { return Create(); }})));
    AgreementChanged();
    on(cbxAgreement, &QComboBox::currentIndexChanged, this, [this] { AgreementChanged(); });
    for (QSpinBox *const number : {spnYear, spnWeek})
        on(number, &QSpinBox::valueChanged, this, [this] { ShowPeriod(); });
    cbxAgreement->setFocus();
}

void TfrmEconomyDkModal_Collective_Bill::AgreementChanged()
{
    if (const std::optional<DkAgreement> agreement = GetAgreementRow(cbxAgreement); agreement && agreement->collectiveBillMonthly != monthly_) {
        // Around New Year today's week and today's month lie in different years; a year that the user has chosen stays.
        const QDate today = Today().ToQDate();
        int weekYear = 0;
        today.weekNumber(&weekYear);
        monthly_ = !monthly_;
        if (spnYear->value() == (monthly_ ? weekYear : today.year()))
            spnYear->setValue(monthly_ ? today.year() : weekYear);
    }
    ShowPeriod();
}

void TfrmEconomyDkModal_Collective_Bill::ShowPeriod()
{
    EnableWithCaption(cbxMonth, monthly_);
    EnableWithCaption(spnWeek, !monthly_);
    if (!monthly_)
        spnWeek->setMaximum(WeeksInYear(spnYear->value()));
    lblWeekDates->setText(monthly_ ? QString() : WeekDatesText(spnYear->value(), spnWeek->value()));
}

bool TfrmEconomyDkModal_Collective_Bill::Create()
{
    const std::optional<DkAgreement> agreement = GetAgreementRow(cbxAgreement);
    if (!agreement)
        return Refuse(cbxAgreement, tr("An agreement must be selected!"));
    if (!agreement->addressID)
        return Refuse(cbxAgreement, tr("Selected agreement requires a selected adress!"));
    if (!AddressReceivesMessageType(agreement->addressID, dkCollectiveBillMessage))
        return Refuse(cbxAgreement, tr("Messagetype ZRKEconomyDKCollectiveBill not activated for selected agreements adress!"));
    if (!AddressHasEID(agreement->addressID))
        return Refuse(cbxAgreement, tr("Selected agreements adress requires a EID"));
    const auto [from, to] = monthly_ ? MonthDates(spnYear->value(), cbxMonth->currentIndex() + 1) : WeekDates(spnYear->value(), spnWeek->value());
    QStringList incomplete;         // for one refused bill the region sends back all of them
    for (const DkBill &bill : FromRows<DkBill>(TEconomyDk::GetBillList(agreement->id, {}, from, to, bsToBeCollectivelyBilled)))
        if (bill.closed < to.AddDays(1) && (bill.codeNumberType != "C" || bill.patientGroup.isEmpty() || bill.healthInsuranceGroup.isEmpty()))
            incomplete << bill.DisplayCodeID() + ' ' + bill.name;
    incomplete.removeDuplicates();
    if (!incomplete.isEmpty()
        && MessageDlgHelp(tr("These patients have no patient ID, no patient group or no health insurance group, so the claim may be refused:\r\n%1\r\n\r\n"
                             "Form it anyway?").arg(incomplete.join("\r\n")), mtWarning, mbYes | mbNo, {}, mbNo) != mrYes)
        return false;
    int collective = 0;
    // Bills of a claim that never left would count as claimed, and nobody would pay them.
    const bool isSent = UnlessOvertaken([&] {
        const WaitCursor wait;
        Together together;
        collective = Ask(&IEDkClient::CreateCollectiveBill, from, to, agreement->id);
        if (const DkBillData data = TEconomyDk::GetCollectiveBillData(collective); !data.bills.empty())
            TEconomyDk::SendCollectiveBill(*agreement, BuildCollectiveBillMessage(data), FrameData()->user.userID);
        together.Commit();
    });
    if (!isSent)
        return false;
    module_.PostPrivateUpdate(dpCollectiveBills);
    module_.OpenCollectiveBill(collective);
    return true;
}

// Choosing a referral

TfrmEconomyDkBillReferrals::TfrmEconomyDkBillReferrals(QWidget *owner, int agreement, PatientID patient, int current)
    : TZVStoredPosForm(owner, "frmEconomyDkBillReferrals"), TreeList(new TZVTreeList), rows_(TreeList, ReferralColumns(false), &DkReferral::id)
{
    setWindowTitle(tr("Referrals (DK)"));
    TreeList->setObjectName("TreeList");
    setLayout(column(TreeList, ButtonRow({.helpName = nullptr})));
    if (patient)                // none would mean everybody
        rows_.Load(FromRows<DkReferral>(TEconomyDk::GetReferralList(patient, agreement, sinceEver, FarAhead())));
    if (!rows_.Select(current))
        TreeList->SelectFirstRow();
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] { OKButton()->click(); });
    if (!PositionRestored())
        resize(720, 300);
}

std::optional<DkReferral> TfrmEconomyDkBillReferrals::GetReferral() const
{
    return rows_.Current() ? std::optional(*rows_.Current()) : std::nullopt;
}

// Choosing a bill

QList<Column<DkBill>> TfrmEconomyDk_Choose_Bill::Columns()
{
    DkAgreements agreements;
    try {
        agreements = TEconomyDk::GetAgreements();
    } catch (const Error &) {
        MessageDlgDefault(tr("Error while loading Agreements!"), mtError, mbOK);
    }
    QList<Column<DkBill>> columns{
        BillDateColumn(95), BillTimeColumn(50), {"IncCode", tr("IncCode"), 50, &DkBill::inconvenienceCode},
        Column<DkBill>("Agreement", tr("Agreement"), 80, &DkBill::agreementID,
                       [agreements](const DkBill &bill) { return agreements.value(bill.agreementID).DisplayName(); }).ByText().AutoWidth(),
        CareProviderColumn(55), BillReferralColumn()};
    columns.first().text = [date = columns.first().text](const DkBill &bill) { return bill.id == TZVEconomyDkData::newBill ? tr("[New Bill]") : date(bill); };
    return columns;
}

TfrmEconomyDk_Choose_Bill::TfrmEconomyDk_Choose_Bill(QWidget *owner, std::vector<DkBill> bills, DateTime visit)
    : TZVStoredPosForm(owner, "frmEconomyDk_Choose_Bill"), TreeList(new TZVTreeList), rows_(TreeList, Columns(), &DkBill::id)
{
    setWindowTitle(tr("Choose Bill"));
    helpContext = HelpContext(125102);
    TreeList->setObjectName("TreeList");
    TreeList->SubTreeList->SetSortByHeader(false);
    TreeList->GetColumn(TreeList->GetColCount() - 1)->SetGlyph(EconomyDk_Images().Get(diReferral));
    setLayout(column(TreeList, ButtonRow({.onOK = [this] { return rows_.Current() != nullptr; }})));
    std::ranges::stable_sort(bills, std::greater(), &DkBill::billDate);
    const auto ofVisit = std::ranges::find(bills, visit.Day(), [](const DkBill &bill) { return bill.billDate.Day(); });
    const int chosen = ofVisit == bills.end() ? TZVEconomyDkData::newBill : ofVisit->id;
    bills.emplace(bills.begin())->id = TZVEconomyDkData::newBill;
    rows_.Load(std::move(bills));
    rows_.Select(chosen);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] { OKButton()->click(); });
    if (!PositionRestored())
        resize(580, 280);
}

int TfrmEconomyDk_Choose_Bill::GetBillID() const
{
    return rows_.Current() ? rows_.Current()->id : TZVEconomyDkData::newBill;
}

#include "moc_bill_dialogs.cpp"
