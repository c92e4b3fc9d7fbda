#include "server/folderthread.h"

FolderThread &FolderThread::Of(Store &store, Work work)
{
    if (!store.folders) {
        store.folders = std::make_shared<FolderThread>();
        store.folders->open_ = store.Again();
        store.folders->thread_ = std::thread([self = store.folders, work] { self->Run(work); });
    }
    return *store.folders;
}

void FolderThread::Exchange(UnitID unit)
{
    std::unique_lock lock(mutex_);
    if (unit)
        units_ << unit;
    const int mine = ++asked_;
    change_.notify_all();
    for (const auto end = Clock::now() + patience; done_ < mine && Clock::now() < end && !Hangs(patience / 4);)
        change_.wait_for(lock, std::chrono::milliseconds(20));
}

DateTime FolderThread::SilentSince(UnitID unit)
{
    const std::scoped_lock lock(mutex_);
    return silent_.value(unit, Hangs(patience / 4) ? visit_->at : EmptyDate);
}

void FolderThread::End()
{
    isOver_ = true;
    {
        const std::scoped_lock lock(storeLock_);
        store_.reset();
    }
    std::unique_lock lock(mutex_);
    change_.notify_all();
    const bool isFree = change_.wait_for(lock, std::chrono::milliseconds(200), [this] { return !visit_; });
    lock.unlock();
    isFree ? thread_.join() : thread_.detach();         // it touches nothing but this object when the folder answers after all
}

void FolderThread::Run(Work work)
{
    try {
        for (std::unique_lock lock(mutex_);;) {
            // What was to be called back during a silence would be offered to the network again until somebody happens to look.
            if (!change_.wait_for(lock, patience * 5, [this] { return isOver_ || asked_ != done_; }) && silent_.isEmpty())
                continue;
            if (isOver_)
                return;
            const int asked = asked_;
            const QSet<UnitID> units = units_;
            lock.unlock();
            Attempt([&] { work(*this, units); });
            lock.lock();
            done_ = asked;
            change_.notify_all();
        }
    } catch (const Ended &) {
    }
}

bool FolderThread::Attempt(const std::function<void()> &work)
{
    try {
        work();
        return true;
    } catch (const std::exception &error) {
        qWarning("Message network: %s", error.what());
        return false;
    }
}

void FolderThread::InStore(bool writes, const std::function<void(Store &store)> &work)
{
    const std::scoped_lock lock(storeLock_);
    if (isOver_)
        throw Ended();
    if (!store_)
        store_ = open_();
    store_->Begin(writes);
    const auto end = qScopeGuard([this] { store_->Rollback(); });
    store_->RefuseNewer(store_->Value(Store::countSteps).toInt());
    work(*store_);
    store_->Commit();
}

void FolderThread::InFolder(const std::function<void()> &work)
{
    const auto note = [this](const std::optional<Visit> &visit) {
        const std::scoped_lock lock(mutex_);
        if (visit && isOver_)
            throw Ended();
        visit_ = visit;
        change_.notify_all();
    };
    note(Visit());
    {
        const auto end = qScopeGuard([&] { note({}); });
        work();
    }
    if (isOver_)
        throw Ended();
}

void FolderThread::NoteAnswer(UnitID unit, bool answers)
{
    const std::scoped_lock lock(mutex_);
    if (answers)
        silent_.remove(unit);
    else if (!silent_.contains(unit))
        silent_[unit] = Now();
}
