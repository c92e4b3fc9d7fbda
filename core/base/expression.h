#pragma once
#include "core/base/error.h"

class ExpressionError : public Error {
public:
    using Error::Error;
};

// Formulas that come with data: numbers, texts, dates and logical values with the operators
// + - * / ** ^ % = == <> # != < <= > >= $ .AND. .OR. .XOR. .NOT. ! (also "and", "or", "xor", "not"). Names and functions are the caller's.
class TExpression {
public:
    enum Kind { Other = 0, Integer = 1, Float = 2, Character = 3, Date = 4, Logical = 7 };
    static constexpr int maxArguments = 32;

    // Nothing when there is no such name. The qualifier stood before "->" or "."; it is empty for a plain name.
    std::function<std::optional<QVariant>(const QString &name, const QString &qualifier)> OnIdentifier;
    std::function<std::optional<QVariant>(const QString &name)> OnFunction;

    bool joinsTexts = false;                            // "12" + 3 is "123", as printed texts want it, and not 15; numbers are without dust

    // The arguments of the call for which OnFunction runs, counted from 0.
    int ArgumentCount() const { return int(arguments_.size()); }
    const QVariant &Argument(int index) const;          // throws ExpressionError when the call has no such argument
    Kind ArgumentKind(int index) const;

    QVariant Evaluate(const QString &text);             // throws ExpressionError or ConvertError
    bool EvalBool(const QString &text);
    QString EvalString(const QString &text);
    int EvalInt(const QString &text);
    double EvalFloat(const QString &text);

private:
    friend class ExpressionReader;
    QVariantList arguments_;
};

// 0.3 for what 0.1 + 0.2 gives in binary fractions. The magnitude is that of the largest number that went into the value.
double WithoutDust(double value, double magnitude);

// A pattern and a formula over what it matched: M0 or MATCH(0) is the whole match, M1 or MATCH(1) the first group and so on.
class TZVRegExpEval {
public:
    void SetInputText(const QString &text) { input_ = text; }
    void SetRegExpr(const QString &pattern);
    void SetFormula(const QString &formula) { formula_ = formula; }

    bool Matches() const;                               // false also for an empty or faulty pattern
    // False without a match and after any error; the argument then stays as it was.
    bool EvaluateString(QString &text) const;
    bool EvaluateFloat(double &number) const;           // a date as its days
    bool EvaluateBoolean(bool &truth) const;

private:
    template<class T> bool Evaluate(T (TExpression::*form)(const QString &), T &result) const;

    QString input_, formula_;
    QRegularExpression pattern_;
};
