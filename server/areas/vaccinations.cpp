#include "core/base/moduleid.h"
#include "core/facade/vaccination.h"
#include "server/areas/warnings.h"
#include "server/server.h"
#include "server/terms.h"

namespace {
enum { tuAdministrations = 150, tuLocations };

constexpr TableColumn columns[] = {Text("Name", 50), Memo("Disease"), Text("Quantity", 50), FromZero(Int("Iteration")),
                                   Text("Administration", 50), Text("Location", 50),
                                   Text("Manufacturer", 50), Text("BatchNr", 50), Text("CounterIndication", 1), Memo("Comment"),
                                   Bool("NotTaken"), Text("ATC", 8),
                                   Time("SideEffectReported"), Memo("SideEffectComment")};
constexpr RecordClass vaccination{.number = rcVaccination, .table = "Vaccination", .classID = "{3206AF82-7033-4199-8553-9D1DC7205E22}",
                                  .columns = columns, .ofPerson = true};

constexpr Table tables[] = {
    {"Vaccine",
     {Key(Int("VaccineID")), Text("Name", 50), Memo("Disease"), Memo("Description"), Text("Quantity", 50), Ref(OrNull(Int("AdministrationID")), "Term"),
      Ref(OrNull(Int("LocationID")), "Term"), Text("Manufacturer", 50), Text("ATC", 8), Text("InfoURL", 250)},
     {"unique Name"}},
};

class VaccinationServer : public ServerOf<IVaccination> {
public:
    using ServerOf::ServerOf;

    Recordset NewVaccination(const Ticket &ticket) override
    {
        Call call(store, ticket, miVaccination);
        return DataRows(call).Get(vaccination, {});
    }
    Recordset GetPatientVaccinations(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miVaccination);
        return DataRows(call).List(vaccination, patient, caseBook, {.where = "c.NotTaken = 0", .limit = limit});
    }
    Recordset GetVaccines(const Ticket &ticket) override
    {
        Call call(store, ticket, miVaccination);
        return Alphabetical(store.Read("SELECT Name, Disease, Description, Quantity, AdministrationID, LocationID, Manufacturer, ATC, InfoURL FROM Vaccine"), "Name");
    }
    Recordset GetAdministrationTerms(const Ticket &ticket) override { return Terms(ticket, tuAdministrations); }
    Recordset GetLocationTerms(const Ticket &ticket) override { return Terms(ticket, tuLocations); }
    Recordset GetAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &categories) override
    {
        Call call(store, ticket, miVaccination);
        return AttentionCodes(call, patient, caseBook, categories);
    }
    Recordset GetWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miVaccination);
        return WarningCodes(call, patient, caseBook);
    }

private:
    Recordset Terms(const Ticket &ticket, int usage)
    {
        Call call(store, ticket, miVaccination);
        return TermsOfUsage(store, usage);
    }
};
}

void AddVaccinations(Server &server)
{
    server.Add(tables).Add(vaccination).Provide<CoVaccination, IVaccination, VaccinationServer>();
}
