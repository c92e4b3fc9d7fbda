#include "core/base/error.h"
#include "formats/xml/xmltype.h"
#include "tests/support/run/run.h"

namespace {
#define DRUG(M)       \
    M(Text, Name)     \
    M(Double, Dose)
XML_TYPE(TXMLTestDrug, TXMLNode, DRUG)

#define CHART(M)                    \
    M(TextAttribute, Kind)          \
    M(Text, Name)                   \
    M(Integer, Count)               \
    M(Small, Month)                 \
    M(Boolean, Active)              \
    M(Single, Weight)               \
    M(Element, Main, TXMLTestDrug)  \
    M(List, Drug, TXMLTestDrug)     \
    M(TextList, Place)
XML_TYPE(TXMLTestChart, TXMLNode, CHART)

#define CHARTS(M) M(Items, Chart, TXMLTestChart)
XML_TYPE(TXMLTestCharts, TXMLNode, CHARTS)

TXMLTestChart NewChart()
{
    return NewXMLRoot<TXMLTestChart>("Chart");
}

TXMLTestChart Chart(const QString &content)
{
    return GetXMLRoot<TXMLTestChart>(LoadXMLText("<Chart>" + content + "</Chart>"), "Chart");
}

template<class F> QString FailureOf(F &&work)
{
    try {
        work();
    } catch (const Error &e) {
        return e.Text();
    }
    return "no failure";
}

// An edited text of the number in "Count", "Active" or "Dose".
QString Read(const QString &member, const QString &text)
{
    const TXMLTestChart chart = Chart("<" + member + ">" + text + "</" + member + ">");
    const TXMLTestDrug drug(chart.OwnerDocument().DocumentElement().As<TXMLTestDrug>());
    return FailureOf([&] {
        throw Error(member == "Count" ? XMLText(chart.Count()) : member == "Month" ? XMLText(chart.Month())
            : member == "Active" ? XMLText(chart.Active()) : QString::number(drug.Dose(), 'g', 15));
    });
}
}

class TestXMLTree : public QObject {
    Q_OBJECT

private slots:
    void cleanup() { QLocale::setDefault(QLocale(QLocale::Swedish, QLocale::Sweden)); }

    void childrenStandInTheOrderOfFirstTouch()
    {
        const TXMLTestChart chart = NewChart();
        QCOMPARE(chart.OwnerDocument().XML(), "<?xml version=\"1.0\"?><Chart></Chart>");
        chart.OwnerDocument().SetEncoding("UTF-8");
        chart.Main().SetDose(12.5);
        QCOMPARE(chart.Name(), "");
        chart.SetKind("a\r\n\"b\"");
        chart.Drug().Add().SetName("A & B <C>");
        chart.SetCount(-1);
        chart.SetCount(2);
        chart.SetActive(true);
        chart.SetWeight(72.3f);
        chart.Place().Add("here");
        QVERIFY(!chart.HasChild("Month"));
        const QString text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?><Chart Kind=\"a&#13;&#10;&quot;b&quot;\"><Main><Dose>12.5</Dose></Main>"
                             "<Name></Name><Drug><Name>A &amp; B &lt;C&gt;</Name></Drug><Count>2</Count><Active>true</Active>"
                             "<Weight>72.3000030517578</Weight><Place>here</Place></Chart>";
        QCOMPARE(chart.OwnerDocument().XML(), text);
        const auto again = GetXMLRoot<TXMLTestChart>(LoadXMLText(text), "Chart");
        QCOMPARE(again.OwnerDocument().XML(), text);
        QCOMPARE(again.Kind(), "a\r\n\"b\"");
        QCOMPARE(again.Weight(), 72.3f);
        QCOMPARE(again.Drug().Items(0).Name(), "A & B <C>");
    }

    void listsCountTheirOwnItems()
    {
        const TXMLTestChart chart = NewChart();
        const auto drugs = chart.Drug();
        drugs.Add().SetName("1");
        chart.Place().Add("x");
        drugs.Add().SetName("2");
        QCOMPARE(drugs.Count(), 2);
        drugs.Insert(1).SetName("between");         // of all children the second
        QCOMPARE(chart.XML(), "<Chart><Drug><Name>1</Name></Drug><Drug><Name>between</Name></Drug><Place>x</Place><Drug><Name>2</Name></Drug></Chart>");
        QCOMPARE(drugs.Items(2).Name(), "2");
        QCOMPARE(drugs.Remove(drugs.Items(1)), 1);
        drugs.Delete(0);
        QCOMPARE(drugs.Count(), 1);
        QCOMPARE(FailureOf([&] { drugs.Items(1); }), "List index out of bounds (1)");
        QCOMPARE(FailureOf([&] { drugs.Insert(3); }), "List index out of bounds (3)");
        QCOMPARE(FailureOf([&] { drugs.Delete(-1); }), "List index out of bounds (-1)");
        drugs.Clear();
        QCOMPARE(chart.XML(), "<Chart><Place>x</Place></Chart>");
        chart.Place().Add("");
        QCOMPARE(FailureOf([&] { chart.Place().Items(1); }), "Could not convert variant of type (Null) into type (OleStr)");

        const auto charts = NewXMLRoot<TXMLTestCharts>("Charts");
        charts.Add().SetName("second");
        charts.Insert(0).SetName("first");
        QStringList names;
        for (const TXMLTestChart &item : charts.AsList())
            names << item.Name();
        QCOMPARE(names, QStringList({"first", "second"}));
        QCOMPARE(charts.Chart(1).Name(), "second");
    }

    void handlesKeepTheirDocument()
    {
        const TXMLTestDrug removed = [] {
            const TXMLTestChart chart = NewChart();
            const TXMLTestDrug drug = chart.Drug().Add();
            drug.SetName("kept");
            chart.Drug().Clear();
            return drug;
        }();
        QCOMPARE(removed.Name(), "kept");

        const TXMLTestChart from = Chart("<Drug><Name>a</Name><!--b--><Dose><x y=\"1\"></x></Dose></Drug><Drug></Drug>"), to = NewChart();
        to.ChildNodes().Append(from.Drug().Items(0).CloneNode(true));
        to.ChildNodes().Append(from.Drug().Items(0).CloneNode(false));
        QCOMPARE(to.XML(), "<Chart><Drug><Name>a</Name><!--b--><Dose><x y=\"1\"></x></Dose></Drug><Drug></Drug></Chart>");
        QCOMPARE(from.Drug().Count(), 2);
        QVERIFY(FailureOf([&] { to.Drug().Items(0).ChildNodes().Append(to); }) != "no failure");
    }

    void readsValues_data()
    {
        QTest::addColumn<QString>("member");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("value");
        const auto row = [](const char *member, const char *text, const QString &value) { QTest::addRow("%s '%s'", member, text) << member << text << value; };
        const QString null = "Could not convert variant of type (Null) into type (%1)", no = "Could not convert variant of type (OleStr) into type (%1)";
        row("Count", "", null.arg("Integer"));
        row("Count", " 12 ", "12");
        row("Count", "$1F", "31");
        row("Count", "true", "1");
        row("Count", "12abc", no.arg("Boolean"));
        row("Count", "2147483648", "Overflow while converting variant of type (OleStr) into type (Integer)");
        row("Count", "-2147483648", "-2147483648");
        row("Month", "70000", "4464");
        row("Active", "TRUE", "true");
        row("Active", "-1", "true");
        row("Active", "0", "false");
        row("Active", "yes", no.arg("Boolean"));
        row("Active", "", null.arg("Boolean"));
        row("Dose", "", null.arg("Double"));
        row("Dose", "12,5", "12.5");
        row("Dose", "12.5", "12.5");
        row("Dose", "0,125", "0.125");
        row("Dose", "-0.125", "-0.125");
        row("Dose", "1,5E-5", "1.5e-05");
        row("Dose", "1234,567", "1234.567");
        row("Dose", "1E15", "1e+15");
        row("Dose", "12.5.1", no.arg("Double"));
        row("Dose", "5 mg", no.arg("Double"));
        row("Dose", "3,375", "3.375");          // a newborn's weight, and never three thousand kilograms
        row("Dose", "3.375", "3.375");
        row("Dose", "1,234,567.5", "1234567.5");
        row("Dose", "1 234,5", "1234.5");
        row("Count", "1,23", "1");
    }

    void readsValues()
    {
        QFETCH(QString, member);
        QFETCH(QString, text);
        for (const char *const desk : {"sv_SE", "en_US", "de_DE"}) {
            QLocale::setDefault(QLocale(desk));
            QTEST(Read(member, text), "value");
        }
    }

    void writesDoubles()
    {
        const std::pair<double, const char *> cases[] = {{0, "0"}, {-0.0, "0"}, {0.5, "0.5"}, {-12.5, "-12.5"}, {0.0001, "0.0001"}, {0.00005, "5E-5"},
            {1.5e20, "1.5E20"}, {1e15, "1E15"}, {999999999999999, "999999999999999"}, {0.1 + 0.2, "0.3"}, {1.5e-100, "1.5E-100"}};
        for (const auto &[value, text] : cases) {
            QCOMPARE(XMLText(value), text);
            QCOMPARE(XMLValue<double>(text), QString::number(value, 'g', 15).toDouble());
        }
    }

    void textIsOneTextOrSection()
    {
        QCOMPARE(Chart("<Name><![CDATA[a<b]]></Name>").Name(), "a<b");
        QCOMPARE(Chart("<Name>a\r\nb</Name>").Name(), "a\nb");
        QCOMPARE(Chart("<Name>  </Name>").Name(), "  ");
        QCOMPARE(Chart("<x:Name xmlns:x=\"urn:x\">a</x:Name>").Name(), "a");
        QCOMPARE(Chart("<Name>first</Name><Name>second</Name>").Name(), "first");
        for (const char *content : {"a<!--b-->", "<b></b>", "a<![CDATA[b]]>", "<!--b-->"}) {
            const TXMLTestChart chart = Chart(QString("<Name>%1</Name>").arg(content));
            const QString before = chart.XML();
            QCOMPARE(FailureOf([&] { chart.Name(); }), "Element does not contain a single text node");
            QCOMPARE(FailureOf([&] { chart.SetName("x"); }), "Element does not contain a single text node");
            QCOMPARE(chart.XML(), before);
        }
    }

    void layoutIsNotContent()
    {
        const QString text = "<?xml version=\"1.0\"?>\n<!-- c -->\n<Chart>\n  <Name>a</Name>\n  <Drug> <Name/> </Drug>\n</Chart>\n";
        QCOMPARE(LoadXMLText(text).XML(), "<?xml version=\"1.0\"?><!-- c --><Chart><Name>a</Name><Drug><Name></Name></Drug></Chart>");
    }

    // What cannot stand in a document would make the whole text unreadable the next time.
    void whatIsWrittenLoadsAgain()
    {
        const TXMLTestChart chart = NewChart();
        chart.SetName(QString("a\x01" "b") + QChar(0xD800) + QChar(0xFFFF) + "]]>" + QString::fromUcs4(U"\x1F600"));
        QCOMPARE(Chart(chart.Child("Name").XML()).Name(), "ab]]>" + QString::fromUcs4(U"\x1F600"));
        const TXMLTestChart section = Chart("<Name><![CDATA[x]]></Name>");
        section.SetName("a]]>b");
        QCOMPARE(LoadXMLText(section.XML()).XML(), section.XML());
        for (const char *const text : {"<a>x&#13;\ny</a>", "<a> <![CDATA[x]]> </a>"})
            QCOMPARE(LoadXMLText(text).XML(), text);
    }

    void longTextsComeBackWhole()
    {
        const QString file = QString("QUJD").repeated(60000), text = "<Chart><Name>%1</Name><Drug><Name>a %1</Name></Drug><Drug><Name><![CDATA[>%1<]]></Name></Drug><!-->%1<--><A>%1</A></Chart>";
        const TXMLDocument document = LoadXMLText(text.arg(file));
        QVERIFY(document.DocumentElement().XML() == text.arg(file));
        QVERIFY(LoadXMLBytes(text.arg(file).toUtf8()).DocumentElement().XML() == text.arg(file));
        QCOMPARE(LoadXMLText("<a>" + QString("QUJD\r\n").repeated(40000) + "</a>").DocumentElement().NodeText(), QString("QUJD\n").repeated(40000));
        const QString message = FailureOf([&] { LoadXMLText("<a>" + QString("QUJD\n").repeated(60000) + "</b>"); });
        QVERIFY2(message.endsWith("\r\nLine: 60001\r\n</b>"), qPrintable(message));
        const QByteArray latin = "<?xml version='1.0' encoding='ISO-8859-1'?><a>\xE5" + QByteArray(300000, 'x') + "</a>";
        QCOMPARE(LoadXMLBytes(latin).DocumentElement().NodeText().at(0), QChar(0xE5));
        QVERIFY(FailureOf([&] { LoadXMLBytes("<a>\xE5" + QByteArray(300000, 'x') + "</a>"); }) != "no failure");
    }

    void encodings_data()
    {
        QTest::addColumn<QByteArray>("written");
        QTest::newRow("UTF-8") << QByteArray("\xC3\xA5\xE2\x82\xAC\xD0\x96");
        QTest::newRow("ISO-8859-1") << QByteArray("\xE5&#8364;&#1046;");
        QTest::newRow("windows-1252") << QByteArray("\xE5\x80&#1046;");
        QTest::newRow("UTF-16") << QByteArray();
    }

    void encodings()
    {
        QFETCH(QByteArray, written);
        const QString text = QString::fromUtf16(u"\u00E5\u20AC\u0416");
        const TXMLTestChart chart = NewChart();
        chart.OwnerDocument().SetEncoding(QTest::currentDataTag());
        chart.SetName(text);
        const QTemporaryDir folder;
        chart.OwnerDocument().SaveToFile(folder.filePath("a.xml"));
        const TXMLDocument loaded = LoadXMLFile(folder.filePath("a.xml"));
        QCOMPARE(loaded.DocumentElement().As<TXMLTestChart>().Name(), text);
        QCOMPARE(loaded.Encoding(), QTest::currentDataTag());
        QVERIFY(chart.OwnerDocument().Bytes().contains(written));
        QCOMPARE(LoadXMLText(chart.OwnerDocument().XML()).DocumentElement().As<TXMLTestChart>().Name(), text);
    }

    void windowsLettersUnderAnotherName()
    {
        for (const char *const encoding : {"=\"iso-8859-1\"", " = 'ISO-8859-1'", "='latin1'"}) {
            const QByteArray text = "<?xml version='1.0' encoding" + QByteArray(encoding) + "?><Dose>5\x96" "10 mg \xE5 \x80</Dose>";
            QCOMPARE(LoadXMLBytes(text).DocumentElement().NodeText(), "5–10 mg å €");
        }
    }

    void refusesWhatIsNoDocument()
    {
        const QString long40(40, 'x');
        const QString message = FailureOf([&] { LoadXMLText("<a>\r\n" + long40 + "yy</b>\r\n</a>"); });
        QVERIFY2(message.endsWith("\r\nLine: 2\r\n" + long40), qPrintable(message));
        QVERIFY(!message.startsWith("\r\n"));
        QVERIFY(FailureOf([] { LoadXMLFile("/no/such/file.xml"); }).endsWith("\r\nLine: 0\r\n"));
        QVERIFY(FailureOf([] { LoadXMLText(""); }) != "no failure");
        QCOMPARE(FailureOf([] { GetXMLRoot<TXMLTestChart>(LoadXMLText("<chart/>"), "Chart"); }), "Interface not supported");
        QVERIFY(GetXMLRoot<TXMLTestChart>(LoadXMLText("<a:Chart/>"), "Chart"));
        QCOMPARE(GetXMLRoot<TXMLTestChart>(TXMLDocument(), "Chart").XML(), "<Chart></Chart>");
    }

    // Texts from outside must neither fetch files nor eat memory or stack.
    void outsideTextsDoNoHarm()
    {
        const QTemporaryDir folder;
        QFile secret(folder.filePath("secret"));
        QVERIFY(secret.open(QIODevice::WriteOnly) && secret.write("secret") == 6);
        secret.close();
        const QString outside = "SYSTEM \"file://" + secret.fileName() + '"';
        QVERIFY(FailureOf([&] { LoadXMLText("<!DOCTYPE Chart [<!ENTITY s " + outside + ">]><Chart>&s;</Chart>"); }).contains("declares entities"));
        const TXMLDocument document = LoadXMLText("<!DOCTYPE Chart " + outside + "><Chart><Name a='&lt;&#229;'>&amp;&quot;&#229;</Name></Chart>");
        QCOMPARE(document.DocumentElement().Child("Name").NodeText() + document.DocumentElement().Child("Name").Attribute("a"), "&\"å<å");

        QString bomb = "<!DOCTYPE a [<!ENTITY x0 \"xxxxxxxxxx\">";
        for (int i = 1; i < 12; ++i)
            bomb += QString("<!ENTITY x%1 \"%2\">").arg(i).arg(QString("&x%1;").arg(i - 1).repeated(10));
        QVERIFY(FailureOf([&] { LoadXMLText(bomb + "]><a>&x11;</a>"); }) != "no failure");

        QVERIFY(FailureOf([] { LoadXMLText("<!DOCTYPE a [<!ATTLIST a b CDATA 'x'>]><a/>"); }).contains("declares entities or attributes"));

        const int deep = 200000;
        const TXMLNode root = LoadXMLText(QString("<a>").repeated(deep) + QString("</a>").repeated(deep)).DocumentElement();
        QCOMPARE(root.CloneNode(true).XML().size(), deep * 7);
    }

    void endlessTags_data()
    {
        QTest::addColumn<QString>("attribute");
        QTest::newRow("plain") << " a%1=''";
        QTest::newRow("blanks") << "\na%1 \t= \"\"";
        QTest::newRow("a tag seems to end") << " a%1='\">'";
    }
    void endlessTags()
    {
        QFETCH(QString, attribute);
        const auto text = [&](int attributes) {
            QString tag = "<?xml version=\"1.0\"?><!-- don't --><a";
            for (int i = 0; i < attributes; ++i)
                tag += attribute.arg(i);
            return tag + "/>";
        };
        QVERIFY(LoadXMLText(text(1000)).DocumentElement());
        QElapsedTimer time;
        time.start();
        const QString endless = text(100000);
        QVERIFY(FailureOf([&] { LoadXMLText(endless); }).contains("too large"));
        for (const auto encoding : {QStringConverter::Utf8, QStringConverter::Utf16, QStringConverter::Utf16BE}) {
            const QByteArray bytes = QStringEncoder(encoding, QStringConverter::Flag::WriteBom)(endless);
            QVERIFY(FailureOf([&] { LoadXMLBytes(bytes); }).contains("too large"));
        }
        QVERIFY(FailureOf([&] { LoadXMLBytes("<?xml version='1.0' encoding='windows-1257'?>" + endless.mid(21).toLatin1()); }).contains("too large"));
        QVERIFY(FailureOf([&] { LoadXMLBytes(endless.toLatin1() + '\xE5'); }) != "no failure");
        QVERIFY2(time.elapsed() < 5000, qPrintable(QString::number(time.elapsed())));       // the reader needs 40 s for one
    }

    void longTextsAndValuesAreNoEndlessTags()
    {
        const QString page = QString("p class=\"x\" title='>' ").repeated(5000);
        QCOMPARE(LoadXMLText("<a>" + page + "</a>").DocumentElement().NodeText(), page);
        QCOMPARE(LoadXMLText("<a><![CDATA[<b>" + page + "</b>]]></a>").DocumentElement().NodeText(), "<b>" + page + "</b>");
        QCOMPARE(LoadXMLText("<a><![CDATA[" + QString("=E5").repeated(5000) + "]]></a>").DocumentElement().NodeText().size(), 15000);
        QCOMPARE(LoadXMLText("<a b='" + QString("x=\"1\" ").repeated(5000) + "'/>").DocumentElement().Attribute("b").size(), 30000);
    }
};

TEST_CLASS(TestXMLTree)
#include "xmltree.moc"
