#pragma once
#include "core/base/error.h"

// Looks through the file of a clinic on one computer once a day, before damage has spread into its backups. It takes a second for each
// gigabyte at best, so a program of its own does it while people work.
class StoreCheck {
public:
    ~StoreCheck();
    void Begin(std::function<void()> isDamaged);

private:
    QProcess program_;
};

bool IsDamaged(const QString &storeFile);               // that program's part
