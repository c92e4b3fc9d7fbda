#include "server/serverwatch.h"
#include <fcntl.h>
#include <postgresql/libpq-fe.h>
#include <sys/socket.h>
#include <unistd.h>

// Seconds for which an answer is waited for. The server is asked twice, and nobody may wait for ten seconds.
constexpr int patience = 3;

ServerWatch::~ServerWatch()
{
    if (!thread_.joinable())
        return;
    {
        const std::scoped_lock lock(mutex_);
        end_ = true;
    }
    change_.notify_one();
    thread_.join();
    close(socket_);
}

void ServerWatch::Follow(const QSqlDatabase &db)
{
    PGconn *const connection = *static_cast<PGconn *const *>(db.driver()->handle().constData());
    const std::scoped_lock lock(mutex_);
    if (socket_ >= 0)
        close(socket_);
    // A copy of the socket: when libpq closes its own, the same number can become that of another file. Programs that are started to open a
    // document must not inherit it (CLOEXEC), or connection and locks would outlive the client.
    socket_ = fcntl(PQsocket(connection), F_DUPFD_CLOEXEC, 0);
    options_.clear();
    PQconninfoOption *const all = PQconninfo(connection);
    for (const PQconninfoOption *option = all; option && option->keyword; ++option)
        if (option->val)
            options_ << std::pair(option->keyword, option->val);
    PQconninfoFree(all);
    options_ << std::pair("connect_timeout", QByteArray::number(patience))
             << std::pair("hostaddr", PQhostaddr(connection));      // a name server that is silent says nothing of the database server
    if (!thread_.joinable())
        thread_ = std::thread([this] { Run(); });
}

void ServerWatch::Lose()
{
    {
        const std::scoped_lock lock(mutex_);
        silent_ = thread_.joinable();
    }
    change_.notify_one();
}

bool ServerWatch::Answers(const QList<std::pair<QByteArray, QByteArray>> &options) const
{
    QList<const char *> names, values;
    for (const auto &[name, value] : options) {
        names << name.constData();
        values << value.constData();
    }
    // A ping that fails at once, as when the socket has moved or the name is not found, says nothing of the connection that stands.
    const auto start = std::chrono::steady_clock::now();
    return PQpingParams((names << nullptr).constData(), (values << nullptr).constData(), 0) != PQPING_NO_RESPONSE
        || std::chrono::steady_clock::now() - start < std::chrono::seconds(patience - 1);
}

void ServerWatch::Run()
{
    const auto isOver = [this] { return end_; };
    std::unique_lock lock(mutex_);
    const auto answers = [&] {
        auto options = options_;
        if (silent_)
            options.removeLast();       // without the address, the name is looked up again: the clinic may have a new server under the old name
        lock.unlock();
        const auto again = qScopeGuard([&] { lock.lock(); });
        return Answers(options);
    };
    while (!end_) {
        change_.wait(lock, [this] { return end_ || busy_ || silent_; });
        if (silent_) {
            silent_ = !answers();
            continue;
        }
        const quint64 step = steps_;
        if (change_.wait_for(lock, std::chrono::seconds(1), isOver) || !busy_ || steps_ != step)
            continue;
        const bool isSilent = !answers() && !answers();         // a single silence may be that of a busy server
        if (isSilent && busy_ && steps_ == step) {
            silent_ = true;
            shutdown(socket_, SHUT_RDWR);
        } else {
            change_.wait_for(lock, std::chrono::seconds(2), isOver);
        }
    }
}
