#include "extcommon/vbscript.h"
#include "core/base/recordset.h"
#include "extcommon/scriptcallback.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestVBScript : public QObject {
    Q_OBJECT

    struct Hub : IZRKServer {
        QString Parse(const QString &text) override { return text + "!"; }
        int Execute(const QString &) override { return 3; }
        bool ZRKConnected() override { return true; }
        Recordset ExecuteQuery(const QString &, const QString &, const QString &) override
        {
            Recordset rows(QList<FieldDef>{{"Name", FieldType::String, 50}, {"Born", FieldType::DateTime}});
            rows.AddRow({"Eva", QVariant::fromValue(DateTime(QDate(1984, 10, 28)))});
            rows.AddRow({"Karl", QVariant()});
            return rows;
        }
    } hub_;

    QString Run(const QString &code)
    {
        TScriptCalback callback(hub_);
        try {
            const QVariant answer = RunVBScript(code, "F", {"5", "b"}, callback);
            return VBIsNull(answer) ? "Null" : VBText(answer);
        } catch (const ScriptError &e) {
            return QString("error %1%2").arg(e.isFinal ? QString("in line %1 ").arg(e.line) : QString(), e.Text());
        }
    }

private slots:
    void computes_data()
    {
        QTest::addColumn<QString>("result");
        const auto row = [](const char *expression, const char *result) { QTest::newRow(expression) << result; };
        row("1 + 2 * 3 - 4 / 8", "6,5");
        row("-2 ^ 2 & \"x\" & 7 \\ 2 & 7 Mod 4", "-4x33");
        row("\"a\" + \"b\"", "ab");
        row("a + 1", "6");
        row("a = 5 And Not (b = \"B\")", "True");
        row("\"10\" > 9", "True");
        row("2000000000 + 2000000000", "4000000000");
        row("Null + 1", "Null");
        row("IsNull(Null) And IsEmpty(nothingYet)", "True");
        row("UCase(Left(\"åsa öberg\", 3)) & Mid(\"abcdef\", 2, 3) & Right(\"xyz\", 1)", "ÅSAbcdz");
        row("Join(Split(\"a;b;c\", \";\"), \"-\") & UBound(Split(\"a b\"))", "a-b-c1");
        row("InStr(\"abcabc\", \"c\") & InStr(4, \"abcabc\", \"c\") & InStrRev(\"abcabc\", \"b\")", "365");
        row("Replace(Trim(\"  a b \"), \" \", \"_\") & StrReverse(\"abc\") & String(3, \"x\")", "a_bcbaxxx");
        row("Round(2.5) & Int(-1.5) & Fix(-1.5) & Abs(-3) & CInt(\"7\")", "2-2-137");
        row("#6/15/2024# + 1", "2024-06-16");
        row("DateDiff(\"d\", DateSerial(2024, 2, 28), DateSerial(2024, 3, 1)) & DateDiff(\"yyyy\", #12/31/2023#, #1/1/2024#)", "21");
        row("DateAdd(\"m\", 1, DateSerial(2024, 1, 31))", "2024-02-29");
        row("Year(#6/15/2024#) & Weekday(#6/15/2024#) & Month(DateSerial(2024, 13, 1))", "202471");
        row("FormatDateTime(CDate(\"2024-06-15\"), 2)", "2024-06-15");
        row("1 / 0", "error Division by zero");
        row("UnknownThing(1)", "error in line 3 Unknown name: 'unknownthing'");
        row("vbUnknownForm", "error in line 3 Unknown name: 'vbunknownform'");
        row("DateSerial(84, 10, 28) & \" \" & DateSerial(\"13\", \"05\", \"12\")", "1984-10-28 2013-05-12");
        row("DatePart(\"ww\", #2021-01-03#, 2, 2) & DatePart(\"ww\", #2024-12-30#, vbMonday, vbFirstFourDays) & DatePart(\"ww\", #2021-01-03#)", "5312");
        row("DatePart(\"w\", #2021-01-03#, 2) & DateDiff(\"ww\", #2021-01-03#, #2021-01-04#, 2) & DateDiff(\"ww\", #2021-01-03#, #2021-01-04#)", "710");
        row("TimeSerial(13, 44, 0) & \" \" & #10:05# & \" \" & TimeValue(\"2024-06-15 08:30\")", "13:44:00 10:05:00 08:30:00");
        row("FormatDateTime(#6/15/2024 8:30#, vbShortDate) & \" \" & FormatDateTime(#6/15/2024 8:30#, vbShortTime)", "2024-06-15 08:30");
        row("Empty + \"00\" + \"7\"", "007");
        row("Join(Split(\"a=b=c\", \"=\", 2), \"|\") & Replace(\"aaa\", \"a\", \"b\", 1, 1) & Replace(\"abc\", \"\", \"x\")", "a|b=cbaaabc");
        row("Chr(128) & Asc(\"€\") & ChrW(257)", "€128ā");
        row("Left(\"abc\", -1)", "error Invalid procedure call: 'left'");
        row("Asc(\"\")", "error Invalid procedure call: 'asc'");
        row("Chr(-1)", "error Invalid procedure call: 'chr'");
        row("ChrW(70000)", "error Invalid procedure call: 'chrw'");
        row("IsNull(Len(UCase(Trim(Null)))) Or Null = 1", "True");
        row("(2 => 2) & (3 =< 2) & VarType(a) & Join(Filter(Array(\"ab\", \"c\", \"Bb\"), \"b\"), \"-\")", "TrueFalse8ab-Bb");
        row("FormatNumber(-0.5, 1, vbFalse, vbTrue) & FormatNumber(1234.5, 2, -2, -2, False)", "(,5)1234,50");
        row("ZRKExecute(\"x\") & sccalback.parse(\"p\")", "3p!");
    }
    void computes()
    {
        QFETCH(QString, result);
        QCOMPARE(Run(QString("' <SCRIPT LANGUAGE=VBScript>\nFunction F(a, b)\n F = %1\nEnd Function").arg(QTest::currentDataTag())), result);
    }

    void runs_data()
    {
        QTest::addColumn<QString>("result");
        const auto row = [](const char *code, const char *result) { QTest::newRow(code) << result; };
        row("If a > 3 Then F = 1 Else F = 2", "1");
        row("If a > 9 Then\nF = 1\nElseIf a = 5 Then\nF = 2 : F = F + 1\nElse\nF = 4\nEnd If", "3");
        row("Select Case a\nCase 1, 2\nF = 1\nCase 4, 5\nF = 2\nCase Else\nF = 3\nEnd Select", "2");
        row("For i = 1 To 10 Step 3\nF = F & i\nIf i = 7 Then Exit For\nNext", "147");
        row("For i = 3 To 1 Step -1\nF = F & i\nNext", "321");
        row("For Each x In Array(\"a\", \"b\")\nF = F & x\nNext", "ab");
        row("Do While i < 3\ni = i + 1\nLoop\nDo\ni = i + 1\nLoop Until i > 5\nF = i", "6");
        row("While Len(F) < 3\nF = F & \"x\"\nWend", "xxx");
        row("Dim c(2), d()\nc(1) = 4\nReDim d(1)\nd(1) = c(1)\nReDim Preserve d(3)\nd(3) = 1\nF = d(1) + d(3) + UBound(d)", "8");
        row("Dim m(2, 3)\nm(1, 2) = 5\nm(2, 1) = 6\nF = m(1, 2) & m(2, 1)", "56");
        row("Dim c(2)\nc(3) = 1", "error Subscript out of range");
        row("Change a, b\nF = a & b", "9b");
        row("Call Change(a, b) ' by reference\nF = a", "9");
        row("F = Factorial(5) & common & vbCrLf & limit", "120g\r\n7");
        row("On Error Resume Next\nF = 1 / 0\nIf Err.Number <> 0 Then F = Err.Description\nErr.Clear", "Division by zero");
        row("Set rows = ExecuteQuery(\"{A}\", \"q\", \"\")\nDo Until rows.EOF\nF = F & rows(\"Name\") & rows.Fields(\"born\").Value & \";\"\nrows.MoveNext\nLoop\nF = F & rows.RecordCount",
            "Eva1984-10-28;Karl;2");
        row("With ExecuteQuery(\"{A}\", \"q\", \"\")\n.MoveNext\nF = .Fields(\"Name\")\nEnd With", "Karl");
        row("F = \"a\" & _\n \"b\" : Exit Function : F = 1", "ab");
        row("F = 1 +", "error in line 2 Cannot read");
        row("On Error Resume Next\nx = 1 / 0\nIf Err <> 0 Then F = Err.Number Else F = 0\nErr.Clear\nIf Err Then F = 1", "11");
        row("On Error Resume Next\nErr.Raise 1001, \"F\", \"own\"\nF = Err & Err.Description", "1001own");
        row("On Error Resume Next\nF = 1\nSet o = CreateObject(\"x\")", "error in line 4 Unknown name: 'createobject'");
        row("For i = 1 To 3\nDim sum\nsum = sum + i\nNext\nF = sum", "6");
        row("One(a)\nF = a\nOne a\nF = F & a", "59");
        row("Const p = 1, q = 2\nReDim x(p), y(q)\nDim z(1)\nz(0) = 7\nErase z\nF = UBound(x) & UBound(y) & UBound(z) & z(0)", "121");
        row("Set rows = ExecuteQuery(\"{A}\", \"q\", \"\")\nx = rows(0)\nrows.MoveNext\nFor Each one In rows.Fields\nF = F & one.Name & Trim(one)\nNext\n"
            "F = F & x & rows.BOF & rows.Fields.Count & rows.Fields.Item(0) & IsNull(rows(1))\nrows.Close", "NameKarlBornEvaFalse2KarlTrue");
        row("On Error Resume Next\nSet rows = ExecuteQuery(\"{A}\", \"q\", \"\")\nDo Until rows.EOF\nLoop", "error in line 4 Time is up");
        row("Recurse", "error Out of stack space");
    }
    void runs()
    {
        QFETCH(QString, result);
        const QScopedValueRollback soon(ScriptClock::limit, result.endsWith("Time is up") ? 100 : ScriptClock::limit);
        QCOMPARE(Run(QString("Function F(a, b)\n%1\nEnd Function\n<!--\nSub One(x)\n x = 9\nEnd Sub\n-->\n"
                             "Sub Change(x, ByVal y)\n x = 9 : y = 9\nEnd Sub\n"
                             "Function Factorial(n)\n If n < 2 Then\n Factorial = 1\n Else\n Factorial = n * Factorial(n - 1)\n End If\nEnd Function\n"
                             "Sub Recurse()\n Recurse\nEnd Sub\n"
                             "Private Const limit = 7\nDim common\ncommon = \"g\"").arg(QTest::currentDataTag())), result);
    }

    void asksTheUser()
    {
        Answers answers{mrNo};
        QCOMPARE(Run("Function F(a, b)\nF = MsgBox(\"Sure?\", vbYesNo + vbQuestion, \"Lab\") = vbNo\nMsgBox \"Done\"\nEnd Function"), "True");
        QCOMPARE(answers.texts, (QStringList{"Sure?", "Done"}));
    }
};

TEST_CLASS(TestVBScript)
#include "vbscript.moc"
