#include "core/session/together.h"
#include "core/base/guarded.h"
#include "core/facade/errors.h"
#include "core/session/framedata.h"

namespace {
Together *outermost = nullptr;
}

std::function<void()> Together::onEvents;

Together::Together() : ticket_(FrameData()->ticket)
{
    if (outermost)
        return;
    server_ = CoTogether::CreateRemote(FrameData()->host);
    server_->Begin(ticket_);
    outermost = this;
    // No events may be handled meanwhile: calls that a timer makes would be stored, or lost, together with these.
    events_ = QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::awake, [] {
        qCritical("An event loop runs inside of Together");
        if (onEvents)
            onEvents();
    });
}

Together::~Together()
{
    if (isOver_)
        return;
    if (server_) {
        QObject::disconnect(events_);
        outermost = nullptr;
        server_->GiveUp(ticket_);
    } else {
        outermost->isBroken_ = true;        // an inner part has failed, so the whole must not be stored
    }
}

void Together::Commit()
{
    if (server_) {
        if (isBroken_)
            throw std::logic_error("A part was given up, and the whole is to be stored");
        server_->Commit(ticket_);
        QObject::disconnect(events_);
        outermost = nullptr;
    }
    isOver_ = true;
    for (const auto &takeOver : std::exchange(then_, {}))
        guarded(nullptr, takeOver);
}

void Together::Then(std::function<void()> takeOver)
{
    if (outermost)
        outermost->then_ << std::move(takeOver);
    else
        takeOver();
}
