#pragma once
#include "core/facade/remote.h"

// Documents that somebody has to follow up.
class IDocWatch {
public:
    static constexpr char remoteName[] = "IDocWatch";
    virtual ~IDocWatch() = default;

    // As IDocument::GetDocumentInfo. Also for those who may only use the documents: the preview of their list needs it.
    virtual std::array<Recordset, 5> GetDocumentTracking(const Ticket &ticket, DataRowID row) = 0;
};

using CoDocWatch = Remote<IDocWatch>;
