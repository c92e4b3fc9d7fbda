#include "core/base/moduleid.h"
#include "core/facade/dictate.h"
#include "server/people.h"
#include "server/server.h"

namespace {
// The recording must be this record's own, since a copy of the casebook contains the sound. (A recording that is just being stored has no
// record yet.)
void NeedOwnRecording(Call &call, DataRowID id, int version)
{
    if (call.store.Value("SELECT 1 FROM Dictation d JOIN Recording s ON s.RecordingID = d.RecordingID "
                         "WHERE d.DataRowID = ? AND d.Version = ? AND s.DataRowID <> d.DataRowID", {id, version}).isValid())
        throw ServerError(erNoReadAccess);
}

constexpr TableColumn columns[] = {Text("Name", 50), Ref(OrNull(Int("TemplateID")), "DictationTemplate"), Text("Status", 1), Text("Priority", 1),
                                   Memo("Comment"), Memo("Instruction"), Int("Duration"), Carried(OrNull(Int("RecordingID")), "Recording")};
constexpr RecordClass dictation{.number = rcDictation, .table = "Dictation", .classID = IDictate::classID, .columns = columns, .maySave = NeedOwnRecording,
                                .isUnfinished = [](const auto &value) { return value("Status") != "X"; }};

constexpr TableColumn templateID = Ref(Int("TemplateID"), "DictationTemplate");
constexpr Table tables[] = {
    {"Recording", {Key(Int("RecordingID")), Ref(OrNull(Int("DataRowID")), "DataRow"), Blob("Audio")}},
    {"DictationTemplate", {Key(Int("TemplateID")), Text("TemplateName", 50)}},
    {"JournalTypeDictationTemplate", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(templateID), Int("SortOrder")}},
    {"DictationTemplateTerm",
     {Key(Int("TTermID")), templateID, Int("SortOrder"), Ref(Int("TermID"), "Term"), Ref(OrNull(Int("ParentTtermID")), "DictationTemplateTerm")},
     {"TemplateID"}},
};

// The dictations that are transcribed at this unit. An imported one is transcribed by the clinic where it was spoken, unless somebody here
// has changed it.
Recordset OfUnit(Call &call, UnitID unit, const QString &where, const SqlValues &values = {})
{
    return DataRows(call).ListOfUnit(dictation, unit, {.fields = fields::patientInList + ", jt.Name AS JournalName",
                                                       .joins = "JOIN Patient p ON p.PatientID = r.PatientID JOIN JournalType "
                                                                "jt ON jt.JournalTypeID = r.JournalTypeID",
                                                       .where = "r.Unfinished = 1 AND (COALESCE(r.ImportedFrom, '') = '' OR (r.LastVersion > 1 AND r.SignState <> ?)) AND " + where,
                                                       .values = SqlValues{ssNotNeeded} + values});
}

// Puts the terms below "parent" behind it, each followed by its own.
void AddTermsBelow(int parent, Recordset all, Recordset &ordered)
{
    for (all.First(); !all.Eof(); all.Next())
        if (all.Int("ParentTtermID") == parent) {
            ordered.AddRow({all.Value(0), all.Value(1), all.Value(2)});
            AddTermsBelow(all.Int("TTermID"), all, ordered);
        }
}

class DictateServer : public ServerOf<IDictate> {
public:
    using ServerOf::ServerOf;

    Recordset GetPatientDictations(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miDictate);
        return DataRows(call).List(dictation, patient, caseBook, {.where = "r.JournalTypeID = ?", .values = {caseBook}, .limit = limit});
    }
    int CountDictations(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return GetPatientDictations(ticket, patient, caseBook, 0).RecordCount();
    }
    Recordset GetUnitDictations(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miDictate);
        return OfUnit(call, unit, "1 = 1");
    }
    Recordset GetDictationCounts(const Ticket &ticket, UnitID unit, const QString &status) override
    {
        Call call(store, ticket, miDictate);
        std::map<QString, int> byName;
        for (Recordset rows = OfUnit(call, unit, "c.Status = ?", {status}); !rows.Eof(); rows.Next())
            ++byName[rows.Text("JournalName")];
        Recordset counts({{"Journalname", FieldType::String, 50}, {"CountByJournal", FieldType::Integer}});
        for (const auto &[name, count] : byName)
            counts.AddRow({name, count});
        return Alphabetical(counts, "Journalname");
    }

    DataRowID SaveDictation(const Ticket &ticket, const Recordset &rows, const Recordset &audio) override
    {
        Call call(store, ticket, miDictate, Call::Write);
        if (rows.RowCount() > 1)
            throw ServerError(erMultipleRecords);
        if (rows.IsEmpty() || audio.RowCount() != 1)
            throw ServerError(erNotEnoughParameters);
        const int recording = store.NextID("RecordingID");
        store.Insert("Recording", {{"RecordingID", recording}, {"Audio", audio.ValueAt(0, audio.Field(u"Audio")).toByteArray()}});
        Recordset row = rows.Clone();
        row.First();
        row.Set("RecordingID", recording);
        row.Post();
        const DataRowID id = DataRows(call).Save(dictation, row);
        store.Run("UPDATE Recording SET DataRowID = ? WHERE RecordingID = ?", {id, recording});
        call.Commit();
        return id;
    }
    Recordset NewAudio(const Ticket &ticket) override
    {
        Call call(store, ticket, miDictate);
        return store.Empty("SELECT Audio FROM Recording");
    }
    Recordset GetAudio(const Ticket &ticket, DataRowID row, int recording) override
    {
        Call call(store, ticket, miDictate);
        const DataRowID visible = DataRows(call).Get(dictation, row).Get<DataRowID>("DataRowID");
        return store.Read("SELECT Audio FROM Recording WHERE RecordingID = ? AND DataRowID = ?", {recording, visible});
    }

    Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miDictate);
        return store.Read("SELECT t.TemplateID, t.TemplateName FROM JournalTypeDictationTemplate j JOIN DictationTemplate t ON t.TemplateID = j.TemplateID "
                          "WHERE j.JournalTypeID = ? ORDER BY j.SortOrder, t.TemplateID", {caseBook});
    }
    Recordset GetTemplateTerms(const Ticket &ticket, int id) override
    {
        Call call(store, ticket, miDictate);
        const Recordset all = store.Read("SELECT TTermID, ParentTtermID, TermID FROM DictationTemplateTerm WHERE TemplateID = ? AND TTermID > 0 "
                                         "ORDER BY SortOrder, TTermID", {id});
        Recordset ordered(all.Fields());
        AddTermsBelow(0, all, ordered);
        ordered.First();
        return ordered;
    }
    Recordset GetJournalTypes(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miDictate);
        call.NeedUnit(unit);
        return ReadableJournalTypes(store, unit);
    }
};
}

void AddDictations(Server &server)
{
    server.Add(tables).Add(dictation).Provide<CoDictate, IDictate, DictateServer>();
}
