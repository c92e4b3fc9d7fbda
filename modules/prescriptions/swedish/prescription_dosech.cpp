#include "modules/prescriptions/swedish/prescription_dosech.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/uihelpers.h"
#include "modules/prescriptions/dosagefields.h"
#include "modules/prescriptions/swedish/prescription_common.h"

using namespace ui;

TfrmPrescritionDoseCh::TfrmPrescritionDoseCh(QWidget *parent)
    : OfModule(parent, tr("Change dosage")), lblName(MakeField<QLabel>("lblName")), dosage_(new DosageFields(this)),
      CalendarFrom(MakeField<TZVDropDownMonthCalendar>("CalendarFrom")), CalendarTo(MakeField<TZVDropDownMonthCalendar>("CalendarTo")),
      memComment(MakeField<QPlainTextEdit>("memComment"))
{
    helpContext = 1009;
    SetPage(page(line(tr("Prescription:"), lblName),
                 line(tr("Short dosage:"), dosage_->edtDosage),
                 line(tr("Dosage:"), dosage_->memDosage),
                 dosage_->cbNecessary,
                 line(tr("Treatment periode:"), CalendarFrom, CalendarTo),
                 line(tr("Comment:"), memComment)));
    AddTool(ttSign, [this] { SignAndClose({}); });
    on(dosage_, &DosageFields::Changed, this, [this] { DataChanged(); });
    for (QLineEdit *const date : {CalendarFrom, CalendarTo})
        on(date, &QLineEdit::textChanged, this, [this] { DataChanged(); });
    on(memComment, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
}

void TfrmPrescritionDoseCh::InitFrame()
{
    const SilClient sil = IsNew() ? ConnectSil(true) : nullptr;
    if (sil)
        old_ = Ask(&IPrescSV::GetPrescription, dataRowID);
    if (old_.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(old_);
    EditFrameBase::InitFrame();
    {
        const Busy busy(this);
        const auto entry = FromRow<PrescEntry>(old_);
        if (!entry.formCode.isEmpty()) {
            const sil::Dosage words = sil->getDrugFormByDrugFormCode(entry.formCode).value_or(sil::DrugForm()).dosages.value(0);
            dosage_->SetWords(words.dosageUnit, words.dosageUnitPlural, Ask(&IPrescSV::GetDosageCodes));
        }
        lblName->setText(DrugDisplayName(entry.name, entry.strength, entry.strengthUnit, entry.strengthNum) + ' ' + entry.form);
        dosage_->Show(entry.shortDosage, entry.dosage, entry.whenNecessary);
        CalendarFrom->SetDate(entry.startDate);
        CalendarTo->SetDate(entry.endDate);
        SetFieldValue(memComment, entry.comment);
    }
    UpdateButtons();
    dosage_->edtDosage->setFocus(Qt::TabFocusReason);       // selected, so that the new code replaces the old
}

void TfrmPrescritionDoseCh::UpdateButtons()
{
    if (GetParty())
        GetParty()->UpdateNoteToolBar(ToolBar(), nullptr, GetModuleID(), viewState, HasUnsavedChanges());
}

bool TfrmPrescritionDoseCh::Save()
{
    if (!dosage_->Commit())
        return false;
    if (EndsBeforeStart(CalendarFrom, CalendarTo))
        return Refuse(CalendarTo, tr("Invalid treatement period."));
    if (!MayStartLater(CalendarFrom->GetDate().ToQDate(), old_.Date("StartDate").ToQDate()))
        return false;
    EditFrameBase::Save();
    Recordset entry = Module().NewEntry();
    entry.Append();
    CopyFieldValues(entry, old_, {"Name", "StrengthNum", "StrengthUnit", "Strength", "Form", "FormCode", "ATCCode", "ExternalPrescription",
                                  "OriginDataRowID", "NplID", "DrugID"});
    Module().WriteHead(entry);
    if (IsSigning())
        entry.Set("SignedBy", GetParty()->workFor.userDataID);
    entry.Set("ShortDosage", dosage_->ShortDosage());
    entry.Set("Dosage", dosage_->Dosage());
    entry.Set("WhenNecessary", dosage_->cbNecessary->isChecked());
    entry.Set("StartDate", DateOrEmpty(CalendarFrom));
    entry.Set("EndDate", DateOrEmpty(CalendarTo));
    entry.Set("Comment", FieldText(memComment));
    entry.Post();
    PostDataRowNew(Module().SaveDoseChange(entry, dataRowID));
    PostDataRowUpdated(dataRowID);
    DataSaved();
    return true;
}

#include "moc_prescription_dosech.cpp"
