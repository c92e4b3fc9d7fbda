#include "framework/macrocommand.h"
#include "tests/support/run/run.h"

namespace {
const QString awkward = "5 # a;b:c|d\r\n¤20 ¤A4 ¤ end¤";
}

class TestCommands : public QObject {
    Q_OBJECT

private slots:
    void valuesTravelUnchanged()
    {
        QCOMPARE(EncodeCommandText("a b#;:|\n\r¤"), "a¤20b¤23¤3B¤3A¤7C¤10¤13¤A4");
        QCOMPARE(DecodeCommandText("5¤ and ¤2 and ¤ZZ"), "5¤ and ¤2 and ¤ZZ");

        TZVOpenModuleCommand command(miDiagnose, mcNew);
        command.param.params.Add("Text", awkward);
        command.param.params.AddRaw(awkward);
        TZVMacroListCommand macro;
        macro.Add(command.GetText());
        macro.Add("miLab;mcOverView;-1:");
        const TZVMacroListCommand read(macro.GetText());
        QCOMPARE(read.Count(), 2);
        const TZVOpenModuleCommand again(read.GetStep(0));
        QCOMPARE(again.param.params.GetValue("text"), awkward);
        QCOMPARE(again.param.params.GetItemValue(1), awkward);
        QCOMPARE(again.param.params.GetItemValuePart(1), "");
    }

    void parametersByNameAndPlace()
    {
        TZVParamList list;
        list.AddRaw("graph");
        list.Add("DataRowId", "7");
        list.Add("DATAROWID", "8");
        QCOMPARE(list.GetText(), "graph:DataRowId|7");
        list.SetValue("DataRowID", "9");
        list.SetValue("Empty", "");
        QCOMPARE(list.GetText(), "graph:DataRowId|9:Empty|");
        QCOMPARE(list.GetValue("graph"), "");
        QCOMPARE(list.GetItemName(1) + list.GetItemValuePart(1), "DataRowId9");
        QCOMPARE(list.GetItemValue(3) + list.GetItemValue(-1) + list.GetValue("none"), "");
    }

    void paramTexts_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<int>("state");
        QTest::addColumn<int>("row");
        QTest::addColumn<QString>("params");
        QTest::addColumn<QString>("changed");       // what is written once something was changed and nothing more

        QTest::newRow("empty") << "" << 0 << -1 << "" << "-1:new";
        QTest::newRow("new") << "vsNew:-1:" << 4 << -1 << "" << "vsNew:-1:new";
        QTest::newRow("no state is a state") << "vsNone:12:a:b" << 0 << 12 << "a:b" << "vsNone:12:a:b:new";
        QTest::newRow("any case") << "vsedit:12:" << 3 << 12 << "" << "vsEdit:12:new";
        QTest::newRow("last colon missing") << "-1" << 0 << -1 << "" << "-1:new";
        QTest::newRow("word") << "Inbox" << 0 << -1 << "Inbox" << "-1:Inbox:new";
        QTest::newRow("option key") << "1" << 0 << 1 << "" << "1:new";
        QTest::newRow("address") << "https://clinic.example/a?b=1#c" << 0 << -1 << "https://clinic.example/a?b=1#c"
                                 << "-1:https://clinic.example/a?b=1#c:new";
        QTest::newRow("personal number") << "191212121212" << 0 << -1 << "191212121212" << "-1:191212121212:new";
        QTest::newRow("empty fields") << "-1::a::" << 0 << -1 << ":a::" << "-1::a:::new";
    }
    void paramTexts()
    {
        QFETCH(QString, text);
        TZVModuleParamCommand command(text);
        QTEST(int(command.GetViewState()), "state");
        QTEST(command.GetDataRowID().value, "row");
        QTEST(command.GetParamText(), "params");
        QCOMPARE(command.GetText(), text.isEmpty() ? "-1:" : text);
        command.params.AddRaw("new");
        QTEST(command.GetText(), "changed");
    }

    void exchangeDocument()
    {
        const auto document = NewZRKModuleDataExchange();
        document.SetType("Request");
        const QString note = QString(awkward).remove('\r');      // XML knows one kind of line break
        document.Message().SetText(note);
        TZVModuleParamCmdExchange command;
        command.SetViewState(vsNew);
        command.SetExchangeXML(document);
        command.params.Add("EditType", "ePlannerItem");
        const QString text = TZVOpenModuleCommand(TZVOpenModuleCommand(miPlanner, mcNew, command).GetText()).param.GetText();
        QCOMPARE(TZVModuleParamCommand(text).params.GetValue("ExcXMLStr"), document.OwnerDocument().XML());
        const TZVModuleParamCmdExchange read(text);
        QCOMPARE(read.GetExchangeDocument().Message().Text(), note);
        QCOMPARE(read.GetParamText(), "EditType|ePlannerItem");
        QCOMPARE(read.GetText(), text);
        QVERIFY(!TZVModuleParamCmdExchange("vsNew:-1:").GetExchangeDocument());
        QVERIFY_THROWS_EXCEPTION(std::exception, TZVModuleParamCmdExchange("-1:ExcXMLStr|<a").GetExchangeDocument());
    }

    void menuCommands()
    {
        TZVOpenModuleCommandList list;
        auto &first = list.GetItem(AddModuleMenuCommand(list, "New", mcNew));
        auto &second = list.GetItem(AddModuleMenuCommand(list, "Graph", mcOverView));
        first.command.SetModuleID(miPrescription);
        second.command.SetModuleID(miPrescription);
        second.command.param.SetParamText("graph");
        QCOMPARE(list.GetItem(0).command.GetText(), "miPrescription;mcNew;vsNew:-1:");
        QCOMPARE(list.GetItem(1).command.GetText(), "miPrescription;mcOverView;-1:graph");
        QCOMPARE(TZVOpenModuleCommand("miNobody;mcNew;-1:").GetText(), "");
    }

    void steps_data()
    {
        QTest::addColumn<QString>("text");
        for (const char *text : {
                 "",
                 "miDiagnose;mcNew;vsNew:-1:",
                 "Close#miLab;mcEdit;vsEdit:12:Text|a¤23b",
                 "Journal:5:77#NoMacro#miLab;mcOverView;-1:",
                 "Journal:-1:77#",
                 "Journal:0:0#NoMacro#",
                 "Journal:-100:77#WorkFor:100012:46017.5:Show#NoPopUp#miWarning;mcOverView;",
                 "Journal:5:77#WorkFor:-1:46017:Silent#NoMacro#",
                 "Journal:5:CoNr19121212-1212#NoMacro#",
                 "Close#Journal:5:77#MacroName=a¤23#MacroID={1}#MacroStartIndex=2#miLab;mcOverView;-1:#Halt#miLab;mcNew;vsNew:-1:",
             })
            QTest::newRow(text) << text;
    }
    void steps()
    {
        QFETCH(QString, text);
        QCOMPARE(TZVMacroCommand(text).GetText(), text);
    }

    void journalCommand()
    {
        TZVOpenJournalCommand command;
        command.SetPartyID(CaseBookID(5));
        QCOMPARE(command.GetText(), "");                // no patient: it opens nothing
        command.SetCodeNumber("19 #1");
        QCOMPARE(command.GetText(), "Journal:5:CoNr19¤20¤231#NoMacro#");
        QCOMPARE(TZVMacroCommand(command.GetText()).journal.GetCodeNumber(), "19 #1");
        command.SetCaseBookID(PatientID(77));
        command.SetShowPopUps(false);
        command.SetRunMacro(true);
        command.workFor.SetUserID(UserDataID(100012));
        QCOMPARE(command.GetText(), "Journal:5:77#WorkFor:100012:0:Silent#NoPopUp#");
    }

    void unreadablePatientOpensNobody()
    {
        for (const char *text : {"Journal:5:77x#", "Journal:5:#", "Journal:5#", "Journal:5:99999999999#"})
            QCOMPARE(TZVMacroCommand(text).journal.GetPatientID().value, -1);
        QCOMPARE(TZVMacroCommand("Journal:5:77#WorkFor:1:46017,25:Show#").journal.workFor.GetDate().ToQTime(), QTime(6, 0));
    }

    void macroOfSeveralSteps()
    {
        TZVMacroListCommand macro;
        macro.Add("miLab;mcOverView;-1:");
        macro.Add("SplitH");
        macro.Add("miLab;mcNew;vsNew:-1:");
        QCOMPARE(macro.GetText(), "MkMacro#miLab;mcOverView;-1:#SplitH#miLab;mcNew;vsNew:-1:");
        macro.SetHaltBetweenSteps(true);
        macro.SetJournalTypeID(CaseBookID(5));
        macro.SetPatientID(PatientID(77));
        const TZVMacroListCommand read(macro.GetText());
        QCOMPARE(read.Count(), 3);
        QVERIFY(read.GetHaltBetweenSteps());
        QCOMPARE(read.journal.GetPatientID(), PatientID(77));
        QCOMPARE(read.GetText(), macro.GetText());
    }
};

TEST_CLASS(TestCommands)
#include "commands.moc"
