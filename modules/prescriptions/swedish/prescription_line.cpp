#include "modules/prescriptions/swedish/prescription_line.h"
#include "controls/fields/monthcalendar.h"
#include "controls/lists/rowmodel.h"
#include "frames/rowfilters.h"
#include "modules/prescriptions/dosagefields.h"

using namespace ui;

namespace {
constexpr int longestInstruction = 254;
}

PrescLineType FreeLineTypeOf(const QString &articleNo)
{
    return articleNo == extemporeArticle ? ltExtempore : articleNo == licenceArticle ? ltLicence : ltFree;
}

TZVPrescriptionBase::TZVPrescriptionBase(const LineSetup &setup, const char *onFormName)
    : FormLine(setup.origin, setup.startDate, onFormName, "cbExchange"), LineType(setup.type), dosage(new DosageFields(this)),
      CalendarValidTo(DateField("CalendarValidTo", startDate.addYears(1))), cbStartPackage(MakeField<QCheckBox>("cbStartPackage", tr("Start package"))),
      edtStrengthStr(MakeField<QLineEdit>("edtStrengthStr")), edtAmountStr(MakeField<QLineEdit>("edtAmountStr")),
      ZVFrameManageTemplate1(new TZVFrameManageTemplate)
{
    ZVFrameManageTemplate1->setObjectName("ZVFrameManageTemplate1");
    for (QLineEdit *const words : {edtStrengthStr, edtAmountStr})
        SetFieldSize(words, 50);
    Watch({CalendarValidTo, cbStartPackage, edtStrengthStr, edtAmountStr});
    on(dosage, &DosageFields::Changed, this, [this] { RaiseModified(); });
    on(ZVFrameManageTemplate1, &TZVFrameManageTemplate::StoreTemplate, this, [this](int itemID) { emit StoreTemplate(itemID); });
}

void TZVPrescriptionBase::SetPage(const QString &caption, QLayout *prescription, QLayout *form)
{
    FormLine::SetPage(caption, prescription, form, ZVFrameManageTemplate1);
}

void TZVPrescriptionBase::EnableDispensing(bool on)
{
    FormLine::EnableDispensing(on);
    for (QWidget *const field : QWidgetList{cbStartPackage, cbExchange, CalendarValidTo})
        EnableWithCaption(field, on);
}

// Filling

void TZVPrescriptionBase::ShowTemplate(const TZVPrescTemplate &from)
{
    source = from;
    ZVFrameManageTemplate1->SetTemplate(from.itemID, from.isCommon);
    dosage->Show({from.dosage, from.shortDosage, from.whenNecessary});
    ShowDispensing(from.iteration, from.iterationInterval, from.iterationIntervalPeriod);
    cbStartPackage->setChecked(from.startPackage);
    cbExchange->setChecked(from.substitute);
    SetFieldValue(edtStrengthStr, from.strengthText);
    SetFieldValue(edtAmountStr, from.quantityText);
}

void TZVPrescriptionBase::ShowStored(const StoredLine &stored)
{
    const PrescFormLine &line = stored.line;
    FormLine::ShowStored(stored);
    ZVFrameManageTemplate1->hide();
    dosage->Show({drug.dosage, drug.shortDosage, stored.whenNecessary});
    if (Origin == loFormLine || Origin == loCopiedCurrent)              // its entry is there already
        HideEntryFields();
    if (line.sortOrder) {
        SetFieldValue(edtStrengthStr, line.strengthText);
        SetFieldValue(edtAmountStr, line.quantityText);
    }
    if (Origin == loFormLine) {
        Listed.whenNecessary = dosage->Value().asNeeded;
        CalendarValidTo->SetDate(line.validPeriod);
        cbStartPackage->setChecked(line.startPackage);          // a copy is not for the first time
    }
}

// Checking

bool TZVPrescriptionBase::Commit()
{
    return FormLine::Commit() && dosage->Commit();
}

QWidget *TZVPrescriptionBase::StartTeller() const
{
    return outputType == outNone ? nullptr : dosage->memDosage;
}

TZVPrescriptionBase::Faults TZVPrescriptionBase::ValidityFaults() const
{
    Faults faults;
    if (const QDate valid = DateOf(CalendarValidTo); valid < startDate || valid > startDate.addYears(1))
        faults << Fault{tr("Valid period is incorrect."), CalendarValidTo};
    if (Dispensings() < 1)
        faults << Fault{tr("Iteration not specified."), SpinEditRepeat};
    return faults;
}

TZVPrescriptionBase::Faults TZVPrescriptionBase::InstructionFaults() const
{
    if (outputType == outElectronic && dosage->Value().words.trimmed().isEmpty())
        return {{tr("Instruction for use misssing."), dosage->memDosage}};
    if (outputType == outElectronic && DosageInOneLine(dosage->Value().words).size() > longestInstruction)
        return {{tr("The length of Instruction for use can not exeed 254 characters."), dosage->memDosage}};
    return {};
}

// Writing

void TZVPrescriptionBase::WriteUse(Recordset &row) const
{
    row.Set("Dosage", dosage->Value().words);
    SetFieldAsString(row, "ShortDosage", dosage->Value().code, true);
    SetFieldAsString(row, "NplID", drug.nplID, true);
}

void TZVPrescriptionBase::WriteTaking(Recordset &entry) const
{
    entry.Set("WhenNecessary", dosage->Value().asNeeded);
}

void TZVPrescriptionBase::WriteOnForm(Recordset &line) const
{
    line.Set("Substitute", cbExchange->isChecked());
    line.Set("StartPackage", !IsSpecial() && cbStartPackage->isChecked());
    line.Set("ValidPeriod", DateOf(CalendarValidTo));
    line.Set("DispenseBefore", DispenseBefore());
    if (IsSpecial()) {
        line.Set("StrengthText", edtStrengthStr->text());
        line.Set("QuantityText", edtAmountStr->text());
    }
    line.Set("FormType", IsSpecial() ? "S" : "P");
}

void TZVPrescriptionBase::AddPrintRow(Recordset &rows) const
{
    StartPrintRow(rows);
    rows.Set("Dosage", dosage->Value().words);
    rows.Set("ShortDosage", dosage->Value().code);
    PrintAmount(rows);
    rows.Set("Iteration", NumberToWord(SpinEditRepeat->value()));
    rows.Set("Substitute", cbExchange->isChecked());
    rows.Set("StartPackage", !IsSpecial() && cbStartPackage->isChecked());
    rows.Set("Benefit", std::ranges::any_of(Packages(0), &PrescPackage::benefit));
    if (IsSpecial()) {
        rows.Set("StrengthText", edtStrengthStr->text());
        rows.Set("QuantityText", edtAmountStr->text());
    }
    rows.Set("ValidPeriod", DateOf(CalendarValidTo));
    rows.Set("DispenseBefore", DispenseBefore());
    rows.Set("PrescriptionType", int(IsSpecial()));
    rows.Post();
}

TZVPrescTemplate TZVPrescriptionBase::FillTemplate() const
{
    TZVPrescTemplate made{
        .name = drug.DisplayName(), .nplID = drug.nplID, .drugID = drug.drugID, .drugName = drug.name, .strength = drug.strength,
        .form = drug.form, .dosage = dosage->Value().words, .shortDosage = dosage->Value().code, .atcCode = drug.atcCode,
        .whenNecessary = dosage->Value().asNeeded, .startPackage = !IsSpecial() && cbStartPackage->isChecked(),
        .substitute = cbExchange->isChecked(), .iteration = SpinEditRepeat->value()};
    if (source) {
        made.itemID = source->itemID;
        made.parentItemID = source->parentItemID;
        made.name = source->name;
        made.description = source->description;
    }
    if (IsSpecial()) {
        made.strengthText = edtStrengthStr->text();
        made.quantityText = edtAmountStr->text();
    }
    if (made.iteration > 1) {
        made.iterationInterval = SpinEditRepeatInter->value();
        made.iterationIntervalPeriod = PeriodUnitLetter(IntervalUnit());
    }
    return made;
}

#include "moc_prescription_line.cpp"
