#include "core/base/error.h"
#include "core/base/tags.h"
#include "core/session/party.h"
#include "shell/link/externalcommand.h"
#include "shell/patients/registerpatient.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class TestExternalCommands : public QObject {
    Q_OBJECT

private slots:
    void reads_data()
    {
        QTest::addColumn<QString>("steps");
        const auto row = [](const QString &command, const char *steps) { QTest::newRow(qPrintable(command)) << steps; };
        row("[JOURNAL;7;I;4711;N]", "Journal:7:4711#NoPopUp#NoMacro#");
        row("[JOURNAL;Barn;P;20130512T011;Y]", "Journal:9:CoNr20130512T011#NoMacro#");
        row("[JOURNAL;Patientadministration;I;4711;]", "Journal:-100:4711#NoMacro#");
        row("[JOURNAL;7;P;;N][OPEN;6;NEW;]", "Journal:7:-1#NoPopUp#NoMacro#miContact;mcNew;vsNew:-1:");
        row("[TRY_JOURNAL;7;I;4711;N]", "TRY_Journal:7:4711#NoPopUp#NoMacro#");
        row("[JOURNAL;7;I;4711]", "invalid");
        row("[OPEN;6;NEW;] text between [OPEN;109;OV;a=1:b=2]", "miContact;mcNew;vsNew:-1:#miJournal;mcOverView;-1:a|1:b|2");
        row("[JOURNAL;7;I;4711;N][JOURNAL;7;I;516;N][OPEN;6;NEW;]", "invalid");
        row("[OPEN;6;NEW;][JOURNAL;7;I;4711;N][OPEN;6;NEW;]", "Journal:7:4711#NoPopUp#NoMacro#miContact;mcNew;vsNew:-1:#miContact;mcNew;vsNew:-1:");
        row("[JOURNAL;7;I;4711;N][JOURNAL;7;I;4711;N][OPEN;6;NEW;]", "Journal:7:4711#NoPopUp#NoMacro#miContact;mcNew;vsNew:-1:");
        row("[OPEN;109;OV;a=1#b][CONTACT;c=#]", "miJournal;mcOverView;-1:a|1¤23b#miContact;mcNew;vsNew:-1:c|¤23");
        row("[OPEN;99;OV;a=1]", "miNone;");
        row("[OPEN;12;EDIT;a=1]", "invalid");
        row("[OPEN;12;OV;a;b]", "invalid");
        row("[OPEN;x;OV;]", "error");
        row("[URL;;Prov;http://127.0.0.1:8000/?UnitID=4]", "miWebBrowser;mcOverView;vsView:-1:pa|:ca|Prov:url|http¤3A//127.0.0.1¤3A8000/?UnitID=4");
        row("[CONTACT;Note=" + GuardValue("a=1:b;c]#Journal:7:5") + "]", "miContact;mcNew;vsNew:-1:Note|a=1¤3Ab¤3Bc]¤23Journal¤3A7¤3A5");
        row("[CARDREADER;{BDATA}<a b=\"[;]\"/>{EDATA}]", "miCardReader;mcPatientCard;vsView:-1:CARD_XML|<a¤20b=\"[¤3B]\"/>");
        row("[UNIT;3]", "UnitID=3;UnitName=Norra enheten;");
        row("[UNIT;Norra enheten]", "UnitID=3;UnitName=Norra enheten;");
        row("[UNIT;4]", "invalid");
        row("[MACRO;{00000000-0000-0000-0000-000000000001}]", "invalid");
        row("[EXEC_ACTION;act03Refresh]", "EXEC_ACTION;act03Refresh");
        row("[JOURNAL;7;I;4711;N][EXEC_ACTION;act07NewWarning]", "invalid");
        row("[EXEC_ACTION;act07NewYellowNote][JOURNAL;7;I;516;N]", "invalid");
        row("[CLOSE_JOURNAL]", "[CLOSE_JOURNAL]");
        row("[CLOSE_JOURNAL][OPEN;6;NEW;]", "invalid");
        row("[FOO]", "invalid");
        row("[OPEN;6;NEW;][FOO][OPEN;6;NEW;]", "invalid");
        row("[[OPEN;6;NEW;]", "invalid");
        row("][", "invalid");
        row("", "invalid");
    }
    void reads()
    {
        QFETCH(QString, steps);
        const QString command = QTest::currentDataTag();
        SampleClinic clinic;
        SampleSession session(clinic);
        TZVParty party;
        session.Open(party);
        Answers answers;
        QString text;
        try {
            QCOMPARE(ExternalCommand(party, false).Parse(command, text), steps == "invalid" ? 1 : 0);
        } catch (const Error &) {
            text = "error";
        }
        QCOMPARE(text, steps == "invalid" ? QString() : steps);
        if (steps != "invalid")
            return;
        const QString told = command.startsWith("[OPEN;6;NEW;][FOO]") ? "[FOO]" : command.contains("516") ? "[JOURNAL;7;I;516;N]"
                           : command.contains("NewWarning") ? "[EXEC_ACTION;act07NewWarning]" : command.startsWith("[CLOSE") ? "[OPEN;6;NEW;]" : command == "][" ? "" : command;
        QCOMPARE(answers.texts, QStringList{"Invalid external command: " + told});
        if (command.startsWith('[') && command.count('[') == command.count(']')) {
            QCOMPARE(ExternalCommand(party, false).Parse("[SILENTMSG]" + command, text), 1);
            QCOMPARE(answers.texts.size(), 1);
        }
    }

    void helpTellsOfAllAndRunsNothing()
    {
        Answers answers;
        QString steps;
        QCOMPARE(ExternalCommand({}, false).Parse("[HELP][OPEN;6;NEW;]", steps), 1);
        QCOMPARE(answers.texts.value(0).count("\r\n"), 29);
        QCOMPARE(steps, "");
    }

    void aRefusedDocumentStaysOnTheScreen()
    {
        QRect box;
        AnswerDialog([&](QWidget &dialog) {
            box = dialog.frameGeometry();
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        QString steps;
        QCOMPARE(ExternalCommand({}, false).Parse("[CARDREADER;{BDATA}" + QString("QUJD").repeated(5000)
                                                       + QString("Ring åter. ").repeated(3000) + ";{EDATA};]", steps), 1);
        QVERIFY2(box.isValid() && QGuiApplication::primaryScreen()->geometry().contains(box), qPrintable(QDebug::toString(box)));
    }

    void aRepeatedMistakeIsToldOnce()
    {
        int told = 0;
        QString steps;
        const Answerer before = SetAnswerer([&](const Question &question) {
            if (++told < 10)            // the program does not wait until the user has read it
                ExternalCommand({}, true).Parse("[FOO]", steps);
            return question.Harmless();
        });
        const auto back = qScopeGuard([&] { SetAnswerer(before); });
        QCOMPARE(ExternalCommand({}, false).Parse("[FOO]", steps), 1);
        QCOMPARE(told, 1);
        QCOMPARE(ExternalCommand({}, false).Parse("[FOO]", steps), 1);
        QCOMPARE(told, 2);
    }

    void registersPatients()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        QStringList done;
        const auto note = [&](const char *what) {
            return [&done, what](const PatientAttributes::TXMLPatientAttributes &data, PatientID &patient) {
                done << QString("%1 %2 %3").arg(what, data.Patient().CodeNumber()).arg(patient.value);
                return true;
            };
        };
        const QScopedValueRollback oldNew(TRegNewPatient::dialog, PatientDialog::Show(note("new"))),
            oldUpdate(TUpdatePatient::dialog, PatientDialog::Show(note("update")));
        const auto document = [](const char *codeNumber) { return QString("[REG_PATIENT;{BDATA}<PatientAttributes><Patient><CodeNumber>%1</CodeNumber></Patient></PatientAttributes>{EDATA}]").arg(codeNumber); };
        QString steps;
        QCOMPARE(ExternalCommand({}, false).Parse(document("20130512T011"), steps), 0);
        QCOMPARE(ExternalCommand({}, false).Parse(document("19700101T999"), steps), 0);
        QCOMPARE(ExternalCommand({}, true).Parse(document("19700101T999"), steps), 0);
        QCOMPARE(ExternalCommand({}, false).Parse("[SILENTMSG]" + document("19700101T999") + "[FOO]", steps), 1);
        QCOMPARE(done, QStringList({"update 20130512T011 4711", "new 19700101T999 0"}));
    }
};

TEST_CLASS(TestExternalCommands)
#include "externalcommands.moc"
