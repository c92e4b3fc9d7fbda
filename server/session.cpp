#include "server/session.h"
#include "core/base/clinicclock.h"
#include "core/base/compress.h"
#include "core/base/resources.h"
#include "core/facade/presence.h"
#include <QPasswordDigestor>
#include <pwd.h>
#include <unistd.h>

namespace {
const int maxFailures = 5;
const char method[] = "pbkdf2-sha512";

QByteArray Derive(const QString &password, const QByteArray &salt, int rounds)
{
    return QPasswordDigestor::deriveKeyPbkdf2(QCryptographicHash::Sha512, password.normalized(QString::NormalizationForm_C).toUtf8(), salt, rounds, 64);
}

QByteArray RandomBytes(int count)
{
    QByteArray bytes(count, Qt::Uninitialized);
    QRandomGenerator::system()->generate(bytes.begin(), bytes.end());
    return bytes;
}

// Whether this name, with or without a domain before it, is that of the account under which this process runs.
bool IsOwnAccount(const QString &name)
{
    const passwd *account = getpwuid(geteuid());
    return account && name.section('\\', -1) == QString::fromLocal8Bit(account->pw_name);
}

// Ends what the condition names, with all that lasts no longer than a session.
void EndSessions(Store &store, const QString &condition, const SqlValues &values)
{
    if (!store.Run("UPDATE Session SET Ended = ? WHERE Ended IS NULL AND " + condition, SqlValues{UtcNow()} + values))
        return;
    // Looks from each open row for its session, and not from the sessions, since ended ones grow more and more.
    const QString ofEnded = "EXISTS (SELECT 1 FROM Session s WHERE s.SessionID = %1.SessionID AND s.Ended IS NOT NULL)";
    store.Run("UPDATE CasebookAccess SET CloseDateTime = ? WHERE CloseDateTime IS NULL AND " + ofEnded.arg("CasebookAccess"), {Now()});
    store.Run("DELETE FROM UnitView WHERE " + ofEnded.arg("UnitView") + Store::allRows);
    store.Run("DELETE FROM TmReservation WHERE " + ofEnded.arg("TmReservation"));
}

template<class F> auto Within(Store &store, bool write, F work)
{
    store.Begin(write);
    try {
        if constexpr (std::is_void_v<decltype(work())>) {
            work();
            store.Commit();
        } else {
            auto result = work();
            store.Commit();
            return result;
        }
    } catch (...) {
        store.Rollback();
        throw;
    }
}
}

QString HashPassword(const QString &password, int rounds)
{
    const QByteArray salt = RandomBytes(16);
    return QString("%1$%2$%3$%4").arg(method).arg(rounds).arg(QString(salt.toBase64()), QString(Derive(password, salt, rounds).toBase64()));
}

bool IsPassword(const QString &password, const QString &hash)
{
    const QStringList parts = hash.split('$');
    if (parts.size() != 4 || parts[0] != method) {
        HashPassword(password);         // so that refusing takes as long for users without a password as for others
        return false;
    }
    const QByteArray derived = Derive(password, QByteArray::fromBase64(parts[2].toLatin1()), parts[1].toInt());
    const QByteArray stored = QByteArray::fromBase64(parts[3].toLatin1());
    uchar different = derived.size() != stored.size();
    for (int i = 0; i < derived.size() && i < stored.size(); ++i)
        different |= uchar(derived[i] ^ stored[i]);
    return !different;
}

QString TicketHash(const Ticket &ticket)
{
    return QCryptographicHash::hash(ticket.Secret(), QCryptographicHash::Sha256).toHex();
}

int SessionMinutes(Store &store)
{
    const int minutes = SystemSetting(store, "Server").value("SessionMinutes").toInt();
    return minutes > 0 ? minutes : 60;      // a missing or misspelt setting must not end everybody's session at once
}

// The clinic gets the time zone of its first computer. UTC is no country's zone: a computer that has it was never set.
void UseClinicZone(Store &store)
{
    QByteArray zone = Within(store, false, [&] { return SystemSetting(store, "Clinic").value("TimeZone").toLatin1(); });
    if (const QTimeZone own = QTimeZone::systemTimeZone(); zone.isEmpty() && own.territory() != QLocale::AnyTerritory) {
        zone = own.id();
        Within(store, true, [&] { store.Put("SystemSetting", {{"Name", "Clinic"}, {"Setting", Deflate("TimeZone=" + zone)}}); });
    }
    SetClinicZone(QTimeZone(zone));
}

Ticket OpenSession(Store &store, UserID user, UnitID unit, const QString &program, const QString &version)
{
    return Within(store, true, [&] {
        const int id = store.NextID("SessionID");
        const Ticket ticket(RandomBytes(32).toHex());
        // Only sessions of this workstation: if its clock is wrong, users of other workstations must not lose theirs.
        EndSessions(store, "Workstation = ? AND LastUse < ?", {QSysInfo::machineHostName(), UtcNow().AddMinutes(-SessionMinutes(store))});
        const QVariant userData = store.Value("SELECT UserDataID FROM UserAccount WHERE UserID = ?", {user});
        store.Insert("Session", {{"SessionID", id}, {"TicketHash", TicketHash(ticket)}, {"UserID", user}, {"UserDataID", userData.toInt()}, {"UnitID", unit},
                                 {"Program", program}, {"ProgramVersion", version}, {"Workstation", QSysInfo::machineHostName()},
                                 {"Started", UtcNow()}, {"LastUse", ThisMinute()}});
        return ticket;
    });
}

// The user, if name and password are right. Every refusal looks alike and takes as long, so that it does not tell which names exist.
UserID SessionServer::CheckPassword(const QString &userName, const QString &password)
{
    const auto account = [&] {
        return store.Read("SELECT UserID, PasswordHash, LockedUntil FROM UserAccount WHERE LoginFold = ? AND Active = 1", {Store::Fold(userName)});
    };
    const Recordset found = Within(store, false, account);
    const bool right = IsPassword(password, found.Text("PasswordHash"));        // takes long, so no transaction is open
    const bool let = Within(store, true, [&] {
        const Recordset now = account();
        if (now.IsEmpty() || (!now.IsNull("LockedUntil") && now.Date("LockedUntil") > UtcNow()))
            return false;
        const UserID user = now.Get<UserID>("UserID");
        const bool still = right && now.Text("PasswordHash") == found.Text("PasswordHash");         // the password may have been changed meanwhile
        if (still)
            store.Run("UPDATE UserAccount SET Failures = 0, LockedUntil = NULL WHERE UserID = ? AND Failures > 0", {user});
        else if (store.Value("UPDATE UserAccount SET Failures = Failures + 1 WHERE UserID = ? RETURNING Failures", {user}).toInt() >= maxFailures)
            store.Run("UPDATE UserAccount SET Failures = 0, LockedUntil = ? WHERE UserID = ?", {UtcNow().AddMinutes(1), user});
        return still;
    });
    if (!let)
        throw ServerError(erWrongLogin);
    return found.Get<UserID>("UserID");
}

Ticket SessionServer::Login(const QString &userName, const QString &password, const QString &program, const QString &version)
{
    store.RefuseNewer(Within(store, false, [&] { return store.Value(Store::countSteps).toInt(); }));
    UseClinicZone(store);
    if (password.isEmpty()) {
        if (userName.isEmpty() || !IsOwnAccount(userName))
            return Ticket();
        const QVariant user = Within(store, false, [&] { return store.Value("SELECT UserID FROM UserAccount WHERE SSOName = ? AND Active = 1", {userName}); });
        return user.isValid() ? OpenSession(store, UserID(user.toInt()), {}, program, version) : Ticket();
    }
    const UserID user = CheckPassword(userName, password);
    Within(store, false, [&] {
        const Recordset account = store.Read("SELECT MustChange, PasswordSet FROM UserAccount WHERE UserID = ?", {user});
        const int days = SystemSetting(store, "Server").value("PasswordDays").toInt();
        if (account.Bool("MustChange"))
            throw ServerError(erMustChangePassword);
        if (days > 0 && (account.IsNull("PasswordSet") || Now() - account.Date("PasswordSet") > days))
            throw ServerError(erPasswordExpired);
    });
    return OpenSession(store, user, {}, program, version);
}

void SessionServer::Logout(const Ticket &ticket)
{
    Call call(store, ticket, Call::session, Call::Write);
    EndSessions(store, "SessionID = ?", {call.sessionID});
    call.Commit();
}

void SessionServer::Watch(const Ticket &ticket)
{
    Call(store, ticket, Call::session);
}

QString SessionServer::GetSessionText(const Ticket &ticket)
{
    Call call(store, ticket, Call::session);
    return SystemSettingText(store, "Customer").replace("\r\n", "\n").replace('\n', "\r\n");
}

Recordset SessionServer::GetUnits(const Ticket &ticket)
{
    Call call(store, ticket, Call::session);
    return Alphabetical(store.Read("SELECT u.UnitID, u.Name, u.Address1, u.City FROM Unit u JOIN UserUnit w ON w.UnitID = u.UnitID WHERE w.UserID = ? AND u.Active = 1",
                                   {call.user}), "Name", {"Address1", "City"});
}

std::tuple<int, Recordset> SessionServer::SelectUnit(const Ticket &ticket, UnitID unit)
{
    Call call(store, ticket, Call::session, Call::Write);
    call.NeedUnit(unit);
    store.Run("UPDATE Session SET UnitID = ? WHERE SessionID = ?", {unit, call.sessionID});
    call.unit = unit;
    const std::tuple result(int(call.AdminLevel()), store.Read("SELECT UserDataID, UserID, Name, Initial, Title, Sex, CodeNumber, CodeNumberType "
                                                          "FROM UserData WHERE UserDataID = ?", {call.userData}));
    call.Commit();
    return result;
}

Recordset SessionServer::GetModuleRights(const Ticket &ticket)
{
    Call call(store, ticket, Call::session);
    return store.Read("SELECT ModuleID FROM UserModule WHERE UserID = ? ORDER BY ModuleID", {call.user});
}

Recordset SessionServer::GetJournalTypeModules(const Ticket &ticket, CaseBookID caseBook)
{
    Call call(store, ticket, Call::session);
    return store.Read("SELECT ModuleID FROM JournalTypeModule WHERE JournalTypeID = ? ORDER BY Sortorder, ModuleID", {caseBook});
}

void SessionServer::ChangePassword(const QString &userName, const QString &oldPassword, const QString &newPassword)
{
    const UserID user = CheckPassword(userName, oldPassword);
    if (newPassword.size() < 8 || newPassword == oldPassword)
        throw ServerError(erPasswordTooWeak);
    const QString hash = HashPassword(newPassword);
    Within(store, true, [&] {
        store.Run("UPDATE UserAccount SET PasswordHash = ?, PasswordSet = ?, MustChange = 0 WHERE UserID = ?", {hash, Now(), user});
    });
}

// Only while the password is still that of the sample: nobody's own password stands on the screen.
Recordset SessionServer::GetSampleUsers()
{
    const QString password = "prova";
    Recordset users = store.Empty("SELECT LoginName, '' AS Password:text50, d.Name, d.Title, u.Name AS UnitName "
                                  "FROM UserAccount a JOIN UserData d ON d.UserID = a.UserID JOIN Unit u ON u.UnitID = a.UserID");
    return Within(store, false, [&] {
        QFile file(ResourceFile("sample/00-core.json"));
        if (SystemSetting(store, "Server").value("Sample") != "1" || !file.open(QFile::ReadOnly))
            return users;
        const QJsonArray accounts = QJsonDocument::fromJson(file.readAll())["rows"]["UserAccount"].toArray();
        for (const QJsonValue &account : accounts) {
            const Recordset same = store.Read("SELECT a.LoginName, d.Name, d.Title, u.Name AS UnitName FROM UserAccount a "
                                              "JOIN UserData d ON d.UserDataID = a.UserDataID JOIN UserUnit w ON w.UserID = a.UserID "
                                              "JOIN Unit u ON u.UnitID = w.UnitID WHERE a.UserID = ? AND a.PasswordHash = ? AND a.Active = 1 "
                                              "ORDER BY u.UnitID LIMIT 1", {account["UserID"].toInt(), account["PasswordHash"].toString()});
            if (!same.IsEmpty())
                users.AddRow({same.Value(0), password, same.Value(1), same.Value(2), same.Value(3)});
        }
        return users;
    });
}

void SessionServer::SaveErrorReport(const Ticket &ticket, const QString &text)
{
    Call call(store, ticket, Call::session, Call::Write);
    store.Insert("ErrorReport", {{"ErrorReportID", store.NextID("ErrorReportID")}, {"Created", call.now}, {"CreatedBy", call.userData}, {"Report", text}});
    call.Commit();
}
