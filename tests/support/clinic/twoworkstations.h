#pragma once
#include "server/call.h"
#include "tests/support/clinic/sampleclinic.h"
#ifndef Q_MOC_RUN
#include <future>
#endif

// Another workstation has written and not yet ended its call when 'meanwhile' begins; it ends as soon as that waits for it. False on
// SQLite, where nothing is done: it lets one write at a time.
inline bool WhileAnotherWrites(SampleClinic &clinic, const Ticket &ticket, int module, const std::function<void(Call &)> &write,
                               const std::function<void()> &meanwhile)
{
    if (qgetenv("ZRK_TEST_STORE") != "postgres")
        return false;
    std::promise<void> written;
    std::atomic isOver = false;
    auto other = std::async(std::launch::async, [&] {
        const auto own = clinic.copy.Open();
        Call call(*own, ticket, module, Call::Write);
        write(call);
        written.set_value();
        while (!isOver && !own->Value("SELECT 1 FROM pg_locks WHERE NOT granted AND pg_backend_pid() = ANY(pg_blocking_pids(pid))").isValid())
            QThread::msleep(10);
        call.Commit();
    });
    {
        const QScopeGuard end([&] { isOver = true; });
        if (written.get_future().wait_for(std::chrono::seconds(10)) == std::future_status::ready)
            meanwhile();
    }
    other.get();            // throws what the other one met
    return true;
}
