#include "modules/prescriptions/swedish/prescription_dosech.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/uihelpers.h"
#include "modules/prescriptions/dosagefields.h"

using namespace ui;

TfrmPrescritionDoseCh::TfrmPrescritionDoseCh(QWidget *parent)
    : OfModule(parent, 1009), dosage_(new DosageFields(this)), CalendarFrom(MakeField<TZVDropDownMonthCalendar>("CalendarFrom")),
      CalendarTo(MakeField<TZVDropDownMonthCalendar>("CalendarTo"))
{
    SetPage(page(line(tr("Prescription:"), lblName),
                 line(tr("Short dosage:"), dosage_->edtDosage),
                 line(tr("Dosage:"), dosage_->memDosage),
                 dosage_->cbNecessary,
                 line(tr("Treatment periode:"), CalendarFrom, CalendarTo),
                 line(tr("Comment:"), memComment)));
    on(dosage_, &DosageFields::Changed, this, [this] { DataChanged(); });
    for (QLineEdit *const date : {CalendarFrom, CalendarTo})
        on(date, &QLineEdit::textChanged, this, [this] { DataChanged(); });
    on(memComment, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
}

void TfrmPrescritionDoseCh::InitFrame()
{
    sil_ = ConnectSil(true);
    sil_ ? DoseChangeFrame::InitFrame() : CloseFrame();
}

QWidget *TfrmPrescritionDoseCh::ShowDrug()
{
    const auto entry = FromRow<PrescEntry>(former);
    if (!entry.formCode.isEmpty()) {
        const sil::Dosage words = sil_->getDrugFormByDrugFormCode(entry.formCode).value_or(sil::DrugForm()).dosages.value(0);
        dosage_->SetWords(words.dosageUnit, words.dosageUnitPlural, Ask(&IPrescSV::GetDosageCodes));
    }
    lblName->setText(entry.DisplayName());
    dosage_->Show({entry.dosage, entry.shortDosage, entry.whenNecessary});
    CalendarFrom->SetDate(entry.startDate);
    CalendarTo->SetDate(entry.endDate);
    return dosage_->edtDosage;
}

bool TfrmPrescritionDoseCh::WriteDosage(Recordset &entry)
{
    if (!dosage_->Commit())
        return false;
    if (EndsBeforeStart(CalendarFrom, CalendarTo))
        return Refuse(CalendarTo, tr("Invalid treatement period."));
    entry.Set("ShortDosage", dosage_->Value().code);
    entry.Set("Dosage", dosage_->Value().words);
    entry.Set("WhenNecessary", dosage_->Value().asNeeded);
    entry.Set("StartDate", DateOrEmpty(CalendarFrom));
    entry.Set("EndDate", DateOrEmpty(CalendarTo));
    return true;
}

#include "moc_prescription_dosech.cpp"
