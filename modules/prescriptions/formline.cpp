#include "modules/prescriptions/formline.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/typedfield.h"
#include "controls/lists/rowmodel.h"
#include "controls/style.h"
#include "core/session/framedata.h"
#include "frames/rowfilters.h"
#include "modules/prescriptions/dialogs.h"
#include "modules/prescriptions/dosagefields.h"
#include "modules/record/cautions.h"
#include <ranges>

using namespace ui;

DrugLine::DrugLine(PrescLineOrigin origin)
    : Origin(origin), sbWarning(MarkButton("sbWarning", Icon("warning"))),
      sbAttention(MarkButton("sbAttention", Icon("attention"), FrameData()->GetModuleCaption(miAttention)))
{
    for (const auto &[mark, module] : {std::pair(sbWarning, miWarning), {sbAttention, miAttention}}) {
        mark->setParent(this);
        on(mark, &QAbstractButton::clicked, this, [this, module] { emit OpenOverview(module); });
    }
}

QToolButton *DrugLine::MarkButton(const char *name, const QIcon &icon, const QString &hint)
{
    auto *const button = new QToolButton;
    button->setObjectName(name);
    button->setIcon(icon);
    button->setIconSize({24, 24});
    button->setAutoRaise(true);
    button->setToolTip(hint);
    button->hide();
    return button;
}

void DrugLine::ShowCautions(PatientCautions &cautions)
{
    cautions.MarkWarnings(sbWarning, AtcCodes());
    sbAttention->setVisible(cautions.HasAttention(AtcCodes()));
}

bool DrugLine::Commit()
{
    CommitOpenCells(this);
    DosageLine::EndTyping(this);
    return TypedField::Check(this);
}

FormLine::FormLine(PrescLineOrigin origin, QDate startDate, const char *onFormName, const char *exchangeName)
    : DrugLine(origin), startDate(startDate), formRenew(origin == loCopiedCurrent), CalendarFrom(DateField("CalendarFrom", Today().ToQDate())),
      CalendarTo(DateField("CalendarTo")), cbExternal(MakeField<QCheckBox>("cbExternal", tr("External prescription"))),
      cbPrescForm(MakeField<QCheckBox>(onFormName, tr("Prescription form"))), cbExchange(MakeField<QCheckBox>(exchangeName, tr("Not interchangeable"))),
      SpinEditRepeat(MakeField<QSpinBox>("SpinEditRepeat")), SpinEditRepeatInter(MakeField<QSpinBox>("SpinEditRepeatInter")),
      cmbInterval(MakeField<QComboBox>("cmbInterval", {}, Wide::Code)), memComment(ShortMemo("memComment"))
{
    cbPrescForm->setChecked(true);
    SpinEditRepeat->setRange(1, 99);
    SpinEditRepeatInter->setRange(0, 366);
    Watch({CalendarFrom, CalendarTo, cbExternal, cbPrescForm, cbExchange, SpinEditRepeat, SpinEditRepeatInter, cmbInterval, memComment});
    on(SpinEditRepeat, &QSpinBox::valueChanged, this, [this] { FormLine::EnableDispensing(SpinEditRepeat->isEnabled()); });
    on(SpinEditRepeatInter, &QSpinBox::valueChanged, this, [this](int interval) { FillPeriodUnitCombo(cmbInterval, interval); });
    on(cbExternal, &QCheckBox::toggled, cbPrescForm, &QWidget::setDisabled);
}

TZVDropDownMonthCalendar *FormLine::DateField(const char *name, QDate date)
{
    auto *const field = MakeField<TZVDropDownMonthCalendar>(name);
    field->SetAllowEmpty(!date.isValid());
    field->SetDate(date);
    return field;
}

QDate FormLine::DateOf(const TZVDropDownMonthCalendar *field)
{
    return field->IsDateEmpty() ? QDate() : field->GetDate().ToQDate();
}

QLabel *FormLine::StatusImage(const char *name)
{
    auto *const image = new QLabel;
    image->setObjectName(name);
    image->hide();
    return image;
}

QLineEdit *FormLine::DrugField(const char *name, QString PrescDrug::*member, int size, Wide width)
{
    auto *const edit = MakeField<QLineEdit>(name, {}, width);
    SetFieldSize(edit, size);
    on(edit, &QLineEdit::textChanged, this, [=, this](const QString &text) {
        drug.*member = text;
        emit SummaryChanged();
    });
    Watch({edit});
    typed_ << std::pair(edit, member);
    return edit;
}

void FormLine::SetPage(const QString &caption, QLayout *prescription, QLayout *form, QWidget *last)
{
    auto *const GroupBoxDrug = new QGroupBox(caption);
    GroupBoxDrug->setObjectName("GroupBoxDrug");
    auto *const GroupBoxForm = new QGroupBox;
    GroupBoxForm->setObjectName("GroupBoxForm");
    for (const auto &[box, contents] : {std::pair{GroupBoxDrug, prescription}, {GroupBoxForm, form}}) {
        contents->setContentsMargins(0, 0, 0, 0);
        box->setLayout(contents);
    }
    setLayout(areas(page(areas(GroupBoxDrug), row(cbPrescForm, cbExternal), areas(GroupBoxForm), line(tr("Comment:"), memComment),
                         last ? last : new QWidget, stretch())));
    for (QWidget *const mark : {sbAttention, sbWarning})        // they come while he types the ATC code: the dosage would be lost there
        setTabOrder(memComment, mark);
    for (const QCheckBox *const box : {cbPrescForm, cbExternal})
        on(box, &QCheckBox::toggled, GroupBoxForm, [=, this] { GroupBoxForm->setVisible(OnForm()); });
    EnableDispensing(true);
}

void FormLine::Watch(const QList<QWidget *> &fields)
{
    auto *const changes = new Changes;
    changes->setParent(this);
    for (QWidget *const field : fields)
        changes->Watch(field);
    on(changes, &Changes::Changed, this, &FormLine::RaiseModified);
}

void FormLine::RaiseModified()
{
    if (Ready)
        emit Modified();
}

void FormLine::GoOnAsStored(DataRowID entry, const PrescEntry &told)
{
    Origin = loFormLine;
    Listed = told;
    Listed.id = entry;
    cbPrescForm->hide();
    HideEntryFields();
}

void FormLine::SetOutputType(int type)
{
    outputType = type;
    ForgetFaults(findChildren<QWidget *>());            // another way out asks for other things
}

int FormLine::Dispensings() const
{
    return SpinEditRepeat->hasAcceptableInput() ? SpinEditRepeat->value() : 0;
}

void FormLine::ShowDispensing(int dispensings, int interval, const QString &unitLetter)
{
    SetFieldValue(SpinEditRepeat, std::max(dispensings, 1));
    SetFieldValue(SpinEditRepeatInter, interval);
    if (const PeriodUnit unit = PeriodUnitOf(unitLetter))
        cmbInterval->setCurrentIndex(cmbInterval->findData(int(unit)));
}

bool FormLine::Validate(TMsgDlgType kind)
{
    const Faults faults = FindFaults();
    for (const Fault &fault : faults)
        MessageDlgDefault(fault.text, kind, mbOK);
    for (const Fault &fault : faults | std::views::reverse)         // the first keeps the focus
        Refuse(fault.field);
    return faults.isEmpty() && MayBeginUntold();
}

bool FormLine::MayBeginUntold() const
{
    QWidget *const dosage = StartTeller();
    const QDate start = DateOf(CalendarFrom);
    if (!dosage || !OnForm() || Origin == loFormLine || start <= startDate)
        return true;
    const QStringList untold = Untold(DisplayName(), start, FieldText(dosage));
    if (untold.isEmpty() || IsOnPurpose(untold + QStringList(tr("Do you want to save all the same?"))))
        return true;
    dosage->setFocus();
    return false;
}

FormLine::Faults FormLine::PeriodFaults() const
{
    if (!CalendarTo->isHidden() && EndsBeforeStart(CalendarFrom, CalendarTo))
        return {{tr("Invalid treatement period."), CalendarTo}};
    return {};
}

void FormLine::EnableDispensing(bool on)
{
    EnableWithCaption(SpinEditRepeat, on);
    for (QWidget *const field : QWidgetList{SpinEditRepeatInter, cmbInterval})
        EnableWithCaption(field, on && SpinEditRepeat->value() > 1);
}

void FormLine::ShowDrug(const PrescDrug &shown)
{
    drug = shown;
    for (const auto &[edit, member] : typed_)
        SetFieldValue(edit, shown.*member);
}

void FormLine::ShowStored(const StoredLine &stored)
{
    const PrescEntry &entry = stored.entry;
    const PrescFormLine &line = stored.line;
    ShowDrug(stored.drug);
    SetFieldValue(memComment, Origin == loCopiedExpired && entry.IsDiscontinued() ? TZVFormCancelDrug::CommentBefore(drug.comment) : drug.comment);
    if (Origin == loEntry) {
        CalendarFrom->SetAllowEmpty(!entry.startDate.isValid());        // a dose change may have left none
        CalendarFrom->SetDate(entry.startDate);
        CalendarTo->SetDate(entry.endDate);
        cbExternal->setChecked(entry.external);
        cbPrescForm->setChecked(false);
        cbPrescForm->hide();
    }
    if (Origin == loFormLine || Origin == loCopiedCurrent || Origin == loEntry)
        Listed = entry;
    Listed.comment = drug.comment;      // a former form shows its own, which is not typed here
    if (Origin == loFormLine) {         // the form may say another drug or dosage
        Listed.id = line.entry;
        static_cast<PrescDrug &>(Listed) = drug;
    }
    if (Origin == loCopiedCurrent && entry.startDate > startDate)
        CalendarFrom->SetDate(entry.startDate);
    if (Origin == loCopiedCurrent && entry.endDate >= startDate)
        CalendarTo->SetDate(entry.endDate);
    if (line.sortOrder) {
        ShowDispensing(line.iteration, line.iterationInterval, line.iterationIntervalPeriod);
        cbExchange->setChecked(line.substitute);
    }
    if (Origin == loFormLine) {
        cbPrescForm->hide();
        formRenew = line.formRenew;
    }
}

// A user who renews a drug with an end can move that end: else the drug leaves the medication list while it is still taken.
void FormLine::HidePeriod()
{
    CalendarFrom->setEnabled(false);
    for (QWidget *const field : QWidgetList{CalendarFrom, CalendarTo})
        field->setHidden(CalendarTo->IsDateEmpty());
    cbExternal->hide();
}

// Writing

// Lists and previews show the text of the strength alone.
void FormLine::WriteDrug(Recordset &row) const
{
    for (const auto &[field, text] : {std::pair("Name", drug.name), {"StrengthUnit", drug.strengthUnit},
                                      {"Strength", StrengthText(drug.strength, drug.strengthUnit, drug.strengthNum)}, {"Form", drug.form},
                                      {"FormCode", drug.formCode}, {"ATCCode", drug.atcCode}, {"DrugID", drug.drugID}})
        SetFieldAsString(row, field, text, true);
    SetFieldAsVariant(row, "StrengthNum", drug.strengthNum, drug.drugID.isEmpty() && !drug.strengthNum);
    row.Set("Comment", FieldText(memComment));
    WriteUse(row);
}

void FormLine::WriteMedicationEntry(Recordset &entry) const
{
    WriteDrug(entry);
    entry.Set("StartDate", From());
    entry.Set("EndDate", To());
    entry.Set("ExternalPrescription", cbExternal->isChecked());
    WriteTaking(entry);
    entry.Post();
}

void FormLine::WritePrescriptionLine(Recordset &lines, Recordset &packages, DataRowID entry) const
{
    const int sortOrder = lines.RecordCount() + 1;
    lines.Append();
    WriteDrug(lines);
    lines.Set("SortOrder", sortOrder);
    if (entry)
        lines.Set("PrescDataRowID", entry);
    lines.Set("Iteration", Iteration());
    if (Iteration() > 1) {
        lines.Set("IterationInterval", SpinEditRepeatInter->value());
        SetFieldAsString(lines, "IterationIntervalPeriod", PeriodUnitLetter(IntervalUnit()), true);
    }
    lines.Set("FormRenew", formRenew);
    WriteOnForm(lines);
    lines.Post();
    for (const PrescPackage &package : Packages(sortOrder)) {
        packages.Append();
        packages.Set("SortOrder", sortOrder);
        packages.Set("ArticleNo", package.articleNo);
        SetFieldAsString(packages, "Package", package.package, true);
        SetFieldAsVariant(packages, "Quantity", package.quantity, !package.quantity);
        if (packages.HasField(u"NplPackID")) {          // not in Denmark
            SetFieldAsString(packages, "NplPackID", package.nplPackID, true);
            packages.Set("Benefit", package.benefit);
        }
        packages.Post();
    }
}

// Paper says what is stored.
void FormLine::StartPrintRow(Recordset &rows) const
{
    rows.Append();
    rows.Set("Name", drug.name);
    rows.Set("Form", drug.form);
    rows.Set("FormCode", drug.formCode);
    rows.Set("Strength", StrengthText(drug.strength, drug.strengthUnit, drug.strengthNum));
    if (Iteration() > 1 && IntervalUnit())
        rows.Set("IterationInterval", QString("%1 %2").arg(SpinEditRepeatInter->value()).arg(cmbInterval->currentText()));
}

#include "moc_formline.cpp"
