#include "framework/desktopsession.h"
#include "core/base/msgdialogs.h"
#include "tests/support/run/run.h"
#include <QtDBus>
#include <csignal>

class TestDesktopSession : public QObject {
    Q_OBJECT

private slots:
    void theSecondClientShowsTheFirst()
    {
        QStringList told;
        SetAnswerer([&](const Question &question) { told << question.text; return mrOk; });
        auto first = std::make_unique<SingleInstance>();
        QVERIFY(!first->IsAnotherRunning());
        QMainWindow window;
        window.showMinimized();
        const SingleInstance second;
        QVERIFY(second.IsAnotherRunning());
        QCOMPARE(told, QStringList{"Application already running."});
        QTRY_VERIFY(!window.isMinimized());
        first.reset();
        QVERIFY(!SingleInstance().IsAnotherRunning());
        SetAnswerer({});
    }

    void theDesktopEndsTheProgramWhenItsDialogIsAnswered()
    {
        QStringList asked;
        {
            QDialog dialog;
            const DesktopEnd end([&] { return asked << (dialog.isVisible() ? "not now" : "closed"), dialog.isVisible() ? DesktopEnd::Answer::Later : DesktopEnd::Answer::Closed; });
            QTimer::singleShot(0, [] { raise(SIGTERM); });
            QTimer::singleShot(50, &dialog, &QDialog::reject);
            dialog.exec();
            QTRY_COMPARE(asked, QStringList({"not now", "closed"}));
            QTest::qWait(250);
            QCOMPARE(asked.size(), 2);
        }
        std::signal(SIGTERM, SIG_DFL);
        std::signal(SIGHUP, SIG_DFL);
    }

    void aLockedScreenIsToldOnce()
    {
        QProcess bus;
        bus.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        QVERIFY(bus.waitForReadyRead());
        qputenv("DBUS_SESSION_BUS_ADDRESS", bus.readLine().trimmed());
        const TSessionEvent screen;
        QStringList heard;
        connect(&screen, &TSessionEvent::OnSessionLock, [&] { heard << "lock"; });
        connect(&screen, &TSessionEvent::OnSessionUnLock, [&] { heard << "unlock"; });
        for (const bool locked : {true, true, false}) {
            QDBusMessage signal = QDBusMessage::createSignal("/ScreenSaver", "org.freedesktop.ScreenSaver", "ActiveChanged");
            signal << locked;
            QVERIFY(QDBusConnection::sessionBus().send(signal));
            QTRY_VERIFY(!heard.isEmpty());      // a new connection holds back what comes before the event loop, and later ones can overtake it
        }
        QTRY_COMPARE(heard, QStringList({"lock", "unlock"}));
        bus.kill();
        bus.waitForFinished();
    }
};

TEST_CLASS(TestDesktopSession)
#include "desktopsession.moc"
