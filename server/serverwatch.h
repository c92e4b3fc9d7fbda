#pragma once
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

// A database server can stop while its computer still answers: the network finds nothing wrong, and the client would wait until somebody
// ends it, and with it all that was typed. So when a call takes long, a second connection asks whether the server is alive. If it answers,
// the call goes on, as a long report must. If not, the first connection is broken off, and the caller is told that the connection was lost.
// From then on the watch keeps asking, so that only the first call of a page has to wait.
class ServerWatch {
public:
    ServerWatch() = default;
    ~ServerWatch();
    ServerWatch(const ServerWatch &) = delete;

    void Follow(const QSqlDatabase &db);                // each time the connection was opened; nothing is watched before
    void Begin()
    {
        {
            const std::scoped_lock lock(mutex_);
            ++steps_;
            busy_ = true;
        }
        change_.notify_one();
    }
    void Step() { ++steps_; }
    void End() { busy_ = false; }
    void Lose();                                        // a call has waited for the server in vain
    bool IsSilent() const { return silent_; }           // until the server answers again

private:
    void Run();
    bool Answers(const QList<std::pair<QByteArray, QByteArray>> &options) const;

    std::atomic<bool> busy_ = false, silent_ = false;
    std::atomic<quint64> steps_ = 0;
    std::mutex mutex_;                                  // of all below
    std::condition_variable change_;
    bool end_ = false;
    int socket_ = -1;
    QList<std::pair<QByteArray, QByteArray>> options_;
    std::thread thread_;
};
