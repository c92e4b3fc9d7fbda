#include "modules/prescriptions/international/presc_dosech.h"
#include "controls/fields/monthcalendar.h"
#include "modules/prescriptions/dosagefields.h"
#include "modules/prescriptions/international/presc_period.h"

using namespace ui;

TfrmPrescDoseCh::TfrmPrescDoseCh(QWidget *parent)
    : OfModule(parent, tr("Change dosage")), lblName(MakeField<QLabel>("lblName")), dosage_(new DosageFields(this)),
      period_(new TreatmentPeriod(this, TreatmentPeriod::DaysAfterFirst)), memComment(MakeField<QPlainTextEdit>("memComment"))
{
    helpContext = 16007;
    SetPage(page(line(tr("Medicine"), lblName),
                 line(tr("Dosage:"), dosage_->edtDosage, dosage_->cbNecessary),
                 line({}, dosage_->memDosage),
                 line(tr("Treatment periode:"), period_->CalendarFrom, period_->SpinEditPeriod, period_->cmbPeriod),
                 line(tr("Comment:"), memComment)));
    AddTool(ttSign, [this] { SignAndClose({}); });
    on(dosage_, &DosageFields::Changed, this, [this] { DataChanged(); });
    on(period_, &TreatmentPeriod::Changed, this, [this] { DataChanged(); });
    on(memComment, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
}

void TfrmPrescDoseCh::InitFrame()
{
    const Recordset row = IsNew() ? Module().GetRow(dataRowID) : RecordRows();
    if (row.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(row);
    EditFrameBase::InitFrame();
    old_ = FromRow<PrescInt>(row);
    {
        const Busy busy(this);
        for (const PreparationForm &form : FromRows<PreparationForm>(Ask(&IPresc::GetPrescForms))) {
            if (form.shortForm == old_.shortForm && form.singular == old_.form) {
                dosage_->SetWords(form.singular, form.plural, Ask(&IPresc::GetDosageCodes));
                break;
            }
        }
        lblName->setText(old_.name + ", " + old_.form + (old_.strength.trimmed().isEmpty() ? QString() : ", " + old_.strength));
        dosage_->Show(old_.shortDosage, old_.dosage, old_.whenNecessary);
        period_->ShowStored(old_.startDate, old_.endDate);
        SetFieldValue(memComment, old_.comment);
    }
    UpdateButtons();
    dosage_->edtDosage->setFocus(Qt::TabFocusReason);       // selected, so that the new code replaces the old
}

void TfrmPrescDoseCh::UpdateButtons()
{
    if (GetParty())
        GetParty()->UpdateNoteToolBar(ToolBar(), nullptr, GetModuleID(), viewState, HasUnsavedChanges());
}

bool TfrmPrescDoseCh::Save()
{
    if (!dosage_->Commit() || !MayStartLater(period_->Start(), old_.startDate))
        return false;
    EditFrameBase::Save();
    Recordset row = Module().NewRow();
    if (IsSigning())
        row.Set("SignedBy", GetParty()->workFor.userDataID);
    row.Set("ShortDosage", dosage_->ShortDosage());
    row.Set("Dosage", dosage_->Dosage());
    row.Set("WhenNecessary", dosage_->cbNecessary->isChecked());
    row.Set("StartDate", period_->Start());
    row.Set("EndDate", period_->End());
    row.Set("Comment", FieldText(memComment));
    row.Post();
    PostDataRowNew(Ask(&IPresc::ChangeDosage, row, old_.id));
    PostDataRowUpdated(old_.id);
    DataSaved();
    return true;
}

#include "moc_presc_dosech.cpp"
