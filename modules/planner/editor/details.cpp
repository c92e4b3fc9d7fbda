#include "modules/planner/editor/details.h"
#include "controls/addresscards.h"
#include "controls/autocorrection.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"
#include "controls/fields/timepicker.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"
#include "core/base/error.h"
#include "frames/attatchments.h"
#include "frames/patientcards.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/overview/resourceselect.h"
#include "modules/planner/planner_data.h"

namespace {
constexpr int step = 5, minutesOfDay = 24 * 60;

template<class W, class... Arguments> W *Named(const char *name, Arguments... arguments)
{
    auto *const widget = new W(arguments...);
    widget->setObjectName(name);
    return widget;
}

QWidget *Panel(const char *name, QLayout *layout, int margin = 0)
{
    auto *const panel = Named<QWidget>(name);
    layout->setContentsMargins(margin, margin, margin, margin);
    panel->setLayout(layout);
    return panel;
}

// A list of a few names, which takes spare room but asks for little.
void MakeShort(QWidget *list, int lines)
{
    list->setMinimumHeight(lines * list->fontMetrics().height());
    list->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
}
}

// Hours and minutes; its arrows are left to the owner, who knows where the appointment ends.
class DurationEdit : public QAbstractSpinBox {
public:
    using QAbstractSpinBox::lineEdit;
    std::function<void(int steps)> OnStep;

    QSize sizeHint() const override { return {int(ui::Wide::Date), QAbstractSpinBox::sizeHint().height()}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

private:
    void stepBy(int steps) override { guarded(this, [&] { OnStep(steps); }); }
    StepEnabled stepEnabled() const override { return StepUpEnabled | StepDownEnabled; }
    QValidator::State validate(QString &text, int &at) const override
    {
        return QRegularExpressionValidator(QRegularExpression(durationMask)).validate(text, at);
    }
};

QString HoursAndMinutes(int minutes)
{
    minutes = std::min(minutes, minutesOfDay - 1);
    return QString::asprintf("%02d:%02d", minutes / 60, minutes % 60);
}

int ReadDuration(const QString &text, DateTime start)
{
    if (!QRegularExpression(QRegularExpression::anchoredPattern(durationMask)).match(text).hasMatch())
        return 0;
    const int typed = QString(text).remove(':').toInt();
    const int minutes = std::max(step, typed / 100 * 60 + typed % 100), left = minutesOfDay - MinutesOfDay(start);
    return minutes <= left ? minutes : left < step ? left : left / step * step;
}

TfrmEditApointment::TfrmEditApointment(TzvAppointments &appointments, TZVPlannerSource &source)
    : frmAttatchments1(Named<TfrmAttatchments>("frmAttatchments1")), AppDate(ui::MakeField<TZVDropDownMonthCalendar>("AppDate")),
      appointments_(appointments), source_(source),
      cboxIsPrivate(ui::MakeField<QCheckBox>("cboxIsPrivate", tr("&Private"))), cboxAllDay(ui::MakeField<QCheckBox>("cboxAllDay", tr("All day &event"))),
      CheckBox2(ui::MakeField<QCheckBox>("CheckBox2", tr("Repeats"))), cboxNotified(ui::MakeField<QCheckBox>("cboxNotified", tr("Patients &notified"))),
      DateTimePicker1(Named<TZVTimePicker>("DateTimePicker1")),
      cxMeDuration(Named<DurationEdit>("cxMeDuration")), cxColorComboBox1(ui::MakeField<QComboBox>("cxColorComboBox1", {}, ui::Wide::Choice)),
      CxEditAllDayCaption(ui::MakeField<QLineEdit>("CxEditAllDayCaption")), frmPatientCards1(Named<TfrmPatientCards>("frmPatientCards1")),
      lstbResources(Named<QListWidget>("lstbResources")), ZVUserCard1(Named<TZVUserCard>("ZVUserCard1")),
      MemoWhy(ui::MakeField<QPlainTextEdit>("MemoWhy")), MemoTodo(ui::MakeField<QPlainTextEdit>("MemoTodo")),
      cxTreeList2(Named<TZVTreeList>("cxTreeList2")), cxTreeList1(Named<TZVTreeList>("cxTreeList1")), ListView1(Named<TZVTreeList>("ListView1")),
      lblNothingFound(Named<QLabel>("lblNothingFound")), lblCanceled(Named<QLabel>("lblCanceled")),
      lblSearched(Named<QLabel>("lblSearched")),
      btnAddResource(ui::button("btnAddResource", tr("Add"))), btnRemoveResource(ui::button("btnRemoveResource", tr("Remove"))),
      Remove(ui::button("Remove", tr("Remove"))), btnAddSequence(ui::button("btnAddSequence", tr("Add Sequence..."))),
      btnSearch(ui::button("btnSearch", tr("Search"))), btnBackInSearchList(ui::button("btnBackInSearchList", tr("Earlier <"))),
      btnFindAvalibleTimeSlots(ui::button("btnFindAvalibleTimeSlots", tr("> Later"))), PageControl1(Named<QTabWidget>("PageControl1"))
{
    AppDate->SetAllowEmpty(false);
    AppDate->GetCalendar()->SetWeekNumbers(true);
    DateTimePicker1->SetMinutesPerInterval(step);
    new TypedField(DateTimePicker1, [this] {
        return appointments_.current && !CheckBox2->isChecked() && !DateTimePicker1->GetIsEmpty() ? TakeStartTime(DateTimePicker1->GetTime()) : QString();
    });
    new TypedField(cxMeDuration, [this] { return cxMeDuration->hasAcceptableInput() ? QString() : ui::NumberFault(cxMeDuration); });
    for (QLineEdit *const edit : {DateTimePicker1->lineEdit(), cxMeDuration->lineEdit()})      // the style keeps the wheel from the fields around them
        edit->installEventFilter(this);
    ui::SetFieldSize(CxEditAllDayCaption, 250);
    UseAutoCorrection(CxEditAllDayCaption);
    TZVplannerData::FillSlotCodeColors(cxColorComboBox1);
    frmPatientCards1->SetEditable(true);
    frmAttatchments1->setAccessibleName(tr("Linked attachments:"));
    frmAttatchments1->Tree->SetKeepCaseBooks(false);
    lstbResources->setAccessibleName(tr("Participants and resources"));
    ZVUserCard1->SetHideEmptyItems(true);
    MakeLists();
    MakeLayout();
    Connect();
}

void TfrmEditApointment::MakeLayout()
{
    using namespace ui;
    for (QWidget *const list : std::initializer_list<QWidget *>{lstbResources, frmPatientCards1->focusProxy(), MemoWhy, MemoTodo, frmAttatchments1->Tree})
        MakeShort(list, 3);
    for (QWidget *const list : {cxTreeList2, cxTreeList1, ListView1})
        MakeShort(list, list == cxTreeList2 ? 6 : 4);
    pnlAppointenttime = Panel("pnlAppointenttime", column(row(line(tr("Date:"), AppDate), line(tr("Start time:"), DateTimePicker1)),
                                                          row(line(tr("Duration:"), cxMeDuration), line(tr("Type:"), cxColorComboBox1)),
                                                          line(tr("Event:"), CxEditAllDayCaption)));
    auto *const ticks = new QLabel(tr("Patients, participants and texts\nchange for all ticked dates."));
    pnlRepeatsAppoint = Panel("pnlRepeatsAppoint", column(cxTreeList2, row(btnAddSequence, Remove, ticks)));

    auto *const resources = new QHBoxLayout;
    resources->setSpacing(16);
    resources->addLayout(column(lstbResources, row(btnAddResource, btnRemoveResource)), 1);
    resources->addWidget(ZVUserCard1, 1, Qt::AlignTop);

    const int margin = 8;
    auto *const texts = new QGridLayout;
    for (int place = 0; const auto &[caption, memo] : {std::pair{tr("Reason"), MemoWhy}, {tr("Planned procedures"), MemoTodo}}) {
        auto *const label = new QLabel(caption);
        label->setBuddy(memo);
        memo->setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
        texts->addWidget(label, 0, place);
        texts->addWidget(memo, 1, place);
        texts->setColumnStretch(place++, 1);
    }
    texts->setRowStretch(1, 1);
    PageControl1->addTab(Panel("tsInfo", texts, margin), tr("Info"));
    PageControl1->addTab(Panel("tsAttachment", column(frmAttatchments1), margin), tr("Linked attachments"));
    PageControl1->addTab(tsSMSReminder = Panel("tsSMSReminder", column(cxTreeList1), margin), tr("SMS"));
    auto *const search = new QHBoxLayout;
    search->addLayout(column(lblSearched, ListView1, lblNothingFound), 1);
    auto *const paging = new QVBoxLayout;
    for (QPushButton *const button : {btnSearch, btnBackInSearchList, btnFindAvalibleTimeSlots})
        paging->addWidget(button);
    paging->addStretch();
    search->addLayout(paging);
    PageControl1->addTab(tsSearch = Panel("tsSearch", search, margin), tr("Search"));

    const auto heading = [](const QString &text, QWidget *beside) {
        auto *const label = new QLabel(text);
        label->setFont(TextFont(TextStyle::Bold));
        auto *const box = new QHBoxLayout;
        box->addWidget(label, 1);
        if (beside)
            box->addWidget(beside, 1);
        return box;
    };
    auto *const all = new QVBoxLayout(this);
    all->setContentsMargins(margin, margin, margin, margin);
    lblCanceled->setFont(TextFont(TextStyle::Bold));
    lblCanceled->setForegroundRole(QPalette::BrightText);
    lblCanceled->setWordWrap(true);
    all->addWidget(lblCanceled);
    all->addLayout(row(cboxIsPrivate, cboxAllDay, CheckBox2).layout);
    all->addWidget(pnlAppointenttime);
    all->addWidget(pnlRepeatsAppoint, 2);
    all->addLayout(heading(tr("Patient(s)"), cboxNotified));
    all->addWidget(frmPatientCards1, 1);
    all->addLayout(heading(tr("Participants and resources"), nullptr));
    all->addLayout(resources, 1);
    all->addWidget(PageControl1, 3);
}

void TfrmEditApointment::Connect()
{
    // Saving writes these two into the whole series.
    OnUser(cboxIsPrivate, &QCheckBox::toggled, [this] {
        for (TzvAppointment *const appointment : appointments_.Kept())
            appointment->isPrivate = cboxIsPrivate->isChecked();
        emit OnChanged();
    });
    OnUser(cboxNotified, &QCheckBox::toggled, [this] {
        for (TzvAppointment *const appointment : appointments_.Checked())
            appointment->notified = cboxNotified->isChecked();
        emit OnChanged();
    });
    OnUser(cboxAllDay, &QCheckBox::toggled, [this] { SetAllDay(cboxAllDay->isChecked()); });

    OnUser(AppDate, &TZVDropDownMonthCalendar::EditValueChanged, [this] { TakeDate(); });
    OnUser(DateTimePicker1, &QComboBox::activated, [this] { TakeStartTime(DateTimePicker1->GetTime()); });
    for (QLineEdit *const edit : {static_cast<QLineEdit *>(AppDate), DateTimePicker1->lineEdit(), cxMeDuration->lineEdit()})
        OnUser(edit, &QLineEdit::textEdited, [this] { emit OnChanged(); });
    OnUser(DateTimePicker1->lineEdit(), &QLineEdit::editingFinished, [this] { TakeTyped(); });
    OnUser(cxMeDuration, &QAbstractSpinBox::editingFinished, [this] { TakeDuration(); });
    cxMeDuration->OnStep = [this](int steps) { StepDuration(steps); };
    OnUser(cxColorComboBox1, &QComboBox::currentIndexChanged, [this] { SetType(cxColorComboBox1->currentData().toInt()); });
    OnUser(CxEditAllDayCaption, &QLineEdit::textChanged, [this] {
        Current().eventText = CxEditAllDayCaption->text();
        PlanChanged();
    });
    for (const auto &[memo, text] : {std::pair{MemoWhy, &TzvAppointment::why}, {MemoTodo, &TzvAppointment::todo}})
        OnUser(memo, &QPlainTextEdit::textChanged, [this, memo, text] {
            for (TzvAppointment *const appointment : appointments_.Checked())
                appointment->*text = ui::FieldText(memo);
            emit OnChanged();
        });

    OnUser(btnAddResource, &QPushButton::clicked, [this] { ChooseResources(); });
    OnUser(btnRemoveResource, &QPushButton::clicked, [this] { RemoveResource(); });
    OnUser(lstbResources, &QListWidget::currentRowChanged, [this] { ResourceSelected(); });
    OnUser(lstbResources, &QListWidget::itemClicked, [this] { ResourceSelected(); });

    on(frmPatientCards1, &TfrmPatientCards::OnPatientAdded, this, &TfrmEditApointment::PatientAdded);
    on(frmPatientCards1, &TfrmPatientCards::OnPatientRemoved, this, &TfrmEditApointment::PatientRemoved);
    for (const auto signal : {&TfrmPatientCards::OnPatientShown, &TfrmPatientCards::OnPatientClicked})
        OnUser(frmPatientCards1, signal, [this] { emit OnPatientSelected(frmPatientCards1->GetPatientID()); });
    OnUser(frmAttatchments1, &TfrmAttatchments::OnLinksChanged, [this] { TakeLinks({&Current()}); });
    OnUser(frmAttatchments1, &TfrmAttatchments::OnLinksPasted, [this] { TakeLinks(appointments_.Checked()); });
}

bool TfrmEditApointment::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::Wheel || !appointments_.current || !static_cast<QWidget *>(watched->parent())->hasFocus())
        return false;
    const int turn = static_cast<QWheelEvent *>(event)->angleDelta().y();
    const int minutes = MinutesOfDay(Current().start) + (turn > 0 ? step : -step);
    if (turn && watched->parent() == cxMeDuration)
        StepDuration(turn);
    else if (turn && minutes >= 0 && (turn < 0 || minutes + Current().Minutes() <= minutesOfDay))
        TakeStartTime(MakeTime(0, minutes));
    return true;
}

void TfrmEditApointment::LoadFromAppointments()
{
    setEnabled(appointments_.current);
    if (!appointments_.current)
        return;
    {
        const QScopedValueRollback filling(filling_, true);
        CheckBox2->setChecked(appointments_.Kept().size() > 1);
    }
    ShowSeries();
    SelectAppointment(appointments_.current);
}

void TfrmEditApointment::SelectAppointment(TzvAppointment *appointment)
{
    appointments_.current = appointment;
    {
        const QScopedValueRollback filling(filling_, true);
        ui::SetFieldValue(MemoWhy, appointment->why);
        ui::SetFieldValue(MemoTodo, appointment->todo);
    }
    ShowPatients();
    ShowLinks();
    ShowResources();
    FocusCurrentRow();
    RefreshFromItem();
    ResetSearch();
    ResourceSelected();
}

void TfrmEditApointment::FocusFirst()
{
    if (appointments_.current && !Current().IsStored() && Current().patients.isEmpty())
        frmPatientCards1->findChild<QPushButton *>("btnAddPatient")->setFocus();
    else if (appointments_.current)
        (Current().resources.isEmpty() && !Current().patients.isEmpty() ? static_cast<QWidget *>(lstbResources) : frmPatientCards1)->setFocus();
}

void TfrmEditApointment::PlanChanged()
{
    emit OnPlanChanged();
    RefreshFromItem();
    ResetSearch();
    emit OnChanged();
}

void TfrmEditApointment::RefreshFromItem()
{
    const QScopedValueRollback filling(filling_, true);
    const TzvAppointment &now = Current();
    lblCanceled->setVisible(now.cancelled);
    lblCanceled->setText(now.cancelReason.isEmpty() ? tr("Canceled") : tr("Canceled: %1").arg(now.cancelReason));
    cboxIsPrivate->setChecked(now.isPrivate);
    cboxAllDay->setChecked(now.allDay);
    cboxNotified->setChecked(now.notified);
    // What cannot be used stays as it was typed, and "Save" leads back to it.
    if (AppDate->text().trimmed().isEmpty() || (!AppDate->IsDateEmpty() && AppDate->GetDate() != now.start.Day()))
        AppDate->SetDate(now.start.Day());
    if (!DateTimePicker1->property("fault").toBool() && (!DateTimePicker1->GetIsEmpty() || DateTimePicker1->currentText().trimmed().isEmpty()))
        DateTimePicker1->SetTime(MakeTime(0, MinutesOfDay(now.start)));
    if (cxMeDuration->hasAcceptableInput() || cxMeDuration->text().isEmpty())
        cxMeDuration->lineEdit()->setText(HoursAndMinutes(now.Minutes()));
    if (CxEditAllDayCaption->text() != now.eventText)
        CxEditAllDayCaption->setText(now.eventText);
    ShowType();
    DateTimePicker1->setEnabled(!now.allDay);
    cxMeDuration->setEnabled(!now.allDay);
    cxColorComboBox1->setVisible(!now.allDay);
    CxEditAllDayCaption->setVisible(now.allDay);
    PageControl1->setTabVisible(PageControl1->indexOf(tsSearch), !now.allDay);

    for (int i = 0; i < lstbResources->count() && i < now.resources.size(); ++i) {
        const bool busy = IsBusy(now, now.resources[i]);
        lstbResources->item(i)->setIcon(busy ? Icon("busy") : QIcon());
        lstbResources->item(i)->setToolTip(busy ? tr("Has another appointment at this time") : QString());
    }
    for (int i = 0; i < cxTreeList2->GetRowCount(); ++i)
        FillSeriesRow(cxTreeList2->GetRow(i));
    RefreshReminders();
}

// Date, time and type

void TfrmEditApointment::TakeTyped()
{
    if (filling_ || !appointments_.current || CheckBox2->isChecked())
        return;
    // Each step shows all fields anew.
    const QTime time = DateTimePicker1->GetIsEmpty() ? Current().start.ToQTime() : DateTimePicker1->GetTime();
    const QString duration = cxMeDuration->text();
    const bool durationTyped = duration != HoursAndMinutes(Current().Minutes());
    TakeDate();
    TakeStartTime(time);
    if (durationTyped) {
        cxMeDuration->lineEdit()->setText(duration);
        TakeDuration();
    }
}

void TfrmEditApointment::MoveTo(DateTime start, int minutes)
{
    Current().SetTimes(start, minutes);
    DateTimePicker1->SetTime(start.ToQTime());          // also where a time stood that cannot be used
    TypedField::Mark(DateTimePicker1, false);
    PlanChanged();
}

void TfrmEditApointment::TakeDate()
{
    if (AppDate->IsDateEmpty() || AppDate->GetDate() == Current().start.Day())
        return;
    Current().MoveTo(AppDate->GetDate().ToQDate());
    PlanChanged();
}

// Answers why the appointment cannot begin then.
QString TfrmEditApointment::TakeStartTime(QTime time)
{
    TzvAppointment &now = Current();
    const int from = MinutesOfDay(now.start), to = time.hour() * 60 + time.minute();
    const bool fits = to <= from || from < 60 || to + now.Minutes() <= minutesOfDay;
    TypedField::Mark(DateTimePicker1, !fits);
    if (to == from)
        return {};
    if (!fits) {
        DateTimePicker1->SetTime(time);
        return tr("An appointment of %1 that begins at %2 would end on another day.")
            .arg(HoursAndMinutes(now.Minutes()), HoursAndMinutes(to));
    }
    now.SetTimes(now.start.Day().AddMinutes(to), now.Minutes());
    PlanChanged();
    return {};
}

void TfrmEditApointment::TakeDuration()
{
    const TzvAppointment &now = Current();
    if (cxMeDuration->text() == HoursAndMinutes(now.Minutes()))
        return;
    if (const int minutes = ReadDuration(cxMeDuration->text(), now.start))
        SetMinutes(minutes);
}

void TfrmEditApointment::SetMinutes(int minutes)
{
    Current().SetTimes(Current().start, minutes);
    PlanChanged();
    if (DateTimePicker1->property("fault").toBool() && !DateTimePicker1->GetIsEmpty())         // it may fit now
        TakeStartTime(DateTimePicker1->GetTime());
}

// The end goes from one fifth minute of the day to the next.
void TfrmEditApointment::StepDuration(int steps)
{
    if (!appointments_.current)
        return;
    TakeDuration();
    const TzvAppointment &now = Current();
    const int start = MinutesOfDay(now.start), end = start + now.Minutes();
    const int to = steps > 0 ? end / step * step + step : (end - 1) / step * step;
    if (steps > 0 ? to > minutesOfDay : now.Minutes() < 2 * step)
        return;
    SetMinutes(to - start);
}

void TfrmEditApointment::SetType(int code)
{
    Current().codeID = code;
    PlanChanged();
}

// A type that is no longer offered stays with the appointments that have it.
void TfrmEditApointment::ShowType()
{
    for (const TzvAppointment *const appointment : appointments_.Kept())
        if (const TzvSlotCode *const code = TZVplannerData::GetSlotCode(appointment->codeID); code && cxColorComboBox1->findData(code->tmCodeID) < 0)
            TZVplannerData::AddSlotCodeColor(cxColorComboBox1, *code);
    cxColorComboBox1->setCurrentIndex(std::max(0, cxColorComboBox1->findData(Current().codeID)));
}

void TfrmEditApointment::SetAllDay(bool on)
{
    if (on && PageControl1->currentWidget() == tsSearch)
        PageControl1->setCurrentIndex(0);
    for (TzvAppointment *const appointment : appointments_.Kept())
        appointment->SetAllDay(on);
    ShowSeries();
    PlanChanged();
}

// Participants

bool TfrmEditApointment::IsBusy(const TzvAppointment &appointment, const TzvPlannerResource *resource) const
{
    return !appointment.allDay && !source_.IsTimeFree(appointment.itemID, resource->id, appointment.start, appointment.end);
}

void TfrmEditApointment::ChooseResources()
{
    TfrmSelectResources dialog(this);
    dialog.setWindowTitle(tr("Appointment participants"));
    dialog.Frame->oneUnitOnly = true;
    dialog.Frame->selectedUnitID = Current().resources.isEmpty() ? FrameData()->unitID : Current().resources.first()->unitID;
    dialog.Frame->OnFillUnits = TZVplannerData::FillUnitCombo;
    dialog.Frame->OnUnitSelected = TZVplannerData::FillResourceSelect;
    dialog.SetOKEnabled(true);
    for (const TzvPlannerResource *const resource : std::as_const(Current().resources))
        dialog.Frame->SelectResource(resource);
    if (dialog.ShowModal() != mrOk)
        return;
    for (TzvAppointment *const appointment : appointments_.Checked()) {
        const QList<const TzvPlannerResource *> before = std::exchange(appointment->resources, {});
        for (const TzvPlannerResource *const resource : dialog.Frame->SelectedResources())
            appointment->AddResource(resource);
        if (!before.isEmpty() && !appointment->resources.isEmpty() && before.first()->unitID != appointment->resources.first()->unitID)
            NobodyIsTold(*appointment);
    }
    appointments_.currentResource = Current().resources.value(Current().resources.size() - 1);
    ShowResources();
    PlanChanged();
    ResourceSelected();
    lstbResources->setFocus();
}

void TfrmEditApointment::RemoveResource()
{
    for (TzvAppointment *const appointment : appointments_.Checked())
        appointment->resources.removeOne(appointments_.currentResource);
    SecondClickGuard::CommandDone();
    appointments_.currentResource = Current().resources.value(Current().resources.size() - 1);
    ShowResources();
    PlanChanged();
    ResourceSelected();
    if (!appointments_.currentResource)
        btnAddResource->setFocus();
}

void TfrmEditApointment::ShowResources()
{
    const QScopedValueRollback filling(filling_, true);
    const QList<const TzvPlannerResource *> &resources = Current().resources;
    lstbResources->clear();
    for (const TzvPlannerResource *const resource : resources)
        lstbResources->addItem(resource->name);
    lstbResources->setCurrentRow(std::max<int>(0, resources.indexOf(appointments_.currentResource)));
    btnRemoveResource->setEnabled(!resources.isEmpty());

    if (const UnitID unit = resources.isEmpty() ? FrameData()->unitID : resources.first()->unitID; unit != smsUnit_) {
        smsAvailable_ = IsSMSReminderAvailable(unit);
        smsUnit_ = unit;
    }
    PageControl1->setTabVisible(PageControl1->indexOf(tsSMSReminder), smsAvailable_);
}

void TfrmEditApointment::ResourceSelected()
{
    const TzvPlannerResource *const resource = appointments_.currentResource = Current().resources.value(lstbResources->currentRow());
    {
        const QScopedValueRollback filling(filling_, true);
        frmPatientCards1->BeginSilent();
        frmPatientCards1->EndSilent();          // nobody is selected after it
    }
    ZVUserCard1->BeginUpdate();
    ZVUserCard1->Clear();
    if (resource) {
        ZVUserCard1->SetName((resource->name + "  " + resource->person.initial).trimmed());
        ZVUserCard1->SetTitle(resource->person.title);
        ZVUserCard1->SetUnit(resource->unitName);
    }
    ZVUserCard1->EndUpdate();
    emit OnResourceSelected(resource);
}

// Patients and their records

void TfrmEditApointment::PatientAdded(PatientID patient)
{
    if (!appointments_.current)
        return;
    for (TzvAppointment *const appointment : appointments_.Checked())
        if (appointment->links.isEmpty()) {     // a linked record must leave no doubt whose it is
            appointment->AddPatient(patient);
            NobodyIsTold(*appointment);
        }
    UpdateAttachmentState();
    PlanChanged();
}

// It has another patient now, or takes place elsewhere.
void TfrmEditApointment::NobodyIsTold(TzvAppointment &appointment)
{
    if (!appointment.IsStored())
        return;
    appointment.notified = false;
    const QScopedValueRollback filling(filling_, true);
    cboxNotified->setChecked(Current().notified);
}

void TfrmEditApointment::PatientRemoved(PatientID patient)
{
    if (filling_ || !patient || !appointments_.current)
        return;
    for (TzvAppointment *const appointment : appointments_.Checked()) {
        appointment->patients.removeIf([=](const BookedPatient &booked) { return booked.patientID == patient; });
        appointment->links.removeIf([=](const TZVDataRowLink &link) { return link.patientID == patient; });
    }
    ShowLinks();
    PlanChanged();
}

void TfrmEditApointment::ShowPatients()
{
    const QScopedValueRollback filling(filling_, true);
    frmPatientCards1->BeginSilent();
    frmPatientCards1->Clear();
    for (const BookedPatient &patient : std::as_const(Current().patients))
        frmPatientCards1->AddPatient(patient.patientID, patient.name);
    frmPatientCards1->EndSilent();
}

void TfrmEditApointment::ShowLinks()
{
    frmAttatchments1->ClearLinks();
    for (const TZVDataRowLink &link : std::as_const(Current().links))
        frmAttatchments1->Tree->AddLink(link);
    UpdateAttachmentState();
}

void TfrmEditApointment::TakeLinks(const QList<TzvAppointment *> &appointments)
{
    const PatientID patient = frmAttatchments1->patientID;
    TZVDataRowLinkList links;
    for (int i = -1; frmAttatchments1->NextLinkIndex(i);)
        if (const auto node = frmAttatchments1->Tree->GetNodeInfo(i); node.kind == TZVAttatchmentTree::DataRowNode)
            links.append({.caseBookID = node.caseBookID, .dataRowID = node.dataRowID, .patientID = patient, .moduleID = node.moduleID});
    for (TzvAppointment *const appointment : appointments) {
        if (appointment->patients.isEmpty())
            appointment->AddPatient(patient);
        if (appointment == &Current() && appointment->FindPatient(patient))
            appointment->links.clear();         // the others of a series keep their own
        appointment->AddLinks(links);
    }
    if (!frmPatientCards1->Count())
        frmPatientCards1->AddPatient(patient);
    UpdateAttachmentState();
    PlanChanged();
}

void TfrmEditApointment::UpdateAttachmentState()
{
    const QList<BookedPatient> &patients = Current().patients;
    frmAttatchments1->patientID = patients.size() == 1 ? patients.first().patientID : PatientID(-1);
    frmAttatchments1->SetReadOnly(patients.size() > 1);
    frmPatientCards1->SetCanAdd(Current().links.isEmpty());
    cboxNotified->setEnabled(!patients.isEmpty());
}

#include "moc_details.cpp"
