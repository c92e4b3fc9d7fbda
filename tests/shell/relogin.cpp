#include "core/base/clinicclock.h"
#include "core/base/compress.h"
#include "formats/messages/moduledataexchange.h"
#include "framework/login.h"
#include "shell/window/login.h"
#include "tests/shell/note.h"
#include "tests/support/run/onscreen.h"
#include "tests/support/window/login.h"

// The server has ended the session while somebody was writing.
class TestRelogin : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<NoteModule>(); }
    void cleanup() { QFile::remove(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/Zarvik/ZRK/login.xml"); }

    void logsInAsTheUserOfTheComputer_data()
    {
        QTest::addColumn<bool>("silent");
        QTest::addColumn<QString>("unit");
        QTest::addColumn<bool>("forced");
        QTest::addColumn<bool>("asks");
        QTest::newRow("without dialog") << true << "Norra enheten" << false << false;
        QTest::newRow("not silent") << false << "Norra enheten" << false << true;
        QTest::newRow("another unit") << true << "Västra enheten" << false << true;
        QTest::newRow("forced") << true << "Norra enheten" << true << true;
    }
    void logsInAsTheUserOfTheComputer()
    {
        QFETCH(bool, silent);
        QFETCH(QString, unit);
        QFETCH(bool, forced);
        QFETCH(bool, asks);
        SampleClinic clinic;
        clinic.Run("UPDATE UserAccount SET SSOName = ? WHERE LoginName = 'anna'", {GetWindowsLogonName()});
        TZVSettings store;
        store.SetLoginName(TZVLogInSettings::path);
        TZVLogInSettings settings;
        settings.silent = silent;
        settings.winLogin = true;
        settings.site = "localhost";
        settings.unit = unit;
        TZVCustomSettings(store.GetRoot(), TZVLogInSettings::path).Write(settings);
        store.SaveAll(*store.GetRoot());

        bool asked = false;
        if (asks)
            AnswerDialog([&](QWidget &dialog) { asked = Trigger(dialog, "btnCancel"); });
        TUserRec user;
        int adminLevel = -1;
        QCOMPARE(DoLogin({}, false, forced, user, adminLevel), !asks);
        FreeSplashScreen();
        QCOMPARE(asked, asks);
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM Session WHERE Ended IS NULL").toInt(), int(!asks));
        if (asks)
            return;
        QCOMPARE(user.unitID, UnitID(3));
        QCOMPARE(user.userID.value, 100012);
        QVERIFY(user.loginName.isEmpty());
        QCOMPARE(adminLevel, 0);
    }

    void theSameUserGoesOn()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_VERIFY(NoteFrame::In(client));
        TZVFramesetContainer *const casebook = client->GetActiveContainer();
        QTest::keyClicks(NoteFrame::In(client)->edit, "Astma");
        TRegItem *const setting = client->frameData->settings->GetItem("dbUser\\Test\\Colour");
        setting->SetValue("green");

        QString message;
        bool hidden = false;
        AnswerDialog([&](QWidget &dialog) {
            message = dialog.findChild<QLabel *>("lblMessage")->text();
            hidden = !client->isVisible();
            LogIn(dialog, "bo");                    // somebody else must not get at the open casebooks
            QVERIFY(dialog.isVisible());
            LogIn(dialog, "anna");
        });
        EndSession(client);
        QTRY_VERIFY(client->isVisible() && !message.isEmpty());
        QCOMPARE(message, "Ticket has expired. Try logging in again.");
        QVERIFY(hidden);
        QCOMPARE(client->GetActiveContainer(), casebook);
        QCOMPARE(client->containers->Count(), 3);
        QCOMPARE(NoteFrame::In(client)->edit->toPlainText(), "Astma");
        QCOMPARE(client->frameData->settings->FindItem("dbUser\\Test\\Colour"), setting);
        QCOMPARE(setting->GetValueAsString(), "green");
        QVERIFY(!setting->IsModified());            // it is stored
        // The access log has the reading in the new session too.
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM CasebookAccess WHERE CloseDateTime IS NULL").toInt(), 2);
        Answers answers{mrNo};
        client->close();
    }

    // Neither is a word broken off by the login, nor does a casebook stay on the screen of a desk that somebody has left.
    void aSessionLastsAsLongAsSomebodyWrites()
    {
        MainWindow client;
        client.clinic.Run("UPDATE SystemSetting SET Setting = ? WHERE Name = 'Server'", {Deflate("SessionMinutes=10")});
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_VERIFY(NoteFrame::In(client));
        int logins = 0;
        const auto minutes = [&](int count, const char *typed) {
            for (int i = 0; i < count; ++i) {
                SetNow(Now().AddMinutes(1));
                QTest::keyClicks(NoteFrame::In(client)->edit, typed);
                emit client->session->tmrNotify.timeout({});
                QApplication::processEvents();
            }
        };
        minutes(25, "a");
        minutes(9, "");
        SetNow(DateTime(Now().ToQDateTime().addSecs(55)));
        for (int i = 0; i < 2; ++i) {               // whoever begins again just in time is not broken off before he has told so
            QTest::keyClicks(NoteFrame::In(client)->edit, "a");
            QApplication::processEvents();
            SetNow(DateTime(Now().ToQDateTime().addSecs(50)));
        }
        minutes(1, "a");
        QVERIFY(client->IsLoggedIn());
        QCOMPARE(NoteFrame::In(client)->edit->toPlainText(), QString(28, 'a'));

        AnswerDialog([&](QWidget &) {               // in front of it nothing else asks the server
            AnswerDialog([&](QWidget &login) {
                ++logins;
                QVERIFY(!client->isVisible());
                LogIn(login, "anna");
            });
            minutes(9, "");
            QCOMPARE(logins, 0);
            minutes(2, "");
            QTRY_VERIFY(logins == 1 && client->isVisible());
            QApplication::activeModalWidget()->close();
        });
        QDialog(&client.window).exec();
        QCOMPARE(logins, 1);
    }

    // Nobody could get at the casebooks any more: the window would stay hidden.
    void aSessionThatEndsAtOnceAsksAgain()
    {
        MainWindow client;
        int dialogs = 0;
        const std::function<void(QWidget &)> logIn = [&](QWidget &dialog) {
            if (++dialogs == 1)
                AnswerDialog(logIn);
            LogIn(dialog, "anna");
            if (dialogs == 1)
                client.clinic.Run("UPDATE Session SET Ended = ? WHERE Ended IS NULL", {Now()});
        };
        AnswerDialog(logIn);
        EndSession(client);
        QTRY_VERIFY(client->isVisible() && client->IsLoggedIn());
        QCOMPARE(dialogs, 2);
    }

    void whatWasCopiedIsOnlyForTheSameUser()
    {
        if (QGuiApplication::platformName() != "xcb")
            return RunOnScreen("relogin");
        MainWindow client;
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_VERIFY(NoteFrame::In(client));
        QPlainTextEdit &edit = *NoteFrame::In(client)->edit;
        QClipboard &clipboard = *QGuiApplication::clipboard();
        // Another program sees what any other user would paste.
        const auto pasted = [](const char *from) {
            QProcess reader;
            reader.start("xclip", {"-o", "-selection", from});
            while (!reader.waitForFinished(10))
                QApplication::processEvents();
            return QString::fromUtf8(reader.readAllStandardOutput());
        };
        const auto cutAndMark = [&] {
            edit.setPlainText("Astma sedan barndomen");
            edit.selectAll();
            edit.cut();
            clipboard.setText("Pollen", QClipboard::Selection);
            QCOMPARE(pasted("clipboard") + pasted("primary"), "Astma sedan barndomenPollen");
        };
        cutAndMark();
        QString meanwhile = "?";
        AnswerDialog([&](QWidget &dialog) {
            meanwhile = pasted("clipboard") + pasted("primary");
            LogIn(dialog, "anna");
        });
        EndSession(client);
        QTRY_VERIFY(client->isVisible() && client->IsLoggedIn());
        QCOMPARE(meanwhile, "");
        QCOMPARE(pasted("clipboard") + pasted("primary"), "Astma sedan barndomenPollen");
        edit.paste();
        QCOMPARE(edit.toPlainText(), "Astma sedan barndomen");

        const Answers answers{mrNo, mrNo};
        TZVFrameData::CopyExchangeToClipboard(NewZRKModuleDataExchange());
        QVERIFY(TZVFrameData::HasExchangeOnClipboard());
        AnswerDialog([&](QWidget &dialog) {
            meanwhile = pasted("clipboard") + pasted("primary");
            QVERIFY(!TZVFrameData::HasExchangeOnClipboard());
            LogIn(dialog, "siv");
        });
        Trigger(client.window, "act01ChangeUser");
        QVERIFY(client->IsLoggedIn() && !TZVFrameData::HasExchangeOnClipboard());
        QCOMPARE(meanwhile + pasted("clipboard"), "");

        QProcess other;
        other.start("sh", {"-c", "printf Bussen | xclip -i -selection clipboard"});
        QVERIFY(other.waitForFinished());
        AnswerDialog([](QWidget &dialog) { LogIn(dialog, "anna"); });
        Trigger(client.window, "act01ChangeUser");
        QCOMPARE(pasted("clipboard"), "Bussen");
    }

    void theNextUserBeginsAnew()
    {
        MainWindow client;
        AnswerDialog([](QWidget &dialog) {
            Type(dialog, "edtDate", "2024-06-10");
            Trigger(dialog, "btnOk");
        });
        Trigger(client.window, "act13SelectCareSupply");        // for all casebooks from now on
        client.Open("Journal:7:4711#");
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetDate(), DateTime(QDate(2024, 6, 10)));
        client->form.Splitter1->setSizes({60, 1000});
        QCOMPARE(client->form.SlidNavigator->width(), 60);
        bool hidden = false;
        AnswerDialog([&](QWidget &dialog) {
            hidden = !client->isVisible() && !FrameData();
            LogIn(dialog, "siv");
        });
        Trigger(client.window, "act01ChangeUser");
        QVERIFY(hidden && client->isVisible());
        QCOMPARE(client->windowTitle(), "ZRK:Siv Norén");
        QCOMPARE(client->form.SlidNavigator->width(), 170);
        QCOMPARE(client->containers->Count(), 1);
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM Session WHERE Ended IS NULL").toInt(), 1);
        client->GetMyWorkContainer()->GetParty()->SetDate(DateTime(QDate(2024, 6, 14)));       // since yesterday
        client.Open("Journal:7:4711#");
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetDate(), DateTime(QDate(2024, 6, 15)));
    }

    // Who writes up yesterday's notes goes on after midnight. All others write for the day that it is.
    void myWorkIsOfToday_data()
    {
        QTest::addColumn<QDate>("chosen");
        QTest::addColumn<QDate>("afterMidnight");
        QTest::newRow("today") << QDate(2024, 6, 15) << QDate(2024, 6, 16);
        QTest::newRow("another day") << QDate(2024, 6, 14) << QDate(2024, 6, 14);
    }
    void myWorkIsOfToday()
    {
        QFETCH(const QDate, chosen);
        QFETCH(const QDate, afterMidnight);
        MainWindow client;
        client.Open("Journal:7:516#");
        client->SwitchToContainer(0);
        AnswerDialog([&](QWidget &dialog) {
            Type(dialog, "edtDate", chosen.toString(Qt::ISODate));
            Trigger(dialog, "btnOk");
        });
        Trigger(client.window, "act13SelectCareSupply");        // for all casebooks from now on
        const auto days = [&](const char *opened) {
            client.Open(opened);
            return QList{client->GetMyWorkContainer()->GetParty()->GetDate().ToQDate(), client->GetActiveContainer()->GetParty()->GetDate().ToQDate()};
        };
        QCOMPARE(days("Journal:7:4711#"), QList<QDate>(2, chosen));
        SetNow(DateTime(QDate(2024, 6, 16), QTime(0, 1)));
        client.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        emit client->session->tmrNotify.timeout({});
        QCOMPARE(days("Journal:7:514#"), QList<QDate>(2, afterMidnight));
        QCOMPARE(days("Journal:7:516#"), (QList{afterMidnight, QDate(2024, 6, 15)}));      // open since yesterday

        client->SwitchToContainer(0);
        AnswerDialog([&](QWidget &dialog) { LogIn(dialog, "anna"); });
        EndSession(client);
        QTRY_VERIFY(client->isVisible() && client->IsLoggedIn());
        QVERIFY(!client->form.lblContainerText->text().contains('['));
        QCOMPARE(days("Journal:7:515#"), QList<QDate>(2, QDate(2024, 6, 16)));
    }

    void anOpenDialogWaits()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        QString title;
        AnswerDialog([&](QWidget &dialog) {
            AnswerDialog([&](QWidget &login) {
                title = dialog.windowTitle();
                LogIn(login, "anna");
            });
            EndSession(client);
            QTRY_VERIFY(client->isVisible() && client->IsLoggedIn());
            QVERIFY(Type(dialog, "edtDate", "2024-06-07"));
            QVERIFY(Trigger(dialog, "btnOk"));
        });
        Trigger(client.window, "act13SelectCareSupply");
        QCOMPARE(title, "");
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetDate(), DateTime(QDate(2024, 6, 7)));
    }

    void whoGivesUpIsAskedForWhatHeTyped()
    {
        MainWindow client;
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_VERIFY(NoteFrame::In(client));
        QTest::keyClicks(NoteFrame::In(client)->edit, "Astma");
        int dialogs = 0;
        Answers answers{mrNo, mrOk};
        const std::function<void(QWidget &)> giveUp = [&](QWidget &dialog) {
            if (++dialogs < 2)
                AnswerDialog(giveUp);
            Trigger(dialog, "btnCancel");
        };
        AnswerDialog(giveUp);
        EndSession(client);
        QTRY_COMPARE(answers.texts.size(), 2);
        QCOMPARE(answers.texts[0], "ZRK is editing! If you close, data will be lost!\r\nDo you want to close?");
        QCOMPARE(dialogs, 2);
        QVERIFY(!client->isVisible() && !client->IsLoggedIn());
    }
};

TEST_CLASS(TestRelogin)
#include "relogin.moc"
