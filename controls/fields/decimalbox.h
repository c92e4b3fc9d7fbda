#pragma once

// A number is typed with a comma or a point. Where one of them is refused, 3.5 kg becomes 35.
inline void UseRegionalPoint(QString &typed) { typed.replace(typed.contains('.') ? '.' : ',', QLocale().decimalPoint()); }

class DecimalBox : public QDoubleSpinBox {
public:
    using QDoubleSpinBox::QDoubleSpinBox;

protected:
    QValidator::State validate(QString &text, int &place) const override
    {
        UseRegionalPoint(text);
        return QDoubleSpinBox::validate(text, place);
    }
};
