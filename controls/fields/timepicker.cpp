#include "controls/fields/timepicker.h"
#include "controls/fields/typedfield.h"
#include "core/base/dates.h"

namespace {
QString Shown(QTime time)
{
    return time.isValid() ? QLocale().toString(time, RegionalFormats().shortTime) : QString();
}
}

bool TZVTimePicker::TryReadTyped(const QString &text, QTime &time)
{
    static const QRegularExpression digit("\\d");
    return text.count(digit) <= 4 && TryParseTime(text, time);
}

TZVTimePicker::TZVTimePicker(QWidget *parent) : ChoiceBox(parent)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);                              // "1" must not become "10:00"
    setMinimumContentsLength(6);
    SetMinutesPerInterval(30);
    on(this, &QComboBox::editTextChanged, this, [this](const QString &text) {
        if (QTime time; TryReadTyped(text, time) && Shown(time) == text)
            time_ = time;
        TypedField::Mark(this, false);
        emit Change();
    });
    on(lineEdit(), &QLineEdit::editingFinished, this, &TZVTimePicker::TakeText);
    new TypedField(this, [this] {
        const bool isUnreadable = GetIsEmpty() && !currentText().trimmed().isEmpty();
        TypedField::Mark(this, isUnreadable);
        return isUnreadable ? tr("'%1' is not a valid time").arg(currentText()) : QString();
    }, [this] { TakeText(); });
}

void TZVTimePicker::SetMinutesPerInterval(int minutes)
{
    const QString text = currentText();
    const QSignalBlocker quiet(this);
    clear();
    for (int at = 0; at < 24 * 60; at += std::clamp(minutes, 1, 24 * 60))
        addItem(Shown(QTime(at / 60, at % 60)));
    setCurrentIndex(-1);
    setEditText(text);
}

QTime TZVTimePicker::GetTime() const
{
    QTime time(0, 0);
    TryReadTyped(currentText(), time);
    return time;
}

bool TZVTimePicker::GetIsEmpty() const
{
    QTime time;
    return !TryReadTyped(currentText(), time);
}

void TZVTimePicker::SetTime(QTime time)
{
    time_ = time;
    if (const QString shown = Shown(time); shown != currentText())
        setEditText(shown);
}

// List and arrow keys go on from the time that stands there, not from the line that was chosen last.
void TZVTimePicker::MoveList()
{
    const QString text = currentText();
    const QSignalBlocker quiet(this);
    const QTime from = GetIsEmpty() ? Now().ToQTime() : GetTime();
    int line = -1;
    for (int i = 0; i < count(); ++i)
        if (QTime time; TryReadTyped(itemText(i), time) && time <= from)
            line = i;
    setCurrentIndex(line);
    setEditText(text);
}

// "830" becomes "08:30".
void TZVTimePicker::TakeText()
{
    if (!GetIsEmpty())
        SetTime(GetTime());
    else if (currentText().trimmed().isEmpty())
        SetTime(allowBlank_ ? QTime() : time_);
    else
        TypedField::Mark(this, true);
}

void TZVTimePicker::showPopup()
{
    MoveList();
    ChoiceBox::showPopup();
}

void TZVTimePicker::keyPressEvent(QKeyEvent *event)
{
    if (QList{Qt::Key_Up, Qt::Key_Down, Qt::Key_PageUp, Qt::Key_PageDown}.contains(event->key()))
        MoveList();
    if ((event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) || TypedField::Check(this))
        ChoiceBox::keyPressEvent(event);
}
