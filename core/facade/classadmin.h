#pragma once
#include "core/facade/remote.h"

// The pupils of schools.
class IClassAdmin {
public:
    static constexpr char remoteName[] = "IClassAdmin";
    virtual ~IClassAdmin() = default;

    virtual Recordset GetPupilAttendance(const Ticket &ticket, int attendance) = 0;         // the attendance, with EndDate
    virtual void SaveSchoolTransfer(const Ticket &ticket, const Recordset &attendance) = 0;
};

using CoClassAdmin = Remote<IClassAdmin>;
