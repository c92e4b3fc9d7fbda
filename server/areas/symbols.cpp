#include "core/base/moduleid.h"
#include "core/facade/heredity.h"
#include "core/facade/symbol.h"
#include "server/server.h"

namespace {
constexpr TableColumn symbolColumns[] = {Text("Name", 50), Blob("Image"), Memo("Comment")};
constexpr RecordClass symbol{.number = rcSymbol, .table = "Symbol", .classID = "{7C81BDF2-747D-4543-94D3-FEBB6DEAD0E4}",
                             .columns = symbolColumns, .ofPerson = true};
constexpr Table tables[] = {
    {"SymbolItem", {Key(Int("SymbolID")), Text("Name", 50), Blob("Image"), Memo("Description")}},
    {"JournalTypeSymbol", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(Ref(Int("SymbolID"), "SymbolItem")), Int("SortOrder")}},
};
constexpr TableColumn heredityColumns[] = {Ref(OrNull(Int("Heredity")), "Term"), Text("HeredityText", 100), Bool("Mother"), Bool("Father"),
                                           Bool("Sibling"), Bool("OtherRelative"),
                                           Memo("OtherRelativeText"), Bool("OtherRisk"), Memo("Comment")};
constexpr RecordClass heredity{.number = rcHeredity, .table = "Heredity", .classID = "{5290F602-7BA9-41CA-BDC0-4F40664FEF1D}",
                               .columns = heredityColumns};

class SymbolServer : public ServerOf<ISymbol, IHeredity> {
public:
    using ServerOf::ServerOf;

    Recordset GetSymbolList(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miSymbol);
        return store.Read("SELECT s.SymbolID, s.Name, s.Image, s.Description FROM JournalTypeSymbol j JOIN SymbolItem s ON s.SymbolID = j.SymbolID "
                          "WHERE j.JournalTypeID = ? ORDER BY j.SortOrder, s.SymbolID", {caseBook});
    }
    Recordset GetPatientSymbols(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miSymbol);
        return DataRows(call).List(symbol, patient, caseBook, {.limit = limit});
    }
    Recordset GetLatestHeredity(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miHeredity);
        return DataRows(call).List(heredity, patient, caseBook, {.limit = limit});
    }
};
}

void AddSymbols(Server &server)
{
    server.Add(tables).Add(symbol).Add(heredity).Provide<CoSymbol, ISymbol, SymbolServer>().Provide<CoHeredity, IHeredity, SymbolServer>();
}
