#include "core/base/amount.h"
#include "core/base/namevalue.h"
#include "tests/support/run/run.h"

namespace {
struct ReceiptLine {
    Amount fee;
    std::optional<Amount> limit;
    static constexpr auto Fields() { return std::tuple{Field{"Fee", &ReceiptLine::fee}, Field{"Limit", &ReceiptLine::limit}}; }
};
}

class TestAmount : public QObject {
    Q_OBJECT

private slots:
    void cleanup() { QLocale::setDefault(QLocale("sv_SE")); }

    void tiesGoToTheEvenCount()
    {
        QCOMPARE(Amount(0.00015).Count(), 2);
        QCOMPARE(Amount(0.00025).Count(), 2);
        QCOMPARE(Amount(-0.00035).Count(), -4);
        QCOMPARE(Amount(99'999'999'999.9999).Count(), 999'999'999'999'999);
        QCOMPARE((Amount::FromCount(25) * 0.1).Count(), 2);
        QCOMPARE((Amount::FromCount(35) / 10).Count(), 4);
        QCOMPARE((25.0 / 125 * Amount(125)).Count(), 250000);
        QCOMPARE(RoundMoney(Amount::FromCount(1234567)).Count(), 1234600);
        QCOMPARE(Amount(2.675).Rounded(2).Count(), 26800);
        QCOMPARE(Amount(-2.665).Rounded(2).Count(), -26600);
        QVERIFY_THROWS_EXCEPTION(ConvertError, (void)(Amount(1e9) * 1e9));
        QVERIFY_THROWS_EXCEPTION(ConvertError, (void)(Amount(1) / 0));
        QVERIFY_THROWS_EXCEPTION(ConvertError, (void)Amount(qQNaN()));
    }

    void texts_data()
    {
        QTest::addColumn<QString>("locale");
        QTest::addColumn<double>("number");
        QTest::addColumn<QString>("money");
        QTest::addColumn<QString>("edited");
        QTest::newRow("Swedish") << "sv_SE" << 1234567.5 << "1 234 567,50 kr" << "1234567,50";
        QTest::newRow("Danish") << "da_DK" << -1234.125 << "-1.234,12 kr." << "-1234,125";
        QTest::newRow("Latvian") << "lv_LV" << 1534250.0 << "1 534 250,00 €" << "1534250,00";
        QTest::newRow("American") << "en_US" << -1234.0 << "-$1,234.00" << "-1234.00";
        QTest::newRow("no decimals") << "ja_JP" << 1234.0 << "￥1,234" << "1234";
        QTest::newRow("no minus before nothing") << "sv_SE" << -0.001 << "0,00 kr" << "-0,001";
    }
    void texts()
    {
        QFETCH(QString, locale);
        QFETCH(double, number);
        QLocale::setDefault(QLocale(locale));
        const Amount amount(number);
        QTEST(MoneyText(amount).simplified(), "money");
        QTEST(AmountEditText(amount), "edited");
        QVERIFY(ReadAmount(MoneyText(amount)) == RoundMoney(amount));
        QVERIFY(ReadAmount(NumberText(amount)) == amount.Rounded(2));
        QVERIFY(ReadAmount(AmountEditText(amount)) == amount);
    }

    // The settings of a desktop are read once, so this one has a program of its own.
    void anEnglishDesktopInDenmark()
    {
        if (const char told[] = "ZRK_TEST_DESKTOP"; !qEnvironmentVariableIsSet(told)) {
            QProcessEnvironment settings = QProcessEnvironment::systemEnvironment();
            settings.remove("LC_ALL");
            settings.insert("LANG", "en_US.UTF-8");
            for (const char *const name : {"LC_NUMERIC", "LC_MONETARY", told})
                settings.insert(name, "da_DK.UTF-8");
            QProcess desktop;
            desktop.setProcessEnvironment(settings);
            desktop.start(QCoreApplication::applicationFilePath(), {"amount", "anEnglishDesktopInDenmark", "-silent"});
            QVERIFY(desktop.waitForFinished());
            QCOMPARE(desktop.exitCode(), 0);
            return;
        }
        QLocale::setDefault(QLocale::system());
        QCOMPARE(MoneyText(Amount(1250.5)).simplified(), "1.250,50 kr.");
        QVERIFY(ReadAmount("1.250,50 kr.") == Amount(1250.5));
    }

    void reading()
    {
        const std::pair<const char *, qint64> amounts[] = {{"12,5", 125000}, {" 12.5 ", 125000}, {"1,234", 12340}, {"−,5", -5000}, {"7.", 70000},
                                                           {"1 000", 10000000}, {"1.234,5", 12345000}, {"0,00025", 2}, {"0,000251", 3}, {"0,00035", 4}};
        for (const auto &[text, count] : amounts)
            QVERIFY2(ReadAmount(text) == Amount::FromCount(count), text);
        QVERIFY(ReadAmount("1.250") == Amount(1.25));
        QLocale::setDefault(QLocale("da_DK"));
        for (const char *text : {"1.250", "1.250,00", "1250,", "1250.0"})
            QVERIFY2(ReadAmount(text) == Amount(1250), text);
        QVERIFY(ReadAmount("0.125") == Amount(0.125));
        for (const char *text : {"", "-", ",", "kr", "12 5", "1,2,3", "1,234,5", "1e3", "12a", "123456789012"})
            QVERIFY2(!ReadAmount(text), text);
    }

    void inARecordset()
    {
        Recordset rows({{"Fee", FieldType::Currency}, {"Limit", FieldType::Currency}});
        ReceiptLine line;
        for (int i = 0; i < 71; ++i)
            line.fee += Amount(10.1);
        rows.Append();
        ToRow(line, rows);
        QCOMPARE(rows.Text("Fee"), "717,1");
        QVERIFY(!FromRow<ReceiptLine>(rows).limit);
        rows.Set("Limit", Amount(0.25));
        QVERIFY(FromRow<ReceiptLine>(rows).fee == line.fee);
        QVERIFY(FromRow<ReceiptLine>(rows).limit == Amount(0.25));
        QCOMPARE(rows.Get<Amount>("Limit").Count(), 2500);
    }

    void codeList()
    {
        TNameValue list{{"", " "}, {"Östra", "o"}, {"pH >= 7", "P"}, {"zon", "O"}, {"Annan", "O"}, {"Ingen", ""}};
        QCOMPARE(list.GetValue(""), " ");
        QCOMPARE(list.GetValue("PH >= 7"), "P");
        QCOMPARE(list.GetNameOfValue("O"), "zon");
        QCOMPARE(list.GetNameOfValue("p"), "");
        list.SetValue("östra", "E");
        list.SetValue("", "");
        QCOMPARE(list.GetValues(), QStringList({"E", "P", "O", "O"}));
        list.Sort();
        QCOMPARE(list.GetNames(), QStringList({"Annan", "pH >= 7", "zon", "Östra"}));
        list.Assign({"a=b=c"});
        QCOMPARE(list.GetValue("A"), "b=c");
        QCOMPARE(list.GetLines(), QStringList{"a=b=c"});
    }
};

TEST_CLASS(TestAmount)
#include "amount.moc"
