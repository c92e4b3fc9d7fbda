#pragma once
#include "core/facade/remote.h"

// Working times: the template cycles of users and rooms.
// [period] = TmPeriodID, Name, FromDate, ToDate, NumDays, SortOrder, OneDayOverride
// [slots]  = TmPeriodID, TmCodeID, DayOfPeriod, StartTime, Length, NumSlots
class ITmTemplateAdmin {
public:
    static constexpr char remoteName[] = "ITmTemplateAdmin";
    virtual ~ITmTemplateAdmin() = default;

    virtual Recordset GetUnitUsers(const Ticket &ticket, UnitID unit) = 0;          // UserID, Name, Title, Initial, Active, Booked (from today on)
    virtual Recordset GetUnitResources(const Ticket &ticket, UnitID unit) = 0;      // TmResourceID, Name, Description, Active, Booked

    // [period], [slots]
    virtual std::array<Recordset, 2> GetUserPeriods(const Ticket &ticket, UnitID unit, UserID user) = 0;
    virtual std::array<Recordset, 2> GetResourcePeriods(const Ticket &ticket, UnitID unit, int resource) = 0;
    virtual std::array<Recordset, 2> GetPeriod(const Ticket &ticket, int period) = 0;
    virtual std::array<Recordset, 2> NewPeriod(const Ticket &ticket) = 0;

    // One cycle in a call; a deleted row removes it. The slots that are not deleted replace the former ones. Answers its TmPeriodID.
    virtual int SaveUserPeriod(const Ticket &ticket, UnitID unit, UserID user, const Recordset &period, const Recordset &slotRows) = 0;
    virtual int SaveResourcePeriod(const Ticket &ticket, UnitID unit, int resource, const Recordset &period, const Recordset &slotRows) = 0;
};

using CoTmTemplateAdmin = Remote<ITmTemplateAdmin>;
