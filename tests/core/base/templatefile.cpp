#include "core/base/templatefile.h"
#include "tests/support/run/run.h"

class TestTemplateFile : public QObject {
    Q_OBJECT

private slots:
    void comesBackAsItWas()
    {
        const QByteArray text = "object Report: TppReport\n"
                                "  UserName = 'Anna''s list'#13#10'of; [all] {things}'; Pipes = [Patient, User]; Margins = [10, -2.5, 0.125]; Color = $00FF8000\n"
                                "  object Row: TppBand\n"
                                "    Kind = bkDetail; Height = 5.25; Strange.Thing = {AAEC/w==}; Empty = ''; None = []\n"
                                "    object More: TppDBMemo; Stretch = False; Visible := Comment <> 'a;b' .AND. Day = \"'\"; end\n"
                                "    object Åäö: TppLabel; end\n"
                                "  end\n"
                                "end\n";
        const TemplateObject report = ReadTemplate(text);
        QCOMPARE(report.Value(u"UserName"), "Anna's list\r\nof; [all] {things}");
        QCOMPARE(report.objects[0].Value(u"Strange.Thing"), QByteArray("\0\1\2\xff", 4));
        QCOMPARE(report.objects[0].objects[0].Value(u"Visible").value<TemplateFormula>().text, "Comment <> 'a;b' .AND. Day = \"'\"");
        QCOMPARE(QString(WriteTemplate(report)), QString(text));
        QCOMPARE(QString(WriteTemplate(ReadTemplate(QByteArray(text).replace("\n", "\r\n")))), QString(text));
    }

    // Or nobody could open the printout again in which an administrator has left a formula unfinished.
    void anUnfinishedFormulaStaysOne()
    {
        for (const auto &[typed, read] : {std::pair("Name + ' år", "Name + ' år"), {"IIF(Name = ''; 1; 2)", "IIF(Name = ''  1  2)"}}) {
            TemplateObject label{"Label", "TppLabel", {{"Visible", QVariant::fromValue(TemplateFormula{typed})}, {"Left", 5.0}}, {}};
            label = ReadTemplate(WriteTemplate(label));
            QCOMPARE(label.Value(u"Visible").value<TemplateFormula>().text, read);
            QCOMPARE(label.Value(u"Left"), 5.0);
        }
    }

    void refusesWhatIsNoTemplate_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::newRow("empty") << QByteArray();
        QTest::newRow("something else") << QByteArray("TPF0\x08TppReport");
        QTest::newRow("no UTF-8") << QByteArray("object R: TppReport; UserName = '\xe5'; end");
        QTest::newRow("cut off") << QByteArray("object R: TppReport\n  object B: TppBand; end\n");
        QTest::newRow("open text") << QByteArray("object R: TppReport; UserName = 'a\nend");
        QTest::newRow("no value") << QByteArray("object R: TppReport; Height = ; end");
        QTest::newRow("two values") << QByteArray("object R: TppReport; Height = 5 6; end");
        QTest::newRow("no Base64") << QByteArray("object R: TppReport; Picture = {*}; end");
        QTest::newRow("more behind it") << QByteArray("object R: TppReport; end\nobject S: TppReport; end");
        QTest::newRow("too deep") << QByteArray("object R: TppBand\n").repeated(1000) + QByteArray("end\n").repeated(1000);
        QTest::newRow("file of its own") << QByteArray("object R: TppReport; include '../../README'; end");
        QTest::newRow("part that is missing") << QByteArray("object R: TppReport; include 'Nowhere'; end");
    }
    void refusesWhatIsNoTemplate()
    {
        QFETCH(QByteArray, text);
        QVERIFY_THROWS_EXCEPTION(TemplateError, ReadTemplate(text));
    }
};

TEST_CLASS(TestTemplateFile)
#include "templatefile.moc"
