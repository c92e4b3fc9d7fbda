#pragma once
#include "core/facade/remote.h"

// [vaccination] = [row] and the fields after it as in drfacade.h, Name, Disease, Quantity, Iteration, Administration, Location, Manufacturer,
//     BatchNr, CounterIndication, Comment, NotTaken, ATC, SideEffectReported, SideEffectComment
// [term] = TermID, TermName, Active
class IVaccination {
public:
    static constexpr char remoteName[] = "IVaccination";
    virtual ~IVaccination() = default;

    virtual Recordset NewVaccination(const Ticket &ticket) = 0;                             // [vaccination], no rows
    virtual Recordset GetPatientVaccinations(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;      // [vaccination]; doses taken, of all registrations
    // Name, Disease, Description, Quantity, AdministrationID, LocationID, Manufacturer, ATC, InfoURL
    virtual Recordset GetVaccines(const Ticket &ticket) = 0;
    virtual Recordset GetAdministrationTerms(const Ticket &ticket) = 0;                     // [term]
    virtual Recordset GetLocationTerms(const Ticket &ticket) = 0;                           // [term]
    // With these the code of a vaccine is compared. Discontinued ones have a CancelDataRowID.
    virtual Recordset GetAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &categories) = 0;       // as GetWarnings, Category
    virtual Recordset GetWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;                // ATCCode, CancelDataRowID, Text, Comment
};

using CoVaccination = Remote<IVaccination>;
