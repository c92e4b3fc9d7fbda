#pragma once
#include "core/base/amount.h"

// A sum of money, typed with a comma or a point. An empty field is 0. With a minus most sums would say the opposite of their caption.
class AmountEdit : public QLineEdit {
    Q_OBJECT

public:
    explicit AmountEdit(const char *name, bool canBeNegative = false);

    Amount Value() const { return ReadAmount(text()).value_or(Amount()); }
    void SetValue(Amount amount) { setText(AmountEditText(amount)); }
};
