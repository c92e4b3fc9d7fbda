#pragma once
#include "core/facade/remote.h"

// Waiting lists. The id of a place is a GUID as a text.
// [place] = TmWItemID, TmWItemVersion, TmWaitListID, Priority, CategoryID, WaitedSince, BookFrom, BookBefore, Called, Booked, TmItemID,
//           TmItemLinkID, Duration, Why, Todo, Description, Deleted, CreatedBy, Created
class ITmWaitList {
public:
    static constexpr char remoteName[] = "ITmWaitList";
    virtual ~ITmWaitList() = default;

    // [place], PatientID, [links] as in tmclient.h; no rows for an unknown id
    virtual std::array<Recordset, 3> GetWaitingItem(const Ticket &ticket, const QString &place) = 0;
    virtual std::array<Recordset, 3> GetWaitingItemVersion(const Ticket &ticket, const QString &place, int version) = 0;
    virtual std::array<Recordset, 3> NewWaitingItem(const Ticket &ticket) = 0;
    // One place in a call. Patients and links are complete; closed ones stay as they were.
    virtual QString SaveWaitingItem(const Ticket &ticket, const Recordset &place, const Recordset &patients, const Recordset &links) = 0;
    // Saves an appointment for patients of this place, as ITmClient::SaveItem does, and takes the place off the list when all of them are booked.
    // Refused when somebody has booked or changed the place since that version.
    virtual QString BookWaitingItem(const Ticket &ticket, const QString &place, int version, const Recordset &item, const Recordset &patients,
                                    const Recordset &links, const QStringList &accepted) = 0;
    virtual Recordset GetWaitingItemVersions(const Ticket &ticket, const QString &place) = 0;       // TmWItemVersion, CreatedBy, Created

    // TmWItemID, TmWItemVersion, Description, Priority, CategoryID, WaitedSince, BookFrom, BookBefore, Called, PatientCount, DataRowCount
    virtual Recordset GetWaitingList(const Ticket &ticket, int list) = 0;
    virtual Recordset GetWaitingListPrint(const Ticket &ticket, int list) = 0;      // [place], [patient], Language, Nationality; a row a patient
    // [place], TmWaitListName, PatientCount, DataRowCount. Previous ones are those that were booked.
    virtual Recordset GetPatientWaitings(const Ticket &ticket, PatientID patient, UnitID unit, bool previous, bool deleted) = 0;

    virtual Recordset GetWaitLists(const Ticket &ticket, UnitID unit) = 0;          // TmWaitListID, Name
    virtual Recordset GetCategories(const Ticket &ticket, int list) = 0;            // TermID, TermName
    virtual Recordset GetWaitListSummary(const Ticket &ticket) = 0;                 // Name, ItemCount, ItemPassed; of the session's unit
};

using CoTmWaitList = Remote<ITmWaitList>;
