#pragma once
#include "core/base/error.h"
#include <future>

// Runs the work in a thread. After two seconds a dialog says what is waited for, and keeps clicks and keys from forms that are half filled. An Error
// tells that the user has given up: the work goes on by itself then, and may use nothing but what is its own.
void WaitFor(const QString &waiting, const std::function<void()> &work);

// For all that somebody outside of this program has to answer: a service, a device, the system. Some take a call and never do.
template<class Work> auto AskOutside(const QString &waiting, Work work)
{
    const auto task = std::make_shared<std::packaged_task<std::invoke_result_t<Work &>()>>(std::move(work));
    WaitFor(waiting, [task] { (*task)(); });
    return task->get_future().get();
}

// Before anything else that Qt asks of them.
template<class Work> auto AskPrinters(Work work)
{
    return AskOutside(QCoreApplication::translate("Outside", "Waiting for the printers..."), work);
}
