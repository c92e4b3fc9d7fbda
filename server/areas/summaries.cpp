#include "core/base/moduleid.h"
#include "server/server.h"

namespace {
// A patient has one summary in each casebook type and unit, since two could contradict each other. ("+ 0" keeps the store from using the index
// by unit: the one by patient finds fewer records.)
void RefuseSecond(Call &call, DataRowID id, int)
{
    call.Alone("Summary");
    if (call.store.Value("SELECT 1 FROM DataRow r JOIN DataRow o ON o.PatientID = r.PatientID AND o.RecordClass = r.RecordClass AND o.JournalTypeID = r.JournalTypeID "
                         "AND o.UnitID + 0 = r.UnitID AND o.DataRowID <> r.DataRowID AND o.Deleted = 0 WHERE r.DataRowID = ?", {id}).isValid())
        throw ServerError(erSecondSummary);
}

DataRowID AddToFirst(Call &call, const Recordset &second, const QString &origin);

constexpr TableColumn columns[] = {Memo("Text")};
constexpr RecordClass summary{.number = rcSummary, .table = "Summary", .classID = "{17991670-FC8A-4C3D-9427-7C16F07744B0}",
                              .columns = columns, .maySave = RefuseSecond, .addImported = AddToFirst, .ofPerson = true};

bool HoldsLines(const QString &text, const QString &lines)
{
    const QString end = "\r\n";
    return lines.trimmed().isEmpty() || (end + text + end).contains(end + lines.trimmed() + end);
}

// Adds the summary of another clinic to the one here. If that clinic began with a copy of ours, or we with one of theirs, one of the texts
// contains the other, and no lines are doubled.
DataRowID AddToFirst(Call &call, const Recordset &second, const QString &origin)
{
    const auto caseBook = second.Get<CaseBookID>("JournalTypeID");
    const auto patient = second.Get<PatientID>("PatientID");
    Recordset first = DataRows(call).List(summary, patient, caseBook,
                                          {.where = "r.PatientID = ? AND r.JournalTypeID = ? AND r.UnitID = ?", .values = {patient, caseBook, call.unit}});
    if (first.IsEmpty())
        return {};
    const QString here = first.Text("Text"), there = second.Text("Text");
    if (HoldsLines(here, there))
        return first.Get<DataRowID>("DataRowID");
    const bool goesOn = HoldsLines(there, here);
    first.Edit();
    first.Set("Text", goesOn ? there : here + "\r\n\r\n" + origin + "\r\n" + there);
    if (second.Bool("Private"))
        first.Set("Private", true);
    first.Post();
    if (goesOn)
        call.store.Run("UPDATE DataRow SET ImportedFrom = ? WHERE DataRowID = ?", {origin, first.Int("DataRowID")});
    return DataRows(call).Save(summary, first);
}
}

void AddSummaries(Server &server)
{
    server.Add(summary);
}
