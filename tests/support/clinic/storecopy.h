#pragma once
#include "server/store.h"

// A store of a test's own, on SQLite or (with ZRK_TEST_STORE=postgres) on the server that ./test has started: a copy of one that is
// filled once for all tests of the program.
class StoreCopy {
public:
    StoreCopy(const Schema &schema, const std::function<void(Store &store)> &fill);
    ~StoreCopy();
    StoreCopy(const StoreCopy &) = delete;
    std::unique_ptr<Store> Open() const;        // with a connection of its own, as another program has

private:
    const Schema &schema_;
    QString name_;
};
