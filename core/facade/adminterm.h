#pragma once
#include "core/facade/remote.h"

class IAdminTerm {
public:
    static constexpr char remoteName[] = "IAdminTerm";
    virtual ~IAdminTerm() = default;

    virtual Recordset GetTermsOfGroup(const Ticket &ticket, int usage) = 0;                 // TermID, TermName, Active; inactive ones too
};

using CoAdminTerm = Remote<IAdminTerm>;
