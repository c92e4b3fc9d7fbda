#include "core/base/clinicclock.h"
#include "modules/economy/fees/feedialogs.h"
#include "modules/economy/fees/foxexp.h"
#include "tests/support/run/run.h"

class TestFeeRules : public QObject {
    Q_OBJECT

    static Recordset Rule(const QString &formula, const QString &variables, double vat, bool includesVat)
    {
        Recordset rule({{"EcFeeCalculateID", FieldType::Integer}, {"Name"}, {"Expr"}, {"ExprVar"}, {"VAT", FieldType::Double},
                        {"FeeIncludesVAT", FieldType::Boolean}});
        rule.AddRow({1, "Avgift", formula, variables, vat, includesVat});
        rule.First();
        return rule;
    }

private slots:
    void functionsGive_data()
    {
        QTest::addColumn<QString>("condition");
        for (const char *condition : {
                 "SUBSTRING('abcdef', 2, 3) = 'bcd' and subs('abcdef', 5) = 'ef' and LEFT('abc', -1) = '' and RIGHT('abc', 2) = 'bc'",
                 "ROUND(2.5, 0) = 2 and ROUND(3.5, 0) = 4 and ROUND(2.675, 2) = 2.68 and ROUND(1250, -2) = 1200",
                 "CEILING(-1.5) = -1 and FLOOR(-1.5) = -2 and INT(-1.5) = -1 and MOD(-7, 3) = -1 and SIGN(-0.2) = -1",
                 "MAX(1, 12.5, '9') = 12.5 and MIN('b', 'a') = 'a' and BETWEEN(2, 2, 3) and not BETWEEN(4, 2, 3) and INLIST(2, 1, 2) and not INLIST(2)",
                 "ROUND(FV(100, 0.1, 2), 4) = 210 and ROUND(PV(121, 0.1, 2), 4) = 210 and ROUND(PAYMENT(210, 0.1, 2), 4) = 121 and PAYM(90, 0, 3) = 30",
                 "ROUND(RTOD(ATN2(1, -1)), 6) = 135 and ROUND(SIN(DTOR(30)), 6) = 0.5 and LOG10(1000) = 3",
                 "PADC('ab', 5, '*') = '**ab*' and PADL('abcdef', 3) = 'abc' and PADR('a', 3, 'xy') = 'axyxy' and PADC('a', 3, '') = 'a'",
                 "STRTRAN('a-b-c-d', '-', '+', 2, 1) = 'a-b+c-d' and STRT('a-b-c', '-', '') = 'abc' and CHRTRAN('hello', 'lo', 'L') = 'heLLo'",
                 "AT('aa', 'aaaa', 3) = 3 and AT('x', 'abc') = 0 and ATC('B', 'abc') = 2 and RAT('a', 'banana') = 5 and OCCURS('aa', 'aaaaa') = 2",
                 "PROPER('  anna  BERG') = 'Anna Berg' and UPPER('åsa') = 'åSA' and ISLOWER('Å') and ISUPPER('Å') and not ISDIGIT('')",
                 "SOUNDEX('Ashcraft') = 'A261' and SOUNDEX('Tymczak') = 'T522' and SOUNDEX('Pfister') = 'P236' and SOUNDEX('lee') = 'L000'",
                 "STUFF('abcdef', 2, 3, 'X') = 'aXef' and STR(12, 4) = '  12' and ALLTRIM(' a ') + REPLICATE('b', 2) = 'abb' and VAL('12') = 12",
                 "DOW(DATE()) = 7 and DTOS(DATE()) = STRT(DTOC(DATE()), '-', '') and DAY(GOMONTH(DATE() + 15, 8)) = 28 and YEAR(CTOD(DTOC(DATE()))) = 2024",
                 "TYPE(12) = 'N12' and TYPE('x') = 'C' and TYPE(DATE()) = 'D' and EMPTY(' ') and EMPTY(.F.) and not ISBLANK(0.1)"})
            QTest::newRow(condition) << QString(condition);
    }
    void functionsGive()
    {
        QFETCH(QString, condition);
        SetNow(DateTime(QDate(2024, 6, 15), QTime(8, 5)));
        QVERIFY(TFoxExp().EvalBool(condition));
    }

    // What somebody pays is decided by the forms of the clinic's country, whichever desk he stands at.
    void aFeeIsTheSameAtEachDesk_data()
    {
        QTest::addColumn<QByteArray>("clinic");
        QTest::addColumn<QString>("condition");
        QTest::newRow("Sweden") << QByteArray("Europe/Stockholm") << "DTOC(DATE()) = '2027-01-05' and DTOS(DATE()) = '20270105' and CTOD('270105') = DATE() "
                                   "and CDOW(DATE()) = 'tisdag' and DMY(DATE()) = '5 januari 2027' and STR(2.5, 4, 1) = ' 2,5' and TIME() = '16:05:00'";
        QTest::newRow("Denmark") << QByteArray("Europe/Copenhagen") << "DTOC(DATE()) = '05.01.2027' and CTOD('5/1 2027') = DATE() and DATE() < '06.01.2027' "
                                    "and CDOW(DATE()) = 'tirsdag' and MDY(DATE()) = 'januar 5, 2027' and ',5' $ 2.5 and TIME() = '16.05.00'";
        QTest::newRow("Latvia") << QByteArray("Europe/Riga") << "DTOC(DATE()) = '05.01.2027' and '.01.' $ DATE() and CDOW(DATE()) = 'Otrdiena' and STR(2.5, 4, 1) = ' 2,5'";
        QTest::newRow("USA") << QByteArray("America/New_York") << "DTOC(DATE()) = '1/5/2027' and CTOD('1/5/2027') = DATE() and CMONTH(DATE()) = 'January' and TIME() = '4:05:00 PM' and STR(2.5, 4, 1) = ' 2.5'";
    }
    void aFeeIsTheSameAtEachDesk()
    {
        QFETCH(QByteArray, clinic);
        QFETCH(QString, condition);
        const auto asBefore = qScopeGuard([zone = ClinicZone(), locale = QLocale()] {
            SetClinicZone(zone);
            QLocale::setDefault(locale);
        });
        SetClinicZone(QTimeZone(clinic));
        SetNow(DateTime(QDate(2027, 1, 5), QTime(16, 5)));
        for (const char *const desk : {"sv_SE", "da_DK", "lv_LV", "en_US"}) {
            QLocale::setDefault(QLocale(desk));
            QVERIFY2(CalculateFee(Rule("IIF(" + condition + ", 100, 200)", {}, 0, false), Amount(100), Amount(800)).fee == Amount(100), desk);
            QCOMPARE(QLocale().name(), desk);
        }
    }

    void aFaultyRuleGivesNoFee_data()
    {
        QTest::addColumn<QString>("formula");
        for (const char *formula : {"P('x')", "Unknown + 1", "IIF(.T., 100)", "BETWEEN(1, 2)", "SQRT(-1)", "LOG(0)", "MOD(1, 0)", "VAL('1.5')", "ROUND(1, 21)",
                                    "CTOD('soon')", "LEN(SPACE(2000000000))", "PAYMENT(100, 0, 0)"})
            QTest::newRow(formula) << QString(formula);
    }
    void aFaultyRuleGivesNoFee()
    {
        QFETCH(QString, formula);
        QVERIFY_THROWS_EXCEPTION(Error, CalculateFee(Rule(formula, {}, 0, false), Amount(100), Amount(800)));
    }

    void calculatesFeeAndVat_data()
    {
        QTest::addColumn<QString>("formula");
        QTest::addColumn<QString>("variables");
        QTest::addColumn<double>("rate");
        QTest::addColumn<bool>("included");
        QTest::addColumn<double>("fee");
        QTest::addColumn<double>("vat");
        QTest::newRow("VAT is added") << "totalfee" << "" << 25.0 << false << 125.0 << 25.0;
        QTest::newRow("VAT is included") << "TotalFee" << "" << 25.0 << true << 100.0 << 20.0;
        QTest::newRow("lines are joined") << "TotalRe\r\nimb / 3" << "" << 0.0 << false << 266.6667 << 0.0;
        QTest::newRow("a variable hides a total") << "TotalFee * Part" << "TotalFee=50\r\nPart=0,5" << 0.0 << false << 25.0 << 0.0;
        QTest::newRow("variables are texts") << "A + B" << "A=1\nB=2" << 0.0 << false << 12.0 << 0.0;
    }
    void calculatesFeeAndVat()
    {
        QFETCH(QString, formula);
        QFETCH(QString, variables);
        QFETCH(double, rate);
        QFETCH(bool, included);
        const CalculatedFee calculated = CalculateFee(Rule(formula, variables, rate, included), Amount(100), Amount(800));
        QTEST(calculated.fee.ToDouble(), "fee");
        QTEST(calculated.vat.ToDouble(), "vat");
    }
};

TEST_CLASS(TestFeeRules)
#include "feerules.moc"
