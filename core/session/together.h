#pragma once
#include "core/facade/together.h"

// One click, one transaction: all calls of the server while a Together exists are stored by Commit, or none of them.
//     Together together;
//     ...                                  // Ask(...), as often as it takes
//     together.Commit();
// Colleagues who save have to wait meanwhile. So no dialog, no web service and no other event loop belongs inside, and texts and images are
// made before. A call that fails undoes all, also when its exception is caught.
class Together {
public:
    Together();                             // inside of another one it is a part of that
    ~Together();
    Together(const Together &) = delete;
    void Commit();

    // Runs "takeOver" when all is stored, or at once without a Together: for results such as the number of a new record.
    static void Then(std::function<void()> takeOver);

    static std::function<void()> onEvents;  // an event loop has run inside; the tests fail then

private:
    const Ticket ticket_;
    std::shared_ptr<ITogether> server_;     // of the outermost alone
    QMetaObject::Connection events_;
    QList<std::function<void()>> then_;
    bool isOver_ = false, isBroken_ = false;
};
