#pragma once
#include "core/facade/remote.h"

// The documents of a casebook. The object answers IDRMsgOut too.
// [document] = [row] as in drfacade.h, DocName, HeadingID, DocTypeID, Direction, Type, Comment, Validated, VPrio, VComm, Confirmed, Answered,
//     TBValidated, TBConfirmed, TBAnswered, ParentDataRowID, MsgCreatedDate, MsgOurRef, MsgOurRefVer
// [attachments] = DocAttachmentID, AttachmentName, AttachmentType, Extension, DocFormID, SortOrder, AttSize, AttachmentData, Attachment; by
//     SortOrder. The server gives new rows their DocAttachmentID and works out AttSize.
// [address] = AddressID, Name, Address1, Address2, ZipCode, City        [person] = PersonID, Name, Title
// [tracking] = DataRowID, UserID, WatchFrom, DoneBefore, Comment
// [listed] = [row], DocName, Comment, ParentDataRowID, HeadingID, Direction, Type, AddressName, PersonName, WatchFrom, DoneBefore
class IDocument {
public:
    static constexpr char remoteName[] = "IDocument";
    virtual ~IDocument() = default;

    using Stored = std::array<Recordset, 4>;            // [document], [attachments], [address], [person]
    using Tracked = std::array<Recordset, 5>;           // and [tracking]

    virtual Stored NewDocument(const Ticket &ticket) = 0;                                   // no rows
    virtual Tracked GetDocument(const Ticket &ticket, DataRowID row) = 0;
    virtual Tracked GetDocumentInfo(const Ticket &ticket, DataRowID row) = 0;               // without AttachmentData and Attachment
    virtual Stored GetDocumentVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    // A new, changed or deleted document. The rows below it that are not deleted are the whole of the new version.
    virtual DataRowID SaveDocument(const Ticket &ticket, const Recordset &document, const Recordset &attachments, const Recordset &address, const Recordset &person) = 0;
    virtual void SignDocument(const Ticket &ticket, DataRowID row, int version) = 0;

    virtual Recordset GetDocumentList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;                  // [listed]
    virtual Recordset GetDocumentsWithAttachments(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;      // [listed], DocAttachmentID, AttachmentName, SortOrder
    virtual Recordset GetAttachmentList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;                // DataRowID, AttachmentName, AttachmentType
    virtual Recordset GetLatestDocuments(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;    // DataDate, DocName, Type, OwnedBy

    // Links are one level deep. A parent that the caller may not see reads as none.
    virtual Recordset GetLinkedDocuments(const Ticket &ticket, DataRowID row) = 0;          // DataRowID; oldest first
    virtual DataRowID GetParentDocument(const Ticket &ticket, DataRowID row) = 0;
    // These change the newest version in place: it stays signed and sent.
    virtual void SetParentDocument(const Ticket &ticket, DataRowID row, DataRowID parent) = 0;
    virtual void SetHeading(const Ticket &ticket, DataRowID row, TermID heading) = 0;
    // By a confirmation or a final answer; nothing happens for any other document. A stored answer and its copies know only the first document of
    // the series, which can be one of our own that still waits: not "isChosen".
    virtual void MarkAnswered(const Ticket &ticket, DataRowID question, DataRowID answer, bool isChosen) = 0;
    // The patient's documents that came with this reference from this sender: ParentDataRowID, JournalTypeID, DataRowID, OwnedBy
    virtual Recordset FindMessageDocuments(const Ticket &ticket, const QString &ourReference, AddressID sender, PatientID patient) = 0;

    virtual Recordset GetDocumentTypes(const Ticket &ticket) = 0;                           // the headlines: TermID, TermName, Active
    virtual Recordset GetTemplateGroups(const Ticket &ticket, CaseBookID caseBook) = 0;     // DocGroupID, Name
    virtual Recordset GetGroupTemplates(const Ticket &ticket, int group) = 0;               // DocTypeID, Name, Description, Type
    virtual Recordset GetCaseBookDocTypes(const Ticket &ticket, CaseBookID caseBook) = 0;   // DocTypeID, Name, Type
    // DocTypeID, DocGroupID, Name, DocName, Description, Type, Direction, HeadingID, DocFormID, InputType, TBValidated, TBConfirmed,
    // TBAnswered, TBAddressed, ShowAddressDlg, DocWatch, DoneBefore (days)
    virtual Recordset GetDocTemplate(const Ticket &ticket, int docType) = 0;
    virtual Recordset GetDocForms(const Ticket &ticket) = 0;                                // DocFormID, FormName, Active
    virtual Recordset GetDocForm(const Ticket &ticket, int form) = 0;                       // the same
    virtual Recordset GetAddress(const Ticket &ticket, AddressID address) = 0;              // [address], EID
    virtual Recordset GetAddressPerson(const Ticket &ticket, int person) = 0;               // [person]
    virtual Recordset GetMessageTypes(const Ticket &ticket, AddressID address) = 0;         // MsgType, Active: those that the address takes
    virtual std::array<Recordset, 2> GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) = 0;      // as IDiagnose

    virtual Recordset GetRadiologyAddresses(const Ticket &ticket) = 0;                      // AddressID
    virtual Recordset GetRadiologyCatalogues(const Ticket &ticket, AddressID address) = 0;  // CatID, Name, ReadOnlyItems: the active ones
    // ItemID, ParentItemID, Folder, Name, Code, Price, Location, Description, InfoURL, RequiredLocation, RequiredCreatinin,
    // RequiredLengthWeight, MaxCreatininAge (days)
    virtual Recordset GetCatalogueItems(const Ticket &ticket, int catalogue) = 0;
    enum PatientValue { pvLength = 1, pvWeight, pvCreatinine, pvPregnancy };
    // Value, ItemDate: one row or none; of a pregnancy the attentions
    virtual Recordset GetLatestPatientValue(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DateTime from, int kind) = 0;

    virtual Recordset GetWatchUsers(const Ticket &ticket, UnitID unit, CaseBookID caseBook) = 0;      // UserID, Name
    virtual Recordset GetDocumentWatch(const Ticket &ticket, DataRowID row) = 0;            // [tracking]
    virtual void SaveDocumentWatch(const Ticket &ticket, const Recordset &tracking) = 0;    // a new, changed or deleted row

    // Who printed what of whom. Open to everybody: every printout is logged. No patient and no casebook are 0.
    virtual void SavePrintoutLog(const Ticket &ticket, UnitID unit, const QString &reportName, const QString &reportDefName, PatientID patient,
                                 CaseBookID caseBook) = 0;
};

using CoDocument = Remote<IDocument>;
