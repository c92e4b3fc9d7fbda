#pragma once
#include "core/facade/remote.h"

// The health cards that were read at a unit.
// [read] = CRID, Created, UnitID, PatientID, PatientName (of one who is not registered), XmlData, Booked, HandledBy, Arrived, and the
//     patient's CodeNumber and Name
class ICardReaderLoggDk {
public:
    static constexpr char remoteName[] = "ICardReaderLoggDk";
    virtual ~ICardReaderLoggDk() = default;
    virtual Recordset NewCardReaderLogg(const Ticket &ticket) = 0;                                  // no rows
    virtual Recordset GetCardReaderLogg(const Ticket &ticket, int id) = 0;
    virtual Recordset GetCardReaderLoggs(const Ticket &ticket, UnitID unit, DateTime day) = 0;      // the latest first
    virtual int SaveCardReaderLogg(const Ticket &ticket, const Recordset &read) = 0;                // one; new, changed or deleted
};

using CoCardReaderLoggDk = Remote<ICardReaderLoggDk>;
