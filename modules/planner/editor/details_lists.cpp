#include "modules/planner/editor/details.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/timepicker.h"
#include "controls/imagelists.h"
#include "controls/lists/treelist.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"
#include "core/session/framedata.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/editor/repeatdialog.h"
#include "modules/planner/planner_data.h"

// The series, the reminders and the search of the appointment editor.

namespace {
enum SeriesColumn { ColumnIcon, ColumnChecked, ColumnAppDate, ColumnStartTime, ColumnDuration, ColumnAppTypeColour, ColumnAllDayCaption };
enum ReminderColumn { chkDoSend, Patname, PatCellPhoneNum, NotifyTime };
constexpr int busyImage = 60, mostSlots = 15;

TzvAppointment *AppointmentOf(const TZVTreeListRow *row)
{
    return row ? std::any_cast<TzvAppointment *>(row->GetObject()) : nullptr;
}
}

void TfrmEditApointment::MakeLists()
{
    for (TZVTreeList *const list : {cxTreeList2, cxTreeList1, ListView1}) {
        list->SubTreeList->SetSortByHeader(false);
        list->SubTreeList->setFrameShape(QFrame::StyledPanel);
    }
    cxTreeList2->SetImages(&ImageModule2().Common_Images16);
    cxTreeList2->AddColumn({}, 24);
    cxTreeList2->AddColumn({}, 24).SetInput(CellInput::Tick);
    cxTreeList2->AddColumn(tr("Date"), 90).SetInput(CellInput::Date);
    cxTreeList2->AddColumn(tr("Start time"), 65).SetInput(CellInput::Time);
    cxTreeList2->AddColumn(tr("Duration"), 65).SetInput(CellInput::Masked(durationMask));
    cxTreeList2->AddColumn(tr("Type"), 70).SetAutoWidth(true).SetImages(&typeColours_).SetInput(CellInput::SingleValue);
    cxTreeList2->AddColumn(tr("Event"), 90).SetAutoWidth(true).SetInput(CellInput::OfLength(250));
    cxTreeList2->OnCanEdit = [this](const TZVTreeListRow *, int column, CellInput &input) {
        for (int i = 0; column == ColumnAppTypeColour && i < cxColorComboBox1->count(); ++i)
            input.values << cxColorComboBox1->itemText(i);
        return true;
    };
    TZVCustomcxTreeList *const grid = cxTreeList2->SubTreeList;
    // A click on a box does not change the current appointment.
    on(grid, &TZVCustomcxTreeList::MouseDown, this, [this, grid](QMouseEvent *event) { tickPressed_ = grid->columnAt(event->pos().x()) == ColumnChecked; });
    OnUser(grid, &TZVCustomcxTreeList::Click, [this] {
        tickPressed_ = false;
        FocusCurrentRow();
    });
    OnUser(grid, &TZVCustomcxTreeList::FocusedNodeChanged, [this] {
        if (TzvAppointment *const focused = AppointmentOf(cxTreeList2->GetFocusedRow()); focused && focused != &Current() && !tickPressed_)
            SelectAppointment(focused);
    });
    on(cxTreeList2, &TZVTreeList::CellEdited, this, &TfrmEditApointment::SeriesCellEdited);
    OnUser(CheckBox2, &QCheckBox::toggled, [this] { RepeatsClicked(); });
    OnUser(btnAddSequence, &QPushButton::clicked, [this] { AddSequence(); });
    OnUser(Remove, &QPushButton::clicked, [this] { RemoveFromSeries(); });

    cxTreeList1->AddColumn({}, 24).SetInput(CellInput::Tick);
    cxTreeList1->AddColumn(tr("Pat. Name"), 100).SetAutoWidth(true);
    cxTreeList1->AddColumn(tr("Cell Phone Number"), 100).SetAutoWidth(true).SetInput(CellInput::OfLength(50));
    cxTreeList1->AddColumn(tr("Reminder Date"), 105).SetInput(CellInput::Date);
    on(cxTreeList1, &TZVTreeList::CellEdited, this, &TfrmEditApointment::ReminderEdited);
    for (TZVTreeList *const list : {cxTreeList2, cxTreeList1})
        OnUser(list, &TZVTreeList::Modified, [this] { emit OnChanged(); });

    ListView1->AddColumn(tr("Length"), 55);
    ListView1->AddColumn(tr("Date and time"), 150).SetAutoWidth(true);
    OnUser(btnSearch, &QPushButton::clicked, [this] { Search(true, Current().start); });
    OnUser(btnBackInSearchList, &QPushButton::clicked, [this] { Search(false, found_.first()); });
    OnUser(btnFindAvalibleTimeSlots, &QPushButton::clicked, [this] { Search(true, found_.last().AddMinutes(1)); });
    OnUser(ListView1->SubTreeList, &TZVCustomcxTreeList::SelectionChanged, [this] { SlotChosen(); });
}

// Series

void TfrmEditApointment::RepeatsClicked()
{
    if (!CheckBox2->isChecked() && appointments_.Kept().size() > 1) {
        const QScopedValueRollback filling(filling_, true);
        CheckBox2->setChecked(true);
        MessageDlgDefault(tr("You Can not revert from a repetive appointment sequence without first removing all but one appointment in the sequence."),
                          mtWarning, mbOK);
        return;
    }
    ShowSeries();
}

void TfrmEditApointment::ShowSeries()
{
    const QScopedValueRollback filling(filling_, true);
    pnlAppointenttime->setVisible(!CheckBox2->isChecked());
    pnlRepeatsAppoint->setVisible(CheckBox2->isChecked());
    for (const int column : {ColumnStartTime, ColumnDuration, ColumnAppTypeColour, ColumnAllDayCaption})
        cxTreeList2->GetColumn(column)->SetVisible(Current().allDay == (column == ColumnAllDayCaption));
    cxTreeList2->FitColumns();
    QList<TzvAppointment *> series = appointments_.Kept();
    std::ranges::stable_sort(series, std::greater(), &TzvAppointment::start);
    {
        const UpdateLock lock(cxTreeList2);
        cxTreeList2->Clear();
        for (TzvAppointment *const appointment : std::as_const(series)) {
            TZVTreeListRow *const row = cxTreeList2->AddRow();
            row->SetObject(appointment);
            FillSeriesRow(row);
        }
    }
    Remove->setEnabled(series.size() > 1);
    FocusCurrentRow();
}

void TfrmEditApointment::FillSeriesRow(TZVTreeListRow *row)
{
    const TzvAppointment &appointment = *AppointmentOf(row);
    const int type = std::max(0, cxColorComboBox1->findData(appointment.codeID));
    while (typeColours_.Count() < cxColorComboBox1->count())
        typeColours_.Add(cxColorComboBox1->itemIcon(typeColours_.Count()));
    const bool busy = std::ranges::any_of(appointment.resources, [&](const TzvPlannerResource *resource) { return IsBusy(appointment, resource); });
    row->GetCell(ColumnIcon)->SetImageIndex(busy ? busyImage : -1);
    row->GetFont().strikeOut = appointment.cancelled;
    row->SetTicked(ColumnChecked, appointment.checked || &appointment == &Current());
    row->GetCell(ColumnAppDate)->SetText(DateToDisplayString(false, appointment.start));
    row->GetCell(ColumnStartTime)->SetText(TimeToShortString(appointment.start));
    row->GetCell(ColumnDuration)->SetText(HoursAndMinutes(appointment.Minutes()));
    row->GetCell(ColumnAppTypeColour)->SetText(cxColorComboBox1->itemText(type));
    row->GetCell(ColumnAppTypeColour)->SetImageIndex(type);
    row->GetCell(ColumnAllDayCaption)->SetText(appointment.eventText);
}

void TfrmEditApointment::FocusCurrentRow()
{
    const QScopedValueRollback filling(filling_, true);
    for (int i = 0; i < cxTreeList2->GetRowCount(); ++i)
        if (AppointmentOf(cxTreeList2->GetRow(i)) == &Current() && cxTreeList2->GetSelectedRow() != i)
            cxTreeList2->SetSelectedRow(i);
}

// What cannot be read is shown again as it was.
void TfrmEditApointment::SeriesCellEdited(TZVTreeListRow *row, int column)
{
    TzvAppointment &appointment = *AppointmentOf(row);
    const QString text = row->GetText(column);
    DateTime day;
    QTime time;
    if (column == ColumnChecked)
        appointment.checked = &appointment == &Current() ? appointment.checked : row->GetTicked(column);
    else if (column == ColumnAppDate && TryParseDate(text, day))
        appointment.MoveTo(day.ToQDate());
    else if (column == ColumnStartTime && TZVTimePicker::TryReadTyped(text, time))
        appointment.SetTimes(DateTime(appointment.start.ToQDate(), time), appointment.Minutes());
    else if (column == ColumnDuration && ReadDuration(text, appointment.start))
        appointment.SetTimes(appointment.start, ReadDuration(text, appointment.start));
    else if (column == ColumnAppTypeColour && cxColorComboBox1->findText(text) >= 0)
        appointment.codeID = cxColorComboBox1->itemData(cxColorComboBox1->findText(text)).toInt();
    else if (column == ColumnAllDayCaption)
        appointment.eventText = text;
    else
        QApplication::beep();
    PlanChanged();
}

void TfrmEditApointment::AddSequence()
{
    TRepeatDialog dialog(this);
    dialog.SetStartDate(Current().start.ToQDate());
    if (dialog.ShowModal() != mrOk)
        return;
    const WaitCursor wait;
    TzvAppointment model = Current();
    model.checked = true;
    model.links.clear();
    if (model.IsStored())       // he was told of that one only
        model.notified = TZVplannerData::GetPlannerSettings().patNotifyByDefault;
    for (const QDate day : dialog.GetDateItems()) {
        TzvAppointment next = model;
        next.MakeNew();
        next.MoveTo(day);
        // A rule that begins on the appointment's own day names it too.
        if (std::ranges::none_of(appointments_.Kept(), [&](const TzvAppointment *other) { return other->start == next.start; }))
            appointments_.Add(next);
    }
    ShowSeries();
    PlanChanged();
    SelectAppointment(&Current());
}

void TfrmEditApointment::RemoveFromSeries()
{
    const int index = cxTreeList2->GetSelectedRow(), count = cxTreeList2->GetRowCount();
    if (index < 0 || count < 2)
        return;
    AppointmentOf(cxTreeList2->GetRow(index))->removed = true;
    SecondClickGuard::CommandDone();
    appointments_.current = AppointmentOf(cxTreeList2->GetRow(index + 1 < count ? index + 1 : index - 1));
    ShowSeries();
    PlanChanged();
    SelectAppointment(&Current());
}

// Reminders

// The rows stay where they can, for one of their cells may be the one that is being edited.
void TfrmEditApointment::RefreshReminders()
{
    const QList<BookedPatient> &patients = Current().patients;
    while (cxTreeList1->GetRowCount() > patients.size())
        cxTreeList1->DeleteRow(cxTreeList1->GetRowCount() - 1);
    for (int i = 0; i < patients.size(); ++i)
        FillReminderRow(i < cxTreeList1->GetRowCount() ? cxTreeList1->GetRow(i) : cxTreeList1->AddRow(), patients[i]);
}

void TfrmEditApointment::FillReminderRow(TZVTreeListRow *row, const BookedPatient &patient)
{
    QString warning;
    row->SetData(patient.patientID.value);
    row->SetTicked(chkDoSend, patient.reminder.enabled);
    row->GetCell(Patname)->SetText(patient.name);
    row->GetCell(PatCellPhoneNum)->SetText(patient.reminder.phoneNumber);
    row->GetCell(NotifyTime)->SetText(DateToDisplayString(false, Current().NotifyTime(patient, warning)));
}

void TfrmEditApointment::ReminderEdited(TZVTreeListRow *row, int column)
{
    DateTime day;
    const bool hasDay = column == NotifyTime && TryParseDate(row->GetText(NotifyTime), day);
    for (TzvAppointment *const appointment : appointments_.Checked())
        if (BookedPatient *const patient = appointment->FindPatient(PatientID(row->GetData()))) {
            TzvAppointmentSMSReminder &reminder = patient->reminder;
            reminder.phoneNumber = row->GetText(PatCellPhoneNum).trimmed();
            reminder.storedTime = EmptyDate;
            if (hasDay)
                reminder.daysBefore = std::max(0, DaysBetween(day, Current().start));
            // Another number says nothing about the ticks: of a series, this date alone may have no time left for its reminder.
            reminder.enabled = column == chkDoSend ? row->GetTicked(chkDoSend) : reminder.enabled || patient->GetsReminder(appointment->start);
            if (column == chkDoSend)
                reminder.isUnwanted = !reminder.enabled;
        }
    RefreshReminders();
    emit OnChanged();
}

bool TfrmEditApointment::ConfirmReminders()
{
    QStringList unreachable;
    for (TzvAppointment *const appointment : appointments_.Kept())
        for (BookedPatient &patient : appointment->patients) {
            TzvAppointmentSMSReminder &reminder = patient.reminder;
            // It may have been changed while the editor was open, and somebody else can have the former one.
            if (reminder.phoneNumber == patient.mobilePhone)
                if (const TZVPatient now = BookedPatient::Load(patient.patientID))
                    reminder.phoneNumber = patient.mobilePhone = now.mobilePhone;
            if (reminder.enabled && reminder.phoneNumber.isEmpty() && !patient.deceased && !unreachable.contains(patient.name))
                unreachable << patient.name;
        }
    RefreshReminders();
    return !smsAvailable_ || unreachable.isEmpty()
        || MessageDlgDefault(tr("There is no cellphone number registered for %1. Save without an SMS reminder?").arg(unreachable.join("; ")),
                             mtWarning, mbOK | mbCancel) == mrOk;
}

// Search

void TfrmEditApointment::ResetSearch()
{
    if (choosingSlot_)
        return;
    const QScopedValueRollback filling(filling_, true);
    found_.clear();
    ListView1->Clear();
    lblNothingFound->hide();
    lblSearched->hide();
    btnBackInSearchList->setEnabled(false);
    btnFindAvalibleTimeSlots->setEnabled(false);
    btnSearch->setEnabled(!Current().resources.isEmpty() && cxColorComboBox1->currentIndex() > 0);
}

void TfrmEditApointment::Search(bool later, DateTime from)
{
    const TzvAppointment &now = Current();
    const WaitCursor wait;
    QList<TSPPlannerResource> columns;
    QStringList working;
    for (const TzvPlannerResource *const resource : now.resources) {
        TZVplannerData::AssignPlannerResource(&columns.emplace_back(), resource);
        if (source_.HasWorkingTimes(columns.last(), now.codeID))
            working << resource->name;
    }
    QList<TZVPlannerSource::FreeSlot> free = source_.FindFreeTemplateSlots(now.itemID, columns, later, now.codeID, now.Minutes(), from);
    free.removeIf([&](const TZVPlannerSource::FreeSlot &slot) { return later ? slot.start < from : slot.start >= from; });
    const bool more = free.size() >= mostSlots;
    free = free.mid(later || !more ? 0 : free.size() - mostSlots, mostSlots);       // the nearest ones

    ResetSearch();
    const QScopedValueRollback filling(filling_, true);
    const UpdateLock lock(ListView1);
    for (const TZVPlannerSource::FreeSlot &slot : std::as_const(free)) {
        found_ << slot.start;
        ListView1->AddRow(0, false, HoursAndMinutes(DiffMinutes(slot.end, slot.start)))->GetCell(1)
            ->SetText(QLocale().toString(slot.start.ToQDate(), QLocale::LongFormat) + ", " + TimeToShortString(slot.start));
    }
    lblSearched->setText(working.isEmpty() ? tr("No participant has working times for this type.") : tr("Working times of %1").arg(working.join(", ")));
    lblSearched->show();
    // A resource may have many shorter ones.
    lblNothingFound->setText(tr("No free slots of at least %1 minutes were found.").arg(now.Minutes()));
    lblNothingFound->setVisible(found_.isEmpty());
    btnFindAvalibleTimeSlots->setEnabled(!found_.isEmpty() && (more || !later));
    btnBackInSearchList->setEnabled(more && found_.first() >= Now().AddMinutes(60));
}

void TfrmEditApointment::SlotChosen()
{
    const std::vector<TZVTreeListRow *> selected = ListView1->GetSelectedRows();
    if (selected.empty())
        return;
    const QScopedValueRollback choosing(choosingSlot_, true);
    MoveTo(found_[selected.front()->GetIndex()], Current().Minutes());
}
