#pragma once
#include "core/facade/together.h"

// One click, one transaction: what is asked of the server while this stands is stored by Commit, or nothing of it.
//     Together together;
//     ...                                  // Ask(...), as often as it takes
//     together.Commit();
// Others wait meanwhile. So no dialog, no web service and no other event loop belongs inside, and texts and images are made before.
// A call that fails ends it all, also when somebody catches what it throws.
class Together {
public:
    Together();                             // inside of another one it is a part of that
    ~Together();
    Together(const Together &) = delete;
    void Commit();

    // For what is learnt inside, such as the number of a new record: it holds only when all is stored. At once when none stands.
    static void Then(std::function<void()> takeOver);

    static std::function<void()> onEvents;  // an event loop has run inside; the tests fail then

private:
    const Ticket ticket_;
    std::shared_ptr<ITogether> server_;     // of the outermost alone
    QMetaObject::Connection events_;
    QList<std::function<void()>> then_;
    bool isOver_ = false, isBroken_ = false;
};
