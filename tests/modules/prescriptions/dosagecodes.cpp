#include "modules/prescriptions/common.h"
#include "modules/prescriptions/dosagecode.h"
#include "modules/prescriptions/international/presc_record.h"
#include "modules/prescriptions/medication.h"
#include "tests/support/run/run.h"

class TestDosageCodes : public QObject {
    Q_OBJECT

private slots:
    void expands_data()
    {
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("text");
        QTest::newRow("nothing at noon") << "1+0+2" << "1 tablett morgon  2 tabletter kväll ";
        QTest::newRow("half") << "½+0+1" << "½ tablett morgon  1 tablett kväll ";
        QTest::newRow("first code of the shape") << "2x3" << "2 tabletter 3 gånger om dagen ";
        QTest::newRow("one and a half") << "1½" << "1½ tablett [vid behov] ";
        QTest::newRow("two digits") << "12" << "12 tabletter [vid behov] ";
        QTest::newRow("decimal") << "0,5" << "0,5 tablett [till natten] ";
        QTest::newRow("no code") << "1+1" << "";
    }
    void expands()
    {
        QFETCH(QString, code);
        Recordset codes({{"ShortDosage"}, {"MaskText"}});
        codes.AddRow({" #+#+# ", "[# <form> morgon] [# <form> middag] [# <form> kväll]"});
        codes.AddRow({"#x#", "# <form> # gånger om dagen"});
        codes.AddRow({"1x1", "never reached"});
        codes.AddRow({"##", "## <form> [vid behov]"});
        codes.AddRow({"#,#", "[#,# <form> [till natten]]"});
        QTEST(TZVDosCode::CreateWithDataSet("tablett", "tabletter", code, codes).GetDosageText(), "text");
    }

    void worksWithoutAList()
    {
        QCOMPARE(TZVDosCode("ml", "ml", "5x2", " #x# ", "# <form> [open").GetDosageText(), "5 ml [open ");
        QCOMPARE(TZVDosCode("", "ml", "5x2", "#x#", "# <form>").GetDosageText(), "Preparation form missing...");
    }

    void strengthsAreWrittenOut()
    {
        QCOMPARE(StrengthText({}, "IE", 1e7), "10000000 IE");
        QCOMPARE(StrengthText({}, "mg", double(0.1f)), "0,1 mg");
        for (const double written : {0.1, 12345.67, 123456.78})         // prices come that way too
            QCOMPARE(StrengthOf(float(written)), written);
    }

    // Else a form could not leave, and nobody would see why.
    void aDrugIsTheSameWhereItReadsAlike()
    {
        const PrescDrug numbers{.name = "Dolprov", .strengthUnit = "mg", .form = "tablett", .strengthNum = 2.5};
        for (const auto &[strength, isSame] : {std::pair("2,5 mg", true), {"2.5 mg", true}, {"2,5\u00a0mg ", true}, {"25 mg", false}, {"2,5 g", false}})
            QVERIFY2(numbers.IsSameDrug({.name = " Dolprov", .strength = strength, .form = "tablett"}) == isSame, strength);
    }

    void packagesOfSeveralBlisters()
    {
        const std::pair<const char *, int> packages[] = {{"100 tabletter", 100}, {"3x28 st", 84}, {"100 tabl. (10 x 10)", 100}, {"30x25 mg", 30},
                                                         {"10x2,5 ml", 10}, {"2 × 30", 60}, {"10 plåster 10x14 cm", 10}, {"30x50 mikrogram", 30}, {"burk", 0}};
        for (const auto &[text, units] : packages)
            QCOMPARE(UnitsInPackage(text), units);
    }
};

TEST_CLASS(TestDosageCodes)
#include "dosagecodes.moc"
