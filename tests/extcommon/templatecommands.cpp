#include "core/base/ansi.h"
#include "core/base/error.h"
#include "core/base/files.h"
#include "core/base/tags.h"
#include "extcommon/scriptcontrol.h"
#include "extcommon/scripterror.h"
#include "extcommon/virtualfunction.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
struct FakeHub : IZRKServer {
    bool connected = true;
    QStringList commands;

    QString Parse(const QString &text) override { return QString(text).replace("<#P_NAME>", GuardValue("Holm, Per (x|y)")); }
    int Execute(const QString &command) override { return commands << command, 0; }
    bool ZRKConnected() override { return connected; }
    Recordset ExecuteQuery(const QString &, const QString &query, const QString &parameters) override
    {
        Recordset rows(QList<FieldDef>{{"Name", FieldType::String, 50}, {"Number", FieldType::Integer}});
        if (parameters == "Name=Provsson") {
            rows.AddRow({"Provsson, Eva", 7});
            rows.AddRow({query, 8});
        }
        return rows;
    }
};
}

class TestTemplateCommands : public QObject {
    Q_OBJECT

    QHash<QString, QString> variables_;

    static ZRKInsCom::TXMLFUNCTIONSType Functions()
    {
        return LoadXMLText(R"(<FUNCTIONS>
            <FUNCTION><NAME>Number</NAME><EXPRESSION>M1 + "-" + M2</EXPRESSION><REGULAREXPRESSION>^(\d{8})(T\d{3})$</REGULAREXPRESSION></FUNCTION>
            <FUNCTION><NAME>Has</NAME><EXPRESSION>"@What@:" + M0</EXPRESSION><REGULAREXPRESSION>@What@</REGULAREXPRESSION>
                <ARGUMENTS><ARGUMENT Name="Text" Datatype="string"/><ARGUMENT Name="What" Datatype="string"/></ARGUMENTS></FUNCTION>
            <FUNCTION><NAME>Whole</NAME><EXPRESSION>@n@ + 1</EXPRESSION><REGULAREXPRESSION>.*</REGULAREXPRESSION>
                <ARGUMENTS><ARGUMENT Name="n" Datatype="integer"/></ARGUMENTS></FUNCTION>
            </FUNCTIONS>)").DocumentElement().As<ZRKInsCom::TXMLFUNCTIONSType>();
    }
    QString Run(QString text, FakeHub &hub, bool mini = false)
    {
        const TemplateContext context{Functions(), hub, mini, variables_};
        return RunPrograms(text, context) ? PlainValue(text) : "stopped";
    }

private slots:
    void init() { variables_.clear(); }

    void runs_data()
    {
        QTest::addColumn<QString>("output");
        QTest::addColumn<QStringList>("boxes");
        const auto row = [](const char *text, const char *output, const QStringList &boxes = {}) { QTest::newRow(text) << output << boxes; };
        row("no program", "no program");
        row("a{*comment*}b/*ZRK_ALERT(x)*/c", "abc", {"x"});
        row("/*IF()ZRK_COMPARE(K|M)ELSEIF()ZRK_ALERT(Kvinna)ENDIF()ZRK_ALERT(Klart)*/", "", {"Kvinna", "Klart"});
        row("/*IF()ZRK_COMPARE(M|M)ELSEIF()ZRK_ALERT(Kvinna)ENDIF()ZRK_ALERT(Klart)*/", "", {"Klart"});
        row("/*IF()ZRK_QUERY(Skip?)ELSEIF()ZRK_ALERT(Sent)ENDIF()*/", "", {"Skip?", "Sent"});
        row("/*IF()ZRK_EXECMINIMODULE()ELSEIF()ZRK_ALERT(Started)ENDIF()*/", "", {"Started"});
        row("/*IF()ELSEIF()ZRK_ALERT(x)*/", "");
        row("/*ZRK_ALERT(a)ENDIF()ZRK_ALERT(b)ELSEIF()ZRK_ALERT(c)*/", "", {"a", "b", "c"});
        row("/*ZRK_DIM_VARIABLE(n)\n  ZRK_SET_VARIABLE(N|7)\r\n ZRK_ADDINTEGERTO_VARIABLE(n|5)ZRK_GET_VARIABLE(n)*/", "12");
        row("/*ZRK_DIM_VARIABLE(n)ZRK_ADDINTEGERTO_VARIABLE(n|5)ZRK_ADDTO_VARIABLE(n|x)ZRK_GET_VARIABLE(n)*/", " x");
        row("/*ZRK_DIM_VARIABLE(n)ZRK_SET_VARIABLE(n|)ZRK_ALERT(n is ZRK_GET_VARIABLE(n))*/", "", {"n is ZRK_GET_VARIABLE(n)"});
        row("/*Nr ZRK_HTTPENCODE(n) after*/", "[FUNCTION MISSING] after");
        row("/*ZRK_NOTHING()*/ /*ZRK_ALERT(x*/", "[FUNCTION MISSING] ZRK_ALERT(x");
        row("/*ZRK_ALERT(x)*/ /*ZRK_EXIT()ZRK_ALERT(y)*/", "stopped", {"x"});
        row("/*ZRK_HTTPENCODE(Åsa Öberg)*/", "%c5sa+%d6berg");
        row("/*ZRK_HTTPENCODE(Jānis)*/", "Janis");
        row("/*ZRK_HTTPENCODE(Озолс)*/", "Err:_HTTPENCODE");
        row("/*ZRK_STRINGREPLACE(a/b/c|/|, )*/", "a, b, c");
        row("/*ZRK_AND(ZRK_HTTPENCODE(a)|ZRK_STRINGREPLACE(b))*/ /*ZRK_OR(ZRK_COMPARE(a|b)|ZRK_HTTPENCODE(c))*/ /*ZRK_NOT(ZRK_COMPARE(a|b))*/", "ab c ");
        row("/*Number(20130512T011)*/, /*number(R000517)*/, /*ZRK_ALERT(Number(R000517))*/", "20130512-T011, , ", {"Number(R000517)"});
        row("/*Whole(41)*/ /*Whole(x)*/", "42 ", {"Vrong data type in access of function:Whole; x : integer"});
        row("/*ZRK_REPORTQUERY({A}|Patients||Name=Provsson|none)*/ /*ZRK_REPORTQUERY({A}|Patients|Number|Name=x|none)*/", "Provsson, Eva none");
        row("/*ZRK_REPORTQUERY_ADDTOVARIABLE({A}|Patients|Name,Number|Name=Provsson)ZRK_GET_VARIABLE(number)*/", "7");
    }
    void runs()
    {
        QFETCH(QString, output);
        QFETCH(QStringList, boxes);
        Answers answers;
        FakeHub hub;
        QCOMPARE(Run(QTest::currentDataTag(), hub), output);
        QCOMPARE(answers.texts, boxes);
    }

    void valuesAreNoProgram_data()
    {
        QTest::addColumn<QString>("output");
        const auto row = [](const char *text, const char *output) { QTest::newRow(text) << output; };
        row("@", "x*/ /*ZRK_ALERT(a)*/ (b|c) \"'.\\1");
        row("/*ZRK_STRINGREPLACE(@|.|\\1)*/", "x*/ /*ZRK_ALERT(a)*/ (b|c) \"'\\1\\1");
        row("/*ZRK_DIM_VARIABLE(n)ZRK_SET_VARIABLE(n|@)ZRK_STRINGREPLACE(ZRK_GET_VARIABLE(n)|x|y)*/", "y*/ /*ZRK_ALERT(a)*/ (b|c) \"'.\\1");
        row("/*Has(@|@)*/", "x*/ /*ZRK_ALERT(a)*/ (b|c) \"'.\\1:x*/ /*ZRK_ALERT(a)*/ (b|c) \"'.\\1");
    }
    void valuesAreNoProgram()
    {
        QFETCH(QString, output);
        Answers answers;
        FakeHub hub;
        const QString value = "x*/ /*ZRK_ALERT(a)*/ (b|c) \"'.\\1";
        QCOMPARE(Run(QString(QTest::currentDataTag()).replace('@', GuardValue(value)), hub), output);
        QVERIFY(answers.texts.isEmpty());
    }

    void callsWithoutEndAreRefused()
    {
        FakeHub hub;
        QVERIFY_THROWS_EXCEPTION(Error, Run("/*" + QString("ZRK_NOT(").repeated(20000) + QString(")").repeated(20000) + "*/", hub));
    }

    void repeats()
    {
        FakeHub hub;
        QCOMPARE(Run("/*ZRK_DIM_VARIABLE(n)ZRK_SET_VARIABLE(n|0)ZRK_REPEAT(ZRK_ADDINTEGERTO_VARIABLE(n|1))*/", hub), "");
        QCOMPARE(variables_["n"], "1001");
        QCOMPARE(Run("/*ZRK_SET_VARIABLE(n|0)ZRK_REPEAT(ZRK_NOT(ZRK_COMPARE(a|a))|ZRK_ADDINTEGERTO_VARIABLE(n|1))*/", hub), "");
        QCOMPARE(variables_["n"], "1");
    }

    void runsScripts_data()
    {
        QTest::addColumn<QString>("output");
        const auto row = [](const char *code, const char *output) { QTest::newRow(code) << output; };
        row("Function f(a, b)\nSucceeded\nf = Array(Parse(\"<#P_NAME>\"), a, b, 3)\nEnd Function", "Holm, Per (x|y)|1|2|3");
        row("Function f(a, b)\nSCCalback.Succeeded\nf = 1 / 0\nEnd Function", "F(1|2)");
        row("function F(a, b) { SCCalback.Succeeded(); return [SCCalback.Parse('<#P_NAME>'), a, b, 3]; }", "Holm, Per (x|y)|1|2|3");
        row("function F(a) { sccalback.succeeded(); return a; }", "F(1|2)");
        row("function F(a) { SCCalback.SUCCEEDED(); return a; }", "1");
        row("function F(a) { Succeeded(); return a; }", "1");
        row("function F(a) { Succeeded(); Failed(); return a; }", "F(1|2)");
        row("function F(a) { return a; }", "F(1|2)");
        row("function F(a) { Succeeded(); throw 'x'; }", "F(1|2)");
        row("function F(a) { Succeeded(); var r = ExecuteQuery('{A}', 'Patients', 'Name=Provsson'), t = r.RecordCount;"
            " for (r.MoveFirst(); !r.EOF; r.MoveNext()) t += r.Fields('name').value; return t; }", "2Provsson, EvaPatients");
        row("function F(a) { Succeeded(); var r = ExecuteQuery('{A}', 'Patients', 'Name=Provsson');"
            " var t = [r('Name') + '!', r.Fields(1).Value + 1, r.Fields.Count, r.Fields.Item(0).Name, r.BOF]; r.Close(); return t; }",
            "Provsson, Eva!|8|2|Name|false");
        row("function F(a) { Succeeded(); return ExecuteQuery('{A}', 'Patients', 'Name=Provsson').Fields('Nmae').Value; }", "F(1|2)");
        row("function F(a) { Succeeded(); for (;;) try { while (true); } catch (e) {} }", "F(1|2)");
    }
    void runsScripts()
    {
        QFETCH(QString, output);
        FakeHub hub;
        const QString script = QTest::currentDataTag();
        const QScopedValueRollback soon(ScriptClock::limit, script.contains("for (;;)") ? 100 : ScriptClock::limit);
        const QString code = (script.startsWith("Function") ? "' <SCRIPT LANGUAGE=VBScript>\n" : "// <SCRIPT LANGUAGE=JScript>\n") + script;
        const auto functions = LoadXMLText("<FUNCTIONS><FUNCTION><NAME>f</NAME><SC_CODE>" + code.toHtmlEscaped() + "</SC_CODE></FUNCTION></FUNCTIONS>")
                                   .DocumentElement().As<ZRKInsCom::TXMLFUNCTIONSType>();
        QString text = "/*ZRK_ALERT(F(1|2))*/";
        Answers answers;
        QVERIFY(RunPrograms(text, {functions, hub, false, variables_}));
        QCOMPARE(answers.texts, QStringList{output});
    }

    void theLogTellsLineAndNameButNoValue()
    {
        const std::pair<const char *, const char *> scripts[] = {
            {"' <SCRIPT LANGUAGE=VBScript>\nFunction F(a)\nF = CInt(a)\nEnd Function", "Line=3\nReason=Type mismatch 13: 'cint'"},
            {"// <SCRIPT LANGUAGE=JScript>\nfunction F(a) {\n\nreturn ExecuteQuery(a, a, a).Sort;\n}", "Line=4\nReason=Unknown name: 'Sort'"}};
        for (const auto &[code, told] : scripts) {
            FakeHub hub;
            TZVScriptControl script(hub);
            script.SetCode(code);
            QStringList results;
            QVERIFY(!script.Run("F", {"Holm"}, results));
            QFile log(GetUserDataFolder() + "Log/ERR_ERR.log");
            QVERIFY(log.open(QIODevice::ReadOnly));
            const QByteArray text = log.readAll().replace('\r', "");
            QVERIFY2(text.contains(told) && !text.contains("Holm"), text);
        }
    }
};

TEST_CLASS(TestTemplateCommands)
#include "templatecommands.moc"
