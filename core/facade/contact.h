#pragma once
#include "core/facade/remote.h"

// Contacts with patients: visits, telephone calls, letters.
class IContact {
public:
    static constexpr char remoteName[] = "IContact";
    virtual ~IContact() = default;

    virtual Recordset GetContacts(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;     // Name, DataDate, UseTime, OwnedBy, UnitID; newest first
    virtual Recordset GetContactTypes(const Ticket &ticket, CaseBookID caseBook) = 0;       // TermID, TermName, Description, Favorite
    // ContactCount: of that day, whether its time counts or not
    virtual Recordset GetContactCount(const Ticket &ticket, DateTime date, AnyUserID user, PatientID patient, CaseBookID caseBook, bool useTime) = 0;
    virtual bool GetCheckContact(const Ticket &ticket, CaseBookID caseBook) = 0;            // such casebooks ask for a contact
};

using CoContact = Remote<IContact>;
