#pragma once
#include "server/msgout.h"

// Where a module keeps its drug templates.
struct TemplateTables {
    const char *lists, *items;
    bool allMayAdd = false;             // everybody may add common lists and templates; only administrators change them
};

// The operations on drug templates, which the prescription interfaces have alike.
template<class Interface, int module, const TemplateTables &tables> class TemplateServing : public SendingServer<Interface, module> {
public:
    using SendingServer<Interface, module>::SendingServer;

    Recordset NewTemplateItem(const Ticket &ticket) override { return ItemsOfLists(ticket, {}); }
    Recordset GetTemplateItem(const Ticket &ticket, int item) override
    {
        Call call(this->store, ticket, module);
        return call.store.Read("SELECT i.*, l.UserID " + ReadableItems() + "i.ItemID = ?", {call.user, item});
    }
    int SaveTemplateItem(const Ticket &ticket, const Recordset &item) override
    {
        Call call(this->store, ticket, module, Call::Write);
        QList<int> lists;
        for (int row = 0; row < item.RowCount(); ++row) {
            lists << item.ValueAt(row, item.Field(u"ListID")).toInt();
            NeedMayAdd(call, OwnerOfList(call, lists.last()));
            if (item.State(row) != RowState::New)       // the template may be moved to another list
                if (const int stored = ListOfItem(call, item.ValueAt(row, item.Field(u"ItemID")).toInt()))
                    NeedMayChange(call, OwnerOfList(call, lists.emplace_back(stored)));
        }
        call.store.Run(QString("UPDATE %1 SET RowVersion = RowVersion + 1 WHERE ListID IN ?").arg(tables.lists), {SqlValue::List(lists)});
        const int id = call.Apply(tables.items, item).id;
        call.Commit();
        return id ? id : item.IsOpen() ? item.Int("ItemID") : 0;
    }
    void DeleteTemplateItem(const Ticket &ticket, int item, int version) override
    {
        Call call(this->store, ticket, module, Call::Write);
        const int list = ListOfItem(call, item);
        if (!list)
            return;
        NeedMayChange(call, OwnerOfList(call, list));
        NeedVersion(call, list, version);
        for (QList<int> gone{item}; !gone.isEmpty();) {
            call.store.Run(QString("DELETE FROM %1 WHERE ItemID IN ?").arg(tables.items), {SqlValue::List(gone)});
            Recordset below = call.store.Read(QString("SELECT ItemID FROM %1 WHERE ListID = ? AND ParentItemID IN ?").arg(tables.items),
                                              {list, SqlValue::List(gone)});
            for (gone.clear(); !below.Eof(); below.Next())
                gone << below.Int(0);
        }
        call.Commit();
    }

    Recordset GetTemplateLists(const Ticket &ticket, UserID user) override
    {
        Call call(this->store, ticket, module);
        if (user && user != call.user)
            throw ServerError(erWrongUser);
        return Alphabetical(call.store.Read(QString("SELECT l.* FROM %1 l WHERE l.UserID IS NULL OR l.UserID = ?").arg(tables.lists), {user}), "Name");
    }
    Recordset NewTemplateList(const Ticket &ticket) override { return GetTemplateList(ticket, 0); }
    Recordset GetTemplateList(const Ticket &ticket, int list) override
    {
        Call call(this->store, ticket, module);
        return call.store.Read(QString("SELECT l.* FROM %1 l WHERE l.ListID = ? AND (l.UserID IS NULL OR l.UserID = ?)").arg(tables.lists),
                               {list, call.user});
    }
    int SaveTemplateList(const Ticket &ticket, const Recordset &list) override
    {
        Call call(this->store, ticket, module, Call::Write);
        for (int row = 0; row < list.RowCount(); ++row) {
            NeedMayAdd(call, UserID(list.ValueAt(row, list.Field(u"UserID")).toInt()));
            if (const int id = list.ValueAt(row, list.Field(u"ListID")).toInt(); id > 0 && list.State(row) != RowState::New)
                NeedMayChange(call, OwnerOfList(call, id));
        }
        const int id = call.Apply(tables.lists, list).id;
        call.Commit();
        return id ? id : list.IsOpen() ? list.Int("ListID") : 0;
    }
    void DeleteTemplateList(const Ticket &ticket, int list, int version) override
    {
        Call call(this->store, ticket, module, Call::Write);
        NeedMayChange(call, OwnerOfList(call, list));
        NeedVersion(call, list, version);
        for (const char *const table : {tables.items, tables.lists})
            call.store.Run(QString("DELETE FROM %1 WHERE ListID = ?").arg(table), {list});
        call.Commit();
    }

protected:
    Recordset ItemsOfLists(const Ticket &ticket, const QString &lists)      // ",12,13,"
    {
        Call call(this->store, ticket, module);
        QList<int> ids;
        for (const QString &id : lists.split(',', Qt::SkipEmptyParts))
            ids << id.toInt();
        return call.store.Read("SELECT i.* " + ReadableItems() + "i.ListID IN ? ORDER BY i.ItemID", {call.user, SqlValue::List(ids)});
    }

private:
    static QString ReadableItems()
    {
        return QString("FROM %1 i JOIN %2 l ON l.ListID = i.ListID WHERE (l.UserID IS NULL OR l.UserID = ?) AND ").arg(tables.items, tables.lists);
    }
    static int ListOfItem(Call &call, int item)
    {
        return call.store.Value(QString("SELECT ListID FROM %1 WHERE ItemID = ?").arg(tables.items), {item}).toInt();
    }
    static UserID OwnerOfList(Call &call, int list)     // none for a common list
    {
        const Recordset stored = call.store.Read(QString("SELECT UserID FROM %1 WHERE ListID = ?").arg(tables.lists), {list});
        if (stored.IsEmpty())
            throw ServerError(erNoRecordAffected, tables.lists);
        return stored.Get<UserID>(0);
    }
    // Throws when a template of the list has changed since it was shown, so that a deletion does not take along what a colleague has written.
    static void NeedVersion(Call &call, int list, int version)
    {
        if (!call.store.Run(QString("UPDATE %1 SET RowVersion = RowVersion + 1 WHERE ListID = ? AND RowVersion = ?").arg(tables.lists), {list, version}))
            throw FacadeError::RowChanged(QCoreApplication::translate("TemplateServing", "A colleague has changed the templates of this list meanwhile. "
                                                                                         "Nothing was deleted."));
    }
    static void NeedMayChange(Call &call, UserID owner)
    {
        if (owner.value <= 0)
            call.NeedAdminLevel(adLocal);
        else if (owner != call.user)
            throw ServerError(erWrongUser);
    }
    static void NeedMayAdd(Call &call, UserID owner)
    {
        if (owner.value > 0 || !tables.allMayAdd)
            NeedMayChange(call, owner);
    }
};
