#pragma once
#include "core/facade/remote.h"

// Records of all modules that wait for a signature. A list has the common fields of a record, ModuleID, JournalTypeName, PatientName,
// CodeNumber, CodeNumberType and BirthDate. Lists and counts keep to the casebook types in which the unit may do everything.
class IAttestation {
public:
    static constexpr char remoteName[] = "IAttestation";
    virtual ~IAttestation() = default;

    virtual Recordset GetOwnRecordsToSign(const Ticket &ticket) = 0;
    virtual Recordset GetRecordsToCountersign(const Ticket &ticket) = 0;
    virtual Recordset GetRecordsToSignForOthers(const Ticket &ticket) = 0;
    virtual void Sign(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetOwnSignCounts(const Ticket &ticket) = 0;                       // JournalTypeName, SignCount, CreatedByOther
    virtual Recordset GetCountersignCounts(const Ticket &ticket) = 0;                   // SignForID, SignCount, FromDate, ToDate
    virtual Recordset GetSignForCounts(const Ticket &ticket) = 0;
};

// The drafts of a unit, in the same form.
class IDraft {
public:
    static constexpr char remoteName[] = "IDraft";
    virtual ~IDraft() = default;

    virtual Recordset GetDrafts(const Ticket &ticket, UnitID unit) = 0;
    virtual Recordset GetWrittenDraftCount(const Ticket &ticket, UnitID unit, AnyUserID user) = 0;      // DraftCount
    virtual Recordset GetMyDraftCount(const Ticket &ticket, UnitID unit) = 0;
};

using CoAttestation = Remote<IAttestation>;
using CoDraft = Remote<IDraft>;
