#pragma once
#include "controls/popup.h"
#include "core/base/datetime.h"

// One month to choose a day from.
class TZVMonthCalendar : public QCalendarWidget {
    Q_OBJECT
public:
    explicit TZVMonthCalendar(QWidget *parent = nullptr);

    DateTime GetDate() const { return DateTime(selectedDate()); }
    void SetDate(DateTime date) { setSelectedDate(date.ToQDate()); }
    void SetMinDate(DateTime date) { setMinimumDate(date.ToQDate()); }
    void SetMaxDate(DateTime date) { setMaximumDate(date.IsEmpty() ? QDate(9999, 12, 31) : date.ToQDate()); }
    void SetWeekNumbers(bool on);
    void SetShowTodayCircle(bool on);                   // the frame around today; at first on
    // Days of that month to draw bold, such as those that have appointments.
    void SetOnGetBoldDays(std::function<QList<int>(int month)> handler);
    QSize sizeHint() const override { return minimumSizeHint(); }

signals:
    void Select();                                      // Enter or a double click on a day
    void Cancel();                                      // Esc, or the focus has gone

protected:
    void paintCell(QPainter *painter, const QRect &rect, QDate date) const override;
    bool event(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    std::function<QList<int>(int month)> boldDays_;
    mutable std::map<int, QList<int>> bold_;            // by month, as long as the same page is shown
    bool circle_ = true;
};

// The date field of every form: typed in the workstation's form, as an offset in days ("+14") or chosen from a calendar. A new one
// shows today.
class TZVDropDownMonthCalendar : public QLineEdit {
    Q_OBJECT
public:
    explicit TZVDropDownMonthCalendar(QWidget *parent = nullptr);

    DateTime GetDate() const;                           // the day, also of an offset still to be applied; ask IsDateEmpty first
    void SetDate(DateTime date);                        // moved between the calendar's first and last day; EmptyDate clears
    bool IsDateEmpty() const;                           // no text, or one that is no date
    void SetAllowEmpty(bool on);                        // the field is empty at first, and may be
    void Clear() { SetDate(EmptyDate); }
    TZVMonthCalendar *GetCalendar() const { return calendar_; }     // first and last day, week numbers, bold days
    void DropDown();
    bool isChosen = false;                              // by the user, be it the same day; whoever has read it may take this back

    // Asked when the field is left: may put another date or text in place of what was typed. A text that is no date, or a day that is
    // not allowed, stays and is marked; see TypedField.
    std::function<void(DateTime &date, QString &text)> OnValidate;

    QSize sizeHint() const override;

signals:
    void EditValueChanged();
    void InitPopup();                                   // before the calendar opens
    void PopUpClose(bool selected);                     // selected: a day was chosen

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    DateTime Typed() const;
    bool Read(DateTime &date) const;
    QString Fault() const;
    bool IsUnreadable() const { return IsDateEmpty() && !text().trimmed().isEmpty(); }
    DateTime Allowed(DateTime date) const;
    void TakeText();
    void ReadTyped();
    TZVfrmPopUp *form_;
    TZVMonthCalendar *calendar_;
    QAction *button_;
    DateTime date_;                                     // the last one that was whole
    bool allowEmpty_ = false;
};
