#include "core/facade/address.h"
#include "server/areas/school/schools.h"
#include "server/msgout.h"
#include "server/people.h"
#include "server/terms.h"

namespace {
constexpr char listedFields[] =
    "a.AddressID, a.Name, a.Address1, a.Address2, (SELECT COUNT(*) FROM AddressPerson x WHERE x.AddressID = a.AddressID "
    "AND x.Active = 1) AS PersonCount:int, a.Active";

bool HasDeleted(const Recordset &rows)
{
    for (int row = 0; row < rows.RowCount(); ++row)
        if (rows.State(row) == RowState::Deleted)
            return true;
    return false;
}

class AddressServer : public ReadingServer<0, IAddress> {
public:
    using ReadingServer::ReadingServer;

    Recordset GetAddresses(const Ticket &ticket) override { return Rows(ticket, "SELECT a.* FROM Address a WHERE a.AddressID = 0"); }
    Recordset GetAddress(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket, "SELECT a.*, " + fields::calledAddress + " AS Called:text FROM Address a WHERE a.AddressID = ?", {address});
    }
    Recordset GetAddressByEID(const Ticket &ticket, const QString &eid) override { return Rows(ticket, "SELECT a.* FROM Address a WHERE a.EID = ? AND a.EID <> ''", {eid}); }

    AddressID SaveAddress(const Ticket &ticket, const Recordset &address) override
    {
        Call call(store, ticket, 0, Call::Write);
        DataRows::RefuseMultiple(address, erMultipleAddresses);
        const auto identity = [&](int id) { return store.Read("SELECT EID, UserCodeSysID FROM Address WHERE AddressID = ?", {id}); };
        Recordset before = identity(0);     // of the address that is saved; others may be deleted with it
        for (int row = 0; row < address.RowCount(); ++row) {
            if (address.State(row) == RowState::Untouched)
                continue;
            const int id = address.ValueAt(row, address.Field(u"AddressID")).toInt();
            const QString eid = address.ValueAt(row, address.Field(u"EID")).toString();
            if (!eid.isEmpty() && store.Value("SELECT 1 FROM Address WHERE EID = ? AND AddressID <> ?", {eid, id}).isValid())
                throw ServerError(erInvalidAddressEID);
            if (address.State(row) != RowState::Deleted) {
                before = identity(id);
                continue;
            }
            // Deleting the address would also remove what only an administrator may change.
            if (store.Value("SELECT 1 FROM Address a WHERE a.AddressID = ? AND (a.EID <> '' OR a.UserCodeSysID IS NOT NULL "
                            "OR EXISTS (SELECT 1 FROM AddressMessageType t WHERE t.AddressID = a.AddressID) OR EXISTS (SELECT 1 "
                            "FROM AddressUsage u WHERE u.AddressID = a.AddressID))",
                            {id}).isValid())
                call.NeedAdminLevel(adLocal);
            RemoveParts(id);
        }
        const int id = call.Apply("Address", address).id;
        const Recordset now = identity(id);
        const QString eid = now.Text("EID");
        // Messages are delivered by the EID, so only an administrator changes one that is set.
        if (id && ((!before.Text("EID").isEmpty() && before.Text("EID") != eid)
                   || (before.Int("UserCodeSysID") && before.Int("UserCodeSysID") != now.Int("UserCodeSysID"))))
            call.NeedAdminLevel(adLocal);
        call.Commit();
        return AddressID(id);
    }

    Recordset FindSimilarAddresses(const Ticket &ticket, const QString &name, const QString &address1, const QString &address2, const QString &phone) override
    {
        return Rows(ticket, "SELECT a.* FROM Address a WHERE a.NameFold = ? OR (a.PhoneNumber = ? AND a.PhoneNumber <> '') "
                            "OR (COALESCE(a.Address1, '') = ? AND COALESCE(a.Address2, '') = ? AND COALESCE(a.Address1, '') || "
                            "COALESCE(a.Address2, '') <> '') ORDER BY a.AddressID",
                    {Store::Fold(name), phone, address1, address2});
    }

    Recordset GetAddressList(const Ticket &ticket, int, bool withInactive) override
    {
        return Alphabetical(Rows(ticket, QString("SELECT %1 FROM Address a WHERE a.Active = 1 OR ? = 1").arg(listedFields), {withInactive}), "Name");
    }

    Recordset GetPersons(const Ticket &ticket) override { return Rows(ticket, "SELECT p.* FROM AddressPerson p WHERE p.PersonID = 0"); }
    Recordset GetPerson(const Ticket &ticket, int person) override { return Rows(ticket, "SELECT p.* FROM AddressPerson p WHERE p.PersonID = ?", {person}); }
    Recordset GetChildAddresses(const Ticket &ticket, AddressID address) override
    {
        return Alphabetical(Rows(ticket, "SELECT p.* FROM AddressPerson p WHERE p.AddressID = ?", {address}), "Name");
    }

    int SavePersons(const Ticket &ticket, const Recordset &persons) override
    {
        Call call(store, ticket, 0, Call::Write);
        const int address = OwnerOf(persons, "AddressID", erAddressRequired, erMultipleAddresses);
        const int id = address ? call.Apply("AddressPerson", persons, {{"AddressID", address}}).id : 0;
        call.Commit();
        return id;
    }

    Recordset GetGroups(const Ticket &ticket) override { return Rows(ticket, "SELECT g.* FROM AddressGroup g WHERE g.AddrGrpID = 0"); }
    Recordset GetGroup(const Ticket &ticket, int group) override
    {
        Call call(store, ticket, 0);
        RefuseOthers(call, group);
        return store.Read("SELECT g.* FROM AddressGroup g WHERE g.AddrGrpID = ?", {group});
    }
    Recordset GetSystemGroups(const Ticket &ticket) override { return Alphabetical(Rows(ticket, "SELECT g.* FROM AddressGroup g WHERE g.UnitID IS NULL AND g.UserID IS NULL"), "GroupName"); }
    Recordset GetUnitGroups(const Ticket &ticket, UnitID unit) override { return Alphabetical(Rows(ticket, "SELECT g.* FROM AddressGroup g WHERE g.UnitID = ?", {unit}), "GroupName"); }
    Recordset GetUserGroups(const Ticket &ticket, AnyUserID user) override
    {
        Call call(store, ticket, 0);
        if (call.User(user) != call.user)
            throw ServerError(erWrongUser);
        return Alphabetical(store.Read("SELECT g.* FROM AddressGroup g WHERE g.UserID = ?", {call.user}), "GroupName");
    }

    int SaveGroup(const Ticket &ticket, const Recordset &group) override
    {
        Call call(store, ticket, 0, Call::Write);
        DataRows::RefuseMultiple(group, erMultipleGroups);
        for (int row = 0; row < group.RowCount(); ++row) {
            const int id = group.ValueAt(row, group.Field(u"AddrGrpID")).toInt();
            if (group.State(row) == RowState::Changed || group.State(row) == RowState::Deleted)
                NeedGroup(call, id, erOthersGroup);
            if (group.State(row) == RowState::Deleted && store.Value("SELECT 1 FROM AddressGroupMember WHERE AddrGrpID = ?", {id}).isValid())
                throw ServerError(erNoRecordAffected, "AddressGroup");
        }
        const int saved = call.Apply("AddressGroup", group).id;
        if (saved)
            NeedGroup(call, saved, erOthersGroup);     // a user may not turn a personal group into one of others either
        call.Commit();
        return saved;
    }

    Recordset GetGroupAddresses(const Ticket &ticket, int group, bool withInactive) override
    {
        Call call(store, ticket, 0);
        RefuseOthers(call, group);
        return Alphabetical(store.Read(QString("SELECT %1 FROM AddressGroupMember m JOIN Address a ON a.AddressID = m.AddressID "
                                               "WHERE m.AddrGrpID = ? AND (a.Active = 1 OR ? = 1)").arg(listedFields),
                            {group, withInactive}), "Name");
    }

    void AddAddressToGroup(const Ticket &ticket, int group, AddressID address) override
    {
        ChangeGroup(ticket, group, address, "INSERT INTO AddressGroupMember (AddrGrpID, AddressID) VALUES (?, ?) ON CONFLICT DO NOTHING");
    }
    void RemoveAddressFromGroup(const Ticket &ticket, int group, AddressID address) override
    {
        ChangeGroup(ticket, group, address, "DELETE FROM AddressGroupMember WHERE AddrGrpID = ? AND AddressID = ?");
    }

    Recordset GetAddressCodeTerms(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return OfferedTerms(store, tuAddressCodeSystems);
    }
    Recordset GetAddressCodes(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket,
                    "SELECT c.OwnerID AS AddressID, c.TermID, c.Code FROM Code c WHERE c.OwnerKind = 'A' AND c.OwnerID = ? "
                    "ORDER BY c.TermID", {address});
    }
    void SaveAddressCodes(const Ticket &ticket, const Recordset &codes) override
    {
        Call call(store, ticket, 0, Call::Write);
        if (const int address = OwnerOf(codes, "AddressID", erAddressRequired, erMultipleAddresses))
            call.Apply("Code", codes, {{"OwnerKind", "A"}, {"OwnerID", address}});
        call.Commit();
    }

    Recordset GetCodeSystems(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return OfferedTerms(store, tuUserCodeSystems);
    }
    Recordset GetMessageTypes(const Ticket &ticket) override { return Rows(ticket, "SELECT MsgType, Active FROM MessageType ORDER BY MsgType"); }
    Recordset GetAddressMessageTypes(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket, "SELECT AddressID, MsgType, ReceiptWanted FROM AddressMessageType WHERE AddressID = ? ORDER BY MsgType", {address});
    }
    Recordset GetReceivers(const Ticket &ticket, const QString &messageType) override
    {
        Call call(store, ticket, 0);
        return AddressesTaking(store, messageType, WithoutEID::Listed);
    }
    void SaveAddressMessageTypes(const Ticket &ticket, const Recordset &types) override
    {
        Call call(store, ticket, 0, Call::Write);
        if (HasDeleted(types))
            call.NeedAdminLevel(adLocal);
        if (const int address = OwnerOf(types, "AddressID", erAddressRequired, erMultipleAddresses))
            call.Apply("AddressMessageType", types, {{"AddressID", address}});
        call.Commit();
    }

    Recordset GetAddressUsages(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket, "SELECT AddressUsageID FROM AddressUsage WHERE AddressID = ? ORDER BY AddressUsageID", {address});
    }
    void AddAddressUsage(const Ticket &ticket, AddressID address, int usage, bool on) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedAdminLevel(adLocal);
        if (usage == schoolAddressUsage)
            MarkAsSchool(call, address, on);
        else
            store.Run(on ? "INSERT INTO AddressUsage (AddressID, AddressUsageID) VALUES (?, ?) ON CONFLICT DO NOTHING"
                      : "DELETE FROM AddressUsage WHERE AddressID = ? AND AddressUsageID = ?",
                      {address, usage});
        call.Commit();
    }
    void RemoveAddressUsage(const Ticket &ticket, AddressID address, int usage) override { AddAddressUsage(ticket, address, usage, false); }

private:

    // Deletes what belongs to an address. A contact person whom records name stays, inactive, and so does the address.
    void RemoveParts(int address)
    {
        if (!SchoolClasses(store, {}, AddressID(address)).IsEmpty())
            throw ServerError(erSchoolInUse);
        const Recordset persons = store.Read("SELECT PersonID FROM AddressPerson WHERE AddressID = ?", {address});
        for (int row = 0; row < persons.RowCount(); ++row)
            store.Remove("AddressPerson", persons.ValueAt(row, 0).toInt());
        for (const char *table : {"AddressGroupMember", "AddressMessageType", "AddressUsage"})
            store.Run(QString("DELETE FROM %1 WHERE AddressID = ?").arg(table), {address});
        store.Run("DELETE FROM Code WHERE OwnerKind = 'A' AND OwnerID = ?", {address});
    }

    // Personal groups are read by their owner only.
    void RefuseOthers(Call &call, int group)
    {
        if (store.Value("SELECT 1 FROM AddressGroup WHERE AddrGrpID = ? AND UserID <> ?", {group, call.user}).isValid())
            throw ServerError(erWrongUser);
    }

    // System groups belong to the system administrator, a unit's to its administrators, the others to whoever made them.
    void NeedGroup(Call &call, int id, ErrorNumber personalError)
    {
        const Recordset group = store.Read("SELECT UnitID, UserID FROM AddressGroup WHERE AddrGrpID = ?", {id});
        if (group.IsEmpty())
            throw ServerError(erNoRecordAffected, "AddressGroup");
        if (!group.IsNull("UnitID") && !group.IsNull("UserID"))
            throw ServerError(erGroupOfUserAndUnit);
        if (!group.IsNull("UserID")) {
            if (group.Get<UserID>("UserID") != call.user)
                throw ServerError(personalError);
        } else if (!group.IsNull("UnitID")) {
            if (group.Get<UnitID>("UnitID") != call.unit || call.AdminLevel() < adLocal)
                throw ServerError(erMayNotChangeUnitGroup);
        } else if (call.AdminLevel() < adSystem) {
            throw ServerError(erMayNotChangeSystemGroup);
        }
    }

    void ChangeGroup(const Ticket &ticket, int group, AddressID address, const char *statement)
    {
        Call call(store, ticket, 0, Call::Write);
        NeedGroup(call, group, erOthersGroupAddresses);
        store.Run(statement, {group, address});
        call.Commit();
    }
};
}

void AddAddressBook(Server &server)
{
    server.Provide<CoAddress, IAddress, AddressServer>();
}
