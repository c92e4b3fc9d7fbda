#pragma once
#include "core/facade/remote.h"

// Libraries of other makers that print casebooks.
enum TypeOfPrintout { tpSchool, tpChildCare, tpPatient };

class IExternalPrintout {
public:
    static constexpr char remoteName[] = "IExternalPrintout";
    virtual ~IExternalPrintout() = default;

    virtual Recordset GetExternalPrintouts(const Ticket &ticket) = 0;                       // TypeOfPrintout, EXE
};

using CoExternalPrintout = Remote<IExternalPrintout>;
