#pragma once
#include "server/store.h"

// One call of a client: who calls, whether he may, and one transaction. Without Commit() everything is undone.
class Call {
public:
    enum Kind { Read, Write };
    static constexpr int session = -1;                  // as a module: the operations with which a session begins, before a unit is chosen

    // Throws when the ticket is unknown or expired, no unit is chosen, or the user may not use the module (0: open to everybody).
    Call(Store &store, const Ticket &ticket, int module, Kind kind = Read);
    // In somebody's name, inside a transaction that is open already: for whoever loads records.
    Call(Store &store, UserID user, UnitID unit);
    ~Call();
    Call(const Call &) = delete;
    void Commit();

    Store &store;
    const DateTime now = Now();                         // one moment for the whole call
    int sessionID = 0;
    UserID user;
    UserDataID userData;
    UnitID unit;

    int AdminLevel();                                   // 0 user, 1 unit administrator, 2 system administrator
    void NeedAdminLevel(int level);                     // error 197
    bool MayUse(int module);                            // whether the user is restricted to others
    bool WorksAt(UserID other, UnitID place);           // an active user of an active unit
    void NeedUnit(UnitID other);                        // error 121 unless the caller works there

    // What the unit may do with a casebook type: 0 nothing, 1 read, 2 document for others, 3 everything.
    int Access(CaseBookID casebook);
    int Access(CaseBookID casebook, UnitID place);
    void NeedRead(CaseBookID casebook);                 // error 15
    void NeedWrite(CaseBookID casebook);                // error 16

    UserDataID UserData(AnyUserID of);                  // the newest data of a user, or the given version; error 4 or 5
    UserID User(AnyUserID of);
    QList<UserID> WorksFor(UnitID place, CaseBookID casebook);      // whom the caller may document for there, himself included
    // "S" sign today, "C" countersign what was documented on that day.
    bool MaySignFor(UserID other, const char *kind = "S", DateTime day = Today());

    // Writes a recordset to a table that has no versions; Created and CreatedBy of new rows are this call's.
    Applied Apply(const char *table, const Recordset &rows, const SqlColumns &always = {});

private:
    void Identify(const Ticket &ticket, int module);

    const bool joined_ = false;
    DateTime lastUse_;
    QHash<CaseBookID, int> access_;
};

// A row of SystemSetting: lines of a name, "=" and a value.
QString SystemSettingText(Store &store, const QString &name);
QHash<QString, QString> SystemSetting(Store &store, const QString &name);

// Lists that people read are sorted as their language sorts; the stores only compare bytes.
Recordset Alphabetical(const Recordset &rows, FieldKey field);
