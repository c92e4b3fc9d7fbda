#pragma once
#include "core/facade/remote.h"

class IDocument {
public:
    static constexpr char remoteName[] = "IDocument";
    virtual ~IDocument() = default;

    // Who printed what of whom. Open to everybody: every printout is logged. No patient and no casebook are 0.
    virtual void SavePrintoutLog(const Ticket &ticket, UnitID unit, const QString &reportName, const QString &reportDefName, PatientID patient,
                                 CaseBookID caseBook) = 0;
};

using CoDocument = Remote<IDocument>;
