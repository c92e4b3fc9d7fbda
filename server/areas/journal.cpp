#include "core/facade/journal.h"
#include "core/base/moduleid.h"
#include "core/facade/journalaccesslog.h"
#include "server/people.h"
#include "server/server.h"

namespace {
const char reader[] = "FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion ";
// Texts that are kept for all readers. Records of a module are hidden from users who may not use the module. The texts of medical advice and
// of Latvian sick leave are not kept: they quote other records, of which not every reader may see the same. It takes the user twice.
const QString sharedText = QString("(r.ModuleID NOT IN (%1, %2) AND (NOT EXISTS (SELECT 1 FROM UserModule m WHERE m.UserID = ?) "
                                   "OR EXISTS (SELECT 1 FROM UserModule m WHERE m.UserID = ? AND m.ModuleID = r.ModuleID))) ")
                               .arg(miMedicalAdvice).arg(miSickLeaveLv);

// A record that its owner has discontinued on the same day has one entry, which says both.
const char notTwice[] = "(r.CancelsDataRowID IS NULL OR NOT EXISTS (SELECT 1 FROM DataRow x JOIN DataRowVersion w ON w.DataRowID = x.DataRowID AND w.Version = x.LastVersion "
                        "WHERE x.DataRowID = r.CancelsDataRowID AND w.OwnedBy = v.OwnedBy AND SUBSTR(w.DataDate, 1, 10) = SUBSTR(v.DataDate, 1, 10))) AND ";

// What is stored beside the records: the module that shows it, and numbers whose sum differs after each change.
constexpr std::tuple<int, const char *, const char *> besideRecords[] = {
    {miYellowNote, "Note", "NoteID + t.RowVersion"}, {miAbsence, "SchoolAbsence", "SchoolAbsenceID + t.RowVersion"}, {miCasePlan, "CasePlan", "Version"},
    {miTalon, "Talon", "Version"}, {miChildCare, "CentreRegistration", "Version"}, {miChildCare, "HealthCareAdmission", "Version"},
    {miChildCare, "ChildCarePeriod", "Version"}};

// In texts of former forms the results of some tables stand below another day, or the last doses above the first ones.
constexpr int newestForm = 5;

class JournalServer : public ServerOf<IJournal> {
public:
    using ServerOf::ServerOf;

    Recordset GetJournal(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &desk) override
    {
        return GetNewJournalRows(ticket, patient, caseBook, {}, desk);
    }

    Recordset GetJournalModules(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miJournal);
        Recordset modules = store.Read("SELECT ModuleID, Sortorder FROM JournalTypeModule WHERE JournalTypeID = ? ORDER BY Sortorder, ModuleID", {caseBook});
        if (modules.IsEmpty())
            for (int module = miPrescription; IntToModuleID(module) != miNone; ++module)
                modules.AddRow({module, module});
        modules.First();
        return modules;
    }

    Recordset GetJournalRow(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miJournal);
        const Recordset found = store.Read(QString("SELECT v.DataDate, r.Deleted, v.OwnedBy, v.SignedBy, v.SignedDate, r.LastVersion, r.FirstSignedVersion, v.Draft, v.UseTime, r.Private ")
                                           + reader + "WHERE r.DataRowID = ?", {row});
        if (!found.IsEmpty())
            DataRows(call).NeedVisible(row);
        return found;
    }

    Recordset GetNewJournalRows(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID highest, const QString &desk) override
    {
        Call call(store, ticket, miJournal);
        SqlValues values{desk, call.user, call.user, SqlValue::List(RegistrationsOf(store, patient)), patient, SqlValue::List(store.Tables().ClassesOfPerson()), highest};
        return store.Read(QString("SELECT r.DataRowID, r.LastVersion AS Version:int, r.ModuleID, r.Deleted, v.DataDate, r.UnitID, v.OwnedBy, v.SignedBy, v.SignedDate, "
                                  "r.PatientID, r.JournalTypeID, r.FirstSignedVersion, v.Draft, v.UseTime, r.Private, k.Data, r.ImportedFrom, "
                                  "CASE WHEN k.Form < %1 THEN 1 ELSE 0 END AS Outdated:bool ").arg(newestForm) + reader
                              + "LEFT JOIN JournalCache k ON k.DataRowID = r.DataRowID AND k.Version = r.LastVersion AND k.Desk = ? AND " + sharedText
                              + "WHERE r.PatientID IN ? AND (r.PatientID = ? OR r.RecordClass IN ?) AND r.DataRowID > ? AND r.ModuleID > 0 AND " + notTwice
                              + DataRows(call).Visible(caseBook, values) + " ORDER BY r.DataRowID", values);
    }

    bool HasRecordsElsewhere(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miJournal);
        return DataRows(call).HasRecordsElsewhere(patient);
    }

    void SaveJournalCache(const Ticket &ticket, const QString &desk, const Recordset &texts) override
    {
        Call call(store, ticket, miJournal, Call::Write);
        QHash<int, int> sent;           // by record: the row of its last text, since a record can be changed before all texts are sent
        for (int row = 0; row < texts.RowCount(); ++row)
            sent[texts.ValueAt(row, texts.Field(u"DataRowID")).toInt()] = row;
        SqlValues values{desk, SqlValue::List(sent.keys()), call.user, call.user}, written;
        // Texts of rows that note a discontinuation are not kept: they show another record, which can change alone.
        const QString visible = DataRows(call).Visible({}, values);
        QStringList rows;               // sorted, since two users who read the casebook from different ends would wait for each other
        for (Recordset open = store.Read("SELECT r.DataRowID, r.LastVersion, r.JournalTypeID, CASE WHEN k.DataRowID IS NULL THEN 0 ELSE 1 END AS IsKept:bool "
                                         "FROM DataRow r LEFT JOIN JournalCache k ON k.DataRowID = r.DataRowID AND k.Desk = ? "
                                         "WHERE r.DataRowID IN ? AND r.Deleted = 0 AND r.CancelsDataRowID IS NULL AND " + sharedText
                                         + "AND " + visible + " ORDER BY r.DataRowID", values);
             !open.Eof(); open.Next()) {
            const int row = sent[open.Int("DataRowID")], version = texts.ValueAt(row, texts.Field(u"Version")).toInt();
            // A user who may only read the casebook adds missing texts, but replaces none.
            if (version == open.Int("LastVersion")
                && (!open.Bool("IsKept") || call.Access(open.Get<CaseBookID>("JournalTypeID")) >= alChange)) {
                rows << "(?, ?, ?, ?, ?)";
                written << open.Int("DataRowID") << desk << version << texts.ValueAt(row, texts.Field(u"Data")).toByteArray() << newestForm;
            }
        }
        if (!rows.isEmpty())            // in one statement, since a casebook that is read for the first time has thousands of texts
            store.Run("INSERT INTO JournalCache (DataRowID, Desk, Version, Data, Form) VALUES " + rows.join(", ")
                      + " ON CONFLICT (DataRowID, Desk) DO UPDATE SET Version = excluded.Version, Data = excluded.Data, Form = excluded.Form", written);
        call.Commit();
    }

    void ReadAhead(const Ticket &ticket, const QList<DataRowID> &rows) override
    {
        if (store.click)
            store.click->onlyReads = true;
        const Call call(store, ticket, miJournal);
        if (store.click)
            store.click->ahead = rows;
    }

    Recordset GetEntryDates(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return GetNewEntryDates(ticket, patient, caseBook, {}); }

    Recordset GetNewEntryDates(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID highest) override
    {
        Call call(store, ticket, miJournal);
        SqlValues values{patient, caseBook, highest};
        return store.Read(QString("SELECT v.DataDate, r.DataRowID ") + reader
                          + "WHERE r.PatientID = ? AND r.JournalTypeID = ? AND r.DataRowID > ? AND r.ModuleID > 0 "
                          "AND r.Deleted = 0 AND r.CancelsDataRowID IS NULL AND " + DataRows(call).Visible(caseBook, values) + " ORDER BY r.DataRowID", values);
    }

    void SetPrivate(const Ticket &ticket, const QList<DataRowID> &rows, bool isPrivate) override
    {
        Call call(store, ticket, miJournal, Call::Write);
        std::set<DataRowID> records;        // sorted, so that no two callers wait for each other
        for (const DataRowID row : rows) {
            // The row that notes a discontinuation stands for the record, and the user who has discontinued the record may not see it any more.
            const Recordset found = store.Read("SELECT r.CancelsDataRowID, r.JournalTypeID FROM DataRow r WHERE r.DataRowID = ?", {row});
            const DataRowID record = found.IsNull(0) ? row : found.Get<DataRowID>(0);
            DataRows(call).NeedVisible(record);
            call.NeedWrite(found.Get<CaseBookID>(1));
            records.insert(record);
        }
        for (const DataRowID record : records)
            DataRows(call).SetPrivate(record, isPrivate);
        call.Commit();
    }

    Recordset GetChangesOfOthers(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DateTime since) override
    {
        Call call(store, ticket, 0);
        // Changes are told also when the unit has lost the right to read this casebook: the lists are then read again, and say so.
        const CaseBookID readable = call.Access(caseBook) < alRead ? CaseBookID() : caseBook;
        // Other units are told of a record that has just become private, so that it disappears from their screens.
        const SqlValue his = SqlValue::List(RegistrationsOf(store, patient));
        // Who has the patient open at two desks is to each what a colleague is.
        const bool isElsewhere = store.Value("SELECT 1 FROM CasebookAccess WHERE PatientID IN ? AND CreatedBy = ? AND SessionID <> ? "
                                             "AND (CloseDateTime IS NULL OR CloseDateTime >= ?)", {his, call.userData, call.sessionID, since}).isValid();
        const UserDataID self = isElsewhere ? UserDataID(-1) : call.userData;
        SqlValues values{his, since, call.unit, since, self, since, self, since, self};
        const QString visible = DataRows(call).Visible(readable, values);
        QString beside;
        for (int row = -2; const auto &[module, table, sum] : besideRecords) {
            beside += QString(" UNION ALL SELECT %1, NULL, %2, COALESCE(SUM(t.%3), 0) FROM %4 t WHERE t.PatientID IN ?").arg(row--).arg(module).arg(sum, table);
            values << his;
        }
        return store.Read(QString("SELECT r.DataRowID, r.CancelsDataRowID, r.ModuleID, "
                                  "8 * r.LastVersion + 4 * r.Private + 2 * r.Deleted + CASE WHEN v.SignedBy IS NULL THEN 0 ELSE 1 END AS State:int ")
                          + reader + "WHERE r.PatientID IN ? AND r.ModuleID > 0 AND ((r.PrivateChanged >= ? AND r.UnitID <> ?) "
                                     "OR ((v.Created >= ? AND v.CreatedBy <> ?) OR (v.SignedDate >= ? AND v.SignedBy <> ?) "
                          "OR (r.DeletedDate >= ? AND r.DeletedBy <> ?)) AND " + visible + ')' + beside + " ORDER BY 1", values);
    }
};

class AccessLogServer : public ServerOf<IJournalAccessLog> {
public:
    using ServerOf::ServerOf;

    // A user who opens any casebook of the patient can read there the notes of other types, too, as far as the user's unit may read them. So the
    // log of a casebook has the openings of the others as well. All casebooks have what was opened in patient administration.
    Recordset GetAccessLog(const Ticket &ticket, CaseBookID caseBook, PatientID patient) override
    {
        return LogOfAll(ticket, patient, caseBook, "SELECT l.AccessDateTime, l.CloseDateTime, d.Name AS UserName, "
                        "u.Name || CASE WHEN j.JournalTypeID < 0 THEN ' (' || j.Name || ')' ELSE '' END AS UnitName:text103 "
                        "FROM CasebookAccess l JOIN JournalType j ON j.JournalTypeID = l.JournalTypeID", "AccessDateTime",
                        "(j.JournalTypeID < 0 OR ? IN (SELECT l.JournalTypeID UNION ALL SELECT a.JournalTypeID FROM UnitJournalType a "
                        "JOIN JournalType t ON t.JournalTypeID = a.JournalTypeID WHERE a.UnitID = l.UnitID AND a.AccessType > 0 AND (t.UnitPrivate = 0 OR a.UnitID = ?)))");
    }
    Recordset GetPrintouts(const Ticket &ticket, CaseBookID caseBook, PatientID patient) override
    {
        return Log(ticket, patient, caseBook,
                   "SELECT l.Created, l.ReportName, l.ReportDefName, d.Name AS UserName, u.Name AS UnitName FROM PrintoutLog l", "Created");
    }
    Recordset GetExportLog(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return Log(ticket, patient, caseBook,
                   "SELECT l.Exported, u.Name AS UnitName, d.Name AS ExportedByName, l.ExportedTo, l.Comment FROM CasebookExport l",
                   "Exported");
    }
    Recordset GetImportLog(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return Log(ticket, patient, caseBook,
                   "SELECT l.Imported, u.Name AS UnitName, d.Name AS ImportedByName, l.ImportedFrom FROM CasebookImport l", "Imported");
    }
    // In UnitAccessLog a row without a unit holds the reason that a user has given, and a row with a unit tells that its entries were opened.
    Recordset GetConsentLog(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return LogOfAll(ticket, patient, caseBook,
                        "SELECT l.Created, d.Name AS CreatedByName, l.PrivateAccessType, l.Description FROM UnitAccessLog l", "Created",
                        openedFor + " AND l.UnitID IS NULL");
    }
    Recordset GetUnitAccessLog(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return LogOfAll(ticket, patient, caseBook,
                        "SELECT l.Created, d.Name AS CreatedByName, u.Name AS UnitName, l.Private, l.PrivateAccessType, l.Description "
                        "FROM UnitAccessLog l",
                        "Created", openedFor + " AND l.UnitID IS NOT NULL");
    }
    Recordset GetUnitPrintouts(const Ticket &ticket, UnitID unit, DateTime from, DateTime to) override
    {
        Call call(store, ticket, miJournalAccessLog);
        call.NeedUnit(unit);
        return store.Read("SELECT l.Created, l.ReportName, l.ReportDefName, p.Name || '  ' || COALESCE(p.CodeNumberKey, '') AS PatientName:text275, d.Name AS UserName, "
                          "u.Name AS UnitName FROM PrintoutLog l "
                          "JOIN UserData d ON d.UserDataID = l.CreatedBy JOIN Unit u ON u.UnitID = l.UnitID LEFT JOIN Patient p ON p.PatientID = l.PatientID "
                          "WHERE l.UnitID = ? AND l.Created >= ? AND l.Created < ? ORDER BY l.Created DESC, l.PrintoutID DESC",
                          {unit, from.Day(), to.Day().AddDays(1)});
    }

private:
    // Entries of a unit that were opened in one casebook are open in all of the patient's. Only types that the caller may read are listed.
    const QString openedFor = "(l.JournalTypeID = ? OR EXISTS (SELECT 1 FROM UnitJournalType a "
                              "WHERE a.JournalTypeID = l.JournalTypeID AND a.AccessType > 0 AND a.UnitID = ?))";

    Recordset Log(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &select, const char *date)
    {
        Call call(store, ticket, miJournalAccessLog);
        call.NeedRead(caseBook);
        return Read(select, "l.JournalTypeID = ?", date, {patient, caseBook});
    }
    // The condition has the casebook type and the caller's unit.
    Recordset LogOfAll(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &select, const char *date, const QString &condition)
    {
        Call call(store, ticket, miJournalAccessLog);
        call.NeedRead(caseBook);
        return Read(select, condition, date, {patient, caseBook, call.unit});
    }
    Recordset Read(const QString &select, const QString &condition, const char *date, const SqlValues &values)
    {
        return store.Read(select + QString(" JOIN UserData d ON d.UserDataID = l.CreatedBy LEFT JOIN Unit u ON u.UnitID = l.UnitID "
                                           "WHERE l.PatientID = ? AND %1 ORDER BY l.%2 DESC").arg(condition, date), values);
    }
};
}

void AddJournal(Server &server)
{
    server.Provide<CoJournal, IJournal, JournalServer>().Provide<CoJournalAccessLog, IJournalAccessLog, AccessLogServer>();
}
