#pragma once
#include "core/facade/remote.h"

// [term] = TermID, TermName, Description, RegExp, Unit, InputType, DataType, TermType
class ITermCache {
public:
    static constexpr char remoteName[] = "ITermCache";
    virtual ~ITermCache() = default;

    virtual Recordset GetTerm(const Ticket &ticket, TermID term) = 0;                       // [term]
    virtual Recordset GetTermsByType(const Ticket &ticket, int termType) = 0;               // [term]
    virtual Recordset GetTermsByModule(const Ticket &ticket, int module) = 0;               // [term]
    virtual Recordset GetTermValues(const Ticket &ticket, TermID term) = 0;                 // TermID, TermName
};

using CoTermCache = Remote<ITermCache>;
