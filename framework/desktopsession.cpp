#include "framework/desktopsession.h"
#include "core/base/files.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"
#include <QtDBus>
#include <QtNetwork>
#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace {
int signals_[2];                        // a pipe: where a signal arrives nothing may be done but write

void ComeToFront()
{
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (!window->isVisible() || window->windowType() == Qt::Popup || window->windowType() == Qt::ToolTip)
            continue;
        window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
        window->raise();
        window->activateWindow();
    }
    if (QWidget *dialog = QApplication::activeModalWidget()) {
        dialog->raise();
        dialog->activateWindow();
    }
}
}

// The lock lies in the folder of this user and desktop session. Its name depends on the data folder, so that clients with other data can run, too.
SingleInstance::SingleInstance()
    : place_(GetSpecialFolder(QStandardPaths::RuntimeLocation) + "/{2EFB1C4B-D019-4C37-9E67-EF4C4EEA61A5}."
             + QCryptographicHash::hash(GetUserDataFolder().toUtf8(), QCryptographicHash::Sha1).toHex().left(8)),
      lock_(std::make_unique<QLockFile>(place_ + ".lock"))
{
    lock_->setStaleLockTime(0);         // held as long as the process lives, however long that is
    another_ = !lock_->tryLock() && lock_->error() == QLockFile::LockFailedError;
    if (another_) {
        QLocalSocket other;
        other.connectToServer(place_);
        other.waitForConnected(1000);
        MessageDlgDefault(tr("Application already running."), mtInformation, mbOK);
        return;
    }
    server_ = new QLocalServer(this);
    server_->setSocketOptions(QLocalServer::UserAccessOption);
    QLocalServer::removeServer(place_);         // left behind by a client that crashed
    server_->listen(place_);
    on(server_, &QLocalServer::newConnection, this, [this] {
        while (QLocalSocket *asking = server_->nextPendingConnection())
            asking->deleteLater();
        ComeToFront();
    });
}

SingleInstance::~SingleInstance() = default;

TSessionEvent::TSessionEvent(QObject *owner) : QObject(owner)
{
    for (const char *screen : {"org.freedesktop.ScreenSaver", "org.gnome.ScreenSaver"})
        QDBusConnection::sessionBus().connect({}, {}, screen, "ActiveChanged", this, SLOT(SetLocked(bool)));
    const QString id = qEnvironmentVariable("XDG_SESSION_ID");
    if (id.isEmpty())
        return;
    QDBusMessage question = QDBusMessage::createMethodCall("org.freedesktop.login1", "/org/freedesktop/login1", "org.freedesktop.login1.Manager", "GetSession");
    question << id;
    auto *answer = new QDBusPendingCallWatcher(QDBusConnection::systemBus().asyncCall(question), this);
    on(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        answer->deleteLater();
        const QDBusPendingReply<QDBusObjectPath> session = *answer;
        if (session.isError())
            return;
        for (const auto &[signal, slot] : {std::pair("Lock", SLOT(Lock())), std::pair("Unlock", SLOT(Unlock()))})
            QDBusConnection::systemBus().connect("org.freedesktop.login1", session.value().path(), "org.freedesktop.login1.Session", signal, this, slot);
    });
}

// Called twice where both screen saver and login manager report the change.
void TSessionEvent::SetLocked(bool locked)
{
    if (locked == std::exchange(locked_, locked))
        return;
    locked ? emit OnSessionLock() : emit OnSessionUnLock();
}

DesktopEnd::DesktopEnd(std::function<Answer()> close) : close_(std::move(close))
{
    again_.setInterval(200);
    on(&again_, &QTimer::timeout, this, &DesktopEnd::Close);
    if (pipe2(signals_, O_CLOEXEC | O_NONBLOCK) == 0) {
        on(new QSocketNotifier(signals_[0], QSocketNotifier::Read, this), &QSocketNotifier::activated, this, [this] {
            for (char all[16]; read(signals_[0], all, sizeof all) > 0;) {}
            ComeToFront();
            Close();
        });
        for (const int number : {SIGTERM, SIGHUP})
            std::signal(number, [](int) { std::ignore = write(signals_[1], "", 1); });
    }
    on(qApp, &QGuiApplication::commitDataRequest, this, [this](QSessionManager &manager) {
        if (manager.allowsInteraction() && close_() != Answer::Closed)
            manager.cancel();
        manager.release();
    }, Qt::DirectConnection);
}

void DesktopEnd::Close()
{
    if (isAsking_)                      // a second signal can follow at once, and would ask the user again
        return;
    const QScopedValueRollback asking(isAsking_, true);
    again_.stop();
    if (close_() == Answer::Later)
        again_.start();
}
