#include "core/facade/todo.h"
#include "core/base/moduleid.h"
#include "core/facade/webbrowser.h"
#include "server/links.h"
#include "server/people.h"
#include "server/server.h"

// Rows that belong to one user: tasks, their categories, and web links.
namespace {
constexpr Table taskTables[] = {
    {"ToDoCategory", {Key(Int("CategoryID")), Text("CategoryName", 50), Ref(Int("Owner"), "UserAccount")}, {"Owner"}},
    {"ToDo",
     {Key(Int("ToDoID")), Ref(Int("Owner"), "UserAccount"), Text("Subject", 50), Memo("Description"), Time("CreatedDate"), Day("StartDate"), Day("DueDate"),
      Day("DoneDate"), Text("Priority", 1), Ref(OrNull(Int("CategoryID")), "ToDoCategory"), Ref(OrNull(Int("PatientID")), "Patient"), Int("RowVersion")},
     {"Owner, PatientID", "Owner WHERE DoneDate IS NULL", "CategoryID"}},
};
constexpr Table linkTables[] = {
    {"WebAddress", {Key(Int("WebAddressID")), Ref(Int("UserID"), "UserAccount"), Text("Name", 50), Text("URL", 250), Memo("Description")}, {"UserID"}},
};

const QString priorityOrder = "CASE t.Priority WHEN 'H' THEN 1 WHEN 'M' THEN 2 ELSE 3 END AS PriorityOrder:int";

struct Owned {
    const char *table, *key, *owner;
    ErrorNumber othersError;

    // False when there is no such row.
    bool NeedOwn(Call &call, int id) const
    {
        const QVariant user = call.store.Value(QString("SELECT %1 FROM %2 WHERE %3 = ?").arg(owner, table, key), {id});
        if (user.isValid() && UserID(user.toInt()) != call.user)
            throw ServerError(othersError);
        return user.isValid();
    }
    // Throws unless all changed rows are the caller's own, and answers the ids of deleted ones.
    QList<int> Check(Call &call, const Recordset &rows) const
    {
        QList<int> deleted;
        for (int row = 0; row < rows.RowCount(); ++row) {
            const RowState state = rows.State(row);
            const int id = rows.ValueAt(row, rows.Field(QString(key))).toInt();
            if (state == RowState::Changed && !NeedOwn(call, id))
                throw ServerError(erDataRowNotFound);
            if (state == RowState::Deleted && NeedOwn(call, id))
                deleted << id;
        }
        return deleted;
    }
    int Apply(Call &call, const Recordset &rows) const { return call.store.Apply(table, rows, {{owner, call.user}}).id; }
};
constexpr Owned tasks{"ToDo", "ToDoID", "Owner", erWrongUser}, categories{"ToDoCategory", "CategoryID", "Owner", erWrongUser},
    webLinks{"WebAddress", "WebAddressID", "UserID", erOthersWebAddress};

class ToDoServer : public ServerOf<IToDo> {
public:
    using ServerOf::ServerOf;

    Recordset GetToDoList(const Ticket &ticket, UserID user) override
    {
        return OfUser(ticket, user, "SELECT t.*, " + priorityOrder + ", " + LinkCount(lkToDo, "t.ToDoID") + " AS AttachmentCount:int, " + fields::patientInList
                                    + " FROM ToDo t LEFT JOIN Patient p ON p.PatientID = t.PatientID "
                                    "WHERE t.Owner = ? ORDER BY t.ToDoID", {});
    }
    bool HasToDos(const Ticket &ticket, UserID user, PatientID patient) override
    {
        return !OfUser(ticket, user, "SELECT t.ToDoID FROM ToDo t WHERE t.Owner = ? AND (t.PatientID = ? OR ? = 0) LIMIT 1", {patient, patient}).IsEmpty();
    }
    Recordset GetMiniToDoList(const Ticket &ticket, UserID user, PatientID patient) override
    {
        return OfUser(ticket, user, "SELECT " + priorityOrder + ", t.Subject, t.DueDate FROM ToDo t WHERE t.Owner = ? AND t.DoneDate IS NULL "
                                    "AND (t.StartDate IS NULL OR t.StartDate <= ?) AND (t.PatientID = ? OR ? = 0) ORDER BY t.ToDoID",
                                    {Today(), patient, patient});
    }

    Task NewToDo(const Ticket &ticket) override { return GetToDo(ticket, 0); }
    Task GetToDo(const Ticket &ticket, int task) override
    {
        Call call(store, ticket, miToDo);
        tasks.NeedOwn(call, task);
        return {store.Read("SELECT t.* FROM ToDo t WHERE t.ToDoID = ?", {task}), ReadLinks(store, {lkToDo, task})};
    }
    int SaveToDo(const Ticket &ticket, const Recordset &task, const Recordset &links) override
    {
        Call call(store, ticket, miToDo, Call::Write);
        if (task.RowCount() != 1 || task.State(0) == RowState::Deleted)
            throw ServerError(erMultipleRecords);
        const int stored = task.State(0) == RowState::New ? 0 : task.ValueAt(0, task.Field(u"ToDoID")).toInt();
        if (task.State(0) != RowState::New && !tasks.NeedOwn(call, stored))
            throw ServerError(erDataRowNotFound);
        // The category may have been deleted since the task was opened.
        Recordset row = task.Clone();
        row.First();
        if (!row.IsNull("CategoryID") && !categories.NeedOwn(call, row.Int("CategoryID"))) {
            row.Clear("CategoryID");
            row.Post();
        }
        const int saved = tasks.Apply(call, row), id = stored ? stored : saved;
        ReplaceLinks(store, {lkToDo, id}, links);
        // A link opens its record in the casebook of the task's patient.
        const int patient = store.Value("SELECT PatientID FROM ToDo WHERE ToDoID = ?", {id}).toInt();
        for (Recordset linked = ReadLinks(store, {lkToDo, id}); !linked.Eof(); linked.Next())
            if (!linked.IsNull("DataRowID") && store.Value("SELECT PatientID FROM DataRow WHERE DataRowID = ?", {linked.Int("DataRowID")}).toInt() != patient)
                throw ServerError(erWrongLinkedDataRow);
        call.Commit();
        return id;
    }
    void DeleteToDo(const Ticket &ticket, const Recordset &task) override
    {
        Call call(store, ticket, miToDo, Call::Write);
        for (const int id : tasks.Check(call, task)) {
            DeleteLinks(store, {lkToDo, id});
            store.Run("DELETE FROM ToDo WHERE ToDoID = ?", {id});
        }
        call.Commit();
    }

    Recordset GetCategories(const Ticket &ticket) override
    {
        Call call(store, ticket, miToDo);
        return Alphabetical(store.Read("SELECT c.* FROM ToDoCategory c WHERE c.Owner = ?", {call.user}), "CategoryName");
    }
    Recordset NewCategory(const Ticket &ticket) override { return GetCategory(ticket, 0); }
    Recordset GetCategory(const Ticket &ticket, int category) override
    {
        Call call(store, ticket, miToDo);
        categories.NeedOwn(call, category);
        return store.Read("SELECT c.* FROM ToDoCategory c WHERE c.CategoryID = ?", {category});
    }
    int SaveCategory(const Ticket &ticket, const Recordset &category) override
    {
        Call call(store, ticket, miToDo, Call::Write);
        for (const int id : categories.Check(call, category))
            store.Run("UPDATE ToDo SET CategoryID = NULL WHERE CategoryID = ?", {id});
        const int id = categories.Apply(call, category);
        call.Commit();
        return id;
    }

private:
    Recordset OfUser(const Ticket &ticket, UserID user, const QString &select, const SqlValues &more)
    {
        Call call(store, ticket, miToDo);
        if (user != call.user)
            throw ServerError(erWrongUser);
        return store.Read(select, SqlValues{user} + more);
    }
};

class WebBrowserServer : public ServerOf<IWebBrowserFacade> {
public:
    using ServerOf::ServerOf;

    Recordset GetWebAddresses(const Ticket &ticket) override
    {
        Call call(store, ticket, miWebBrowser);
        return Alphabetical(store.Read("SELECT WebAddressID, Name, URL, Description FROM WebAddress WHERE UserID = ?", {call.user}), "Name");
    }
    void SaveWebAddresses(const Ticket &ticket, const Recordset &links) override
    {
        Call call(store, ticket, miWebBrowser, Call::Write);
        webLinks.Check(call, links);
        webLinks.Apply(call, links);
        call.Commit();
    }
    Recordset GetExtModules(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miWebBrowser);
        call.NeedUnit(unit);
        return store.Read("SELECT m.ExtModuleID, m.Name, m.ClassID, m.Casebook, m.Mywork, m.SendTo, m.Minimodule FROM ExtModule m "
                          "WHERE NOT EXISTS (SELECT 1 FROM ExtModuleUnit u WHERE u.ExtModuleID = m.ExtModuleID) "
                          "OR EXISTS (SELECT 1 FROM ExtModuleUnit u WHERE u.ExtModuleID = m.ExtModuleID AND u.UnitID = ?) ORDER BY m.ExtModuleID", {unit});
    }
};
}

void AddToDo(Server &server)
{
    server.Add(taskTables).Provide<CoToDo, IToDo, ToDoServer>();
}

void AddWebLinks(Server &server)
{
    server.Add(linkTables).Provide<CoWebBrowser, IWebBrowserFacade, WebBrowserServer>();
}
