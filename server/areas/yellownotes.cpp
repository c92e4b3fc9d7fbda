#include "core/base/moduleid.h"
#include "core/facade/note.h"
#include "server/people.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {
    {"Note",
     {Key(Int("NoteID")), Ref(Int("PatientID"), "Patient"), Ref(OrNull(Int("JournalTypeID")), "JournalType"), Ref(OrNull(Int("UnitID")), "Unit"),
      Int("CreatedBy"), Time("CreatedDate"), Memo("Text"), Int("RowVersion")},
     {"PatientID"}},
};

class NoteServer : public ServerOf<INote> {
public:
    using ServerOf::ServerOf;

    Recordset NewNote(const Ticket &ticket) override { return GetNote(ticket, "0"); }

    Recordset GetNote(const Ticket &ticket, const QString &note) override
    {
        Call call(store, ticket, miYellowNote);
        const Recordset found = store.Read("SELECT n.* FROM Note n WHERE n.NoteID = ?", {note.toInt()});
        if (!found.IsEmpty())
            NeedAccess(call, found.Get<CaseBookID>("JournalTypeID"), found.Get<UnitID>("UnitID"));
        return found;
    }

    Recordset GetNotes(const Ticket &ticket, PatientID patient, CaseBookID caseBook, UnitID unit) override
    {
        Call call(store, ticket, miYellowNote);
        if (caseBook != myWork)
            call.NeedRead(caseBook);
        call.NeedUnit(unit);
        return store.Read("SELECT n.* FROM Note n WHERE n.PatientID IN " + fields::allRegistrations + " AND (n.JournalTypeID = ? OR n.UnitID = ?) "
                          "ORDER BY n.CreatedDate DESC, n.NoteID DESC", {patient, caseBook, unit});
    }
    int GetNoteCount(const Ticket &ticket, PatientID patient, CaseBookID caseBook, UnitID unit) override { return GetNotes(ticket, patient, caseBook, unit).RecordCount(); }

    int SaveNotes(const Ticket &ticket, const Recordset &notes) override
    {
        Call call(store, ticket, miYellowNote, Call::Write);
        const int note = notes.Field(u"NoteID"), patient = notes.Field(u"PatientID"), caseBook = notes.Field(u"JournalTypeID"), unit = notes.Field(u"UnitID");
        for (int row = 0; row < notes.RowCount(); ++row) {
            if (notes.State(row) == RowState::Untouched)
                continue;
            const int id = notes.ValueAt(row, note).toInt(), patientID = notes.ValueAt(row, patient).toInt();
            CaseBookID forCaseBook(notes.ValueAt(row, caseBook).toInt());
            UnitID forUnit(notes.ValueAt(row, unit).toInt());
            // Users who may only read the casebook can write notes and correct their own.
            bool isOwn = notes.State(row) == RowState::New;
            if (id > 0) {
                const Recordset stored = store.Read("SELECT n.* FROM Note n WHERE n.NoteID = ?", {id});
                if (!stored.IsEmpty()) {
                    isOwn = stored.Get<UserDataID>("CreatedBy") == call.userData;
                    (isOwn ? NeedAccess : NeedWrite)(call, stored.Get<CaseBookID>("JournalTypeID"), stored.Get<UnitID>("UnitID"));
                    if (stored.Int("PatientID") != patientID)
                        throw ServerError(erPatientChanged);
                    if (notes.State(row) == RowState::Changed && !notes.IsWritten(row, caseBook))      // stays as it is
                        forCaseBook = stored.Get<CaseBookID>("JournalTypeID");
                    if (notes.State(row) == RowState::Changed && !notes.IsWritten(row, unit))
                        forUnit = stored.Get<UnitID>("UnitID");
                }
            }
            if (notes.State(row) == RowState::Deleted)
                continue;
            if (patientID <= 0)
                throw ServerError(erPatientMissing);
            const bool hasCaseBook = forCaseBook || forCaseBook == patientAdministration;
            if (hasCaseBook == bool(forUnit))
                throw ServerError(hasCaseBook ? erBothUnitAndCaseBook : erNeitherUnitNorCaseBook);
            (isOwn ? NeedAccess : NeedWrite)(call, forCaseBook, forUnit);
        }
        const Applied saved = store.Apply("Note", notes, {}, {{"CreatedBy", call.userData}, {"CreatedDate", call.now}});
        call.Commit();
        return saved.id;
    }

private:
    static void NeedAccess(Call &call, CaseBookID caseBook, UnitID unit)
    {
        if (unit)
            call.NeedUnit(unit);
        else
            call.NeedRead(caseBook);
    }
    static void NeedWrite(Call &call, CaseBookID caseBook, UnitID unit)
    {
        NeedAccess(call, caseBook, unit);
        if (!unit)
            call.NeedWrite(caseBook);
    }
};
}

void AddYellowNotes(Server &server)
{
    server.Add(tables).Provide<CoNote, INote, NoteServer>();
}
