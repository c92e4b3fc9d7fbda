#pragma once
#include "controls/imagelist.h"
#include "core/base/guarded.h"
#include "modules/planner/editor/appointments.h"

class DurationEdit;
class TfrmAttatchments;
class TfrmPatientCards;
class TZVDropDownMonthCalendar;
class TZVTimePicker;
class TZVTreeList;
class TZVTreeListRow;
class TZVUserCard;

// The left half of the appointment editor. It changes its owner's appointments and then shows them anew.
class TfrmEditApointment : public QWidget {
    Q_OBJECT

public:
    TfrmEditApointment(TzvAppointments &appointments, TZVPlannerSource &source);

    TfrmAttatchments *const frmAttatchments1;
    TZVDropDownMonthCalendar *const AppDate;

    void LoadFromAppointments();                    // and selects the current resource
    void SelectAppointment(TzvAppointment *appointment);
    void RefreshFromItem();                         // times, and the marks of what is taken
    void TakeTyped();                               // a time or date that still stands in its field
    void MoveTo(DateTime start, int minutes);       // the current appointment, to a place that the user points at
    void FocusFirst();
    bool CanSendReminders() const { return smsAvailable_; }
    bool ConfirmReminders();                        // with the telephone numbers that the patients have now

signals:
    void OnChanged();                               // anything
    void OnPlanChanged();                           // what the week shows: times, type, participants, patients
    void OnResourceSelected(const TzvPlannerResource *resource);        // none: the last one was removed
    void OnPatientSelected(PatientID patient);

private:
    // A handler of what the user does; while the controls are being filled it does not run.
    template<class Sender, class Signal> void OnUser(Sender *sender, Signal signal, std::function<void()> handler);
    void MakeLayout();
    void Connect();
    bool eventFilter(QObject *watched, QEvent *event) override;
    TzvAppointment &Current() const { return *appointments_.current; }
    void PlanChanged();

    void TakeDate();
    QString TakeStartTime(QTime time);
    void TakeDuration();
    void SetMinutes(int minutes);
    void StepDuration(int steps);
    void SetType(int code);
    void SetAllDay(bool on);
    void ShowType();

    void ChooseResources();
    void RemoveResource();
    void ShowResources();
    void ResourceSelected();
    bool IsBusy(const TzvAppointment &appointment, const TzvPlannerResource *resource) const;

    void PatientAdded(PatientID patient);
    void NobodyIsTold(TzvAppointment &appointment);
    void PatientRemoved(PatientID patient);
    void ShowPatients();
    void ShowLinks();
    void TakeLinks(const QList<TzvAppointment *> &appointments);
    void UpdateAttachmentState();

    // details_lists.cpp
    void MakeLists();
    void RepeatsClicked();
    void AddSequence();
    void RemoveFromSeries();
    void ShowSeries();
    void FillSeriesRow(TZVTreeListRow *row);
    void SeriesCellEdited(TZVTreeListRow *row, int column);
    void FocusCurrentRow();
    void RefreshReminders();
    void FillReminderRow(TZVTreeListRow *row, const BookedPatient &patient);
    void ReminderEdited(TZVTreeListRow *row, int column);
    void ResetSearch();
    void Search(bool later, DateTime from);
    void SlotChosen();

    TzvAppointments &appointments_;
    TZVPlannerSource &source_;
    QCheckBox *const cboxIsPrivate, *const cboxAllDay, *const CheckBox2, *const cboxNotified;
    TZVTimePicker *const DateTimePicker1;
    DurationEdit *const cxMeDuration;
    QComboBox *const cxColorComboBox1;
    QLineEdit *const CxEditAllDayCaption;
    TfrmPatientCards *const frmPatientCards1;
    QListWidget *const lstbResources;
    TZVUserCard *const ZVUserCard1;
    QPlainTextEdit *const MemoWhy, *const MemoTodo;
    TZVTreeList *const cxTreeList2, *const cxTreeList1, *const ListView1;      // series, reminders, free slots
    QLabel *const lblNothingFound, *const lblCanceled, *const lblSearched;
    QPushButton *const btnAddResource, *const btnRemoveResource, *const Remove, *const btnAddSequence;
    QPushButton *const btnSearch, *const btnBackInSearchList, *const btnFindAvalibleTimeSlots;
    QTabWidget *const PageControl1;
    QWidget *pnlAppointenttime, *pnlRepeatsAppoint, *tsSMSReminder, *tsSearch;
    ImageList typeColours_;                         // of the types, as the combo has them
    QList<DateTime> found_;
    UnitID smsUnit_;
    bool smsAvailable_ = false, filling_ = false, choosingSlot_ = false, tickPressed_ = false;
};

template<class Sender, class Signal> void TfrmEditApointment::OnUser(Sender *sender, Signal signal, std::function<void()> handler)
{
    on(sender, signal, this, [this, handler = std::move(handler)] {
        if (!filling_ && appointments_.current)
            handler();
    });
}

inline constexpr char durationMask[] = "(0?\\d|1\\d|2[0-3]):?[0-5]\\d";
QString HoursAndMinutes(int minutes);
int ReadDuration(const QString &text, DateTime start);      // at least 5 minutes, at most to midnight; 0 for what is no duration
