#include "core/session/party.h"
#include "framework/macrostore.h"
#include "shell/definedmacros.h"
#include "shell/window/macros.h"
#include "shell/window/statusbar.h"
#include "tests/shell/note.h"
#include "tests/support/run/run.h"

class TestMacros : public QObject {
    Q_OBJECT

private:
    static void Create(MainWindow &client, const char *action, const QString &name, const char *button)
    {
        AnswerDialog([=](QWidget &dialog) {
            Type(dialog, "edtMacroName", name);
            Trigger(dialog, button);
            if (dialog.isVisible())
                Trigger(dialog, "btnCancel");
        });
        Trigger(client.window, action);
    }
    static QStringList Choose(MainWindow &client, const QString &name)
    {
        QStringList offered;
        AnswerDialog([&](QWidget &dialog) {
            auto *const list = dialog.findChild<QListWidget *>("lstMacroList");
            for (int i = 0; i < list->count(); ++i)
                offered << list->item(i)->text();
            list->setCurrentItem(list->findItems(name, Qt::MatchExactly).value(0));
            if (!Trigger(dialog, "btnOK"))
                Trigger(dialog, "btnCancel");
        });
        Trigger(client.window, "act01Macro");
        return offered;
    }

private slots:
    void initTestCase() { RegisterModuleDataClass<NoteModule>(); }

    void bringsBackWhatWasOpen()
    {
        MainWindow client;
        const auto open = [&](int pages) {
            for (int i = 0; i < pages; ++i)
                client.Open(QString("Journal:7:4711#miDiagnose;mcOverView;-1:%1").arg(i));
            QTRY_COMPARE(client->GetActiveContainer()->PageCount(), pages);
        };
        open(2);
        Create(client, "act03MakeRunList", "Rond = A#1", "btnOK");
        Answers answers;
        Create(client, "act03MakeRunList", "ROND = a#1", "btnOK");
        QCOMPARE(answers.texts, QStringList{"The macro name already exists"});
        client->GetActiveContainer()->CloseAllPages();

        // It opens in the casebook that is shown, and is offered in those of its type only.
        client.Open("Journal:7:516#");
        QCOMPARE(Choose(client, "Rond = A#1"), QStringList({"Rond = A#1", "Patienten"}));
        QCOMPARE(client->GetActiveContainer()->GetMacroName(), "Rond = A#1");
        QCOMPARE(client->statusPanels->GetText(TZVStatusBarPlugin::Macro), "Macro running: Rond = A#1");
        QTRY_COMPARE(client->GetActiveContainer()->PageCount(), 2);
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetPatient().patientID, PatientID(516));
        client.Open("Journal:10:516#");
        QCOMPARE(Choose(client, ""), QStringList("Anteckningar"));
        client->SwitchToContainer(0);
        QCOMPARE(Choose(client, ""), QStringList("Min dag"));
    }

    void startMacros()
    {
        MainWindow client;
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(!Trigger(dialog, "chkSetStartup"));         // ticked, and it stays so
            Type(dialog, "edtMacroName", "Start");
            AnswerDialog([](QWidget &editor) {
                QVERIFY(editor.findChild<QCheckBox *>("chkSetStartup")->isChecked());
                QVERIFY(Trigger(editor, "btnOK"));
            });
            Trigger(dialog, "btnAdvanced");
        });
        QVERIFY(Trigger(client.window, "act03UseDefaultRunList"));
        const TMactoListCommand store;
        const QString id = store.GetDefaultMacro(true, UnitID(3));
        QCOMPARE(store.FindMacroByName(true, ckMyWork, id), "Start");
    }

    void commandsForModules()
    {
        MainWindow client;
        TZVURLMacroCommand page;
        page.URL = "http://x/#1";
        QCOMPARE(page.GetCommandText(), "miWebBrowser;mcOverView;-1:pa|-k:url|http¤3A//x/¤231");
        page.HideURLPath = false;
        page.Caption = "Prov";
        QCOMPARE(TZVMacroCommand(page.GetCommandText()).module.param.params.GetValue("ca"), "Prov");

        TZVViewPatientInfoMacroCommand view;
        QCOMPARE(view.GetCommandText(), "");
        view.patientID = PatientID(4711);
        QVERIFY(view.GetCommandText().startsWith("Journal:-100:4711#"));
        for (const char *const command : {"Journal:9:4711#", "Journal:7:4711#", "Journal:7:516#"})
            client.Open(command);
        QVERIFY(view.GetCommandText().startsWith("Journal:9:4711#"));
        client->SwitchToContainer(2);
        QVERIFY(view.GetCommandText().startsWith("Journal:7:4711#"));
        QVERIFY(view.GetCommandText().endsWith("#miPatAttribContainer;mcOverView;-1:"));

        TZVEditPatientInfoMacroCommand edit;
        edit.SetModuleID(miDiagnose);
        QCOMPARE(edit.GetCommandText(), "miPatAttribContainer;mcEdit;vsEdit:-1:ModuleID|miDiagnose");
        TZVRunReportMacroCommand report;
        report.SetDllID(QUuid("{91e21717-56a3-4135-8498-ed7f69027940}"));
        QCOMPARE(report.GetCommandText(), "miReport;mcEdit;vsEdit:-1:DllID|{91E21717-56A3-4135-8498-ED7F69027940}");
        report.SetRunParam(3);
        report.SetButtonState("A");
        QVERIFY(report.GetCommandText().endsWith(":RunParam|3:BtnState|A"));
    }
};

TEST_CLASS(TestMacros)
#include "macros.moc"
