#include "controls/navigator.h"
#include "frames/web/webview.h"
#include "framework/customsettings.h"
#include "modules/worklists/webbrowser/programhost.h"
#include "modules/worklists/webbrowser/webbrowser_overview.h"
#include "modules/worklists/webbrowser/webbrowser_settings.h"
#include "shell/link/externalcommand.h"
#include "tests/support/run/onscreen.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
QString Write(const QTemporaryDir &folder, const QString &name, const QByteArray &text)
{
    QFile file(folder.filePath(name));
    file.open(QIODevice::WriteOnly);
    file.write(text);
    file.setPermissions(file.permissions() | QFile::ExeOwner);
    return file.fileName();
}

TZVWebBrowserData &Module(MainWindow &client)
{
    return *static_cast<TZVWebBrowserData *>(client->GetActiveContainer()->FindModule(miWebBrowser));
}

template<class Frame = TfrmWebBrowserOverView> Frame *Front(MainWindow &client)
{
    return qobject_cast<Frame *>(client->GetActiveContainer()->GetActiveFrame());
}

void Run(MainWindow &client, const QString &command)
{
    client->GetActiveContainer()->ExecuteCommand(command);
    QApplication::processEvents();
}

void Choose(const TZVWebBrowserSettings &settings)
{
    TZVCustomSettings(FrameData()->settings.get(), ModuleSettingsPath(miWebBrowser)).Write(settings);
}

QStringList MenuTexts(MainWindow &client)
{
    QStringList texts;
    for (const QAction *const action : Module(client).GetMainMenu(client->GetActiveContainer()->GetKind())->mnuVisa->actions().first()->menu()->actions())
        if (!action->isSeparator())
            texts << action->text();
    return texts;
}
}

class TestWebBrowser : public QObject {
    Q_OBJECT

    QList<QUrl> handedOver_;

public slots:
    void SystemBrowser(const QUrl &address) { handedOver_ << address; }

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVWebBrowserData>();
        for (const char *scheme : {"http", "file"})
            QDesktopServices::setUrlHandler(scheme, this, "SystemBrowser");
    }

    void whereAPageOpens()
    {
        MainWindow client;
        const QTemporaryDir folder;
        const QString a = QUrl::fromLocalFile(Write(folder, "a.htm", "<title>A</title>Första")).toString(), b = Write(folder, "b;#c.htm", "Second");
        Run(client, TZVWebBrowserData::PageCommand({}));
        TfrmWebBrowserOverView *const first = Front(client);
        const auto *const address = first->findChild<QLineEdit *>("edtURL");
        QCOMPARE(address->text(), "about:blank");
        Run(client, TZVWebBrowserData::PageCommand(a, "Wiki"));
        QCOMPARE(Front(client), first);
        QTRY_COMPARE_WITH_TIMEOUT(address->text(), a, 60000);
        QCOMPARE(first->windowTitle(), "Wiki");
        QVERIFY(Type(*first, "edtURL", "http://fa"));
        first->findChild<WebView *>()->Refresh();
        QTRY_VERIFY_WITH_TIMEOUT(!first->findChild<WebView *>()->IsBusy(), 60000);
        QCOMPARE(address->text(), "http://fa");                 // the next address is not finished yet
        first->findChild<WebView *>()->setFocus();
        first->findChild<WebView *>()->Refresh();
        QTRY_COMPARE_WITH_TIMEOUT(address->text(), a, 60000);
        Module(client).OpenFile(b);
        QVERIFY(Front(client) != first);
        QTRY_COMPARE_WITH_TIMEOUT(Front(client)->findChild<WebView *>()->GetText(), "Second", 60000);
        Run(client, TZVWebBrowserData::PageCommand(a));
        QCOMPARE(Front(client), first);

        Choose({.defaultBrowser = true});
        Answers answers;
        Run(client, TZVWebBrowserData::PageCommand("http://127.0.0.1:8000/?a=1;b#c"));
        Run(client, TZVWebBrowserData::PageCommand(Write(folder, "run", "#!/bin/sh\n")));
        Module(client).OpenFile(Write(folder, "c.html", "Third"));
        QCOMPARE(handedOver_, QList{QUrl("http://127.0.0.1:8000/?a=1;b#c")});
        QCOMPARE(answers.texts, (QStringList{"The system's browser cannot be started.", "Can´t load the file"}));
        QCOMPARE(address->text(), a);
    }

    // A macro would show the answers of this patient in every casebook. Tomorrow they may come back in his own.
    void whatAnOutsideProgramShowsOfAPatientIsInNoMacro()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        client->GetActiveContainer()->CloseAllPages();
        QString page;
        QCOMPARE(ExternalCommand(*client->GetActiveContainer()->GetParty(), false).Parse("[URL;;Svar;http://127.0.0.1:9/?id=516]", page), 0);
        Run(client, page);
        emit Front(client)->findChild<WebView *>()->NewWindow(QUrl("http://127.0.0.1:9/?id=516&page=2"));
        QApplication::processEvents();
        QCOMPARE(client->GetActiveContainer()->PageCount(), 2);
        QCOMPARE(client->GetActiveContainer()->GetLayoutCommand(false, false), "");
        QCOMPARE(client->GetActiveContainer()->GetLayoutCommand(true, false).count("id=516"), 2);
        client->GetActiveContainer()->CloseAllPages();
        const QString link = TZVWebBrowserData::PageCommand("http://127.0.0.1:9/");
        Run(client, link);                              // the patient is searched for there
        emit Front(client)->findChild<WebView *>()->NewWindow(QUrl("http://127.0.0.1:9/?id=516"));
        QApplication::processEvents();
        QCOMPARE(client->GetActiveContainer()->GetLayoutCommand(false, false), link);
    }

    void linksReachMenuAndNavigator()
    {
        MainWindow client;
        QCOMPARE(MenuTexts(client), (QStringList{"Webbrowser", "Open file...", "Provsidan"}));
        Run(client, TZVWebBrowserData::PageCommand({}));
        const auto save = [&](const QString &name) {
            AnswerDialog([=](QWidget &dialog) {
                QVERIFY(Type(dialog, "edtURL", "http://fass/") && Type(dialog, "edtName", ' ' + name) && !Trigger(dialog, "btnOK"));
                QVERIFY(Type(dialog, "edtName", name) && Trigger(dialog, "btnOK"));
            });
            QVERIFY(Trigger(*Front(client), "btnFavorites"));
        };
        Answers answers{mrNo, mrYes};
        for (const char *name : {"Ett", "Två", "Fass"})
            save(name);
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(MenuTexts(client).mid(2), (QStringList{"Fass", "Provsidan"}));
        QCOMPARE(client->GetActiveContainer()->GetNavigator()->FindNode(ngWebLinks)->childCount(), 2);

        const std::unique_ptr<QWidget> page(Module(client).CreateModuleFrame(nullptr, TZVOpenModuleCommand(miWebBrowser, mcSettings)));
        auto &settings = static_cast<TZVSettingsFrame &>(*page);
        settings.LoadSettings();
        settings.ShowPage(1);
        settings.show();
        settings.findChild<QListWidget *>()->setCurrentRow(1);
        QVERIFY(Trigger(settings, "btnDelete"));
        QCOMPARE(TZVWebBrowserData::GetWebAddresses().RecordCount(), 2);
        settings.SaveSettings();
        QCOMPARE(MenuTexts(client).mid(2), QStringList{"Fass"});

        client.Open("Journal:7:4711#");
        QCOMPARE(Module(client).GetCaption("miWebBrowser;mcOverView;-1:ExtID|2"), "External-Brev");
        QCOMPARE(MenuTexts(client), (QStringList{"Läsvy", "Brev", "Vänta", "Nummer", "Kort", "Saknas"}));
        QCOMPARE(Module(client).GetMiniInfo(ckCaseBook).options, (QStringList{"http://fass/;Fass", "Ext5;Kort"}));
    }

    void switchesOfTheProgramHost()
    {
        const auto read = [](const QString &switches) {
            TZVParamList params;
            params.SetValue("hp", switches);
            const auto read = TContainerParamRec::Read(params);
            return QString("%1 %2 %3 %4").arg(read.StartMode).arg(read.WindowTitle).arg(read.WaitSeconds).arg(read.UseHook);
        };
        QCOMPARE(read(""), "0  15 1");
        QCOMPARE(read("-H2Min klocka-W5-B"), "1 Min klocka 5 1");
        QCOMPARE(read("-Wx-H3-NCH"), "2  15 0");
    }

    // A path with a blank, and a parameter that a shell would take apart.
    void programAndParameterStayApart()
    {
        MainWindow client;
        const QTemporaryDir folder;
        TZVOpenModuleCommand command(miWebBrowser, mcCustom1);
        command.param.params.SetValue("exe", Write(folder, "my program", "#!/bin/sh\nprintf '%s|' \"$@\" > \"$0.new\"; mv \"$0.new\" \"$0.out\"\n"));
        command.param.params.SetValue("pa", "two words; $(id)");
        Run(client, command.GetText());
        QFile out(folder.filePath("my program.out"));
        QTRY_VERIFY(out.exists());
        QVERIFY(out.open(QIODevice::ReadOnly));
        QCOMPARE(out.readAll(), "two words; $(id)|");
        QVERIFY(!IsProgramFile(Write(folder, "letter.TXT", "#!/bin/sh\n")));

        command.param.params.SetValue("exe", "/no/such");
        Run(client, command.GetText());
        QCOMPARE(Front<TfrmWebbrowserContainer>(client)->findChild<QLabel *>("Panel1")->text(), "Can´t find the exe file:/no/such");
    }

    void aProgramLivesInATab()
    {
        if (!xwindows::IsAvailable())
            return RunOnScreen("webbrowser");
        MainWindow client;
        const QTemporaryDir folder;
        const auto open = [&](const QString &program, const QString &switches) {
            TZVOpenModuleCommand command(miWebBrowser, mcCustom1);
            command.param.params.SetValue("exe", program);
            command.param.params.SetValue("hp", switches + "-W40");
            Run(client, command.GetText());
            return QPointer(Front<TfrmWebbrowserContainer>(client));
        };
        auto host = open(Write(folder, "two", "#!/bin/sh\nxlogo; xclock\n"), "-H3");
        QTRY_COMPARE_WITH_TIMEOUT(host->windowTitle(), "xlogo", 40000);
        QVERIFY(!xwindows::ShownTopLevels().contains(host->Window()));
        QVERIFY(Trigger(*host, "btnAvbryt"));
        QTRY_COMPARE_WITH_TIMEOUT(host->windowTitle(), "xclock", 40000);
        QVERIFY(Trigger(*host, "btnAvbryt"));
        QTRY_VERIFY_WITH_TIMEOUT(!host, 20000);

        // One that does not end at once outlives its tab, in a window of its own.
        host = open("xclock", "-H2xclock");
        QTRY_VERIFY_WITH_TIMEOUT(host->Window(), 40000);
        const xwindows::Window window = host->Window();
        const QString process = QString::number(xwindows::ProcessOf(window));
        QCOMPARE(QProcess::execute("sh", {"-c", "kill -STOP $0", process}), 0);
        host->CloseFrame();
        QTRY_VERIFY_WITH_TIMEOUT(xwindows::ShownTopLevels().contains(window), 20000);
        QProcess::execute("sh", {"-c", "kill -CONT $0", process});
        QTRY_VERIFY_WITH_TIMEOUT(!xwindows::IsShown(window), 20000);
    }
};

TEST_CLASS(TestWebBrowser)
#include "webbrowser.moc"
