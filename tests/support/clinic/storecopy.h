#pragma once
#include "server/store.h"

std::unique_ptr<Store> OpenTestStore(const QString &name, const Schema &schema);

// A store of a test's own, on SQLite or (with ZRK_TEST_STORE=postgres) on the server that ./test has started: a copy of one that is
// filled once for all tests of the program, or an empty one.
class StoreCopy {
public:
    StoreCopy(const Schema &schema, const std::function<void(Store &store)> &fill = {});
    ~StoreCopy();
    StoreCopy(const StoreCopy &) = delete;
    std::unique_ptr<Store> Open() const { return OpenTestStore(name_, schema_); }       // with a connection of its own
    const QString &Name() const { return name_; }       // for another program

private:
    const Schema &schema_;
    QString name_;
};
