#pragma once
#include "core/facade/remote.h"

// Pictures that are attached to a patient's casebook, and the register that they come from. Images are BMP files.
class ISymbol {
public:
    static constexpr char remoteName[] = "ISymbol";
    virtual ~ISymbol() = default;

    virtual Recordset GetSymbolList(const Ticket &ticket, CaseBookID caseBook) = 0;         // SymbolID, Name, Image, Description
    // [row] and the fields after it as in drfacade.h, Name, Image, Comment
    virtual Recordset GetPatientSymbols(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;
};

using CoSymbol = Remote<ISymbol>;
