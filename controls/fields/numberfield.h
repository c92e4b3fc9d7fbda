#pragma once
#include "controls/fields/typedfield.h"

// A number or a text stays in its field as it was typed, also one that does not fit: the field is marked, and TypedField lets nothing go on with
// it. Qt would drop the key that it does not like, and make 1 of 12 packages, 25 of 2,5 hours, 23 of 2-3 days and the opposite of a warning that
// ends with an exception.

namespace ui {
// Of a regular expression. Half a number or code fits as well: the clinic fills it in later.
void SetMask(QLineEdit *edit, const QString &mask, std::function<bool(const QString &text)> fits = {});
bool Fits(const QLineEdit *edit);                   // its mask and its length (SetFieldSize); so does what was stored until it is changed
void UseRegionalPoint(QString &typed);              // a number is typed with a comma or a point
void SetMaximum(QSpinBox *number, int most);        // a higher number stays and no longer fits, where Qt would cut it
QString NumberFault(const QWidget *field);          // names it and what it takes, or is its whatsThis
}

// QSpinBox or QDoubleSpinBox, as ui::MakeField gives them.
template<class Box> class NumberBox : public Box {
public:
    NumberBox()
    {
        this->setValue(this->value());              // else its text comes when it is first shown
        new TypedField(this, [this] {
            TypedField::Mark(this, !this->hasAcceptableInput());
            if (this->hasAcceptableInput()) {
                this->interpretText();              // its limits may have moved since it was typed
                return QString();
            }
            return ui::NumberFault(this);
        });
        QObject::connect(this, &Box::valueChanged, this, [this] { TypedField::Mark(this, false); });
        QObject::connect(this->lineEdit(), &QLineEdit::textEdited, this, [this](QString text) {
            int at = 0;
            TypedField::Mark(this, Read(text, at) == QValidator::Invalid);
        });
    }

protected:
    virtual QValidator::State Read(QString &text, int &at) const
    {
        if constexpr (std::is_same_v<Box, QDoubleSpinBox>)
            ui::UseRegionalPoint(text);
        else if (text.contains('.') || text.contains(','))      // some languages write 1.000 for a thousand
            return QValidator::Invalid;
        return Box::validate(text, at);
    }
    QValidator::State validate(QString &text, int &at) const final { return std::max(Read(text, at), QValidator::Intermediate); }
    void fixup(QString &) const override {}
    void stepBy(int steps) override
    {
        if (this->text().isEmpty() || this->hasAcceptableInput())       // 250 has left 25 as the value
            Box::stepBy(steps);
    }
    bool event(QEvent *event) override
    {
        const QString typed = this->lineEdit()->text();
        const bool isLeft = QList<int>{QEvent::FocusOut, QEvent::Hide, QEvent::Show, QEvent::Close}.contains(event->type())
            || (event->type() == QEvent::KeyPress && QList<int>{Qt::Key_Return, Qt::Key_Enter}.contains(static_cast<QKeyEvent *>(event)->key()));
        const bool isFaulty = isLeft && this->isEnabled() && !this->hasAcceptableInput(), isSelected = this->lineEdit()->hasSelectedText();
        const bool isDone = Box::event(event);
        if (isFaulty) {
            this->lineEdit()->setText(typed);       // Qt has put back the number from before
            if (isSelected)                         // for the message, after which it is typed anew
                this->selectAll();
            TypedField::Mark(this, true);
        }
        return isDone;
    }
};
