#include "core/base/files.h"
#include "shell/window/actions.h"
#include "shell/window/help.h"
#include "shell/window/tools.h"
#include "tests/shell/note.h"
#include "tests/support/copylinks.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestTools : public QObject {
    Q_OBJECT

    const QString file_ = GetUserDataFolder() + "Tools.txt";

    void Write(const QByteArray &text) const
    {
        QDir().mkpath(GetUserDataFolder());
        QFile file(file_);
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write(text) == text.size());
    }
    QByteArray Read() const
    {
        QFile file(file_);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    static QString HelpPage()
    {
        for (const QWidget *const window : QApplication::topLevelWidgets())
            if (const auto *const page = window->isVisible() ? window->findChild<QTextBrowser *>("txtPage") : nullptr)
                return page->toPlainText().section('\n', 0, 0);
        return {};
    }

private slots:
    void initTestCase() { RegisterModuleDataClass<NoteModule>(); }
    void cleanup()
    {
        QFile::remove(file_);
        QDir(file_).removeRecursively();
        QCOMPARE(HelpPage(), "");                               // the help closes with its client
    }

    void links_data()
    {
        QTest::addColumn<QString>("link");
        QTest::addColumn<QStringList>("started");
        const QString folder = QDir::tempPath() + "/my tools " + QString::number(QCoreApplication::applicationPid());
        QDir().mkpath(folder);
        for (const char *const name : {"/list.sh", "/list", "/prices 1.5 new.txt"}) {
            QFile file(folder + name);
            QVERIFY(file.open(QIODevice::WriteOnly) && (QByteArray(name).endsWith("txt") || file.setPermissions(QFile::ReadOwner | QFile::ExeOwner)));
        }
        const auto row = [](const QString &link, const QStringList &started) { QTest::newRow(qPrintable(link.section('/', -1))) << link << started; };
        row(folder + "/list.sh", {folder + "/list.sh"});
        row(folder + "/list.sh all \"two words\"", {folder + "/list.sh", "all", "two words"});
        row(folder + "/list -v1.5 x", {folder + "/list", "-v1.5", "x"});
        row("sh -c x.y", {QStandardPaths::findExecutable("sh"), "-c", "x.y"});
        row(folder + "/prices 1.5 new.txt", {"xdg-open", folder + "/prices 1.5 new.txt"});
        row("https://www.example.org/a?b=1;c", {"xdg-open", "https://www.example.org/a?b=1;c"});
        row("www.example.org", {"xdg-open", "http://www.example.org"});
        row("My notes", {"xdg-open", "My notes"});
    }
    void links()
    {
        QFETCH(QString, link);
        QFETCH(QStringList, started);
        const auto [program, arguments] = ToolsMenu::Resolve(link);
        QCOMPARE(QStringList(program) + arguments, started);
    }

    void theMenuFollowsTheDialog()
    {
        Write("\xEF\xBB\xBFLön=2;https://x.org/?a=1;b=2\r\nEmpty\r\n");
        MainWindow client;
        const auto entries = [&] {
            QStringList texts;
            for (const QAction *const entry : client->actions->tools->actions())
                texts << entry->text();
            return texts;
        };
        QCOMPARE(entries(), QStringList({"&Configure Tools...", "Lön=2", "Empty"}));
        AnswerDialog([](QWidget &dialog) {
            QCOMPARE(dialog.findChild<QLineEdit *>("edtLink")->text(), "https://x.org/?a=1;b=2");
            Type(dialog, "edtCaption", "Lön; & mer");
            Type(dialog, "edtLink", "");                        // an emptied field changes nothing
            dialog.findChild<QListWidget *>()->setCurrentRow(1);
            QVERIFY(Trigger(dialog, "btnDelete"));
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        QVERIFY(Trigger(client.window, "act00AddTools"));
        QCOMPARE(Read(), "\xEF\xBB\xBFLön & mer;https://x.org/?a=1;b=2\r\n");
        QCOMPARE(entries(), QStringList({"&Configure Tools...", "Lön && mer"}));

        // Nothing typed is lost where the file cannot be written.
        QFile::remove(file_);
        QDir().mkpath(file_ + "/in the way");
        Answers answers;
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(Trigger(dialog, "btnOK"));
            QVERIFY(dialog.isVisible());
            QVERIFY(Trigger(dialog, "btnCancel"));
        });
        QVERIFY(Trigger(client.window, "act00AddTools"));
        QCOMPARE(answers.texts.size(), 1);
    }

    void everyWindowHasHelp()
    {
        MainWindow client;
        QTest::keyClick(&client.window, Qt::Key_F1);
        QCOMPARE(HelpPage(), "The main window");
        AnswerDialog([&](QWidget &dialog) {
            dialog.activateWindow();
            QTest::keyClick(&dialog, Qt::Key_F1);
            QCOMPARE(HelpPage(), "Tools");
            QMessageBox question(QMessageBox::Question, {}, "Close?", QMessageBox::Yes | QMessageBox::No, &dialog);
            question.show();
            question.activateWindow();
            QTest::keyClick(&question, Qt::Key_F1);
            QCOMPARE(HelpPage(), "Tools");             // a question is about the form behind it
            dialog.close();
        });
        QVERIFY(Trigger(client.window, "act00AddTools"));
        ShowHelpTopic(HelpContext(999999));
        QCOMPARE(HelpPage(), "Contents");

        // What opens over the help and asks for help itself
        QApplication::processEvents();
        QVERIFY(QApplication::activeWindow() != &client.window);
        const QPointer<TZVStoredPosForm> over = new TZVStoredPosForm(nullptr, "frmOver");
        over->show();
        over->activateWindow();
        QApplication::processEvents();
        QCOMPARE(QApplication::activeWindow(), over);
        ShowHelpTopic(HelpContext(20));
        QVERIFY(over);
    }

    void pagesOfTheClinic()
    {
        MainWindow client;
        const QByteArray packed = qCompress(QByteArray("Other=1\r\nHelpURL=https://help.example.org/?x=1&\r\n")).mid(4);
        client.clinic.Run("INSERT INTO SystemSetting (Name, Setting) VALUES ('Frameset', ?)", {packed});
        client->userRights.Load(client->frameData->host, client->frameData->ticket, "CustomerID=Åse & co\r\n");
        QDesktopServices::setUrlHandler("https", this, "Open");
        ShowHelpTopic(HelpContext(20));
        QVERIFY2(opened_.startsWith("https://help.example.org/?x=1&hc=20&la="), qPrintable(opened_));
        QVERIFY2(opened_.endsWith("&ci=%c5se+%26+co&ap=ZRKClient&ve=1.0", Qt::CaseInsensitive), qPrintable(opened_));

        opened_.clear();
        client->frameData->ticket = Ticket("ended");            // help is wanted when something fails
        ShowHelpTopic(HelpContext(20));
        QDesktopServices::unsetUrlHandler("https");
        QCOMPARE(opened_, "");
        QCOMPARE(HelpPage(), "Tools");
        client->frameData->ticket = {};
    }

    void whatSupportSees()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        CopyLinks({{.dataRowID = DataRowID(17), .moduleID = miDiagnose}});
        Answers answers;
        for (const char *const action : {"actDebugContainer", "actDebugLincs", "Action6", "Terminate"})
            QVERIFY2(Trigger(client.window, action), action);
        QCOMPARE(answers.texts.size(), 4);
        const auto has = [&](int text, const char *part) { return answers.texts[text].contains(part); };
        QVERIFY(answers.texts[0].startsWith("PartyIndex:1\r\nJournalTypeID:7\r\nAllowEdit:True\r\nAllowNew:True\r\n123rule:0\r\nAdmin:adNone\r\n\r\nFasad:localhost\r\nTicket:set\r\nUnitID:3\r\n"));
        QVERIFY(has(0, "\r\n\r\nPatient.DataID:") && has(0, "\r\nPatient.ID:4711\r\nPatient.Name:Holm, Per\r\n")
                && has(0, "\r\n\r\nLoginUser.DataID:100012\r\nLoginUser.ID:12\r\n"));
        QVERIFY(answers.texts[0].endsWith("\r\n\r\nDate:2024-06-15\r\nUseTime:False\r\nTimeNotifyed:False\r\nSessionPrivate:False"));
        QVERIFY(answers.texts[1].startsWith("Subject:....\r\nDescription:\r\nDataModuleName:\r\n\r\nClient Link....\r\nDataRowID:.....17\r\n"));
        QVERIFY(has(1, "\r\nModulID:.......miDiagnose\r\n"));
        QVERIFY(has(2, "Enabled -- name --- caption--"));
        for (const char *const section : {"-Customer info-", "-Server Info-", "-Session info-", "-Party Info-"})
            QVERIFY2(has(3, section), section);
        QVERIFY(!has(3, client->frameData->ticket.Secret().constData()));

        // A mail only with an address, and when the user wants one.
        client->userRights.Load(client->frameData->host, client->frameData->ticket, "SupportAddress=help@example.org\r\n");
        QDesktopServices::setUrlHandler("mailto", this, "Open");
        for (const TModalResult answer : {mrNo, mrYes}) {
            Answers asked{answer};
            QCOMPARE(opened_, "");
            QVERIFY(Trigger(client.window, "Terminate"));
        }
        QDesktopServices::unsetUrlHandler("mailto");
        QVERIFY2(opened_.startsWith("mailto:help@example.org?subject=ZRK%20Bugreport&body=Error%3Dstd"), qPrintable(opened_));
    }

public slots:
    void Open(const QUrl &url) { opened_ = QString::fromLatin1(url.toEncoded()); }

private:
    QString opened_;
};

TEST_CLASS(TestTools)
#include "tools.moc"
