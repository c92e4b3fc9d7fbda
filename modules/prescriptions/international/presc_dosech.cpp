#include "modules/prescriptions/international/presc_dosech.h"
#include "controls/fields/monthcalendar.h"
#include "modules/prescriptions/dosagefields.h"
#include "modules/prescriptions/international/presc_period.h"

using namespace ui;

TfrmPrescDoseCh::TfrmPrescDoseCh(QWidget *parent)
    : OfModule(parent, 16007), dosage_(new DosageFields(this)), period_(new TreatmentPeriod(this))
{
    SetPage(page(line(tr("Medicine"), lblName),
                 line(tr("Dosage:"), dosage_->edtDosage, dosage_->cbNecessary),
                 line({}, dosage_->memDosage),
                 line(tr("Treatment periode:"), period_->CalendarFrom, period_->SpinEditPeriod, period_->cmbPeriod),
                 line(tr("Comment:"), memComment)));
    on(dosage_, &DosageFields::Changed, this, [this] { DataChanged(); });
    on(period_, &TreatmentPeriod::Changed, this, [this] { DataChanged(); });
    on(memComment, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
}

QWidget *TfrmPrescDoseCh::ShowDrug()
{
    const auto drug = FromRow<PrescInt>(former);
    for (const PreparationForm &form : FromRows<PreparationForm>(Ask(&IPresc::GetPrescForms))) {
        if (form.shortForm == drug.shortForm && form.singular == drug.form) {
            dosage_->SetWords(form.singular, form.plural, Ask(&IPresc::GetDosageCodes));
            break;
        }
    }
    lblName->setText(drug.name + ", " + drug.form + (drug.strength.trimmed().isEmpty() ? QString() : ", " + drug.strength));
    dosage_->Show({drug.dosage, drug.shortDosage, drug.whenNecessary});
    period_->ShowStored(drug.startDate, drug.endDate);
    return dosage_->edtDosage;
}

bool TfrmPrescDoseCh::WriteDosage(Recordset &entry)
{
    if (!dosage_->Commit())
        return false;
    entry.Set("ShortDosage", dosage_->Value().code);
    entry.Set("Dosage", dosage_->Value().words);
    entry.Set("WhenNecessary", dosage_->Value().asNeeded);
    entry.Set("StartDate", period_->Start());
    entry.Set("EndDate", period_->End());
    return true;
}

#include "moc_presc_dosech.cpp"
