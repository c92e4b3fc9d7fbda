#pragma once
#include "core/facade/remote.h"

class IAttention {
public:
    static constexpr char remoteName[] = "IAttention";
    virtual ~IAttention() = default;

    virtual int GetAttentionCount(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;     // current ones of every casebook
    virtual void CancelAttention(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) = 0;
};

using CoAttention = Remote<IAttention>;
