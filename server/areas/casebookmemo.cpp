#include "core/facade/casebookmemo.h"
#include "core/base/moduleid.h"
#include "server/server.h"
#include "server/terms.h"

namespace {
constexpr TableColumn termID = Ref(Int("TermID"), "Term");
constexpr TableColumn columns[] = {Text("Title", 100)};
constexpr TableColumn keywordColumns[] = {FromZero(Int("ParentCBMKeyID")), Ref(OrNull(Int("TermID")), "Term"), Text("TermName", 100),
                                          Text("TermValue", 250), Memo("Text"),
                                          Int("SortOrder")};
constexpr TableColumn valueColumns[] = {Key(Int("SortOrder"), 0), termID, Text("TermName", 100)};
constexpr ChildTable children[] = {{"CaseBookMemoKeyword", "CBMKeyID", keywordColumns, 0}, {"CaseBookMemoKeyValue", "CBMKeyID", valueColumns, 0}};
constexpr RecordClass casebookMemo{.number = rcCaseBookMemo, .table = "CaseBookMemo", .columns = columns, .children = children};

constexpr Table tables[] = {
    {"CBMTemplate", {Key(Int("TemplateID")), Ref(Int("JournalTypeID"), "JournalType"), Text("TemplateName", 100)}, {"JournalTypeID"}},
    {"CBMTemplateTerm",
     {Key(Ref(Int("TemplateID"), "CBMTemplate")), Key(Int("TTermID")), FromZero(Int("ParentTTermID")), termID, Text("TermValue", 250), Memo("Text"),
      Int("SortOrder")}},
    {"JournalTypeTerm", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(termID)}},
};

class CaseBookMemoServer : public ServerOf<ICaseBookMemo> {
public:
    using ServerOf::ServerOf;

    Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miBookMemo);
        return Alphabetical(store.Read("SELECT TemplateID, TemplateName FROM CBMTemplate WHERE JournalTypeID = ?", {caseBook}), "TemplateName");
    }
    Recordset GetTemplateTerms(const Ticket &ticket, int templateID) override
    {
        Call call(store, ticket, miBookMemo);
        return store.Read("SELECT TTermID, ParentTTermID, TermID, TermValue, Text FROM CBMTemplateTerm WHERE TemplateID = ? "
                          "ORDER BY SortOrder, TTermID", {templateID});
    }
    Recordset GetAvailableKeywords(const Ticket &ticket) override
    {
        Call call(store, ticket, miBookMemo);
        return TermsOfUsage(store, tuNoteKeywords);
    }
    Recordset GetCaseBookKeywords(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miBookMemo);
        return store.Read("SELECT t.TermID, t.TermName, COALESCE(x.Active, 0) AS Active:bool FROM JournalTypeTerm j JOIN Term t ON t.TermID = j.TermID "
                          "LEFT JOIN TermUse x ON x.TermID = t.TermID AND x.TermUsageID = ? WHERE j.JournalTypeID = ? ORDER BY x.SortOrder NULLS LAST, t.TermID",
                          {int(tuNoteKeywords), caseBook});
    }
    bool GetPredefinedKeywordsOnly(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miBookMemo);
        return store.Value("SELECT PredefinedKeywordsOnly FROM JournalType WHERE JournalTypeID = ?", {caseBook}).toInt() != 0;
    }

    Note GetCaseBookNote(const Ticket &ticket, DataRowID note) override { return GetCaseBookNoteVersion(ticket, note, -1); }
    Note GetNewCaseBookNote(const Ticket &ticket) override { return GetCaseBookNoteVersion(ticket, {}, -1); }
    Note GetCaseBookNoteVersion(const Ticket &ticket, DataRowID note, int version) override
    {
        return ReadRecord<Note>(store, ticket, casebookMemo, note, version);
    }

    Recordset GetCaseBookNotes(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return GetLatestCaseBookNotes(ticket, patient, caseBook, 0); }
    Recordset GetLatestCaseBookNotes(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miBookMemo);
        return DataRows(call).List(casebookMemo, patient, caseBook, {.limit = limit});
    }

    DataRowID SaveCaseBookNote(const Ticket &ticket, const Recordset &note, const Recordset &keywords, const Recordset &values) override
    {
        DataRows::RefuseMultiple(note, erMultipleNotes);
        return SaveRecords(store, ticket, casebookMemo, note, {keywords, values});
    }
    void SignCaseBookNote(const Ticket &ticket, DataRowID note, int version) override { SignRecord(store, ticket, casebookMemo, note, version); }
};
}

void AddCaseBookMemo(Server &server)
{
    server.Add(tables).Add(casebookMemo).Provide<CoCaseBookMemo, ICaseBookMemo, CaseBookMemoServer>();
}
