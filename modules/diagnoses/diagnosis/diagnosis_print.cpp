#include "modules/diagnoses/diagnosis/diagnosis_print.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"

TfrDiaPrOptions::TfrDiaPrOptions(Recordset &printed) : printed_(printed), rbDateAsc_(new QRadioButton(tr("Date ascending")))
{
    const auto day = [](const char *name, const Recordset &row) {
        auto *const field = ui::MakeField<TZVDropDownMonthCalendar>(name);
        field->SetAllowEmpty(false);
        field->SetDate(row.IsEmpty() ? Today() : row.Date("DataDate"));
        return field;
    };
    Recordset byDay = printed;
    byDay.SetSort("DataDate");
    dtpFrom_ = day("dtpFrom", byDay);
    byDay.Last();
    dtpTo_ = day("dtpTo", byDay);
    auto *const rbDateDesc = new QRadioButton(tr("Date descending"));
    rbDateDesc->setObjectName("rbDateDesc");
    rbDateAsc_->setObjectName("rbDateAsc");
    rbDateAsc_->setChecked(true);
    setLayout(ui::areas(ui::group(tr("Diagnoses specific"), ui::row(ui::line(tr("From:"), dtpFrom_), ui::line(tr("To:"), dtpTo_)),
                                  ui::row(rbDateDesc, rbDateAsc_))));
    setEnabled(!printed.IsEmpty());

    printed_.SetOnFilterRecord([this](const Recordset &row) { return FilterRecord(row); });
    printed_.SetFiltered(true);
    Show();
    on(dtpFrom_, &TZVDropDownMonthCalendar::EditValueChanged, this, &TfrDiaPrOptions::Show);
    on(dtpTo_, &TZVDropDownMonthCalendar::EditValueChanged, this, &TfrDiaPrOptions::Show);
    on(rbDateAsc_, &QRadioButton::toggled, this, &TfrDiaPrOptions::Show);
}

bool TfrDiaPrOptions::FilterRecord(const Recordset &row) const
{
    const DateTime day = row.Date("DataDate").Day();
    return dtpFrom_->GetDate().Day() <= day && day <= dtpTo_->GetDate().Day();
}

// Chronic diagnoses first, then discontinued ones, then those of visits. They come with the newest first: with the oldest day on top, the last
// diagnosis of a day would stand before its first one.
void TfrDiaPrOptions::Show()
{
    printed_.SetSort(rbDateAsc_->isChecked() ? "Sort, DataDate, DataRowID" : "Sort, DataDate DESC");
}

#include "moc_diagnosis_print.cpp"
