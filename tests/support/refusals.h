#pragma once
#include "tests/support/clinic/sampleclinic.h"

// A store that takes what is written up to the n-th change, and tells what it has kept. SQLite only.
class Refusals {
public:
    static constexpr int never = 1000;

    explicit Refusals(SampleClinic &clinic) : clinic_(clinic)
    {
        clinic.Run("CREATE TABLE Kept (Change TEXT)");
        clinic.Run("CREATE TABLE Refusal (Remaining INTEGER)");
        clinic.Run("INSERT INTO Refusal VALUES (0)");
        clinic.store.Begin(true);
        for (const TableInfo &table : clinic.store.Tables().Tables())
            for (const char *const change : {"INSERT", "UPDATE", "DELETE"})
                if (table.name != "Session" && table.name != "NextID" && table.name != "SettingBranch")     // noted beside the work, and later where it fails
                    clinic.store.Run(QString("CREATE TRIGGER On%2%1 BEFORE %2 ON %1 BEGIN INSERT INTO Kept VALUES ('%2 %1'); UPDATE Refusal SET Remaining = Remaining - 1; "
                                             "SELECT RAISE(ABORT, 'refused') WHERE (SELECT Remaining FROM Refusal) = 0; END").arg(table.name, change));
        clinic.store.Commit();
    }
    void At(int write) { clinic_.Run("UPDATE Refusal SET Remaining = ?", {write}); }
    int Written() { return never - clinic_.Value("SELECT Remaining FROM Refusal").toInt(); }        // since At(never)
    // Since the last call: "INSERT Warning, UPDATE DataRow".
    QString Kept()
    {
        const QString kept = clinic_.Value("SELECT group_concat(Change, ', ') FROM (SELECT Change FROM Kept ORDER BY Change)").toString();
        clinic_.Run("DELETE FROM Kept");
        return kept;
    }

private:
    SampleClinic &clinic_;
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
