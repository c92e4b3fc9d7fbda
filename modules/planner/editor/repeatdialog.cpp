#include "modules/planner/editor/repeatdialog.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"

namespace {
constexpr int lastInMonth = 4, mostByCount = 52, mostWithoutQuestion = 20;

QDate NthWeekdayOfMonth(int index, QDate first)
{
    const int ordinal = index / 7, weekday = index % 7 + 1;
    const QDate last = first.addMonths(1).addDays(-1);
    return ordinal == lastInMonth ? last.addDays(-((last.dayOfWeek() - weekday + 7) % 7))
                                  : first.addDays((weekday - first.dayOfWeek() + 7) % 7 + 7 * ordinal);
}

QString DayText(QDate date)
{
    return DateToDisplayString(false, DateTime(date));
}

template<class W> W *Named(const char *name, const QString &spoken)
{
    auto *const widget = new W;
    widget->setObjectName(name);
    widget->setAccessibleName(spoken);
    return widget;
}
}

QList<QDate> RepeatRule::Dates() const
{
    const bool byDays = type == Weekly || type == MonthlyByDay;
    QList<QDate> dates;
    if (type == Custom || !start.isValid() || interval < 1 || (byDays && days.isEmpty()))
        return dates;
    const auto isDone = [&](QDate day) { return until.isValid() ? day > until : dates.size() >= count; };
    QDate period = type == Weekly ? start.addDays(1 - start.dayOfWeek()) : type == MonthlyByDay ? start.addDays(1 - start.day()) : start;
    for (int years = interval; !isDone(period); years += interval) {
        std::set<QDate> ofPeriod;           // the fourth Friday is often the last one too
        for (const int day : byDays ? days : QList{0})
            ofPeriod.insert(type == MonthlyByDay ? NthWeekdayOfMonth(day, period) : period.addDays(day));
        for (const QDate day : ofPeriod)
            if (day >= start && !isDone(day))
                dates << day;
        period = type == Yearly         ? start.addYears(years)         // from 29 February, which only leap years have
                 : type == MonthlyByDay ? period.addMonths(interval) : period.addDays(type == Weekly ? 7 * interval : interval);
    }
    return dates;
}

TRepeatDialog::TRepeatDialog(QWidget *owner)
    : TZVStoredPosForm(owner, "RepeatDialog"), cxComboBox1(ui::MakeField<QComboBox>("cxComboBox1", {}, ui::Wide::LongChoice)),
      cxComboBox2(ui::MakeField<QComboBox>("cxComboBox2", {}, ui::Wide::LongChoice)), cxCheckListBox1(Named<QListWidget>("cxCheckListBox1", tr("Days"))),
      cxListView1(Named<QListWidget>("cxListView1", tr("Dates to add"))), ZVMonthCalendar1(Named<TZVMonthCalendar>("ZVMonthCalendar1", tr("Date"))),
      ZVDropDownMonthCalendar1(ui::MakeField<TZVDropDownMonthCalendar>("ZVDropDownMonthCalendar1")),
      ZVDropDownMonthCalendar2(ui::MakeField<TZVDropDownMonthCalendar>("ZVDropDownMonthCalendar2")),
      cxRadButToNumAppo(ui::MakeField<QRadioButton>("cxRadButToNumAppo", tr("Fixed number of Appointments"))),
      cxRadButToDate(ui::MakeField<QRadioButton>("cxRadButToDate", tr("Repeat until date"))),
      cxSpinEdit1(ui::MakeField<QSpinBox>("cxSpinEdit1", {}, ui::Wide::Number)), Memo1(ui::MakeField<QLabel>("Memo1")),
      btnAddSelectedDate(ui::button("btnAddSelectedDate", tr("Add &Date"))), btnAddAppointments(ui::button("btnAddAppointments", tr("Add Appointments"))),
      btnDeleteSelected(ui::button("btnDeleteSelected", tr("Delete")))
{
    using namespace ui;
    setWindowTitle(tr("Add appointment dates"));
    helpContext = HelpContext(116012);
    cxComboBox1->addItems({tr("Daily"), tr("Weekly"), tr("Monthly by Day"), tr("Yearly"), tr("Custom")});
    cxComboBox1->setCurrentIndex(0);
    cxComboBox1->setAccessibleName(tr("Repeats"));
    cxComboBox2->setAccessibleName(tr("Interval"));
    cxListView1->setSelectionMode(QAbstractItemView::ExtendedSelection);
    ZVMonthCalendar1->SetWeekNumbers(true);
    ZVDropDownMonthCalendar1->SetDate(Today());
    ZVDropDownMonthCalendar2->SetDate(Today().AddMonths(1));
    cxRadButToNumAppo->setChecked(true);
    cxSpinEdit1->setRange(1, mostByCount);
    cxSpinEdit1->setValue(1);
    Memo1->setMinimumHeight(2 * fontMetrics().lineSpacing());

    QGroupBox *const type = group(tr(" When the Appointment repeats").trimmed(), row(cxComboBox1, cxComboBox2), cxCheckListBox1, ZVMonthCalendar1,
                                  row(btnAddSelectedDate));
    grpBoxHowLong = group(tr("How long the Appointment repeats ").trimmed(), row(tr("Starting"), ZVDropDownMonthCalendar1), row(cxRadButToNumAppo, cxSpinEdit1),
                          row(cxRadButToDate, ZVDropDownMonthCalendar2), Memo1, row(btnAddAppointments));
    auto *const halves = new QHBoxLayout;
    halves->setSpacing(16);
    halves->addLayout(column(type, grpBoxHowLong), 2);
    halves->addWidget(group(tr("Dates to add"), cxListView1, row(btnDeleteSelected)), 1);
    setLayout(column(halves, ButtonRow({.okCaption = tr("&OK"), .cancelCaption = tr("&Cancel"), .helpCaption = tr("&Help")})));
    if (!PositionRestored())
        resize(700, 520);

    on(cxComboBox1, &QComboBox::currentIndexChanged, this, &TRepeatDialog::SetupRepeatType);
    on(cxComboBox2, &QComboBox::currentIndexChanged, this, &TRepeatDialog::Recalculate);
    on(cxCheckListBox1, &QListWidget::itemChanged, this, &TRepeatDialog::Recalculate);
    on(cxSpinEdit1, &QSpinBox::valueChanged, this, &TRepeatDialog::Recalculate);
    on(cxRadButToDate, &QRadioButton::toggled, this, &TRepeatDialog::Recalculate);
    for (TZVDropDownMonthCalendar *const date : {ZVDropDownMonthCalendar1, ZVDropDownMonthCalendar2})
        on(date, &TZVDropDownMonthCalendar::EditValueChanged, this, &TRepeatDialog::Recalculate);
    on(btnAddAppointments, &QPushButton::clicked, this, &TRepeatDialog::MoveCandidatesToResult);
    on(btnAddSelectedDate, &QPushButton::clicked, this, [this] { AddResultDate(ZVMonthCalendar1->selectedDate()); });
    on(ZVMonthCalendar1, &TZVMonthCalendar::Select, btnAddSelectedDate, [this] { btnAddSelectedDate->click(); });
    on(cxListView1, &QListWidget::itemSelectionChanged, this, &TRepeatDialog::UpdateButtons);
    on(btnDeleteSelected, &QPushButton::clicked, this, [this] {
        qDeleteAll(cxListView1->selectedItems());
        SecondClickGuard::CommandDone();
        UpdateButtons();
    });
    SetupRepeatType();
    cxComboBox1->setFocus();
}

void TRepeatDialog::SetStartDate(QDate date)
{
    ZVDropDownMonthCalendar1->SetDate(date);
    Recalculate();
}

QList<QDate> TRepeatDialog::GetDateItems() const
{
    QList<QDate> dates;
    for (int i = 0; i < cxListView1->count(); ++i)
        dates << cxListView1->item(i)->data(Qt::UserRole).toDate();
    return dates;
}

void TRepeatDialog::SetupRepeatType()
{
    {
        const QScopedValueRollback updating(updating_, true);
        const auto type = RepeatRule::Type(cxComboBox1->currentIndex());
        const bool custom = type == RepeatRule::Custom;
        const QString unit = type == RepeatRule::Daily          ? tr("Day")
                             : type == RepeatRule::MonthlyByDay ? tr("month on the") : type == RepeatRule::Yearly ? tr("Year") : QString();
        const int interval = std::max(0, cxComboBox2->currentIndex());
        cxComboBox2->clear();
        for (const QString &every : {tr("Every"), tr("Every other"), tr("Every 3rd"), tr("Every 4th"), tr("Every 5th"), tr("Every 6th")})
            cxComboBox2->addItem((every + ' ' + unit).trimmed());
        cxComboBox2->setCurrentIndex(interval);

        QStringList ordinals;
        if (type == RepeatRule::Weekly)
            ordinals = {QString()};
        else if (type == RepeatRule::MonthlyByDay)
            ordinals = {tr("1st"), tr("2nd"), tr("3rd"), tr("4th"), tr("Last")};
        cxCheckListBox1->clear();
        for (const QString &ordinal : std::as_const(ordinals))
            for (int day = Qt::Monday; day <= Qt::Sunday; ++day)
                (new QListWidgetItem((ordinal + ' ' + QLocale().dayName(day)).trimmed(), cxCheckListBox1))->setCheckState(Qt::Unchecked);

        QSizePolicy place = cxCheckListBox1->sizePolicy();      // so that the fields below stay where they are
        place.setRetainSizeWhenHidden(!custom);
        cxCheckListBox1->setSizePolicy(place);
        cxCheckListBox1->setVisible(!ordinals.isEmpty());
        cxComboBox2->setVisible(!custom);
        grpBoxHowLong->setVisible(!custom);
        ZVMonthCalendar1->setVisible(custom);
        btnAddSelectedDate->setVisible(custom);
        ZVMonthCalendar1->SetDate(Today());
    }
    Recalculate();
}

// The start and the limit in force stay as the user entered them; only the other limit tells what comes of the rule.
void TRepeatDialog::Recalculate()
{
    if (updating_)
        return;
    const QScopedValueRollback updating(updating_, true);
    const bool toDate = cxRadButToDate->isChecked();
    RepeatRule rule{.type = RepeatRule::Type(cxComboBox1->currentIndex()), .interval = cxComboBox2->currentIndex() + 1};
    for (int i = 0; i < cxCheckListBox1->count(); ++i)
        if (cxCheckListBox1->item(i)->checkState() == Qt::Checked)
            rule.days << i;
    if (!ZVDropDownMonthCalendar1->IsDateEmpty())
        rule.start = ZVDropDownMonthCalendar1->GetDate().ToQDate();
    if (toDate && !ZVDropDownMonthCalendar2->IsDateEmpty())
        rule.until = ZVDropDownMonthCalendar2->GetDate().ToQDate();
    rule.count = toDate ? 0 : std::min(cxSpinEdit1->value(), mostByCount);
    candidates_ = rule.Dates();

    const int count = int(candidates_.size());
    cxSpinEdit1->setEnabled(!toDate);
    cxSpinEdit1->setMaximum(toDate ? std::max(count, mostByCount) : mostByCount);
    ZVDropDownMonthCalendar2->setEnabled(toDate);
    if (toDate)
        cxSpinEdit1->setValue(count);
    else
        ZVDropDownMonthCalendar2->SetDate(count ? DateTime(candidates_.last()) : Today().AddMonths(1));
    Memo1->setText(count ? tr("The Sequence will include a total of %1 appointments.").arg(count) + '\n'
                               + tr("The first appointment is at %1, and the last %2").arg(DayText(candidates_.first()), DayText(candidates_.last()))
                         : QString());
    UpdateButtons();
}

void TRepeatDialog::MoveCandidatesToResult()
{
    const QList<QDate> dates = candidates_;
    if (dates.size() > mostWithoutQuestion
        && MessageDlgHelp(tr("Warning you are about to add %1 appointments to this sequence, Are you sure about this?").arg(dates.size()), mtWarning,
                          mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    for (const QDate date : dates)
        AddResultDate(date);
}

void TRepeatDialog::AddResultDate(QDate date)
{
    if (!GetDateItems().contains(date))
        (new QListWidgetItem(DayText(date), cxListView1))->setData(Qt::UserRole, date);
    UpdateButtons();
}

void TRepeatDialog::UpdateButtons()
{
    btnAddAppointments->setEnabled(!candidates_.isEmpty());
    btnDeleteSelected->setEnabled(!cxListView1->selectedItems().isEmpty());
    OKButton()->setEnabled(cxListView1->count() > 0);
}

#include "moc_repeatdialog.cpp"
