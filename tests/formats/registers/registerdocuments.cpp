#include "core/base/error.h"
#include "core/base/library.h"
#include "formats/registers/zrkdata.h"
#include "formats/xml/xmlschema.h"
#include "tests/formats/allchildren.h"
#include "tests/support/run/run.h"

class TestRegisterDocuments : public QObject {
    Q_OBJECT

    QByteArray schema_;

private slots:
    void initTestCase() { QCOMPARE(ReadLibraryEntry("", "ZRKDataXsd", schema_), LibraryRead); }

    void everyChildIsKept()
    {
        const auto root = NewZRKData();
        AllChildren all;
        all.Fill(root);
        QCOMPARE(root.Data().ChildNodes().Count(), 51);
        const QString text = root.OwnerDocument().XML();
        QCOMPARE(ValidateXML(text.toUtf8(), schema_), "");
        const auto loaded = GetXMLRoot<ZRKData::TXMLZRKData>(LoadXMLText(text), "ZRKData");
        all.Rewrite(loaded);
        QCOMPARE(all.wrong, QStringList());
        QVERIFY(all.values > 600);
        QCOMPARE(loaded.OwnerDocument().XML(), text);
    }

    void oneNameOfSeveralTypes()
    {
        const auto data = NewZRKData().Data();
        data.RegKeyword().Add().Add().Term().SetTermName("a");
        data.RegMeasurement().Add();
        data.RegKeyword().Add();
        QCOMPARE(data.RegKeyword().Count(), 2);
        QCOMPARE(data.RegMeasurement().Count(), 1);
        QCOMPARE(data.RegKeyword().Items(0).Items(0).Term().TermName(), "a");
        const auto module = data.RegEcModule().Add();
        module.EcModuleCodeSys().Add().SetEcUnitCode("M:O");
        module.EcUnit().Add().EcUnitCode().Add().SetCodeValue("1");
        QVERIFY(module.XML().contains("<EcUnitCode>M:O</EcUnitCode>"));
        QVERIFY(module.XML().contains("<EcUnitCode><CodeValue>1</CodeValue></EcUnitCode>"));
    }

    void schema_data()
    {
        QTest::addColumn<QString>("data");
        QTest::addColumn<QString>("reason");
        QTest::newRow("empty values, as reading leaves them") << "<RegMeasure><Active></Active><Name/></RegMeasure>" << "";
        QTest::newRow("decimal comma") << "<RegPrescReg><PrescRegItem><DDD>12,5</DDD></PrescRegItem></RegPrescReg>" << "";
        QTest::newRow("any order") << "<RegMeasure><MeasureItem/><Name/><MeasureItem/></RegMeasure><RegDiagnose/><RegMeasure/>" << "";
        QTest::newRow("unknown register") << "<!-- c --><RegOfTomorrow><A/></RegOfTomorrow>" << "";
        QTest::newRow("unknown child") << "<RegMeasure><Surprise/></RegMeasure>" << "Surprise";
        QTest::newRow("child of another") << "<RegMeasure><DiaFolder/></RegMeasure>" << "DiaFolder";
        QTest::newRow("elements in a value") << "<RegMeasure><Name><b/></Name></RegMeasure>" << "Name";
        QTest::newRow("deep") << "<RegMeasure>" + QString("<MeasureItem>").repeated(2000) + QString("</MeasureItem>").repeated(2000) + "</RegMeasure>" << "";
        QTest::newRow("large") << "<RegSymbol><Symbol><Image>" + QString(11000000, 'A') + "</Image></Symbol></RegSymbol>" << "";
    }

    void schema()
    {
        QFETCH(QString, data);
        QFETCH(QString, reason);
        const QString found = ValidateXML(("<ZRKData><Data>" + data + "</Data></ZRKData>").toUtf8(), schema_);
        QVERIFY2(reason.isEmpty() ? found.isEmpty() : found.contains(reason), qPrintable(found));
    }

    void schemaOfTheRoot()
    {
        QVERIFY(!ValidateXML("<Data/>", schema_).isEmpty());
        QVERIFY(!ValidateXML("<ZRKData><Data>", schema_).isEmpty());
        QCOMPARE(ValidateXML("<ZRKData/>", schema_), "");
        QVERIFY_THROWS_EXCEPTION(Error, ValidateXML("<ZRKData/>", "<schema"));
    }

    void library()
    {
        QByteArray bytes;
        QCOMPARE(ReadLibraryEntry("", "NoSuchEntry", bytes), LibraryHasNoEntry);
        QCOMPARE(ReadLibraryEntry("/no/such/folder/", "ZRKDataXsd", bytes), LibraryMissing);
    }
};

TEST_CLASS(TestRegisterDocuments)
#include "registerdocuments.moc"
