#pragma once
#include "modules/skeleton/skeleton_data.h"

// The skeleton module at work: it has a number that no module of the program uses, and records of the sample clinic.
class TestRecords : public TZVXXXXData {
public:
    static constexpr ModuleInfo module{TModuleID(31), mfMini | mfSettings | mfCaseBook};
    static constexpr int recordClass = 0;
    explicit TestRecords(QObject *container) : TZVXXXXData(container, module, "{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}") {}
};
