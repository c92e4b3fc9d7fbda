#pragma once
#include "core/facade/remote.h"

// Case-book notes: a title, keywords with text, and the terms chosen as their values. They always travel as three recordsets.
// [note] = [row] as in drfacade.h, Title
// [keyword] = CBMKeyID, ParentCBMKeyID, TermID, TermName, TermValue, Text, SortOrder; the keys count from 0 within the note
// [value] = CBMKeyID, SortOrder, TermID, TermName
// [term] = TermID, TermName, Active
class ICaseBookMemo {
public:
    static constexpr char remoteName[] = "ICaseBookMemo";
    virtual ~ICaseBookMemo() = default;
    using Note = std::array<Recordset, 3>;                                                                          // [note], [keyword], [value]

    virtual Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) = 0;                                  // TemplateID, TemplateName
    virtual Recordset GetTemplateTerms(const Ticket &ticket, int templateID) = 0;                                   // TTermID, ParentTTermID, TermID, TermValue, Text
    virtual Recordset GetAvailableKeywords(const Ticket &ticket) = 0;                                               // [term]; inactive ones too
    virtual Note GetCaseBookNote(const Ticket &ticket, DataRowID note) = 0;
    virtual Note GetNewCaseBookNote(const Ticket &ticket) = 0;                                                      // no rows
    virtual Recordset GetCaseBookNotes(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;           // [note]
    virtual DataRowID SaveCaseBookNote(const Ticket &ticket, const Recordset &note, const Recordset &keywords, const Recordset &values) = 0;
    virtual void SignCaseBookNote(const Ticket &ticket, DataRowID note, int version) = 0;
    virtual Note GetCaseBookNoteVersion(const Ticket &ticket, DataRowID note, int version) = 0;
    virtual bool GetPredefinedKeywordsOnly(const Ticket &ticket, CaseBookID caseBook) = 0;
    virtual Recordset GetLatestCaseBookNotes(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;     // [note]
    virtual Recordset GetCaseBookKeywords(const Ticket &ticket, CaseBookID caseBook) = 0;                           // [term]; the casebook's own keywords
};

using CoCaseBookMemo = Remote<ICaseBookMemo>;
