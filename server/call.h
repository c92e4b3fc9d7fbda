#pragma once
#include "server/store.h"

// One call of a client: who calls, whether he may, and one transaction. Without Commit() everything is undone.
class Call {
public:
    enum Kind { Read, Write };

    // Throws when the ticket is unknown or expired, no unit is chosen, or the user may not use the module (0: open to everybody).
    Call(Store &store, const Ticket &ticket, int module, Kind kind = Read);
    ~Call();
    Call(const Call &) = delete;
    void Commit();

    Store &store;
    const DateTime now = Now(); // one moment for the whole call
    int session = 0;
    UserID user;
    UserDataID userData;
    UnitID unit;

    int AdminLevel();                                   // 0 user, 1 unit administrator, 2 system administrator
    void NeedAdminLevel(int level);                     // error 197
    void NeedUnit(UnitID other);                        // error 121 unless the user works there

    // What the unit may do with a casebook type: 0 nothing, 1 read, 2 document for others, 3 everything.
    int Access(CaseBookID casebook);
    void NeedRead(CaseBookID casebook);                 // error 15
    void NeedWrite(CaseBookID casebook);                // error 16

    UserDataID UserData(AnyUserID user);                // the newest data of a user, or the given version; error 4 or 5
    UserID User(AnyUserID user);
    bool MaySignFor(UserID other, char kind);           // 'S' sign, 'C' countersign

    // Writes a recordset to a table that has no versions; Created and CreatedBy of new rows are this call's.
    Applied Apply(const char *table, const Recordset &rows, const SqlColumns &always = {});
};
