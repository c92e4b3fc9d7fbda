#include "core/base/files.h"
#include "extcommon/extcommon.h"
#include "tests/intsrv/desktop.h"
#include "tests/support/hubpage.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"
#include "tests/support/window/window.h"

// The sample clinic's modules, from the client's call to the file, box or program that comes of it.
class TestExternalModules : public QObject {
    Q_OBJECT

    QTemporaryDir folder_;

    // What the desktop was asked to open
    QStringList Opened() const
    {
        QFile log(folder_.filePath("opened"));
        return log.open(QIODevice::ReadOnly) ? QString::fromUtf8(log.readAll()).split('\n', Qt::SkipEmptyParts) : QStringList();
    }
    static void Start(Desktop &desk, int module, const QString &data = {})
    {
        desk.SendState();
        desk.connection.Call(bus::hub, bus::mainServer, "Execute", {module, data, 0});
    }

private slots:
    void initTestCase()
    {
        StartTestBus();
        QFile open(folder_.filePath("xdg-open"));
        QVERIFY(open.open(QIODevice::WriteOnly));
        open.write("#!/bin/sh\necho \"$1\" >>" + QFile::encodeName(folder_.filePath("opened")) + '\n');
        open.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", QFile::encodeName(folder_.path()) + ':' + qgetenv("PATH"));
    }

    void writesALetterAndOpensIt()
    {
        Desktop desk;
        TfrmExtCommon runner(true);
        desk.clinic.Run("UPDATE Patient SET Name = 'Holm/../ /*ZRK_ALERT(x)*/, Per' WHERE PatientID = 4711");
        desk.Show(4711);
        Answers answers;
        Start(desk, 2);
        QTRY_COMPARE(Opened().size(), 1);
        const QString file = Opened().last();
        QVERIFY2(file.endsWith("/zrk/Holm___ _*ZRK_ALERT(x)*_, Per.txt"), qPrintable(file));
        QFile letter(file);
        QVERIFY(letter.open(QIODevice::ReadOnly) && !(letter.permissions() & (QFile::ReadGroup | QFile::ReadOther)));
        QCOMPARE(letter.readAll(), "Namn: Holm/../ /*ZRK_ALERT(x)*/, Per\r\n");
        QVERIFY(letter.remove() && QDir().rmdir(QFileInfo(file).path()) && answers.texts.isEmpty());
    }

    void theTemplateThatTheHubsPageShows()
    {
        Desktop desk;
        TfrmExtCommon runner(true);
        const QStringList shown = HubExamples("<ZRKINSCOMDOC>");
        QCOMPARE(shown.size(), 1);
        desk.clinic.Run("UPDATE ExtModule SET Template = ? WHERE ExtModuleID = 6", {shown[0]});
        AnswerDialog([](QWidget &dialog) {
            static_cast<QInputDialog &>(dialog).setTextValue("3");
            static_cast<QDialog &>(dialog).accept();
        });
        Start(desk, 6);
        QTRY_COMPARE(desk.commands, QStringList{"[JOURNAL;7;I;4711;N][OPEN;109;OV;]"});
        QFile labels(desk.connection.Call(bus::hub, bus::server, "Parse", {"<#WINDOW_TEMPDIR>zrk/labels.txt"}).toString());
        QVERIFY(labels.open(QIODevice::ReadOnly));
        QCOMPARE(labels.readAll(), "3 x Holm, Per\r\n");
        QVERIFY(labels.remove() && QDir().rmdir(QFileInfo(labels).path()));
    }

    void runsCommandsInTheClient()
    {
        Desktop desk;
        TfrmExtCommon runner(true);
        Start(desk, 1);
        QTRY_COMPARE(desk.commands, QStringList{"[JOURNAL;7;I;4711;N][OPEN;109;OV;]"});
        QCOMPARE(Opened().size(), 1);

        // The user turns to another patient while the module asks him something.
        desk.clinic.Run("UPDATE ExtModule SET Template = ? WHERE ExtModuleID = 6",
                        {"<ZRKINSCOMDOC><INITIALIZE>/*ZRK_KEYINPUT(a|b|c)*/</INITIALIZE><EXECUTE><EXECUTENAME>[ZRKCMD][CONTACT;ID=&lt;#P_ID>]</EXECUTENAME></EXECUTE></ZRKINSCOMDOC>"});
        AnswerDialog([&](QWidget &dialog) {
            desk.Show(515);
            static_cast<QDialog &>(dialog).accept();
        });
        Start(desk, 6);
        QTRY_COMPARE(desk.commands.value(1), "[JOURNAL;7;I;4711;N][CONTACT;ID=4711]");
    }

    void eachRunStaysWithItsPatient()
    {
        Desktop desk;
        TfrmExtCommon runner(true);
        Answers answers;
        const auto wait = [&](const char *seconds) {
            bool isAsked = false;
            AnswerDialog([&](QWidget &dialog) {
                auto *const input = qobject_cast<QInputDialog *>(&dialog);
                isAsked = input->windowTitle() == "Vänta" && input->textValue() == "3";
                input->setTextValue(seconds);
                input->accept();
            });
            Start(desk, 3);
            QTRY_VERIFY(isAsked);
        };
        wait("2");
        desk.Show(515);
        wait("0.2");
        QTRY_COMPARE(answers.texts.join(";"), "Klart: Nilsson, Maria");
        QTRY_COMPARE(answers.texts, (QStringList{"Klart: Nilsson, Maria", "Klart: Holm, Per"}));
    }

    void variablesStayWithTheirPatient()
    {
        Desktop desk;
        TfrmExtCommon runner(true);
        Answers answers;
        desk.clinic.Run("UPDATE ExtModule SET Template = ? WHERE ExtModuleID = 6",
                        {"<ZRKINSCOMDOC><INITIALIZE>/*ZRK_DIM_VARIABLE(p)*//*ZRK_ADDTO_VARIABLE(p|&lt;#P_ID>;)*/</INITIALIZE>"
                         "<EXECUTE><EXECUTENAME>sleep</EXECUTENAME><PARAMETERS> 0.5</PARAMETERS><SHOWCMD>0</SHOWCMD></EXECUTE>"
                         "<FINALIZE>/*ZRK_ALERT(ZRK_GET_VARIABLE(p))*/</FINALIZE></ZRKINSCOMDOC>"});
        for (const int patient : {517, 4711, 517}) {
            desk.Show(patient);
            Start(desk, 6);
            QTest::qWait(150);
        }
        QTRY_COMPARE(answers.texts.size(), 3);
        answers.texts.sort();
        QCOMPARE(answers.texts, (QStringList{" 4711;", " 517;", " 517;517;"}));
    }

    void functionsOfATemplate()
    {
        Desktop desk;
        TfrmExtCommon runner(true);
        Answers answers;
        Start(desk, 4);
        QTRY_COMPARE(answers.texts, (QStringList{"20130512-T011", "Holm, Per|x|3"}));
        desk.Show(517);
        Start(desk, 4);
        QTRY_COMPARE(answers.texts.value(2), "Nummer(R000517)");
        QTRY_COMPARE(answers.texts.value(3), "Ozols, Jānis|x|3");
    }

    void miniViewsAndLinks()
    {
        Desktop desk;
        TfrmExtCommon runner(true);
        desk.SendState();
        QCOMPARE(desk.connection.Call(bus::hub, bus::mainServer, "GetMiniModuleString", {5}).toString(), "http://127.0.0.1:8000/?id=4711");
        Start(desk, 5);
        QTRY_COMPARE(Opened().last(), "http://127.0.0.1:8000/?id=4711");
        Start(desk, 6, "<#SEND_P_NAME>=Holm & Søn, Per\r\n<#SEND_P_ID>=4711");
        QFile file(desk.connection.Call(bus::hub, bus::server, "Parse", {"<#WINDOW_TEMPDIR>zrk/post.txt"}).toString());
        QTRY_VERIFY(file.size() > 0);
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll(), "Holm & S\xF8n, Per;4711\r\n");
        QVERIFY(file.remove() && QDir().rmdir(QFileInfo(file).path()));
    }

    void readsSettingsAndEndsRuns()
    {
        Desktop desk;
        TfrmExtCommon runner(true);
        const auto run = [&](const char *elements) {
            desk.clinic.Run("UPDATE ExtModule SET Template = ? WHERE ExtModuleID = 6", {QString("<ZRKINSCOMDOC>%1</ZRKINSCOMDOC>").arg(elements)});
            Start(desk, 6);
        };
        Answers answers;
        const QString ini = folder_.filePath("lab.ini");
        const QByteArray address = "<INITIALIZE>/*ZRK_ALERT(&lt;#INPUT.LAB;Url;none>)*/</INITIALIZE>",
            input = "<INPUT><FILENAME>" + ini.toUtf8() + "</FILENAME></INPUT>";
        const QByteArray box = input + "<CREATE><FILENAME>/*ZRK_ALERT(&lt;#INPUT.LAB;Url;none>)ZRK_EXIT()*/</FILENAME></CREATE>";
        run(box);
        QTRY_COMPARE(answers.texts, (QStringList{"Can´t find the inifile! :" + ini, "none"}));
        QFile file(ini);
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write("[Other]\r\nUrl=x\r\n[LAB]\r\nUrl=http://a/?x=1,2\r\n");
        file.close();
        run(box);
        QTRY_COMPARE(answers.texts.last(), "http://a/?x=1,2");

        QDir().mkpath(GetUserDataFolder());
        QFile registry(GetUserDataFolder() + "registry.ini");
        QVERIFY(registry.open(QIODevice::WriteOnly));
        registry.write("[HKEY_CURRENT_USER\\Software\\Lab]\r\nPath=C:\\Lab\r\n");
        registry.close();
        run("<INITIALIZE>/*ZRK_ALERT(&lt;#REGIST.HKEY_CURRENT_USER\\Software\\Lab.Path>)ZRK_EXIT()*/</INITIALIZE><EXECUTE><EXECUTENAME>nothing</EXECUTENAME></EXECUTE>");
        QTRY_COMPARE(answers.texts.last(), "C:\\Lab");
        run("<EXECUTE><EXECUTENAME>nothing</EXECUTENAME></EXECUTE>");
        QTRY_VERIFY(answers.texts.last().startsWith("The external module failed: "));       // the number of the window state is missing
        desk.Show(517);
        Start(desk, 2);
        QTRY_VERIFY(!Opened().isEmpty() && Opened().last().endsWith("Ozols, Jānis.txt"));
        QFile letter(Opened().last());
        QVERIFY(letter.open(QIODevice::ReadOnly));
        QCOMPARE(letter.readAll(), "Namn: Ozols, Janis\r\n");
        QVERIFY(letter.remove());
        desk.clinic.Run("UPDATE Patient SET Name = 'Озолс' WHERE PatientID = 516");
        desk.Show(516);
        Start(desk, 2);
        QTRY_COMPARE(answers.texts.last(), "The external module failed: The character 'О' is not in the code page of this workstation");
    }
};

TEST_CLASS(TestExternalModules)
#include "externalmodules.moc"
