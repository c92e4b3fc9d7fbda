#include "controls/fields/monthcalendar.h"
#include "controls/fields/typedfield.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"

TZVMonthCalendar::TZVMonthCalendar(QWidget *parent) : QCalendarWidget(parent)
{
    setDateEditEnabled(false);
    setHorizontalHeaderFormat(ShortDayNames);
    SetWeekNumbers(false);
    if (auto *head = findChild<QWidget *>("qt_calendar_navigationbar"))
        head->setBackgroundRole(QPalette::Base);
    QTextCharFormat names;
    names.setForeground(Look().quiet);
    setHeaderTextFormat(names);
    for (Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        setWeekdayTextFormat(day, names);
    on(this, &QCalendarWidget::activated, this, [this] { emit Select(); });
    on(this, &QCalendarWidget::currentPageChanged, this, [this] { bold_.clear(); });
    findChild<QAbstractItemView *>()->installEventFilter(this);
}

void TZVMonthCalendar::SetWeekNumbers(bool on)
{
    setVerticalHeaderFormat(on ? ISOWeekNumbers : NoVerticalHeader);
}

void TZVMonthCalendar::SetShowTodayCircle(bool on)
{
    circle_ = on;
    updateCells();
}

void TZVMonthCalendar::SetOnGetBoldDays(std::function<QList<int>(int month)> handler)
{
    boldDays_ = std::move(handler);
    bold_.clear();
    updateCells();
}

void TZVMonthCalendar::paintCell(QPainter *painter, const QRect &rect, QDate date) const
{
    const ColourScheme &look = Look();
    const bool isSelected = date == selectedDate(), otherMonth = date.month() != monthShown();
    if (circle_ && date == Today().ToQDate())
        PaintBox(painter, rect.adjusted(1, 1, -1, -1), {}, look.accent, 3, 1.5);
    bool bold = false;
    if (boldDays_ && !otherMonth) {
        if (!bold_.contains(date.month()))
            bold_[date.month()] = boldDays_(date.month());
        bold = bold_[date.month()].contains(date.day());
    }
    QFont font = this->font();
    font.setBold(bold);
    painter->setFont(font);
    const bool isQuiet = date.dayOfWeek() > 5 && !isSelected;
    const bool out = otherMonth || date < minimumDate() || date > maximumDate();
    painter->setPen(out ? look.hairline.darker(115) : isQuiet ? look.quiet : look.text);
    painter->drawText(rect, Qt::AlignCenter, QString::number(date.day()));
}

bool TZVMonthCalendar::event(QEvent *event)
{
    // Forms that use the arrow keys themselves must not take them from the calendar.
    if (event->type() == QEvent::ShortcutOverride) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key >= Qt::Key_Left && key <= Qt::Key_Down) {
            event->accept();
            return true;
        }
    }
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape)
        emit Cancel();                                  // and the form that holds it hears the key as well
    return QCalendarWidget::event(event);
}

bool TZVMonthCalendar::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::FocusOut && !isAncestorOf(QApplication::focusWidget()) && !QApplication::activePopupWidget())
        emit Cancel();
    return QCalendarWidget::eventFilter(object, event);
}

TZVDropDownMonthCalendar::TZVDropDownMonthCalendar(QWidget *parent)
    : QLineEdit(parent), form_(TZVfrmPopUp::CreatePopUp(this)), calendar_(new TZVMonthCalendar),
      button_(addAction(Icon("down"), TrailingPosition)), date_(Today())
{
    form_->SetContents(calendar_);
    setMinimumWidth(sizeHint().width());                // the first half of a date is another month
    setText(DateToDisplayString(false, date_));
    setAcceptDrops(false);                              // a date that is dragged here would be gone from its note
    on(button_, &QAction::triggered, this, [this] {
        if (!form_->WasLeft())                          // the same click has closed the calendar
            DropDown();
    });
    on(this, &QLineEdit::textChanged, this, &TZVDropDownMonthCalendar::ReadTyped);
    on(this, &QLineEdit::textEdited, this, [this] { isChosen = true; });
    new TypedField(this, [this] {
        if (IsUnreadable())
            TakeText();
        return IsUnreadable() ? Fault() : QString();
    }, [this] {
        // A frame that asks about what was typed may put another day there, which nobody has seen: such a frame looks itself before it saves.
        if (!OnValidate && !IsUnreadable() && text() != DateToDisplayString(false, date_))
            TakeText();
    });
    auto choose = [this] {
        if (!form_->isVisible())
            return;
        isChosen = true;
        SetDate(calendar_->GetDate());
        form_->ClosePopUp(mrOk);
    };
    on(calendar_, &QCalendarWidget::clicked, this, choose);
    on(calendar_, &TZVMonthCalendar::Select, this, choose);
    form_->SetOnPopHide([this] {
        if (!form_->WasLeft())
            setFocus();
        emit PopUpClose(form_->GetResult() == mrOk);
    });
}

QSize TZVDropDownMonthCalendar::sizeHint() const
{
    return {112, QLineEdit::sizeHint().height()};
}

// "+14" counts from the date that stood there before.
DateTime TZVDropDownMonthCalendar::Typed() const
{
    static const QRegularExpression offset("^\\s*([+-]\\d{1,5})\\s*$");
    const DeskForms forms;
    DateTime typed;
    if (const auto match = offset.match(text()); match.hasMatch())
        typed = (date_.IsEmpty() ? Today() : date_).AddDays(match.captured(1).toInt());
    else if (!TryParseDate(text(), typed))
        return EmptyDate;
    return typed;
}

// A day that is not allowed here cannot be read either: another one in its place would be stored unseen.
bool TZVDropDownMonthCalendar::Read(DateTime &date) const
{
    const DateTime typed = Typed();
    if (typed.IsEmpty() || typed != Allowed(typed))
        return false;
    date = typed;
    return true;
}

QString TZVDropDownMonthCalendar::Fault() const
{
    return Typed().IsEmpty() ? tr("'%1' is not a valid date").arg(text()) : tr("Entered date is outside allowed range.");
}

DateTime TZVDropDownMonthCalendar::Allowed(DateTime date) const
{
    return DateTime(std::clamp(date.ToQDate(), calendar_->minimumDate(), calendar_->maximumDate()));
}

DateTime TZVDropDownMonthCalendar::GetDate() const
{
    DateTime date = date_;
    Read(date);
    return date;
}

bool TZVDropDownMonthCalendar::IsDateEmpty() const
{
    DateTime date;
    return !Read(date);
}

void TZVDropDownMonthCalendar::SetDate(DateTime date)
{
    const DeskForms forms;
    const DateTime day = date.IsEmpty() ? EmptyDate : Allowed(date);
    const bool changed = std::exchange(date_, day) != day;
    if (const QString shown = DateToDisplayString(false, day); shown != text()) {
        setText(shown);
        setCursorPosition(0);
    }
    if (changed)
        emit EditValueChanged();
}

void TZVDropDownMonthCalendar::SetAllowEmpty(bool on)
{
    allowEmpty_ = on;
    if (on)
        Clear();
}

void TZVDropDownMonthCalendar::ReadTyped()
{
    TypedField::Mark(this, false);
    // While the user types, a whole date already counts, so that what depends on it follows. An offset waits: the frame may still check it.
    DateTime date;
    if (!TryParseDate(text(), date) || date == date_ || DateToDisplayString(false, date) != text() || date != Allowed(date))
        return;
    date_ = date;
    emit EditValueChanged();
}

void TZVDropDownMonthCalendar::TakeText()
{
    DateTime date = GetDate();
    const DateTime before = date;
    if (OnValidate) {
        QString typed = text();
        OnValidate(date, typed);
        if (typed != text())
            return setText(typed);
    }
    if (IsUnreadable() && date == before)
        TypedField::Mark(this, true);
    else if (text().trimmed().isEmpty() && allowEmpty_)
        Clear();
    else if (!date.IsEmpty())
        SetDate(date);
}

void TZVDropDownMonthCalendar::DropDown()
{
    if (isReadOnly() || !isEnabled() || form_->isVisible())
        return;
    TakeText();
    emit InitPopup();
    calendar_->setSelectedDate(date_.IsEmpty() ? Today().ToQDate() : date_.ToQDate());
    form_->PopUpBelow(this);
    calendar_->setFocus();
}

bool TZVDropDownMonthCalendar::event(QEvent *event)
{
    if (event->type() == QEvent::ReadOnlyChange)
        button_->setVisible(!isReadOnly());
    return QLineEdit::event(event);
}

void TZVDropDownMonthCalendar::keyPressEvent(QKeyEvent *event)
{
    const bool isArrow = event->key() == Qt::Key_Down || event->key() == Qt::Key_Up;
    if ((isArrow && event->modifiers() & Qt::AltModifier) || event->key() == Qt::Key_F4)
        return DropDown();
    if (event->key() == Qt::Key_Delete && allowEmpty_ && !isReadOnly())
        selectAll();                                    // and the key then clears the field, so that Ctrl+Z brings it back
    bool goesOn = true;
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        guarded(this, [&] { goesOn = TypedField::Check(this); });
    if (goesOn)
        QLineEdit::keyPressEvent(event);
}

void TZVDropDownMonthCalendar::keyReleaseEvent(QKeyEvent *event)
{
    // An offset becomes a date only when Enter is released, so that frames see it as it was typed.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        guarded(this, [this] { TakeText(); });
    QLineEdit::keyReleaseEvent(event);
}

void TZVDropDownMonthCalendar::focusOutEvent(QFocusEvent *event)
{
    if (event->reason() != Qt::PopupFocusReason)
        guarded(this, [this] { TakeText(); });
    QLineEdit::focusOutEvent(event);
}
