#include "modules/prescriptions/formline.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/typedfield.h"
#include "controls/lists/rowmodel.h"
#include "modules/prescriptions/dialogs.h"
#include "modules/prescriptions/dosagefields.h"
#include <ranges>

using namespace ui;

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
    on(cbExternal, &QCheckBox::toggled, this, [this](bool isExternal) {
        cbPrescForm->setChecked(false);
        cbPrescForm->setEnabled(!isExternal);
    });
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

QToolButton *FormLine::MarkButton(const char *name, const QIcon &icon, const QString &hint)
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
    setLayout(areas(page(areas(GroupBoxDrug), cbPrescForm, areas(GroupBoxForm), line(tr("Comment:"), memComment), last ? last : new QWidget, stretch())));
    on(cbPrescForm, &QCheckBox::toggled, GroupBoxForm, &QWidget::setVisible);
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

void FormLine::Enable(QWidget *field, bool on)
{
    field->setEnabled(on);
    if (QLabel *const caption = CaptionOf(field))
        caption->setEnabled(on);
}

void FormLine::GoOnAsStored(DataRowID entry, const Dose &dose)
{
    Origin = loFormLine;
    Listed = {};
    Listed.id = entry;
    Listed.dosage = dose.words;
    Listed.whenNecessary = dose.asNeeded;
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

// Of a course in several steps the patient would take all from today.
bool FormLine::MayBeginUntold() const
{
    QWidget *const dosage = StartTeller();
    const QDate start = DateOf(CalendarFrom);
    if (!dosage || !OnForm() || Origin == loFormLine || start <= std::max(startDate, Today().ToQDate()) || FieldText(dosage).contains(ShownText(start))
        || MessageDlgHelp(tr("The pharmacy is not told that %1 begins %2: the date has to stand in the dosage.").arg(DisplayName(), ShownText(start))
                              + "\r\n" + tr("Do you want to save all the same?"), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes)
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
    Enable(SpinEditRepeat, on);
    for (QWidget *const field : QWidgetList{SpinEditRepeatInter, cmbInterval})
        Enable(field, on && SpinEditRepeat->value() > 1);
}

void FormLine::ShowStored(const StoredLine &stored)
{
    const PrescEntry &entry = stored.entry;
    const PrescFormLine &line = stored.line;
    drug = stored.drug;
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
    if (Origin == loFormLine) {         // the form may say another dosage, and nothing of an end
        Listed.id = line.entry;
        Listed.dosage = drug.WrittenDosage();
        Listed.endDate = {};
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

// Who renews a drug with an end can move it: else the drug leaves the medication list while it is still taken.
void FormLine::HidePeriod()
{
    CalendarFrom->setEnabled(false);
    for (QWidget *const field : QWidgetList{CalendarFrom, CalendarTo})
        field->setHidden(CalendarTo->IsDateEmpty());
    cbExternal->hide();
}

bool DrugLine::Commit()
{
    CommitOpenCells(this);
    return TypedField::Check(this);
}

#include "moc_formline.cpp"
