#pragma once
#include "core/facade/frameset.h"
#include "core/facade/sessionfacade.h"
#include "core/facade/termcache.h"

// A server that answers from a few rows, counts its calls and can fail.
struct FakeFrameSet : IFrameSet {
    std::map<QString, int> calls;
    std::map<std::pair<QString, int>, QByteArray> branches;     // by name and user
    std::function<void(const QString &branch)> onSave;
    Recordset users, persons, journalTypes, journalTypeInfo;

    static Recordset Find(Recordset rows, const char *field, int id)
    {
        Recordset found(rows.Fields());
        if (rows.Locate(field, id)) {
            QVariantList values;
            for (int i = 0; i < rows.FieldCount(); i++)
                values << rows.Value(i);
            found.AddRow(values);
        }
        found.First();
        return found;
    }

    Recordset GetUser(const Ticket &, UserDataID id) override { calls["GetUser"]++; return Find(users, "UserDataID", id.value); }
    Recordset GetNewestUser(const Ticket &, UserID id) override
    {
        calls["GetNewestUser"]++;
        users.SetSort("UserDataID DESC");
        return Find(users, "UserID", id.value);
    }
    Recordset GetColleagues(const Ticket &, UnitID) override { return Recordset(users.Fields()); }
    Recordset GetPerson(const Ticket &, PatientID id) override { return Find(persons, "PatientID", id.value); }
    Recordset GetPatient(const Ticket &, PatientID id) override { return Find(persons, "PatientID", id.value); }
    Recordset GetJournalTypes(const Ticket &, UnitID unit) override { calls["GetJournalTypes"]++; return unit.value == 3 ? journalTypes : Recordset(journalTypes.Fields()); }
    Recordset GetJournalTypeInfo(const Ticket &) override { calls["GetJournalTypeInfo"]++; return journalTypeInfo; }
    Recordset LoadBranch(const Ticket &, const QString &branch, AnyUserID user) override
    {
        Recordset row({{"Setting", FieldType::Blob}});
        if (const auto found = branches.find({branch, user.value}); found != branches.end())
            row.AddRow({found->second});
        row.First();
        return row;
    }
    void SaveBranch(const Ticket &, const QString &branch, AnyUserID user, const QByteArray &setting) override
    {
        calls["SaveBranch"]++;
        if (onSave)
            onSave(branch);
        branches[{branch, user.value}] = setting;
    }

    int GetJournalTypeAccess(const Ticket &, UnitID, CaseBookID) override { return 0; }
    Recordset GetWorkForUsersInUnit(const Ticket &, UnitID, CaseBookID) override { return {}; }
    Recordset GetUnitUsers(const Ticket &, UnitID) override { return {}; }
    Recordset GetUnitTermCodes(const Ticket &, UnitID) override { return {}; }
    Recordset GetUserTermCodes(const Ticket &, AnyUserID) override { return {}; }
    Recordset GetPartyUnits(const Ticket &, PatientID, CaseBookID) override { return {}; }
    Recordset GetPartyUnitsForMenu(const Ticket &, PatientID, CaseBookID) override { return {}; }
    void SaveUnitPrivateReason(const Ticket &, PatientID, CaseBookID, const QString &, const QString &) override {}
    Recordset GetPhoto(const Ticket &, PatientID) override { return {}; }
    Recordset GetSetting(const Ticket &, const QString &) override { return {}; }
    Recordset GetAutoCorrection(const Ticket &) override { return {}; }
    int SaveAutoCorrection(const Ticket &, const Recordset &) override { return 0; }
    Recordset GetUnit(const Ticket &, UnitID) override { return {}; }
    std::pair<bool, bool> OpenCasebook(const Ticket &, PatientID, CaseBookID) override { return {}; }
    void SaveUnitViews(const Ticket &, PatientID, CaseBookID, const Recordset &) override {}
    void CloseCasebook(const Ticket &, PatientID, CaseBookID) override {}
    Recordset GetDataRowVersions(const Ticket &, DataRowID) override { return {}; }
    Recordset GetDataRowSignatures(const Ticket &, DataRowID) override { return {}; }
};

struct FakeTermCache : ITermCache {
    std::map<QString, int> calls;
    Recordset terms, values;

    Recordset GetTerm(const Ticket &, TermID id) override { calls["GetTerm"]++; return FakeFrameSet::Find(terms, "TermID", id.value); }
    Recordset GetTermsByType(const Ticket &, int) override { calls["GetTermsByType"]++; return terms; }
    Recordset GetTermsByModule(const Ticket &, int) override { calls["GetTermsByModule"]++; return terms; }
    Recordset GetTermValues(const Ticket &, TermID) override { calls["GetTermValues"]++; return values; }
};

struct FakeSessionFacade : ISessionFacade {
    Ticket Login(const QString &, const QString &, const QString &, const QString &) override { return {}; }
    void Logout(const Ticket &) override {}
    void Watch(const Ticket &) override {}
    QString GetSessionText(const Ticket &) override { return {}; }
    Recordset GetUnits(const Ticket &) override { return {}; }
    std::tuple<int, Recordset> SelectUnit(const Ticket &, UnitID) override { return {}; }
    Recordset GetModuleRights(const Ticket &) override { return {}; }
    Recordset GetJournalTypeModules(const Ticket &, CaseBookID) override { return {}; }
    void ChangePassword(const QString &, const QString &, const QString &) override {}
    Recordset GetSampleUsers() override { return {}; }
    void SaveErrorReport(const Ticket &, const QString &) override {}
};

inline Recordset Rows(const QList<FieldDef> &fields, const QList<QVariantList> &rows)
{
    Recordset result(fields);
    for (const QVariantList &row : rows)
        result.AddRow(row);
    result.First();
    return result;
}
