#include "server/areas/contacts.h"
#include "core/facade/contact.h"
#include "server/server.h"
#include "server/terms.h"

namespace {
constexpr TableColumn columns[] = {Ref(Int("TermID"), "Term"), Text("Name", 100), Memo("Comment")};
constexpr RecordClass contact{.number = rcContact, .table = "Contact", .classID = "{EC51CFA8-A810-4622-B451-3F9AFE60BA02}",
                              .columns = columns};

// The contact types of each casebook type. A casebook type without any offers all of them.
constexpr Table tables[] = {{"ContactType", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(Ref(Int("TermID"), "Term")), Bool("Favorite")}}};

class ContactServer : public ServerOf<IContact> {
public:
    using ServerOf::ServerOf;

    Recordset GetContacts(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, contact.Module());
        return DataRows(call).List(contact, patient, caseBook, {.limit = limit});
    }
    Recordset GetContactTypes(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, contact.Module());
        return ContactTypes(store, caseBook);
    }
    Recordset GetContactCount(const Ticket &ticket, DateTime date, AnyUserID user, PatientID patient, CaseBookID caseBook, bool) override
    {
        Call call(store, ticket, contact.Module());
        const int count = DataRows(call).List(contact, patient, caseBook,
                                              {.where = "r.OwnerID = ? AND r.JournalTypeID = ? AND v.DataDate >= ? AND v.DataDate < ?",
                                                                          .values = {call.User(user), caseBook, date.Day(),
                                                                                     date.Day().AddDays(1)}}).RecordCount();
        return store.Read("SELECT ? AS ContactCount:int", {count});
    }
    bool GetCheckContact(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, contact.Module());
        return store.Value("SELECT CheckContact FROM JournalType WHERE JournalTypeID = ?", {caseBook}).toBool();
    }
};
}

const RecordClass &ContactClass()
{
    return contact;
}

Recordset ContactTypes(Store &store, CaseBookID caseBook)
{
    return store.Read("SELECT t.TermID, t.TermName, t.Description, COALESCE(c.Favorite, 0) AS Favorite:bool FROM TermUse x JOIN Term t ON t.TermID = x.TermID "
                      "LEFT JOIN ContactType c ON c.TermID = t.TermID AND c.JournalTypeID = ? WHERE x.TermUsageID = ? AND x.Active = 1 "
                      "AND (c.TermID IS NOT NULL OR NOT EXISTS (SELECT 1 FROM ContactType o WHERE o.JournalTypeID = ?)) ORDER BY x.SortOrder, t.TermID",
                      {caseBook, int(tuContactTypes), caseBook});
}

void AddContacts(Server &server)
{
    server.Add(tables).Add(contact).Provide<CoContact, IContact, ContactServer>();
}
