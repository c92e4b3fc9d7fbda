#include "core/base/tags.h"
#include "tests/support/run/run.h"

class TestTags : public QObject {
    Q_OBJECT

private slots:
    void fillsTexts_data()
    {
        QTest::addColumn<QString>("result");
        QTest::addColumn<int>("calls");
        const auto row = [](const char *text, const char *result, int calls) { QTest::newRow(text) << result << calls; };
        row("no tags <at all>", "no tags <at all>", 0);
        row("A<#X>B<#X>C", "A1B1C", 1);
        row("<#EMPTY><#EMPTY><#X>", "1", 2);
        row("<#ARG.a b>, <#ARG.>", "[a b], <#ARG.>", 2);
        row("<#X> <#ARG.a.b> <#X> <#Y>", "1 <#ARG.a.b> 1 <#Y>", 2);
        row("<#X> <#X", "1 <#X", 2);
        row("<#MORE> <#EMPTY>", "more 1 ", 3);
        row("<#SELF> <#X>", "a <#SELF> <#X>", 2);
        row("<#TAG> <#EMPTY>", "<#X> <#EMPTY>", 1);
        row("<#STOP> <#X>", "<#STOP> <#X>", 1);
    }
    void fillsTexts()
    {
        QFETCH(QString, result);
        QFETCH(int, calls);
        const QHash<QString, QString> values{{"X", "1"}, {"EMPTY", ""}, {"MORE", "more <#X>"}, {"SELF", "a <#SELF>"}, {"TAG", "<#X>"}};
        TZVStringPars tags;
        tags.Separator = '.';
        int called = 0;
        tags.OnTag = [&](const QString &name, const QString &argument, QString &value) {
            ++called;
            value = name == "ARG" ? '[' + argument + ']' : values.value(name);
            return name != "STOP";
        };
        QString text = QTest::currentDataTag();
        QCOMPARE(tags.Parse(text), !text.contains("STOP"));
        QCOMPARE(text, result);
        QCOMPARE(called, calls);
    }

    void aGuardedValueMeansNothing()
    {
        const QString value = "c/o <#P_NAME> /*ZRK_EXIT()*/ \"Å\\ö\"|1;2 & [X]\n😀 ";
        const QString guarded = GuardValue(value);
        for (const QChar c : guarded)
            QVERIFY(c.unicode() >= 128 || c.isLetterOrNumber());
        QCOMPARE(PlainValue(guarded), value);
        QCOMPARE(PlainValue(value), value);
        QCOMPARE(PlainValue("a" + guarded + "."), "a" + value + ".");
    }
};

TEST_CLASS(TestTags)
#include "tags.moc"
