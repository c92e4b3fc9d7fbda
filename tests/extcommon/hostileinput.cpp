#include "controls/richtext/richdocument.h"
#include "core/session/settings.h"
#include "extcommon/vbreader.h"
#include "formats/messages/messagetext.h"
#include "formats/xml/xmlnode.h"
#include "tests/support/run/run.h"

// What every reader of outside input is given here once ended or froze the program. The runner is the one program that has them all.
namespace {
using Reading = std::function<void()>;

QString Times(const char *text, int count) { return QString(text).repeated(count); }
Reading Xml(const QString &text) { return [=] { LoadXMLBytes(text.toUtf8()); }; }
Reading Script(const QString &text) { return [=] { ReadVBScript(text); }; }

template<class... Values> QByteArray Bytes(const Values &...values)
{
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(QDataStream::Qt_6_0);
    (out << ... << values);
    return bytes;
}

// The parts of a rich-text stream
const QByteArray noStyles = Bytes(0, 0), end = Bytes(quint8(0));
QByteArray Text(int style = 0, int para = 0) { return Bytes(quint8(1), para, quint8(2), style, 0, QString(), Times("Hosta sedan två veckor. ", 5)); }
QByteArray Table(int rows, int columns, double padding = 2) { return Bytes(quint8(4), rows, columns, 0.0, QColor(), padding, 0.0, 0); }
QByteArray Cell(int rows = 1) { return Bytes(rows, 1, QColor(), 0); }
QByteArray ParaStyle(int left, int tabs) { return Bytes(0, 1, 40, QString(), left, 0, 0, 0, 0, 1, tabs, QColor(), QColor(), 1, 15); }
QByteArray TextStyle(double size)
{
    return Bytes(1, 40, QString(), QString(), size, false, false, false, false, 0, QColor(), QColor(), QColor(), false, 0);
}
QByteArray Nested(int depth) { return (Table(1, 1) + Cell()).repeated(depth) + Text() + end.repeated(depth); }

Reading Rich(const QByteArray &stylesAndItems)
{
    return [=] {
        RichDocument document;
        document.Load("ZRV1" + stylesAndItems + end);
        document.SizeFor(600);
    };
}
}

class TestHostileInput : public QObject {
    Q_OBJECT

private slots:
    void itGetsAClearError_data()
    {
        QTest::addColumn<Reading>("reading");
        QTest::addColumn<QString>("error");         // none: it is read
        const auto row = [](const char *name, const Reading &reading, const char *error) { QTest::newRow(name) << reading << error; };

        const QString entity = "<!ENTITY e '" + Times("x", 4000) + "'>";
        row("entity used often", Xml("<!DOCTYPE a [" + entity + "]><a>" + Times("&e;", 200000) + "</a>"), "declares entities");
        row("entity used in the type", Xml("<!DOCTYPE a [" + entity + "<!ATTLIST a b CDATA '" + Times("&e;", 200000) + "'>]><a/>"), "expansion limit");
        row("outside entity", Xml("<!DOCTYPE a SYSTEM 'a.dtd'><a>Sm&aring;l</a>"), "'aring' is not known");
        row("outside entity in an attribute", Xml("<!DOCTYPE a SYSTEM 'a.dtd'><a b='Sm&aring;l'/>"), "'aring' is not known");

        row("many credentials", [] { WithoutCredentials(Times("<AuthentTicket>x</AuthentTicket>", 50000)); }, "");

        row("sound table", Rich(noStyles + Table(1, 1) + Cell() + Text() + end), "");
        row("sound paragraph", Rich(ParaStyle(40, 0) + Text(0, 40)), "");
        row("sound font", Rich(TextStyle(14) + Text(40)), "");
        row("table without its cells", Rich(noStyles + Table(100000, 1000)), "damaged");
        row("table of a million cells", Rich(noStyles + Table(1000, 1000) + QByteArray(4000000, 0)), "damaged");
        row("padding", Rich(noStyles + Table(1, 1, 1e9) + Cell() + Text() + end), "damaged");
        row("cell beyond its table", Rich(noStyles + Table(1, 1) + Cell(INT_MAX) + Text() + end), "damaged");
        row("five tables in each other", Rich(noStyles + Nested(5)), "");
        row("sixteen tables in each other", Rich(noStyles + Nested(16)), "nested too deeply");
        row("margin", Rich(ParaStyle(INT_MAX, 0) + Text(0, 40)), "damaged");
        row("tab stops", Rich(ParaStyle(0, INT_MAX) + Text(0, 40)), "damaged");
        row("font size", Rich(TextStyle(qQNaN()) + Text(40)), "damaged");

        row("settings", [] { TRegItem::LoadXML((Times("<item name='a' type='4'>", 200000) + Times("</item>", 200000)).toUtf8())->CloneItem(); }, "damaged");

        for (const char *cut : {"On Error", "On Error Resume", "On Error GoTo", "Exit", "Sub A(", "x = (", "If x Then"})
            row(cut, Script(cut), "Cannot read");
        row("brackets", Script("x = " + Times("(", 3000) + "1" + Times(")", 3000)), "nested too deeply");
        row("calls", Script("x = " + Times("F(", 3000) + "1" + Times(")", 3000)), "nested too deeply");
        row("signs", Script("x = " + Times("Not ", 20000) + Times("-", 20000) + "1"), "nested too deeply");
        row("powers", Script("x = 1" + Times("^1", 20000)), "nested too deeply");
        row("members", Script("x = a" + Times(".b", 20000)), "nested too deeply");
        row("blocks", Script(Times("Do\n", 20000) + Times("Loop\n", 20000)), "nested too deeply");
        row("long sum", Script("x = 1" + Times("+1", 10000)), "");
    }

    void itGetsAClearError()
    {
        QFETCH(Reading, reading);
        QFETCH(QString, error);
        const std::clock_t start = std::clock();
        QString told;
        try {
            reading();
        } catch (const std::exception &e) {
            told = QString::fromUtf8(e.what());
        }
        QVERIFY2(error.isEmpty() ? told.isEmpty() : told.contains(error), qPrintable(told));
        QVERIFY(std::clock() - start < 5 * CLOCKS_PER_SEC);
    }

    void aTextThatLooksLikeThePlaceOfAnAttachmentStaysAText()
    {
        const QString file = Times("QUJD", 60000);
        for (const QString number : {"0", "99999999"})
            for (const QString mark : {"&#xFDD0;", "&#x00fdd0;", "&#64976;"}) {
                const TXMLNode root = LoadXMLText("<a><File>" + file + "</File><Name>" + mark + number + mark + "</Name></a>").DocumentElement();
                QCOMPARE(root.Child("Name").NodeText().left(20), QChar(0xFDD0) + number + QChar(0xFDD0));
                QVERIFY(root.Child("File").NodeText() == file);
            }
    }
};

TEST_CLASS(TestHostileInput)
#include "hostileinput.moc"
