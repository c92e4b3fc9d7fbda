#pragma once
#include "core/base/datetime.h"

// The keys, clicks and scrolling in this client, by which its session lasts. Whoever writes asks the server for nothing, so `onUse` is run
// at the first of them in each minute, to tell it.
class UserPresence : public QObject {
public:
    explicit UserPresence(std::function<void()> onUse);
    ~UserPresence() override;

private:
    bool eventFilter(QObject *, QEvent *event) override;

    const std::function<void()> onUse_;
    DateTime last_;
};

// Whether lists may be read again now to show changes of colleagues. Not under a menu, a dialog or a drag, which refer to the rows that are shown.
bool MayReadAgain();
