#include "controls/fields/numberkeys.h"
#include "controls/layout.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(NumberKeys)
};

QString Reason(const QWidget *field, const QString &number)
{
    const QString why = Texts::tr("%1 cannot be entered here.").arg(number);
    if (const auto *whole = qobject_cast<const QSpinBox *>(field))
        return why + ' ' + Texts::tr("The highest number is %1.").arg(whole->maximum());
    if (const auto *fraction = qobject_cast<const QDoubleSpinBox *>(field))
        return why + ' ' + Texts::tr("The highest number is %1, with %2 decimals.").arg(fraction->maximum()).arg(fraction->decimals());
    return why;
}

void Tell(const QWidget *field, const QString &why)
{
    // The message would close the cell of a list, with half the number in it.
    const auto *const list = field->parentWidget() ? qobject_cast<QAbstractItemView *>(field->parentWidget()->parentWidget()) : nullptr;
    const QPointer cells = list ? list->itemDelegate() : nullptr;
    if (cells)
        cells->blockSignals(true);
    QElapsedTimer shown;
    shown.start();
    MessageDlgDefault(why, mtWarning, mbOK);
    if (shown.elapsed() < 500)          // closed unseen, by an Enter that was typed ahead
        MessageDlgDefault(why, mtWarning, mbOK);
    if (cells)
        cells->blockSignals(false);
}
}

bool RefusesNumber(QWidget *field, const QKeyEvent &key)
{
    const QPointer edit = qobject_cast<QLineEdit *>(field) ? static_cast<QLineEdit *>(field) : field->findChild<QLineEdit *>({}, Qt::FindDirectChildrenOnly);
    const QChar typed = key.text().isEmpty() ? QChar() : key.text().front();
    const bool isMark = typed == ',' || typed == '.';
    static const QRegularExpression number("^-?\\d*[.,]?\\d*$");
    if (!edit || !edit->validator() || edit->isReadOnly() || !(typed.isDigit() || isMark || typed == '-' || typed == '/') || !number.match(edit->text()).hasMatch())
        return false;
    const int from = edit->hasSelectedText() ? edit->selectionStart() : edit->cursorPosition();
    const auto with = [&](QChar typed) { return edit->text().replace(from, edit->selectedText().size(), typed); };
    const auto takes = [&](QChar typed) {
        QString text = with(typed);
        int at = from + 1;
        return edit->validator()->validate(text, at) != QValidator::Invalid;
    };
    if (takes(typed) && !(isMark && qobject_cast<QSpinBox *>(field)))       // some languages write 1.000 for a thousand, and Qt drops the point
        return false;
    if (isMark && takes(':'))           // a duration has its colon
        return true;
    Tell(field, Reason(field, with(typed)));
    if (!edit)
        return true;
    field->activateWindow();            // a drop-down does not get the keys back by itself
    ui::Refuse(field);
    edit->selectAll();                  // what is typed now is the number, not its end
    return true;
}
