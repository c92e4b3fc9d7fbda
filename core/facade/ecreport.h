#pragma once
#include "core/facade/remote.h"

class IEcReport {
public:
    static constexpr char remoteName[] = "IEcReport";
    virtual ~IEcReport() = default;

    // The payments and their lines, as IEcClient::GetTransactionList gives them.
    virtual std::array<Recordset, 2> GetTransactionLists(const Ticket &ticket, const QList<int> &payments) = 0;
};

using CoEcReport = Remote<IEcReport>;
