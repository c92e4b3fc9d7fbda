#include "modules/prescriptions/international/presc_period.h"
#include "controls/fields/monthcalendar.h"

using namespace ui;

TreatmentPeriod::TreatmentPeriod(QWidget *form)
    : QObject(form), CalendarFrom(MakeField<TZVDropDownMonthCalendar>("CalendarFrom")), SpinEditPeriod(MakeField<QSpinBox>("SpinEditPeriod")),
      cmbPeriod(MakeField<QComboBox>("cmbPeriod", {}, Wide::Code))
{
    CalendarFrom->SetAllowEmpty(true);
    CalendarFrom->GetCalendar()->SetWeekNumbers(true);
    SpinEditPeriod->setRange(0, 999);           // cut to 100 days, half a year would leave the medication list early
    SpinEditPeriod->setEnabled(false);
    cmbPeriod->setEnabled(false);
    on(CalendarFrom, &QLineEdit::textChanged, this, [this](const QString &text) {
        SpinEditPeriod->setEnabled(!text.trimmed().isEmpty());
        cmbPeriod->setEnabled(SpinEditPeriod->isEnabled() && SpinEditPeriod->value() > 0);
        emit Changed();
    });
    const auto lengthChanged = [this] {
        storedStart_ = storedEnd_ = {};
        emit Changed();
    };
    on(SpinEditPeriod, &QSpinBox::valueChanged, this, [=, this] {
        FillPeriodUnits();
        lengthChanged();
    });
    on(cmbPeriod, &QComboBox::currentIndexChanged, this, lengthChanged);
}

void TreatmentPeriod::FillPeriodUnits()
{
    const int count = SpinEditPeriod->value(), chosen = std::max(cmbPeriod->currentIndex(), 0);
    const QSignalBlocker quiet(cmbPeriod);
    cmbPeriod->clear();
    cmbPeriod->setEnabled(count > 0);
    cmbPeriod->addItem(count > 1 ? tr("Days") : tr("Day"), perDay);
    cmbPeriod->addItem(count > 1 ? tr("Weeks") : tr("Week"), perWeek);
    cmbPeriod->addItem(count > 1 ? tr("Months") : tr("Month"), perMonth);
    cmbPeriod->setCurrentIndex(chosen);
}

void TreatmentPeriod::ShowDays(QDate start, int days)
{
    SetFieldValue(CalendarFrom, start);
    SetFieldValue(SpinEditPeriod, std::max(days, 0));
    cmbPeriod->setCurrentIndex(0);
}

void TreatmentPeriod::ShowStored(QDate start, QDate end)
{
    ShowDays(start, start.isValid() && end.isValid() ? int(start.daysTo(end)) + 1 : 0);
    storedStart_ = start;
    storedEnd_ = end;
}

QDate TreatmentPeriod::Start() const
{
    return CalendarFrom->IsDateEmpty() ? QDate() : CalendarFrom->GetDate().ToQDate();
}

QDate TreatmentPeriod::End() const
{
    if (storedEnd_.isValid())
        return storedStart_.isValid() ? Start().addDays(storedStart_.daysTo(storedEnd_)) : storedEnd_;
    const int count = SpinEditPeriod->value(), unit = cmbPeriod->currentData().toInt();
    return count <= 0          ? QDate()
           : unit == perMonth ? Start().addMonths(count)
                              : Start().addDays(unit == perWeek ? 7 * count : count - 1);
}

int TreatmentPeriod::Days() const
{
    const int unit = cmbPeriod->currentData().toInt();
    return Start().isValid() ? SpinEditPeriod->value() * (unit == perMonth ? 30 : unit == perWeek ? 7 : 1) : 0;
}

QString TreatmentPeriod::Text() const
{
    return SpinEditPeriod->value() > 0 && Start().isValid() ? QString("%1 %2").arg(SpinEditPeriod->value()).arg(cmbPeriod->currentText()) : QString();
}

#include "moc_presc_period.cpp"
