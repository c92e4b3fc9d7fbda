#pragma once
#include "framework/messagehub.h"

// Several changes are often announced one after the other, and some before the frame was shown: lists and minis read once for all.
class Reloader {
public:
    Reloader(QObject *frame, TZVApplicationEvents &events, std::function<void()> reload);

    void AlsoOn(AppMessageNumber message);              // beside new, updated and deleted rows. Of texts, those of the own module count
    void Notify(int message, TModuleID sender);
    void Soon();

private:
    QObject *const frame_;
    TZVApplicationEvents &events_;
    const std::function<void()> reload_;
    QList<int> messages_{amDataRowNew, amDataRowUpdated, amDataRowDeleted, amDataRowsChanged};
    bool isDue_ = false;
};
