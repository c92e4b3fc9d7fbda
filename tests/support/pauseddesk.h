#pragma once
#include "core/base/moduleid.h"
#include "server/folderthread.h"
#include "server/messagenetwork.h"
#include "tests/support/clinic/sampleclinic.h"
#include <QTest>

// On PostgreSQL: a desk that has read what waits in the outbox, and does nothing with it before it goes on. "first" is the message that comes first.
class PausedDesk {
public:
    PausedDesk(SampleClinic &clinic, const Ticket &ticket, int first) : clinic_(clinic), own_(clinic.copy.Open())
    {
        clinic.Run("UPDATE MessageOut SET FileID = NULL WHERE MsgOutID = ?", {first});          // it is to be written again
        call_.emplace(*own_, ticket, miCommunication, Call::Write);
        own_->Run("UPDATE MessageOut SET Canceled = Canceled WHERE MsgOutID = ?", {first});
        SendMessages(clinic.store);
        isPaused_ = QTest::qWaitFor([&] { return clinic.Value("SELECT 1 FROM pg_locks WHERE NOT granted").isValid(); });
    }
    // Until it knows that this one has been fetched
    void GoOn(int message)
    {
        call_->Commit();
        QVERIFY(isPaused_ && QTest::qWaitFor([&] { return !clinic_.Value("SELECT AckRecv FROM MessageOut WHERE MsgOutID = ?", {message}).isNull(); }));
    }

private:
    const QScopedValueRollback<std::chrono::milliseconds> patience_{FolderThread::patience, std::chrono::milliseconds(100)};
    SampleClinic &clinic_;
    const std::shared_ptr<Store> own_;
    std::optional<Call> call_;
    bool isPaused_ = false;
};
