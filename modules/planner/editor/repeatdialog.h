#pragma once
#include "framework/storedposform.h"

class TZVDropDownMonthCalendar;
class TZVMonthCalendar;

struct RepeatRule {
    enum Type { Daily, Weekly, MonthlyByDay, Yearly, Custom };

    Type type = Daily;
    int interval = 1;
    QList<int> days;                // 0 is Monday; in a month 7 more for each further week, and from 28 on the last ones
    QDate start, until;             // without "until" the count ends it
    int count = 1;

    QList<QDate> Dates() const;     // in order
};

// Collects the days on which an appointment is repeated. It books nothing.
class TRepeatDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TRepeatDialog(QWidget *owner);
    void SetStartDate(QDate date);
    QList<QDate> GetDateItems() const;

private:
    void SetupRepeatType();
    void Recalculate();
    void MoveCandidatesToResult();
    void AddResultDate(QDate date);
    void UpdateButtons();

    QComboBox *const cxComboBox1, *const cxComboBox2;
    QListWidget *const cxCheckListBox1, *const cxListView1;
    TZVMonthCalendar *const ZVMonthCalendar1;
    TZVDropDownMonthCalendar *const ZVDropDownMonthCalendar1, *const ZVDropDownMonthCalendar2;
    QRadioButton *const cxRadButToNumAppo, *const cxRadButToDate;
    QSpinBox *const cxSpinEdit1;
    QLabel *const Memo1;
    QPushButton *const btnAddSelectedDate, *const btnAddAppointments, *const btnDeleteSelected;
    QGroupBox *grpBoxHowLong;
    QList<QDate> candidates_;
    bool updating_ = false;
};
