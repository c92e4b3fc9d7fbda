#pragma once
#include "core/facade/remote.h"

// The user's saved links, and the unit's modules of other makers.
class IWebBrowserFacade {
public:
    static constexpr char remoteName[] = "IWebBrowserFacade";
    virtual ~IWebBrowserFacade() = default;

    virtual Recordset GetWebAddresses(const Ticket &ticket) = 0;                        // WebAddressID, Name, URL, Description
    virtual void SaveWebAddresses(const Ticket &ticket, const Recordset &links) = 0;    // erOthersWebAddress
    virtual Recordset GetExtModules(const Ticket &ticket, UnitID unit) = 0;             // ExtModuleID, Name, ClassID, Casebook, Mywork, SendTo, Minimodule
};

using CoWebBrowser = Remote<IWebBrowserFacade>;
