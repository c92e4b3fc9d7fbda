#pragma once
#include "core/base/rowvalues.h"
#include "core/facade/levels.h"
#include "server/store.h"

// One call of a client: which user calls, what this user may do, and one transaction. Without Commit() everything is undone. All calls of
// a click (core/facade/together.h) share one transaction, and a call that fails ends them all.
class Call {
public:
    enum Kind { Read, Write };
    static constexpr int session = -1;                  // as a module: the operations with which a session begins, before a unit is chosen

    // Throws when the ticket is unknown or expired, no unit is chosen, or the user may not use the module (0: open to everybody).
    Call(Store &store, const Ticket &ticket, int module, Kind kind = Read);
    // In the name of a user, inside a transaction that is open already: for the loader of records.
    Call(Store &store, UserID user, UnitID unit);
    ~Call();
    Call(const Call &) = delete;
    void Commit();
    // First in an operation that checks a rule and then writes: a second call with this name waits until the first has ended,
    // and then reads what the first has written. Without this wait two workstations on PostgreSQL pass the same check.
    void Alone(const QString &name) { store.Alone(name); }

    Store &store;
    const DateTime now = Now();                         // one moment for the whole call
    int sessionID = 0;
    UserID user;
    UserDataID userData;
    UnitID unit;
    DataRowID newRecord;                                // the number that a loaded file gives the record

    TAdminLevel AdminLevel();
    void NeedAdminLevel(TAdminLevel level);             // erAdminRightsRequired
    bool MayUse(int module);                            // false: the user is restricted to other modules
    bool WorksAt(UserID other, UnitID place);           // an active user of an active unit
    void NeedUnit(UnitID other);                        // erNoAccessToUnit unless the caller works there

    TAccessLevel Access(CaseBookID casebook);
    TAccessLevel Access(CaseBookID casebook, UnitID place);
    void NeedRead(CaseBookID casebook);                 // erNoReadAccess
    void NeedWrite(CaseBookID casebook);                // erNoWriteAccess

    UserDataID UserData(AnyUserID of);                  // the newest name and title of the user, or the given ones; throws for an unknown user
    UserID User(AnyUserID of);
    QList<UserID> WorksFor(UnitID place, CaseBookID casebook);      // the colleagues for whom the caller may document there, and the caller
    // "S" sign today, as everybody may for himself; "C" countersign what was documented on that day.
    bool MaySignFor(UserID other, const char *kind = "S", DateTime day = Today());

    // Writes a recordset to a table that has no versions; new rows get the caller as CreatedBy and "now" as Created.
    Applied Apply(const char *table, const Recordset &rows, const SqlColumns &always = {});

private:
    void Begin(const Ticket &ticket, int module, Kind kind);
    void NoteLastUse();
    void EndAll() noexcept;

    enum { Own, OfClick, OfLoader } const transaction_;
    const int thrown_ = std::uncaught_exceptions();
    bool isDone_ = false;
    quint64 changes_ = 0;                               // of the store, counted when this call began
    std::optional<UnitID> worksAt_;                     // the caller's unit, once it is known that the caller works there
    DateTime noted_, used_;                             // the last use of the session: in the store, and now
    QHash<CaseBookID, TAccessLevel> access_;
};

// A row of SystemSetting: lines of a name, "=" and a value.
QString SystemSettingText(Store &store, const QString &name);
QHash<QString, QString> SystemSetting(Store &store, const QString &name);

// Lists that people read are sorted as their language sorts; the stores only compare bytes. Two colleagues or pharmacies of one name would be one and the
// same to who chooses: behind such a name stand the fields that tell them apart.
Recordset Alphabetical(const Recordset &rows, FieldKey field, const QStringList &apart = {});
