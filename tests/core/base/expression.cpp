#include "core/base/convert.h"
#include "core/base/expression.h"
#include "tests/support/run/run.h"

class TestExpression : public QObject {
    Q_OBJECT

private slots:
    void computes_data()
    {
        QTest::addColumn<QString>("result");
        const auto row = [](const char *formula, const char *result) { QTest::newRow(formula) << result; };
        row("2 + 3 * 4 - 1", "13");
        row("(2 + 3) * 4", "20");
        row("7 / 2", "3,5");
        row("7 / -2", "-3,5");
        row("7 % 4 + 1.5", "4,5");
        row("-2 ** 2 + 2 ^ 3", "4");
        row("2 ** -1", "0,5");
        row("2000000000 + 2000000000", "4000000000");
        row("'a' + \"b'c\"", "ab'c");
        row("'12' + 3", "15");
        row("'b' $ 'abc'", "True");
        row("1 = 1.0 .and. 2 # 3 .AND. .NOT. .F.", "True");
        row(".T. .OR. .T. .AND. .F.", "True");
        row(".T. .XOR. .T.", "False");
        row("1.OR.0", "True");
        row("not a = 0 and order or xor", "error");
        row("not (a = 1) or order and 1", "True");
        row("--1 - - +1", "2");
        row("a.OR.0", "True");
        row("!0 != 1", "False");
        row("a + x->a + x.A", "201");
        row("SUM(1, SUM(2, 3), a)", "7");
        row("SUM()", "0");
        row("nothing", "");
        row("nothing + 1", "");
        row("day + 1", "2024-06-16");
        row("(day + 1.5) - day", "1,5");
        row("day > '2024-06-14'", "True");
        row("1 +", "error");
        row("1 2", "error");
        row("1 ANDY 1", "error");
        row("'abc", "error");
        row("'a' * 2", "error");
        row("1 / 0", "error");
        row("b", "identificador no definido ('b')");
        row("P('x')", "función no definida ( 'P')");
    }

    void computes()
    {
        TExpression expression;
        expression.OnIdentifier = [](const QString &name, const QString &qualifier) -> std::optional<QVariant> {
            if (name == "day")
                return QVariant::fromValue(DateTime(QDate(2024, 6, 15)));
            if (name == "order")
                return true;
            if (name == "nothing")
                return QVariant();
            return name.toLower() == "a" ? std::optional<QVariant>(qualifier.isEmpty() ? 1 : 100) : std::nullopt;
        };
        expression.OnFunction = [&](const QString &name) -> std::optional<QVariant> {
            if (name != "SUM")
                return std::nullopt;
            int sum = 0;
            for (int i = 0; i < expression.ArgumentCount(); ++i)
                sum += VarToInt(expression.Argument(i));
            return sum;
        };
        QFETCH(QString, result);
        const QString formula = QTest::currentDataTag();
        if (result == "error")
            QVERIFY_THROWS_EXCEPTION(Error, expression.Evaluate(formula));
        else
            try {
                QCOMPARE(expression.EvalString(formula), result);
            } catch (const ExpressionError &error) {
                QCOMPARE(error.Text(), result);
            }
    }

    void textsAreJoinedWhereTheyArePrinted()
    {
        TExpression expression;
        expression.joinsTexts = true;
        QCOMPARE(expression.EvalString("1 + 2 + ' ' + 3 + 0.5"), "3 30,5");
    }

    void deepFormulaIsRefused()
    {
        for (const char *part : {"(", "1^", "!", "-"})
            QVERIFY_THROWS_EXCEPTION(Error, TExpression().Evaluate(QString(part).repeated(200000)));
    }

    void rules()
    {
        TZVRegExpEval rule;
        QString text = "as it was";
        double birthDate = 0;
        bool valid = false;
        QVERIFY(!rule.Matches());
        rule.SetInputText("20240229T013");
        rule.SetRegExpr("^(\\d{4})(\\d\\d)(\\d\\d)(T\\d\\d(\\d))$");
        QVERIFY(rule.Matches());
        rule.SetFormula("M1 + M2 + MATCH(3) + \"-\" + m4");
        QVERIFY(rule.EvaluateString(text));
        QCOMPARE(text, "20240229-T013");
        rule.SetFormula("IIF(M5 $ \"13579\", \"M\", \"F\")");
        QVERIFY(rule.EvaluateString(text));
        QCOMPARE(text, "M");
        rule.SetFormula("VAL(M2) >= 1 .AND. VAL(M2) <= 12");
        QVERIFY(rule.EvaluateBoolean(valid) && valid);
        rule.SetFormula("DATE(VAL(M1), VAL(M2), VAL(M3))");
        QVERIFY(rule.EvaluateFloat(birthDate));
        QCOMPARE(DateTime(birthDate).ToQDate(), QDate(2024, 2, 29));

        rule.SetInputText("20230229T013");       // no leap year
        QVERIFY(!rule.EvaluateFloat(birthDate));
        QCOMPARE(DateTime(birthDate).ToQDate(), QDate(2024, 2, 29));
        rule.SetFormula("M6");
        QVERIFY(!rule.EvaluateString(text));
        rule.SetInputText("Per Holm");
        QVERIFY(!rule.Matches() && !rule.EvaluateString(text));
        QCOMPARE(text, "M");
        rule.SetRegExpr("(");
        QVERIFY(!rule.Matches());
    }

    void carelessPatternEnds()
    {
        TZVRegExpEval rule;
        rule.SetRegExpr("^(a+)+$");
        rule.SetInputText(QString(60, 'a') + 'b');
        QElapsedTimer timer;
        timer.start();
        for (int i = 0; i < 20; ++i)        // the engine changes its way of working after some uses
            QVERIFY(!rule.Matches());
        QVERIFY2(timer.elapsed() < 5000, qPrintable(QString::number(timer.elapsed())));
    }
};

TEST_CLASS(TestExpression)
#include "expression.moc"
