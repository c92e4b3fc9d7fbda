#include "server/call.h"
#include "core/facade/presence.h"
#include "server/session.h"
#include "server/statementcount.h"

Call::Call(Store &store, const Ticket &ticket, int module, Kind kind) : store(store), transaction_(store.click ? OfClick : Own)
{
    if (store.click) {
        if (ticket != store.click->ticket)
            throw std::logic_error("Somebody else's call inside of a click");
        store.click->NeedWhole();
    }
    const bool isFirst = !store.IsOpen();
    try {
        if (beforeCall)
            beforeCall();
        Begin(ticket, module, kind);
        if (isFirst && used_ > noted_) {
            NoteLastUse();
            Begin(ticket, module, kind);
        }
    } catch (...) {
        EndAll();
        throw;
    }
    changes_ = store.Changes();
}

Call::Call(Store &store, UserID user, UnitID unit) : store(store), user(user), unit(unit), transaction_(OfLoader)
{
    userData = UserData(user);
}

// What a part of a click has written cannot be taken back alone.
Call::~Call()
{
    if (transaction_ == Own || (transaction_ == OfClick && (std::uncaught_exceptions() > thrown_ || (!isDone_ && store.Changes() != changes_))))
        EndAll();
}

void Call::EndAll() noexcept
{
    store.Rollback();
    if (store.click)
        store.click->isEnded = true;
}

void Call::Commit()
{
    if (transaction_ == Own) {
        store.Commit();
        store.NoteSaved();
    }
    isDone_ = true;
}

// In a transaction of its own: a failed call is a use of the session, too, and a call that reads cannot write. Where the moment cannot be
// noted, as on a full disk, people still read, and are not logged out for want of the note.
void Call::NoteLastUse()
{
    store.Rollback();
    try {
        store.Begin(true);
        store.Run("UPDATE Session SET LastUse = ? WHERE SessionID = ? AND Ended IS NULL", {used_, sessionID});
        store.Commit();
    } catch (const FacadeError &error) {
        store.Rollback();
        if (error.Number() == erNotConnected)
            throw;                      // a server that stands still is not waited for twice
        store.lastUses[sessionID] = used_;
    }
}

void Call::Begin(const Ticket &ticket, int module, Kind kind)
{
    const char *const select =
        "SELECT s.SessionID, s.UserID, s.UserDataID, s.UnitID, s.LastUse, "
        "CASE WHEN s.Ended IS NULL AND u.Active = 1 THEN 1 ELSE 0 END AS Open:bool, "
        "CASE WHEN NOT EXISTS (SELECT 1 FROM UserModule m WHERE m.UserID = s.UserID) "
        "OR EXISTS (SELECT 1 FROM UserModule m WHERE m.UserID = s.UserID AND m.ModuleID = ?) THEN 1 ELSE 0 END AS MayUse:bool, "
        "CASE WHEN EXISTS (SELECT 1 FROM UserUnit w JOIN Unit n ON n.UnitID = w.UnitID WHERE w.UserID = s.UserID AND w.UnitID = s.UnitID AND n.Active = 1) "
        "THEN 1 ELSE 0 END AS WorksThere:bool, (%1) AS Steps:int "
        "FROM Session s JOIN UserAccount u ON u.UserID = s.UserID WHERE s.TicketHash = ?";
    const QString caller = QString(select).arg(Store::countSteps);
    const SqlValues values{module, TicketHash(ticket)};
    // The transaction of a whole click writes, also when its first call only reads.
    const bool joins = transaction_ == OfClick && store.IsOpen();
    const bool writes = kind != Read || (transaction_ == OfClick && !store.click->onlyReads);
    const Recordset found = joins && store.click->callers.contains(module) ? store.click->callers[module]
        : joins ? store.Read(caller, values) : store.Begin(writes, caller, values);
    if (transaction_ == OfClick)
        store.click->callers[module] = found;
    if (found.IsEmpty())
        throw ServerError(erInvalidTicket);
    store.RefuseNewer(found.Int("Steps"));
    sessionID = found.Int("SessionID");
    noted_ = std::max(found.Date("LastUse"), store.lastUses.value(sessionID));
    used_ = std::max(noted_, std::min(lastUse(), ThisMinute()));         // the clock may have been set back since
    const auto isOver = [&](DateTime since, DateTime moment) { return moment > since.AddMinutes(1) && moment > since.AddMinutes(SessionMinutes(store)); };
    if (!found.Bool("Open") || isOver(noted_, used_) || isOver(used_, UtcNow()))
        throw ServerError(erSessionEnded);
    user = found.Get<UserID>("UserID");
    userData = found.Get<UserDataID>("UserDataID");
    unit = found.Get<UnitID>("UnitID");
    worksAt_ = found.Bool("WorksThere") ? std::optional(unit) : std::nullopt;
    if (module == session)
        return;
    if (!worksAt_)                      // the user has chosen no unit yet, or has left it since
        throw ServerError(erNoAccessToUnit);
    if (module && !found.Bool("MayUse"))
        throw ServerError(erInsufficientRights);
}

TAdminLevel Call::AdminLevel()
{
    const Recordset rights = store.Read("SELECT a.SystemAdmin, u.AdminLevel FROM UserAccount a JOIN UserUnit u ON u.UserID = a.UserID "
                                        "WHERE a.UserID = ? AND u.UnitID = ?", {user, unit});
    return rights.Bool("SystemAdmin") ? adSystem : TAdminLevel(rights.Int("AdminLevel"));
}

void Call::NeedAdminLevel(TAdminLevel level)
{
    if (AdminLevel() < level)
        throw ServerError(erAdminRightsRequired);
}

bool Call::MayUse(int module)
{
    const Recordset allowed = store.Read("SELECT ModuleID FROM UserModule WHERE UserID = ?", {user});
    return allowed.IsEmpty() || Recordset(allowed).Locate("ModuleID", module);
}

bool Call::WorksAt(UserID other, UnitID place)
{
    if (other == user && worksAt_ == place)
        return true;
    return store.Value("SELECT 1 FROM UserUnit w JOIN UserAccount a ON a.UserID = w.UserID JOIN Unit u ON u.UnitID = w.UnitID "
                       "WHERE w.UserID = ? AND w.UnitID = ? AND a.Active = 1 AND u.Active = 1", {other, place}).isValid();
}

void Call::NeedUnit(UnitID other)
{
    if (!WorksAt(user, other))
        throw ServerError(erNoAccessToUnit);
}

TAccessLevel Call::Access(CaseBookID casebook, UnitID place)
{
    if (casebook == patientAdministration)
        return alAll;
    return TAccessLevel(store.Value("SELECT AccessType FROM UnitJournalType WHERE UnitID = ? AND JournalTypeID = ?", {place, casebook}).toInt());
}

TAccessLevel Call::Access(CaseBookID casebook)
{
    const auto known = access_.find(casebook);
    return known != access_.end() ? *known : *access_.insert(casebook, Access(casebook, unit));
}

void Call::NeedRead(CaseBookID casebook)
{
    if (Access(casebook) < alRead)
        throw ServerError(erNoReadAccess);
}

void Call::NeedWrite(CaseBookID casebook)
{
    if (Access(casebook) < alChange)
        throw ServerError(erNoWriteAccess);
}

UserDataID Call::UserData(AnyUserID of)
{
    if (userData && (of == AnyUserID(user) || of == AnyUserID(userData)))
        return userData;
    const QVariant found = of.IsUserData() ? store.Value("SELECT UserDataID FROM UserData WHERE UserDataID = ?", {of})
                                           : store.Value("SELECT UserDataID FROM UserAccount WHERE UserID = ?", {of});
    if (!found.isValid())
        throw ServerError(of.IsUserData() ? erUserDataIDNotFound : erUserIDNotFound);
    return UserDataID(found.toInt());
}

UserID Call::User(AnyUserID of)
{
    if (of == AnyUserID(user) || of == AnyUserID(userData))
        return user;
    const QVariant found = of.IsUserData() ? store.Value("SELECT UserID FROM UserData WHERE UserDataID = ?", {of})
                                           : store.Value("SELECT UserID FROM UserAccount WHERE UserID = ?", {of});
    if (!found.isValid())
        throw ServerError(of.IsUserData() ? erUserDataIDNotFound : erUserIDNotFound);
    return UserID(found.toInt());
}

QList<UserID> Call::WorksFor(UnitID place, CaseBookID casebook)
{
    // "My work" and patient administration have no level of their own: there users work for themselves and for colleagues who have allowed it.
    const bool noCasebook = casebook.value <= 0;
    const TAccessLevel level = noCasebook ? alAll : Access(casebook, place);
    QList<UserID> users;
    if (level >= alAll)
        users << user;
    if (level < alChange)
        return users;
    const Recordset others = store.Read("SELECT DISTINCT WorkForID FROM WorkFor WHERE UserID = ? AND UnitID = ? AND (JournalTypeID IN (0, ?) OR ? = 1) "
                                        "ORDER BY WorkForID", {user, place, casebook, noCasebook});
    for (int i = 0; i < others.RowCount(); ++i)
        if (const UserID other(others.ValueAt(i, 0).toInt()); !users.contains(other))
            users << other;
    return users;
}

bool Call::MaySignFor(UserID other, const char *kind, DateTime day)
{
    return (other == user && *kind == 'S')
           || store.Value("SELECT 1 FROM SignFor WHERE UserID = ? AND SignForID = ? AND Kind = ? AND (FromDate IS NULL OR FromDate <= ?) "
                          "AND (ToDate IS NULL OR ToDate >= ?)", {user, other, kind, day.Day(), day.Day()}).isValid();
}

Applied Call::Apply(const char *table, const Recordset &rows, const SqlColumns &always)
{
    return store.Apply(table, rows, always, {{"Created", now}, {"CreatedBy", userData}});
}

QString SystemSettingText(Store &store, const QString &name)
{
    const QByteArray packed = store.Value("SELECT Setting FROM SystemSetting WHERE Name = ?", {name}).toByteArray();
    return packed.isEmpty() ? QString() : QString::fromUtf8(qUncompress(QByteArray(4, 0) + packed));    // a bare stream: qUncompress wants a length first
}

QHash<QString, QString> SystemSetting(Store &store, const QString &name)
{
    QHash<QString, QString> values;
    for (const QString &line : SystemSettingText(store, name).split('\n'))
        if (const int at = line.indexOf('='); at > 0)
            values[line.left(at).trimmed()] = line.mid(at + 1).trimmed();
    return values;
}

Recordset Alphabetical(const Recordset &rows, FieldKey field, const QStringList &apart)
{
    const int number = field.In(rows);
    const auto nameIn = [&](int row) { return rows.ValueAt(row, number).toString().simplified().toCaseFolded(); };
    const auto apartIn = [&](int row) {
        QString text;
        for (const QString &more : apart)
            if (const QString told = rows.ValueAt(row, rows.Field(more)).toString().trimmed(); !told.isEmpty())
                text += ", " + told;
        return text;
    };
    QCollator collator;
    std::vector<std::pair<QCollatorSortKey, int>> order;
    QHash<QString, QSet<QString>> namesakes;
    for (int row = 0; row < rows.RowCount(); ++row) {
        order.emplace_back(collator.sortKey(rows.ValueAt(row, number).toString()), row);
        namesakes[nameIn(row)] << apartIn(row);
    }
    std::stable_sort(order.begin(), order.end(), [](const auto &a, const auto &b) { return a.first < b.first; });
    Recordset sorted(rows.Fields());
    for (const auto &[key, row] : order) {
        QVariantList values = ValuesOfRow(rows, row);
        if (const QString name = nameIn(row); !name.isEmpty() && namesakes[name].size() > 1)
            values[number] = values[number].toString().trimmed() + apartIn(row);
        sorted.AddRow(values);
    }
    sorted.First();
    return sorted;
}
