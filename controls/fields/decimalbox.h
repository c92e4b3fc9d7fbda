#pragma once

// A number with decimals, typed with a comma or a point. Qt's own field drops the other one: 3.5 kg would be 35.
class DecimalBox : public QDoubleSpinBox {
public:
    using QDoubleSpinBox::QDoubleSpinBox;

protected:
    QValidator::State validate(QString &text, int &place) const override
    {
        text.replace(text.contains('.') ? '.' : ',', locale().decimalPoint());
        return QDoubleSpinBox::validate(text, place);
    }
};
