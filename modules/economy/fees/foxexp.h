#pragma once
#include "core/base/expression.h"

// The language of fee rules: named values, and functions that are known by their first four letters.
class TFoxExp : public TExpression {
public:
    TFoxExp();
    Q_DISABLE_COPY_MOVE(TFoxExp)

    void AddVariable(const QString &name, const QString &qualifier, const QVariant &value);     // hides an earlier one of that name

private:
    QHash<QString, QVariant> variables_;
};
