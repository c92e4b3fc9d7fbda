#pragma once
#include "server/store.h"
#include <condition_variable>
#include <mutex>
#include <thread>

// The one thread of this program that touches the message folders, so that a share that hangs stops nobody. It has a connection of its own, and
// no transaction is open while it waits for a file. While a folder does not answer it looks again by itself.
class FolderThread : public std::enable_shared_from_this<FolderThread> {
public:
    using Clock = std::chrono::steady_clock;
    // One round, also for the inboxes of the units whose messages have been asked for. What a share or the store refuses is tried again in the next one.
    using Work = void (*)(FolderThread &thread, const QSet<UnitID> &units);
    static FolderThread &Of(Store &store, Work work);   // begins at its first use, and ends with the store

    // Asks for a round, and waits until it is over, two seconds at most. For a folder that hangs already nobody waits.
    void Exchange(UnitID unit = {});
    DateTime SilentSince(UnitID unit);                  // since when the unit's folder has not answered; empty while it does
    void End();                                         // closes the connection, and does not wait for a folder

    static inline std::chrono::milliseconds patience{2000};

    // For the thread itself. Each of them leaves the round when the store has been closed.
    void InStore(bool writes, const std::function<void(Store &store)> &work);          // one transaction
    void InFolder(const std::function<void()> &work);
    void NoteAnswer(UnitID unit, bool answers);
    static bool Attempt(const std::function<void()> &work);         // false: it has failed. One file that cannot be moved does not hold up the others

private:
    struct Ended {};
    struct Visit {                                      // to a folder
        Clock::time_point began = Clock::now();
        DateTime at = Now();
    };
    void Run(Work work);
    bool Hangs(std::chrono::milliseconds limit) const { return visit_ && Clock::now() - visit_->began > limit; }

    std::function<std::unique_ptr<Store>()> open_;
    std::thread thread_;
    std::mutex storeLock_;                              // of the connection
    std::unique_ptr<Store> store_;
    std::atomic<bool> isOver_ = false;

    std::mutex mutex_;                                  // of all below
    std::condition_variable change_;
    int asked_ = 0, done_ = 0;
    QSet<UnitID> units_;
    QHash<UnitID, DateTime> silent_;
    std::optional<Visit> visit_;
};
