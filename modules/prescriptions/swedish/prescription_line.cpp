#include "modules/prescriptions/swedish/prescription_line.h"
#include "controls/lists/rowmodel.h"
#include "controls/monthcalendar.h"
#include "controls/termeditors.h"
#include "modules/prescriptions/dosagefields.h"
#include <ranges>

using namespace ui;

namespace {
constexpr int longestInstruction = 254;

TZVDropDownMonthCalendar *DateField(const char *name, QDate date = {})
{
    auto *const field = MakeField<TZVDropDownMonthCalendar>(name);
    field->SetAllowEmpty(!date.isValid());
    field->SetDate(date);
    return field;
}

QDate DateOf(const TZVDropDownMonthCalendar *field)
{
    return field->IsDateEmpty() ? QDate() : field->GetDate().ToQDate();
}
}

PrescLineType FreeLineTypeOf(const QString &articleNo)
{
    return articleNo == extemporeArticle ? ltExtempore : articleNo == licenceArticle ? ltLicence : ltFree;
}

TZVPrescriptionBase::TZVPrescriptionBase(const LineSetup &setup, const char *onFormName)
    : LineType(setup.type), Origin(setup.origin), startDate(setup.startDate), dosage(new DosageFields(this)),
      CalendarFrom(DateField("CalendarFrom", Today().ToQDate())), CalendarTo(DateField("CalendarTo")),
      CalendarValidTo(DateField("CalendarValidTo", startDate.addYears(1))), cbExternal(MakeField<QCheckBox>("cbExternal", tr("External prescription"))),
      cbPrescForm(MakeField<QCheckBox>(onFormName, tr("Prescription form"))), cbStartPackage(MakeField<QCheckBox>("cbStartPackage", tr("Start package"))),
      cbExchange(MakeField<QCheckBox>("cbExchange", tr("Not interchangeable"))), SpinEditRepeat(MakeField<QSpinBox>("SpinEditRepeat")),
      SpinEditRepeatInter(MakeField<QSpinBox>("SpinEditRepeatInter")), cmbInterval(MakeField<QComboBox>("cmbInterval", {}, Wide::Code)),
      edtStrengthStr(MakeField<QLineEdit>("edtStrengthStr")), edtAmountStr(MakeField<QLineEdit>("edtAmountStr")), memComment(ShortMemo("memComment")),
      ZVFrameManageTemplate1(new TZVFrameManageTemplate), formRenew_(Origin == loCopiedCurrent)
{
    ZVFrameManageTemplate1->setObjectName("ZVFrameManageTemplate1");
    cbPrescForm->setChecked(true);
    SpinEditRepeat->setRange(1, 99);
    SpinEditRepeat->installEventFilter(this);
    SpinEditRepeatInter->setRange(0, 366);
    for (QLineEdit *const words : {edtStrengthStr, edtAmountStr})
        SetFieldSize(words, 50);
    Watch({CalendarFrom, CalendarTo, CalendarValidTo, cbExternal, cbPrescForm, cbStartPackage, cbExchange, SpinEditRepeat, SpinEditRepeatInter,
           cmbInterval, edtStrengthStr, edtAmountStr, memComment});
    on(dosage, &DosageFields::Changed, this, &TZVPrescriptionBase::RaiseModified);
    on(SpinEditRepeat, &QSpinBox::valueChanged, this, [this] { EnableDispensing(SpinEditRepeat->isEnabled()); });
    on(SpinEditRepeatInter, &QSpinBox::valueChanged, this, [this](int interval) { FillPeriodUnitCombo(cmbInterval, interval); });
    on(cbExternal, &QCheckBox::toggled, this, [this](bool isExternal) {
        cbPrescForm->setChecked(false);
        cbPrescForm->setEnabled(!isExternal);
    });
    on(ZVFrameManageTemplate1, &TZVFrameManageTemplate::StoreTemplate, this, [this](int itemID) { emit StoreTemplate(itemID); });
}

void TZVPrescriptionBase::SetPage(const QString &caption, QLayout *prescription, QLayout *form)
{
    auto *const GroupBoxDrug = new QGroupBox(caption);
    GroupBoxDrug->setObjectName("GroupBoxDrug");
    auto *const GroupBoxForm = new QGroupBox;
    GroupBoxForm->setObjectName("GroupBoxForm");
    for (const auto &[box, contents] : {std::pair{GroupBoxDrug, prescription}, {GroupBoxForm, form}}) {
        contents->setContentsMargins(0, 0, 0, 0);
        box->setLayout(contents);
    }
    setLayout(areas(page(areas(GroupBoxDrug), cbPrescForm, areas(GroupBoxForm), line(tr("Comment:"), memComment), ZVFrameManageTemplate1, stretch())));
    on(cbPrescForm, &QCheckBox::toggled, GroupBoxForm, &QWidget::setVisible);
    EnableDispensing(true);
}

void TZVPrescriptionBase::Watch(const QList<QWidget *> &fields)
{
    auto *const changes = new Changes;
    changes->setParent(this);
    for (QWidget *const field : fields)
        changes->Watch(field);
    on(changes, &Changes::Changed, this, &TZVPrescriptionBase::RaiseModified);
}

void TZVPrescriptionBase::RaiseModified()
{
    if (Ready)
        emit Modified();
}

bool TZVPrescriptionBase::eventFilter(QObject *object, QEvent *event)
{
    if (object == SpinEditRepeat && event->type() == QEvent::FocusOut && !SpinEditRepeat->hasAcceptableInput()
        && static_cast<QFocusEvent *>(event)->reason() != Qt::ActiveWindowFocusReason)
        QTimer::singleShot(0, this, [this] { Refuse(SpinEditRepeat, wrongDispensings); });
    return false;
}

void TZVPrescriptionBase::Enable(QWidget *field, bool on)
{
    field->setEnabled(on);
    if (QLabel *const caption = CaptionOf(field))
        caption->setEnabled(on);
}

void TZVPrescriptionBase::EnableDispensing(bool on)
{
    for (QWidget *const field : QWidgetList{SpinEditRepeat, cbStartPackage, cbExchange, CalendarValidTo})
        Enable(field, on);
    for (QWidget *const field : QWidgetList{SpinEditRepeatInter, cmbInterval})
        Enable(field, on && SpinEditRepeat->value() > 1);
}

int TZVPrescriptionBase::Dispensings() const
{
    return SpinEditRepeat->hasAcceptableInput() ? SpinEditRepeat->value() : 0;
}

// Filling

void TZVPrescriptionBase::ShowDispensing(int dispensings, int interval, const QString &unitLetter)
{
    SpinEditRepeat->setValue(dispensings);
    SetFieldValue(SpinEditRepeatInter, interval);
    if (const PeriodUnit unit = PeriodUnitOf(unitLetter))
        cmbInterval->setCurrentIndex(cmbInterval->findData(int(unit)));
}

void TZVPrescriptionBase::ShowTemplate(const TZVPrescTemplate &from)
{
    source = from;
    ZVFrameManageTemplate1->SetTemplate(from.itemID, from.isCommon);
    dosage->Show(from.shortDosage, from.dosage, from.whenNecessary);
    ShowDispensing(from.iteration, from.iterationInterval, from.iterationIntervalPeriod);
    cbStartPackage->setChecked(from.startPackage);
    cbExchange->setChecked(from.substitute);
    SetFieldValue(edtStrengthStr, from.strengthText);
    SetFieldValue(edtAmountStr, from.quantityText);
}

void TZVPrescriptionBase::ShowStored(const StoredLine &stored)
{
    const auto &[storedDrug, entry, line, packages] = stored;
    drug = storedDrug;
    ZVFrameManageTemplate1->hide();
    dosage->Show(drug.shortDosage, drug.dosage, Origin == loEntry && entry.whenNecessary);
    SetFieldValue(memComment, drug.comment);
    if (Origin == loEntry) {
        CalendarFrom->SetAllowEmpty(!entry.startDate.isValid());        // a dose change may have left none
        CalendarFrom->SetDate(entry.startDate);
        CalendarTo->SetDate(entry.endDate);
        cbExternal->setChecked(entry.external);
        cbPrescForm->setChecked(false);
        cbPrescForm->hide();
    }
    if (Origin == loFormLine || Origin == loCopiedCurrent) {            // its entry is there already, and stays as it is
        for (QWidget *const field : QWidgetList{dosage->cbNecessary, CalendarFrom, CalendarTo, cbExternal})
            field->hide();
        MedicationEntryID = Origin == loFormLine ? line.entry : entry.id;
    }
    if (Origin == loFormLine || Origin == loCopiedLine) {
        ShowDispensing(line.iteration, line.iterationInterval, line.iterationIntervalPeriod);
        cbStartPackage->setChecked(line.startPackage);
        cbExchange->setChecked(line.substitute);
        SetFieldValue(edtStrengthStr, line.strengthText);
        SetFieldValue(edtAmountStr, line.quantityText);
    }
    if (Origin == loFormLine) {
        cbPrescForm->hide();
        CalendarValidTo->SetDate(line.validPeriod);
        formRenew_ = line.formRenew;
    }
}

// Checking

bool TZVPrescriptionBase::Commit()
{
    CommitOpenCells(this);
    return dosage->Commit();
}

bool TZVPrescriptionBase::Validate()
{
    const Faults faults = FindFaults();
    for (const Fault &fault : faults)
        MessageDlgDefault(fault.text, mtWarning, mbOK);
    for (const Fault &fault : faults | std::views::reverse)         // the first keeps the focus
        Refuse(fault.field);
    return faults.isEmpty();
}

TZVPrescriptionBase::Faults TZVPrescriptionBase::PeriodFaults() const
{
    if (const QDate end = DateOf(CalendarTo); end.isValid() && !CalendarTo->isHidden() && DateOf(CalendarFrom) > end)
        return {{tr("Invalid treatement period."), CalendarTo}};
    return {};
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
    if (outputType == outElectronic && dosage->Dosage().isEmpty())
        return {{tr("Instruction for use misssing."), dosage->memDosage}};
    if (outputType == outElectronic && dosage->Dosage().size() > longestInstruction)
        return {{tr("The length of Instruction for use can not exeed 254 characters."), dosage->memDosage}};
    return {};
}

// Writing

void TZVPrescriptionBase::WriteCommonFields(Recordset &row) const
{
    for (const auto &[field, text] : QList<std::pair<const char *, QString>>{
             {"Name", drug.name}, {"StrengthUnit", drug.strengthUnit}, {"Strength", drug.strength}, {"Form", drug.form},
             {"FormCode", drug.formCode}, {"ShortDosage", dosage->edtDosage->text()}, {"ATCCode", drug.atcCode}, {"DrugID", drug.drugID},
             {"NplID", drug.nplID}})
        SetFieldAsString(row, field, text, true);
    SetFieldAsVariant(row, "StrengthNum", drug.strengthNum, drug.nplID.isEmpty() && !drug.strengthNum);
    row.Set("Dosage", dosage->Dosage());
    row.Set("Comment", FieldText(memComment));
}

void TZVPrescriptionBase::WriteMedicationEntry(Recordset &entry) const
{
    WriteCommonFields(entry);
    entry.Set("StartDate", DateOf(CalendarFrom));
    entry.Set("EndDate", DateOf(CalendarTo));
    entry.Set("WhenNecessary", dosage->cbNecessary->isChecked());
    entry.Set("ExternalPrescription", cbExternal->isChecked());
    entry.Post();
}

void TZVPrescriptionBase::WritePrescriptionLine(Recordset &lines, Recordset &packages) const
{
    const int sortOrder = lines.RecordCount() + 1;
    lines.Append();
    WriteCommonFields(lines);
    lines.Set("SortOrder", sortOrder);
    if (MedicationEntryID)
        lines.Set("PrescDataRowID", MedicationEntryID);
    lines.Set("Iteration", SpinEditRepeat->value());
    if (SpinEditRepeat->value() > 1) {
        lines.Set("IterationInterval", SpinEditRepeatInter->value());
        SetFieldAsString(lines, "IterationIntervalPeriod", PeriodUnitLetter(IntervalUnit()), true);
    }
    lines.Set("Substitute", cbExchange->isChecked());
    lines.Set("StartPackage", !IsSpecial() && cbStartPackage->isChecked());
    lines.Set("ValidPeriod", DateOf(CalendarValidTo));
    lines.Set("DispenseBefore", DispenseBefore());
    if (IsSpecial()) {
        lines.Set("StrengthText", edtStrengthStr->text());
        lines.Set("QuantityText", edtAmountStr->text());
    }
    lines.Set("FormType", FormTypeCode(IsSpecial() ? ltDrugX : ltDrug));
    lines.Set("FormRenew", formRenew_);
    lines.Post();
    for (const PrescPackage &package : Packages(sortOrder)) {
        packages.Append();
        ToRow(package, packages);
        packages.Set("SortOrder", sortOrder);
        packages.Set("Benefit", package.benefit);
        packages.Post();
    }
}

void TZVPrescriptionBase::AddPrintRow(Recordset &rows) const
{
    rows.Append();
    rows.Set("Name", drug.name);
    rows.Set("Form", drug.form);
    rows.Set("FormCode", drug.formCode);
    rows.Set("Strength", !drug.strength.isEmpty() ? drug.strength : drug.strengthNum ? ShownText(drug.strengthNum) + ' ' + drug.strengthUnit : QString());
    rows.Set("Dosage", dosage->Dosage());
    rows.Set("ShortDosage", dosage->edtDosage->text());
    PrintAmount(rows);
    rows.Set("Iteration", NumberToWord(SpinEditRepeat->value()));
    if (SpinEditRepeat->value() > 1 && IntervalUnit())
        rows.Set("IterationInterval", QString("%1 %2").arg(SpinEditRepeatInter->value()).arg(cmbInterval->currentText()));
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
        .name = DisplayName() + ' ' + drug.form, .nplID = drug.nplID, .drugID = drug.drugID, .drugName = drug.name, .strength = drug.strength,
        .form = drug.form, .dosage = dosage->Dosage(), .shortDosage = dosage->edtDosage->text(), .atcCode = drug.atcCode,
        .whenNecessary = dosage->cbNecessary->isChecked(), .startPackage = !IsSpecial() && cbStartPackage->isChecked(),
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
