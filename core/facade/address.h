#pragma once
#include "core/facade/remote.h"

// The address book.
// [address] = AddressID, Name, Address1, Address2, ZipCode, City, District, State, Country, PhoneNumber, FaxNumber, Email, HomePage, EID, Active,
//     Comment, UserCodeSysID, RowVersion
// [listed] = AddressID, Name, Address1, Address2, PersonCount, Active
// [person] = PersonID, AddressID, Name, Title, PhoneNumber, MobilePhone, Pager, EID, Email, Comment, Active
// [group] = AddrGrpID, GroupName, UnitID, UserID
class IAddress {
public:
    static constexpr char remoteName[] = "IAddress";
    virtual ~IAddress() = default;

    virtual Recordset GetAddresses(const Ticket &ticket) = 0;                               // [address], no rows
    virtual Recordset GetAddress(const Ticket &ticket, AddressID address) = 0;              // [address]
    virtual Recordset GetAddressByEID(const Ticket &ticket, const QString &eid) = 0;        // [address]
    virtual AddressID SaveAddress(const Ticket &ticket, const Recordset &address) = 0;
    // [address]: the same name, the same phone, or both address lines the same
    virtual Recordset FindSimilarAddresses(const Ticket &ticket, const QString &name, const QString &address1, const QString &address2, const QString &phone) = 0;
    virtual Recordset GetAddressList(const Ticket &ticket, int unused, bool withInactive) = 0;      // [listed]: the whole register

    virtual Recordset GetPersons(const Ticket &ticket) = 0;                                 // [person], no rows
    virtual Recordset GetPerson(const Ticket &ticket, int person) = 0;                      // [person]
    virtual Recordset GetChildAddresses(const Ticket &ticket, AddressID address) = 0;       // [person]: those of the address
    virtual int SavePersons(const Ticket &ticket, const Recordset &persons) = 0;            // PersonID

    virtual Recordset GetGroups(const Ticket &ticket) = 0;                                  // [group], no rows
    virtual Recordset GetGroup(const Ticket &ticket, int group) = 0;                        // [group]
    virtual Recordset GetSystemGroups(const Ticket &ticket) = 0;                            // [group]
    virtual Recordset GetUnitGroups(const Ticket &ticket, UnitID unit) = 0;                 // [group]
    virtual Recordset GetUserGroups(const Ticket &ticket, AnyUserID user) = 0;              // [group]
    virtual int SaveGroup(const Ticket &ticket, const Recordset &group) = 0;                // AddrGrpID
    virtual Recordset GetGroupAddresses(const Ticket &ticket, int group, bool withInactive) = 0;    // [listed]
    virtual void AddAddressToGroup(const Ticket &ticket, int group, AddressID address) = 0; // twice is no error
    virtual void RemoveAddressFromGroup(const Ticket &ticket, int group, AddressID address) = 0;

    virtual Recordset GetAddressCodeTerms(const Ticket &ticket) = 0;                        // TermID, TermName, Description
    virtual Recordset GetAddressCodes(const Ticket &ticket, AddressID address) = 0;         // AddressID, TermID, Code
    virtual void SaveAddressCodes(const Ticket &ticket, const Recordset &codes) = 0;
    virtual Recordset GetCodeSystems(const Ticket &ticket) = 0;                             // TermID, TermName
    virtual Recordset GetMessageTypes(const Ticket &ticket) = 0;                            // MsgType, Active
    virtual Recordset GetAddressMessageTypes(const Ticket &ticket, AddressID address) = 0;  // AddressID, MsgType, ReceiptWanted
    virtual Recordset GetReceivers(const Ticket &ticket, const QString &messageType) = 0;   // AddressID, EID, Name of those that take it, also without an EID
    virtual void SaveAddressMessageTypes(const Ticket &ticket, const Recordset &types) = 0;
    virtual Recordset GetAddressUsages(const Ticket &ticket, AddressID address) = 0;        // AddressUsageID
    virtual void AddAddressUsage(const Ticket &ticket, AddressID address, int usage, bool on) = 0;
    virtual void RemoveAddressUsage(const Ticket &ticket, AddressID address, int usage) = 0;
};

using CoAddress = Remote<IAddress>;
