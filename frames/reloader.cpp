#include "frames/reloader.h"
#include "core/base/guarded.h"

Reloader::Reloader(QObject *frame, TZVApplicationEvents &events, std::function<void()> reload) : frame_(frame), events_(events), reload_(std::move(reload)) {}

void Reloader::AlsoOn(AppMessageNumber message)
{
    messages_ << message;
    if (message == amText)
        events_.SetOnReceiveString([](TModuleID, const QString &) {});      // subscribes to texts, which come only to listeners with a handler
}

void Reloader::Notify(int message, TModuleID sender)
{
    if (messages_.contains(message) && (message != amText || sender == events_.GetModuleID()))
        Soon();
}

void Reloader::Soon()
{
    if (!std::exchange(isDue_, true))
        QMetaObject::invokeMethod(frame_, [this] {
            isDue_ = false;
            guarded(frame_, reload_);
        }, Qt::QueuedConnection);
}
