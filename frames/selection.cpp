#include "frames/selection.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "core/base/clinicforms.h"

namespace {
constexpr char hidesRows[] = "hidesRows", proposed[] = "proposed";
QString toldOnPaper;

// The first choice, unless it has a value of its own: some lists begin with a school or an agreement.
bool IsAll(const QComboBox &choice)
{
    const QVariant data = choice.currentData();
    return choice.currentIndex() < 0 || (choice.currentIndex() == 0 && (!data.isValid() || (data.typeId() == QMetaType::Int && data.toInt() <= 0)));
}

bool HidesRows(const QWidget *field, const QWidget &panel)
{
    for (const QWidget *part = field; part && part != &panel; part = part->parentWidget())
        if (const QVariant said = part->property(hidesRows); said.isValid())
            return said.toBool();
    return !qobject_cast<const QRadioButton *>(field) && !qobject_cast<const QLabel *>(field);
}

// A caption such as "From:" can need what stands around it. The field then has a name that says it alone.
QString NameOf(const QWidget *field, QString caption)
{
    return field->accessibleName().isEmpty() ? caption.remove('&') : field->accessibleName();
}

// None for a field that shows everything, or that does not count just now.
QVariant ValueOf(const QWidget *field, const QWidget &panel)
{
    if (!HidesRows(field, panel) || !field->isVisibleTo(&panel) || !field->isEnabledTo(&panel))
        return {};
    if (const auto *const button = qobject_cast<const QAbstractButton *>(field))
        return button->isChecked() ? NameOf(button, button->text()) : QVariant();
    if (const auto *const notice = qobject_cast<const QLabel *>(field))
        return notice->text();
    if (const auto *const choice = qobject_cast<const QComboBox *>(field))
        return IsAll(*choice) || choice->count() < 2 ? QVariant() : choice->currentText();
    if (const auto *const date = qobject_cast<const TZVDropDownMonthCalendar *>(field))
        return ui::FieldValue(date, QMetaType::fromType<QDate>());
    if (const auto *const number = qobject_cast<const QAbstractSpinBox *>(field))
        return number->text();
    if (const auto *const line = qobject_cast<const QLineEdit *>(field)) {
        const bool isPart = qobject_cast<const QComboBox *>(line->parent()) || qobject_cast<const QAbstractSpinBox *>(line->parent());
        return isPart || line->isReadOnly() || line->text().isEmpty() ? QVariant() : line->text();
    }
    if (const auto *const list = qobject_cast<const QListWidget *>(field); list && list->count()) {
        QStringList chosen;
        for (int i = 0; i < list->count(); ++i)
            if (const QVariant tick = list->item(i)->data(Qt::CheckStateRole); tick.isValid() ? tick.toInt() == Qt::Checked : list->item(i)->isSelected())
                chosen << list->item(i)->text();
        return chosen.isEmpty() ? "-" : chosen.join(", ");
    }
    return {};
}

QString CaptionOf(const QWidget *field)
{
    if (qobject_cast<const QAbstractButton *>(field) || qobject_cast<const QLabel *>(field))
        return {};
    if (const QLabel *const caption = ui::CaptionOf(field))
        return NameOf(field, caption->text());
    const QWidget *above = field;
    while (above && !qobject_cast<const QGroupBox *>(above))
        above = above->parentWidget();
    return NameOf(field, above ? static_cast<const QGroupBox *>(above)->title() : QString());
}
}

QString SelectionIn(const QWidget &panel, bool isForPaper)
{
    const QDate today = Today().ToQDate();
    QStringList chosen;
    for (const QWidget *const field : panel.findChildren<QWidget *>()) {
        const QVariant value = ValueOf(field, panel);
        if (value.isValid() && ((isForPaper && value != today) || value != field->property(proposed))) {
            QString caption = CaptionOf(field).trimmed();
            if (!caption.isEmpty())
                caption += caption.endsWith(':') ? " " : ": ";
            chosen << caption + ShownText(value);
        }
    }
    return chosen.join("; ");
}

QScopedValueRollback<QString> TellOnPaper(const QWidget &panel)
{
    const ClinicForms forms;
    return QScopedValueRollback(toldOnPaper, SelectionIn(panel, true));
}

QScopedValueRollback<QString> TellOnPaper(const QString &text)
{
    return QScopedValueRollback(toldOnPaper, text);
}

const QString &ToldOnPaper()
{
    return toldOnPaper;
}

void Propose(QWidget *field)
{
    field->setProperty(proposed, ValueOf(field, *field->parentWidget()));
}

// Not the choices: one other than "All" hides rows also when the list has made it, as when it begins with the user's own documents.
void ProposeDatesAndTicks(const QWidget &panel)
{
    for (QWidget *const field : panel.findChildren<QWidget *>())
        if (!qobject_cast<QComboBox *>(field) && !qobject_cast<QRadioButton *>(field))
            field->setProperty(proposed, ValueOf(field, panel));
}

void MoveDates(const QWidget &panel, QDate from, QDate to)
{
    for (TZVDropDownMonthCalendar *const field : panel.findChildren<TZVDropDownMonthCalendar *>()) {
        if (field->property(proposed) == from)
            field->setProperty(proposed, to);
        if (!std::exchange(field->isChosen, false) && !field->IsDateEmpty() && field->GetDate() == DateTime(from))
            field->SetDate(DateTime(to));
    }
}

void SetHidesRows(QWidget *part, bool on)
{
    part->setProperty(hidesRows, on);
}
