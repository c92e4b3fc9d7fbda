#pragma once
#include "core/facade/errors.h"
#include "server/statementcount.h"
#include "tests/support/clinic/sampleclinic.h"

// A store that takes what is written up to the n-th change, and tells what it has kept.
class Refusals {
public:
    static constexpr int never = 1000;

    explicit Refusals(SampleClinic &clinic) : clinic_(clinic)
    {
        QStringList script{"CREATE TABLE Kept (Change TEXT)", "CREATE TABLE Refusal (Remaining INTEGER)", "INSERT INTO Refusal VALUES (0)"};
        if (postgres_)
            script << "CREATE FUNCTION Refuse() RETURNS trigger AS $$ BEGIN INSERT INTO Kept VALUES (TG_OP || ' ' || TG_ARGV[0]); "
                      "UPDATE Refusal SET Remaining = Remaining - 1; IF (SELECT Remaining FROM Refusal) = 0 THEN RAISE 'refused'; END IF; "
                      "RETURN CASE TG_OP WHEN 'DELETE' THEN OLD ELSE NEW END; END $$ LANGUAGE plpgsql";
        clinic.store.Begin(true);
        for (const TableInfo &table : clinic.store.Tables().Tables())
            for (const char *const change : {"INSERT", "UPDATE", "DELETE"})
                if (!QStringList{"Session", "NextID", "SettingBranch", "MessageOutEvent"}.contains(table.name)      // noted beside the work, and later where it fails
                    && (table.name != "MessageOut" || *change == 'I'))                                              // also how far a message has come
                    script << QString(postgres_ ? "CREATE TRIGGER On%2%1 BEFORE %2 ON %1 FOR EACH ROW EXECUTE FUNCTION Refuse('%1')"
                                      : "CREATE TRIGGER On%2%1 BEFORE %2 ON %1 BEGIN INSERT INTO Kept VALUES ('%2 %1'); UPDATE Refusal SET Remaining = Remaining - 1; "
                                        "SELECT RAISE(ABORT, 'refused') WHERE (SELECT Remaining FROM Refusal) = 0; END").arg(table.name, change);
        for (const QString &statement : postgres_ ? QStringList() : script)
            clinic.store.Run(statement);
        clinic.store.Commit();
        if (!postgres_)
            return;
        QProcess psql;                  // the store prepares its statements, and these cannot be
        psql.start("psql", {"-v", "ON_ERROR_STOP=1", "-c", script.join(';'), clinic.Value("SELECT current_database()").toString()});
        if (!psql.waitForFinished() || psql.exitCode())
            qFatal("%s", psql.readAllStandardError().constData());
    }
    void At(int write) { clinic_.Run("UPDATE Refusal SET Remaining = ?", {write}); }
    int Written() { return never - clinic_.Value("SELECT Remaining FROM Refusal").toInt(); }        // since At(never)
    // Since the last call: "INSERT Warning, UPDATE DataRow".
    QString Kept()
    {
        const QString kept = clinic_.Value(QString("SELECT %1(Change, ', ') FROM (SELECT Change FROM Kept ORDER BY Change) k").arg(postgres_ ? "string_agg" : "group_concat")).toString();
        clinic_.Run("DELETE FROM Kept");
        return kept;
    }

private:
    SampleClinic &clinic_;
    const bool postgres_ = qgetenv("ZRK_TEST_STORE") == "postgres";
};

// The connection breaks before the n-th call of the client, and nothing gets through until it is mended.
class BrokenLine {
public:
    explicit BrokenLine(int call) : call_(call)
    {
        beforeCall = [this] {
            if (++calls_ >= call_)
                throw FacadeError(erNotConnected, "refused");
        };
    }
    ~BrokenLine() { beforeCall = nullptr; }
    Q_DISABLE_COPY_MOVE(BrokenLine)

    bool HasBroken() const { return calls_ >= call_; }

private:
    const int call_;
    int calls_ = 0;
};

// Refuses the first change that a save makes, then the second, and so on. Nothing may be stored by one that fails, and all by the one
// that is let through at last, whatever the editor remembers of those before. Answers what is wrong.
inline QString StoredInPart(SampleClinic &clinic, const std::function<bool()> &save)
{
    Refusals refusals(clinic);
    for (int write = 1; write < Refusals::never; ++write) {
        refusals.At(write);
        QString told;
        bool isSaved = false;
        try {
            isSaved = save();
        } catch (const Error &error) {
            told = error.Text();
        }
        refusals.At(Refusals::never);
        const QString kept = refusals.Kept();
        if (isSaved)
            return kept.split(", ").size() == write - 1 && write > 2 ? QString() : QString("Change %1 is missing beside %2").arg(write).arg(kept);
        if (!told.contains("refused") || !kept.isEmpty())
            return QString("Change %1 was refused (%2), and this was kept: %3").arg(write).arg(told, kept);
    }
    return "Never saved";
}
