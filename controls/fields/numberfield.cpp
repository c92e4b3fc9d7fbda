#include "controls/fields/numberfield.h"
#include "controls/layout.h"

namespace {
class MaskValidator : public QRegularExpressionValidator {
public:
    MaskValidator(const QRegularExpression &mask, QObject *parent, std::function<bool(const QString &)> fits)
        : QRegularExpressionValidator(mask, parent), fits_(std::move(fits)) {}

    State validate(QString &text, int &at) const override
    {
        static const QRegularExpression thousands("(?<=\\d)[ \\x{a0}\\x{202f}](?=\\d{3}(\\D|$))");       // "1 250,50"
        QString regional = text;
        ui::UseRegionalPoint(regional);
        regional.remove(thousands);
        if (QRegularExpressionValidator::validate(text, at) == Invalid && QRegularExpressionValidator::validate(regional, at) != Invalid)
            text = regional;
        return QRegularExpressionValidator::validate(text, at) != Invalid && (!fits_ || fits_(text)) ? Acceptable : Intermediate;
    }

private:
    const std::function<bool(const QString &)> fits_;
};

bool IsTooLong(const QLineEdit *edit)
{
    const QVariant size = edit->property("fieldSize");
    return size.isValid() && edit->text().size() > size.toInt();
}

void KeepTyped(QLineEdit *edit, bool isText)
{
    auto *const choice = qobject_cast<QComboBox *>(edit->parentWidget());
    QWidget *const field = choice ? choice : static_cast<QWidget *>(edit);
    QObject::connect(edit, &QLineEdit::textChanged, field, [=] { TypedField::Mark(field, !ui::Fits(edit)); });
    new TypedField(field, [=] { return ui::Fits(edit) ? QString() : ui::NumberFault(field); }, {}, isText);
}
}

void ui::SetMask(QLineEdit *edit, const QString &mask, std::function<bool(const QString &)> fits)
{
    const QRegularExpression expression(mask);
    if (mask.isEmpty() || !expression.isValid())
        return;
    edit->setValidator(new MaskValidator(expression, edit, std::move(fits)));
    KeepTyped(edit, false);
}

bool ui::Fits(const QLineEdit *edit)
{
    return !edit->isModified() || (edit->hasAcceptableInput() && !IsTooLong(edit));
}

void ui::SetFieldSize(QWidget *field, int size)
{
    auto *const choice = qobject_cast<QComboBox *>(field);
    auto *const edit = choice ? choice->lineEdit() : qobject_cast<QLineEdit *>(field);
    if (!edit || edit->validator())                     // a mask tells more
        return;
    if (!edit->property("fieldSize").isValid())
        KeepTyped(edit, true);
    edit->setProperty("fieldSize", size);
}

void ui::UseRegionalPoint(QString &typed)
{
    typed.replace(typed.contains('.') ? '.' : ',', QLocale().decimalPoint());
}

void ui::SetMaximum(QSpinBox *number, int most)
{
    if (number->maximum() == most)
        return;
    auto *const edit = number->findChild<QLineEdit *>();
    const QString typed = edit->text();
    {
        const QSignalBlocker quiet(number);
        number->setMaximum(most);
    }
    edit->setText(typed);
    if (number->hasAcceptableInput())
        number->interpretText();
    TypedField::Mark(number, !number->hasAcceptableInput());
}

QString ui::NumberFault(const QWidget *field)
{
    if (!field->whatsThis().isEmpty())
        return field->whatsThis();
    const auto limit = [field](const char *name) {
        QString number = field->property(name).toString();
        UseRegionalPoint(number);
        return number;
    };
    const QLabel *const caption = CaptionOf(field);
    const QString name = (caption ? caption->text().remove('&').remove(':') : field->accessibleName()).trimmed();
    const auto *const choice = qobject_cast<const QComboBox *>(field);
    if (const auto *const edit = choice ? choice->lineEdit() : qobject_cast<const QLineEdit *>(field); edit && IsTooLong(edit))
        return TypedField::tr("%1 can contain at most %2 characters.")
            .arg(name.isEmpty() ? TypedField::tr("The text") : name, edit->property("fieldSize").toString());
    QString why = limit("minimum").isEmpty()
        ? TypedField::tr("'%1' cannot be entered here.").arg(field->property(qobject_cast<const QComboBox *>(field)
                                                                             ? "currentText" : "text").toString())
                                             : TypedField::tr("Enter a number from %1 to %2.").arg(limit("minimum"), limit("maximum"));
    if (const QString decimals = limit("decimals"); !decimals.isEmpty())
        why += ' ' + TypedField::tr("It has at most %1 decimals.").arg(decimals);
    return name.isEmpty() ? why : name + ": " + why;
}
