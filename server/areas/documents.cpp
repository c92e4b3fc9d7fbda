#include "core/facade/document.h"
#include "core/base/moduleid.h"
#include "server/areas/diagnoses.h"
#include "server/areas/radiology.h"
#include "server/areas/documenttracking.h"
#include "server/messagenetwork.h"
#include "server/msgout.h"
#include "server/people.h"
#include "server/terms.h"

namespace {
enum { tuDocumentHeadlines = 13 };
enum { attachmentRows, addressRows, personRows };
const QString links = "Documents";          // changes of documents wait for each other: links are checked and then written

constexpr Table tables[] = {
    // The versions of a document share their files.
    {"DocumentContent", {Key(Int("ContentID")), Blob("Attachment")}, {}, true},
    {"DocGroup", {Key(Int("DocGroupID")), Text("Name", 50)}},
    {"JournalTypeDocGroup", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(Ref(Int("DocGroupID"), "DocGroup")), Int("SortOrder")}},
    {"DocType",
     {Key(Int("DocTypeID")), Ref(Int("DocGroupID"), "DocGroup"), Text("Name", 50), Text("DocName", 50), Memo("Description"), Text("Type", 1),
      Text("Direction", 1), Ref(OrNull(Int("HeadingID")), "Term"), Ref(OrNull(Int("DocFormID")), "DocForm"), Int("InputType"),
      Bool("TBValidated"), Bool("TBConfirmed"), Bool("TBAnswered"), Bool("TBAddressed"), Bool("ShowAddressDlg"), Bool("DocWatch"), Int("DoneBefore")},
     {"DocGroupID"}},
};

// The documents below this one that are not deleted, also those that the caller may not see.
Recordset AllLinked(Store &store, DataRowID parent)
{
    return store.Read("SELECT c.DataRowID FROM Document c JOIN DataRow r ON r.DataRowID = c.DataRowID AND r.LastVersion = c.Version "
                      "WHERE c.ParentDataRowID = ? AND r.Deleted = 0", {parent});
}

void NeedNoLinked(Call &call, DataRowID id)
{
    if (!AllLinked(call.store, id).IsEmpty())
        throw ServerError(erHasLinkedDocuments);
}

constexpr TableColumn documentColumns[] = {
    Text("DocName", 50), Ref(OrNull(Int("HeadingID")), "Term"), Ref(OrNull(Int("DocTypeID")), "DocType"), Text("Direction", 1), Text("Type", 1),
    Memo("Comment"), Text("Validated", 1), Text("VPrio", 1), Memo("VComm"), Bool("Confirmed"), Bool("Answered"), Bool("TBValidated"),
    Bool("TBConfirmed"), Bool("TBAnswered"), Ref(OrNull(Int("ParentDataRowID")), "DataRow"), Time("MsgCreatedDate"), Text("MsgOurRef", 50),
    Text("MsgOurRefVer", 10)};
constexpr TableColumn attachmentColumns[] = {
    Text("AttachmentName", 50), Text("AttachmentType", 1), Text("Extension", 10), Ref(OrNull(Int("DocFormID")), "DocForm"), Int("SortOrder"),
    Int("AttSize"), Memo("AttachmentData"), Carried(Int("ContentID"), "DocumentContent")};
// Recipient or sender, with the name and address of that time
constexpr TableColumn addressColumns[] = {Ref(OrNull(Int("AddressID")), "Address"), Text("Name", 100), Text("Address1", 50), Text("Address2", 50),
                                          Text("ZipCode", 10), Text("City", 50)};
constexpr TableColumn personColumns[] = {Ref(OrNull(Int("PersonID")), "AddressPerson"), Text("Name", 100), Text("Title", 50)};
constexpr ChildTable children[] = {{"DocumentAttachment", "DocAttachmentID", attachmentColumns},
                                   {"DocumentAddress", "AddressNo", addressColumns, 0},
                                   {"DocumentPerson", "PersonNo", personColumns, 0}};
constexpr RecordClass documentClass{.number = rcDocument, .table = "Document", .columns = documentColumns, .children = children,
                                    .indexes = {"ParentDataRowID", "MsgOurRef", "Direction WHERE " DOCUMENT_IS_OUTSTANDING}, .mayDelete = NeedNoLinked};

const QString listedFields = partnerName + ", dp.Name AS PersonName, dw.WatchFrom, dw.DoneBefore";
const QString attachmentJoin = "JOIN DocumentAttachment t ON t.DataRowID = c.DataRowID AND t.Version = c.Version";

bool IsSeen(Call &call, DataRowID id)
{
    SqlValues values;
    const QString visible = DataRows(call).Visible({}, values);
    return call.store.Value("SELECT 1 FROM DataRow r WHERE " + visible + " AND r.DataRowID = ? AND r.Deleted = 0", values + SqlValues{id}).isValid();
}

// Lists show documents below their parent. Where the caller may not see the parent, the document stands by itself.
Recordset WithSeenParents(Recordset rows, const std::function<bool(DataRowID)> &isSeen)
{
    const int parent = rows.Field(u"ParentDataRowID");
    for (; !rows.Eof(); rows.Next())
        if (!rows.IsNull(parent) && !isSeen(rows.Get<DataRowID>(parent))) {
            rows.Clear(parent);
            rows.Post();
        }
    rows.AcceptChanges();
    rows.First();
    return rows;
}

Recordset WithSeenParents(Call &call, const Recordset &rows)
{
    return WithSeenParents(rows, [&](DataRowID id) { return IsSeen(call, id); });
}

Recordset Tracking(Store &store, DataRowID id)
{
    return store.Read("SELECT DataRowID, UserID, WatchFrom, DoneBefore, Comment FROM DocWatch WHERE DataRowID = ?", {id});
}

enum class Contents { Read, LeftOut };

IDocument::Tracked ReadDocument(Call &call, DataRowID id, int version, Contents contents)
{
    Store &store = call.store;
    const Recordset document = WithSeenParents(call, DataRows(call).GetVersion(documentClass, id, version));
    const SqlValues key{document.Int("DataRowID"), document.Int("Version")};
    const QString of = " WHERE t.DataRowID = ? AND t.Version = ?";
    const QString attachments = QString("SELECT t.DocAttachmentID, t.AttachmentName, t.AttachmentType, t.Extension, t.DocFormID, t.SortOrder, t.AttSize")
        + (contents == Contents::Read ? ", t.AttachmentData, f.Attachment FROM DocumentAttachment t JOIN DocumentContent f ON f.ContentID = t.ContentID"
                                      : " FROM DocumentAttachment t");
    return {document, store.Read(attachments + of + " ORDER BY t.SortOrder, t.DocAttachmentID", key),
            store.Read("SELECT t.AddressID, t.Name, t.Address1, t.Address2, t.ZipCode, t.City FROM DocumentAddress t" + of, key),
            store.Read("SELECT t.PersonID, t.Name, t.Title FROM DocumentPerson t" + of, key), Tracking(store, document.Get<DataRowID>("DataRowID"))};
}

// The newest version of a document that the caller may change. ParentDataRowID is what is stored, also when the caller may not see the parent.
Recordset Changeable(Call &call, DataRowID id)
{
    Recordset document;
    try {
        document = DataRows(call).Get(documentClass, id);
    } catch (const FacadeError &error) {
        if (error.Number() == erNoReadAccess)
            throw ServerError(erNoWriteAccess);
        throw;
    }
    if (document.IsEmpty())
        throw ServerError(erDataRowNotFound);
    call.NeedWrite(document.Get<CaseBookID>("JournalTypeID"));
    if (document.Bool("Deleted"))
        throw ServerError(erDataRowDeleted);
    return document;
}

// Changes the newest version itself: a new one would be unsigned, and count as not sent.
void SetInPlace(Store &store, DataRowID id, const char *column, const SqlValue &value)
{
    store.Run(QString("UPDATE Document SET %1 = ? WHERE DataRowID = ? AND Version = (SELECT r.LastVersion FROM DataRow r WHERE r.DataRowID = ?)").arg(column),
              {value, id, id});
    store.Run("DELETE FROM JournalCache WHERE DataRowID = ?", {id});
}

// What a document says of its question; null when it does not settle it.
const char *MarkOf(const Recordset &answer)
{
    const QString type = answer.Text("Type");
    return answer.Bool("Draft") ? nullptr : type == "C" ? "Confirmed" : type == "F" ? "Answered" : nullptr;
}

const QString newestDocument = "FROM Document c JOIN DataRow r ON r.DataRowID = c.DataRowID AND r.LastVersion = c.Version ";

// In a message that says the same of the question, or on paper. What stands on "To send", or was canceled in the outbox, is with nobody.
bool HasLeft(Store &store, DataRowID id)
{
    const Ledger ledger(store, {id});
    const Recordset now = store.Read("SELECT c.Version, c.Type " + newestDocument + "WHERE c.DataRowID = ?", {id});
    return ledger.Last([&](const Ledger::Message &sent) {
        return sent.Counts() && store.Value("SELECT Type FROM Document WHERE DataRowID = ? AND Version = ?", {id, sent.version}).toString() == now.Text("Type");
    }) || (!ledger.IsToSend(id) && !ledger.Last([&](const Ledger::Message &sent) { return sent.IsCanceled() && sent.version == now.Int("Version"); }));
}

// Where the receiver takes no messages. Then nothing is to be sent any more, also when a former one refuses what he got. A draft may still get another one.
bool GoesOnPaper(Store &store, DataRowID id)
{
    return !store.Value("SELECT 1 " + newestDocument + "JOIN DataRowVersion v ON v.DataRowID = c.DataRowID AND v.Version = c.Version "
                        "LEFT JOIN DocumentAddress da ON da.DataRowID = c.DataRowID AND da.Version = c.Version LEFT JOIN Address a ON a.AddressID = da.AddressID "
                        "WHERE c.DataRowID = ? AND (v.Draft = 1 OR c.Direction = 'O' AND a.EID <> '' "
                        "AND (EXISTS (SELECT 1 FROM AddressMessageType t WHERE t.AddressID = a.AddressID AND t.MsgType = 'ZRKDocument') OR EXISTS (SELECT 1 "
                        "FROM DocumentAttachment t WHERE t.DataRowID = c.DataRowID AND t.Version = c.Version AND t.AttachmentType = 'E')))", {id}).isValid();
}

// It was sent, and all of that was refused or called back.
bool IsWithNobody(Store &store, DataRowID id)
{
    const Ledger ledger(store, {id});
    return !ledger.messages.empty() && !ledger.Last(&Ledger::Message::Counts);
}

// Of several questions below one document, an answer belongs to the one whose reference it has. Questions on paper have none: it can be any of them.
Recordset QuestionsOf(Store &store, const Recordset &answer)
{
    const auto first = answer.Get<DataRowID>("ParentDataRowID");
    const QString reference = answer.Text("MsgOurRef"), select = "SELECT c.DataRowID, c.Direction, c.MsgOurRef " + newestDocument;
    if (answer.Text("Direction") == "O")
        if (const Recordset asked = store.Read(select + "WHERE (c.DataRowID = ? OR c.ParentDataRowID = ?) AND c.Direction = 'I' "
                                               "AND COALESCE(c.MsgOurRef, '') = ? AND COALESCE(c.Type, '') NOT IN ('C', 'P', 'F') AND r.Deleted = 0",
                                               {first, first, reference}); !asked.IsEmpty())
            return asked;
    return store.Read(select + "WHERE c.DataRowID = ?", {first});
}

// Called when an answer is deleted or moved, does not leave, or turns out not to be final: the question waits again, so that somebody notices when no
// answer comes. A document with the direction of the question can be our answer to a counter-question, and replaces only another such answer.
void AwaitAgain(Store &store, const Recordset &answer)
{
    const QString direction = answer.Text("Direction"), reference = direction == "O" ? answer.Text("MsgOurRef") : QString();
    const auto first = answer.Get<DataRowID>("ParentDataRowID");
    const char *const mark = MarkOf(answer);
    if (!first || !mark)
        return;
    for (Recordset questions = QuestionsOf(store, answer); !questions.Eof(); questions.Next()) {
        const auto question = questions.Get<DataRowID>("DataRowID");
        const QString own = questions.Text("MsgOurRef");
        Recordset others = store.Read("SELECT c.DataRowID " + newestDocument + "JOIN DataRowVersion v ON v.DataRowID = c.DataRowID AND v.Version = c.Version "
                                      "WHERE c.ParentDataRowID = ? AND c.Type = ? AND r.Deleted = 0 AND v.Draft = 0 AND (COALESCE(c.Direction, '') = ? OR c.Direction <> ?) "
                                      "AND (c.Direction <> 'O' OR COALESCE(c.MsgOurRef, '') IN (?, ?, ?))",
                                      {first, answer.Text("Type"), direction, questions.Text("Direction"), reference, own, question == first ? QString() : own});
        while (!others.Eof() && !HasLeft(store, others.Get<DataRowID>(0)))
            others.Next();
        if (others.Eof())
            SetInPlace(store, question, mark, false);
    }
}

// The parent that a document gets when it is linked to "wanted". Links are one level deep, so the documents below it are moved there, too.
DataRowID Relink(Call &call, DataRowID id, PatientID patient, DataRowID stored, DataRowID wanted)
{
    if (!wanted)
        return stored && !IsSeen(call, stored) ? stored : DataRowID();
    const Recordset parent = DataRows(call).Get(documentClass, wanted);
    if (parent.IsEmpty())
        throw ServerError(erDataRowNotFound);
    if (parent.Bool("Deleted"))
        throw ServerError(erDataRowDeleted);
    if (parent.Get<PatientID>("PatientID") != patient)
        throw ServerError(erMultiplePatients);
    const DataRowID root = parent.IsNull("ParentDataRowID") ? wanted : parent.Get<DataRowID>("ParentDataRowID");
    if (root == id || wanted == id)
        return stored;
    if (id)
        for (Recordset linked = AllLinked(call.store, id); !linked.Eof(); linked.Next())
            SetInPlace(call.store, linked.Get<DataRowID>(0), "ParentDataRowID", root);
    return root;
}

// Writes only values that differ from the stored ones, so that an unchanged document gets no new version.
void TakeValues(Recordset &stored, const Recordset &sent, int row, std::span<const TableColumn> columns)
{
    for (const TableColumn &column : columns) {
        const int field = sent.FindField(QString(column.name));
        if (field < 0 || column.carries != Carries::Nothing || !qstrcmp(column.name, "AttSize"))
            continue;
        const QVariant value = sent.ValueAt(row, field), before = stored.Value(column.name);
        if (!qstrcmp(column.name, "DocFormID") && before.toInt())       // a redrawn form has another number; the document keeps its own
            continue;
        if (value != before && !(value.toString().isEmpty() && before.toString().isEmpty()))
            SetFieldAsVariant(stored, column.name, value, !value.isValid());
    }
}

// Numbers of files are never taken from the client, which could send that of another patient's file.
Recordset MergeAttachments(Store &store, Recordset stored, const Recordset &sent)
{
    if (!sent.IsOpen())
        return stored;
    const int idField = sent.Field(u"DocAttachmentID"), contentField = sent.FindField(u"Attachment");
    const auto isKept = [&](int row) { return sent.State(row) == RowState::Untouched || sent.State(row) == RowState::Changed; };
    QSet<int> kept;
    for (int row = 0; row < sent.RowCount(); ++row)
        if (isKept(row))
            kept << sent.ValueAt(row, idField).toInt();
    for (int place = stored.RecordCount(); place > 0; --place) {
        stored.MoveTo(place);
        if (!kept.contains(stored.Int("DocAttachmentID")))
            stored.Delete();
    }
    for (int row = 0; row < sent.RowCount(); ++row) {
        if (sent.State(row) == RowState::Deleted)
            continue;
        const int id = sent.ValueAt(row, idField).toInt();
        const bool isNew = !isKept(row) || !id || !stored.Locate("DocAttachmentID", id);
        if (isNew && contentField < 0)
            throw ServerError(erFieldMissing, "Attachment");
        if (isNew)
            stored.Append();
        TakeValues(stored, sent, row, attachmentColumns);
        if (isNew || (contentField >= 0 && sent.IsWritten(row, contentField))) {
            const QByteArray bytes = sent.ValueAt(row, contentField).toByteArray();
            if (isNew || bytes.size() != stored.Int("AttSize")
                || bytes != store.Value("SELECT Attachment FROM DocumentContent WHERE ContentID = ?", {stored.Int("ContentID")}).toByteArray()) {
                const int content = store.NextID("ContentID");
                store.Insert("DocumentContent", {{"ContentID", content}, {"Attachment", bytes}});
                stored.Set("ContentID", content);
                stored.Set("AttSize", int(bytes.size()));
            }
        }
        if (stored.IsEditing())
            stored.Post();
    }
    return stored;
}

// A document has one address and one person at most.
Recordset MergeOne(Recordset stored, const Recordset &sent, const ChildTable &table)
{
    if (!sent.IsOpen())
        return stored;
    int row = sent.RowCount() - 1;
    while (row >= 0 && sent.State(row) == RowState::Deleted)
        --row;
    if (row < 0) {
        DeleteAllRecords(stored);
        return stored;
    }
    if (stored.IsEmpty()) {
        stored.Append();
        stored.Set(table.key, 1);
    }
    TakeValues(stored, sent, row, table.columns);
    if (stored.IsEditing())
        stored.Post();
    return stored;
}

class DocumentServer : public SendingServer<IDocument, miDocument> {
public:
    using SendingServer::SendingServer;

    Stored NewDocument(const Ticket &ticket) override { return GetDocumentVersion(ticket, {}, -1); }
    Tracked GetDocument(const Ticket &ticket, DataRowID row) override { return Read(ticket, row, -1, Contents::Read); }
    Tracked GetDocumentInfo(const Ticket &ticket, DataRowID row) override { return Read(ticket, row, -1, Contents::LeftOut); }
    Stored GetDocumentVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        const Tracked rows = Read(ticket, row, version, Contents::Read);
        return {rows[0], rows[1], rows[2], rows[3]};
    }

    DataRowID SaveDocument(const Ticket &ticket, const Recordset &sent, const Recordset &attachments, const Recordset &address,
                           const Recordset &person) override
    {
        Call call(store, ticket, miDocument, Call::Write);
        call.Alone(links);
        DataRows rows(call);
        DataRows::RefuseMultiple(sent, erMultipleDocuments);
        Recordset document = sent.Clone();
        document.SetFiltered(false);
        if (document.RecordCount() > 1)
            throw ServerError(erMultipleDocuments);
        QList<Recordset> below;
        DataRowID id;
        Recordset newest;
        if (document.First(); !document.IsEmpty()) {
            id = document.State() == RowState::New ? DataRowID() : document.Get<DataRowID>("DataRowID");
            DataRowID storedParent;
            newest = id ? Changeable(call, id) : rows.Get(documentClass, {});
            if (id) {
                // Checked also when nothing has changed, since the user may send the document next, and must have seen this version.
                if (newest.Int("Version") != document.Int("Version"))
                    throw ServerError(erModifyNotLastVersion);
                storedParent = newest.Get<DataRowID>("ParentDataRowID");
            }
            if (const auto wanted = document.Get<DataRowID>("ParentDataRowID"); !id || document.IsWritten(0, document.Field(u"ParentDataRowID"))) {
                document.Set("ParentDataRowID", Relink(call, id, document.Get<PatientID>("PatientID"), storedParent, wanted));
                document.Post();
            }
            const QList<Recordset> stored = rows.Children(documentClass, newest);
            below = {MergeAttachments(store, stored[attachmentRows], attachments), MergeOne(stored[addressRows], address, children[addressRows]),
                     MergeOne(stored[personRows], person, children[personRows])};
            // A draft that the user has changed stays a draft, also when a colleague has signed it meanwhile.
            const bool isWrittenOn = id && (document.HasChanges() || std::ranges::any_of(below, &Recordset::HasChanges));
            if (isWrittenOn && document.Bool("Draft") && !newest.Bool("Draft")) {
                document.Set("Draft", true);
                document.Post();
            }
        }
        const bool wentOnPaper = id && GoesOnPaper(store, id);
        const DataRowID saved = rows.Save(documentClass, document, below);
        if (id && saved && GoesOnPaper(store, id)) {
            for (const char *const told : {"ToSend WHERE DataRowID", "Tells WHERE ToldID"})
                store.Run(QString("DELETE FROM %1 = ?").arg(told), {id});
        } else if (wentOnPaper && saved && IsWithNobody(store, id)) {
            ::SetToSend(call, id, QCoreApplication::translate("MessageNetwork", "Not sent yet"));
        }
        for (int row = 0; row < sent.RowCount(); ++row)
            if (sent.State(row) == RowState::Deleted)
                AwaitAgain(store, rows.Get(documentClass, DataRowID(sent.ValueAt(row, sent.Field(u"DataRowID")).toInt())));
        if (id && newest.Text("Type") == "F")
            AwaitAgain(store, newest);
        call.Commit();
        return saved ? saved : id;
    }
    void SignDocument(const Ticket &ticket, DataRowID row, int version) override { SignRecord(store, ticket, documentClass, row, version); }

    Recordset GetDocumentList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        const Recordset rows = List(ticket, patient, caseBook, {.fields = listedFields, .joins = documentPartners});
        QSet<int> listed;
        for (int row = 0; row < rows.RowCount(); ++row)
            listed << rows.ValueAt(row, 0).toInt();
        return WithSeenParents(rows, [&](DataRowID id) { return listed.contains(id.value); });
    }
    Recordset GetDocumentsWithAttachments(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return Seen(ticket, patient, caseBook, {.fields = listedFields + ", t.DocAttachmentID, t.AttachmentName, t.SortOrder",
                                                .joins = documentPartners + attachmentJoin});
    }
    Recordset GetAttachmentList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return Only({"DataRowID", "AttachmentName", "AttachmentType"},
                    List(ticket, patient, caseBook, {.fields = "t.AttachmentName, t.AttachmentType", .joins = attachmentJoin,
                                                     .order = "r.DataRowID, t.SortOrder"}));
    }
    Recordset GetLatestDocuments(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        return Only({"DataDate", "DocName", "Type", "OwnedBy"}, List(ticket, patient, caseBook, {.limit = limit}));
    }

    Recordset GetLinkedDocuments(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miDocument);
        DataRows rows(call);
        return Only({"DataRowID"}, rows.List(documentClass, rows.Get(documentClass, row).Get<PatientID>("PatientID"), {},
                                             {.where = "c.ParentDataRowID = ?", .values = {row}, .order = "v.DataDate, r.DataRowID"}));
    }
    DataRowID GetParentDocument(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miDocument);
        return WithSeenParents(call, DataRows(call).Get(documentClass, row)).Get<DataRowID>("ParentDataRowID");
    }
    void SetParentDocument(const Ticket &ticket, DataRowID row, DataRowID parent) override
    {
        Call call(store, ticket, miDocument, Call::Write);
        call.Alone(links);
        const Recordset document = Changeable(call, row);
        const DataRowID root = Relink(call, row, document.Get<PatientID>("PatientID"), document.Get<DataRowID>("ParentDataRowID"), parent);
        SetInPlace(store, row, "ParentDataRowID", root ? SqlValue(root) : nullptr);
        if (document.Text("Direction") == "O" && root != document.Get<DataRowID>("ParentDataRowID"))
            SetInPlace(store, row, "MsgOurRef", nullptr);       // the reference names the former question
        AwaitAgain(store, document);
        call.Commit();
    }
    void SetHeading(const Ticket &ticket, DataRowID row, TermID heading) override
    {
        Call call(store, ticket, miDocument, Call::Write);
        call.Alone(links);
        Changeable(call, row);
        SetInPlace(store, row, "HeadingID", heading ? SqlValue(heading) : nullptr);
        call.Commit();
    }
    // Whoever may write the answer need not be allowed to write the question, which can stand in another casebook.
    void MarkAnswered(const Ticket &ticket, DataRowID question, DataRowID answer, bool isChosen) override
    {
        Call call(store, ticket, miDocument, Call::Write);
        call.Alone(links);
        const Recordset written = Changeable(call, answer);
        const QString direction = written.Text("Direction");
        if (const char *const mark = MarkOf(written); mark && IsSeen(call, question)) {
            const Recordset asked = DataRows(call).Get(documentClass, question);
            if (asked.Get<PatientID>("PatientID") == written.Get<PatientID>("PatientID")
                && (isChosen || direction == "N" || direction != asked.Text("Direction")) && HasLeft(store, answer))
                SetInPlace(store, question, mark, true);
        }
        call.Commit();
    }
    Recordset FindMessageDocuments(const Ticket &ticket, const QString &ourReference, AddressID sender, PatientID patient) override
    {
        return Only({"ParentDataRowID", "JournalTypeID", "DataRowID", "OwnedBy", "UnitID", "Private"},
                    Seen(ticket, patient, {}, {.joins = "JOIN DocumentAddress da ON da.DataRowID = c.DataRowID AND da.Version = c.Version",
                                               .where = "c.MsgOurRef = ? AND c.MsgOurRef <> '' AND c.Direction <> 'O' AND da.AddressID = ?",
                                               .values = {ourReference, sender}}));
    }

    Recordset GetDocumentTypes(const Ticket &ticket) override
    {
        Call call(store, ticket, miDocument);
        return TermsOfUsage(store, tuDocumentHeadlines);
    }
    Recordset GetTemplateGroups(const Ticket &ticket, CaseBookID caseBook) override
    {
        return Rows(ticket, "SELECT g.DocGroupID, g.Name FROM JournalTypeDocGroup j JOIN DocGroup g ON g.DocGroupID = j.DocGroupID "
                            "WHERE j.JournalTypeID = ? ORDER BY j.SortOrder, g.DocGroupID", {caseBook});
    }
    Recordset GetGroupTemplates(const Ticket &ticket, int group) override
    {
        return Alphabetical(Rows(ticket, "SELECT DocTypeID, Name, Description, Type FROM DocType WHERE DocGroupID = ?", {group}), "Name");
    }
    Recordset GetCaseBookDocTypes(const Ticket &ticket, CaseBookID caseBook) override
    {
        return Alphabetical(Rows(ticket, "SELECT t.DocTypeID, t.Name, t.Type FROM JournalTypeDocGroup j JOIN DocType t ON t.DocGroupID = j.DocGroupID "
                                         "WHERE j.JournalTypeID = ?", {caseBook}), "Name");
    }
    Recordset GetDocTemplate(const Ticket &ticket, int docType) override { return Rows(ticket, "SELECT t.* FROM DocType t WHERE t.DocTypeID = ?", {docType}); }
    Recordset GetDocForms(const Ticket &ticket) override { return Alphabetical(Rows(ticket, "SELECT DocFormID, FormName, Active "
                                                                                            "FROM DocForm", {}), "FormName"); }
    Recordset GetDocForm(const Ticket &ticket, int form) override       // a former template of a form is active when the form is
    {
        return Rows(ticket, "SELECT f.DocFormID, f.FormName, c.Active FROM DocForm f JOIN DocForm c ON c.DocFormID = COALESCE(f.CurrentFormID, f.DocFormID) "
                            "WHERE f.DocFormID = ?", {form});
    }
    Recordset GetAddress(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket, "SELECT AddressID, Name, Address1, Address2, ZipCode, City, EID, Active FROM Address WHERE AddressID = ?", {address});
    }
    Recordset GetAddressPerson(const Ticket &ticket, int person) override
    {
        return Rows(ticket, "SELECT PersonID, Name, Title, Active FROM AddressPerson WHERE PersonID = ?", {person});
    }
    Recordset GetMessageTypes(const Ticket &ticket, AddressID address) override
    {
        return Rows(ticket,
                    "SELECT t.MsgType, t.Active FROM AddressMessageType m JOIN MessageType t ON t.MsgType = m.MsgType "
                    "JOIN Address a ON a.AddressID = m.AddressID WHERE a.AddressID = ? AND a.EID <> '' ORDER BY t.MsgType",
                    {address});
    }
    std::array<Recordset, 2> GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) override
    {
        Call call(store, ticket, miDocument);
        return PatientDiagnoses(call, patient, caseBook, limit, chronic != 0);
    }

    Recordset GetRadiologyAddresses(const Ticket &ticket) override
    {
        Call call(store, ticket, miDocument);
        return RadiologyAddresses(store);
    }
    Recordset GetRadiologyCatalogues(const Ticket &ticket, AddressID address) override
    {
        Call call(store, ticket, miDocument);
        return RadiologyCatalogues(store, address);
    }
    Recordset GetCatalogueItems(const Ticket &ticket, int catalogue) override
    {
        Call call(store, ticket, miDocument);
        return RadiologyItems(store, catalogue);
    }
    Recordset GetLatestPatientValue(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DateTime from, int kind) override
    {
        Call call(store, ticket, miDocument);
        return LatestPatientValue(call, patient, caseBook, from, PatientValue(std::clamp<int>(kind, pvLength, pvPregnancy)));
    }

    // Only users of units that may read the casebook type can track its documents.
    Recordset GetWatchUsers(const Ticket &ticket, UnitID unit, CaseBookID caseBook) override
    {
        Call call(store, ticket, miDocument);
        call.NeedUnit(unit);
        return UsersOfUnit(store, call.Access(caseBook, unit) >= alRead ? unit : UnitID());
    }
    Recordset GetDocumentWatch(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miDocument);
        return Tracking(store, DataRows(call).Get(documentClass, row).Get<DataRowID>("DataRowID"));
    }
    void SaveDocumentWatch(const Ticket &ticket, const Recordset &tracking) override
    {
        Call call(store, ticket, miDocument, Call::Write);
        call.Alone(links);
        for (int row = 0; row < tracking.RowCount(); ++row) {
            if (tracking.State(row) == RowState::Untouched)
                continue;
            const DataRowID id(tracking.ValueAt(row, tracking.Field(u"DataRowID")).toInt());
            Changeable(call, id);
            if (tracking.State(row) == RowState::Deleted) {
                store.Run("DELETE FROM DocWatch WHERE DataRowID = ?", {id});
                continue;
            }
            SqlColumns columns;
            for (const char *name : {"DataRowID", "UserID", "WatchFrom", "DoneBefore", "Comment"})
                columns.emplace_back(name, SqlValue::Of(*store.Tables().Get("DocWatch").Find(name), tracking.ValueAt(row, tracking.Field(QString(name)))));
            store.Put("DocWatch", columns);
        }
        call.Commit();
    }

    void SavePrintoutLog(const Ticket &ticket, UnitID unit, const QString &reportName, const QString &reportDefName, PatientID patient,
                         CaseBookID caseBook) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedUnit(unit);
        store.Insert("PrintoutLog", {{"PrintoutID", store.NextID("PrintoutID")}, {"Created", call.now}, {"CreatedBy", call.userData}, {"UnitID", unit},
                                     {"ReportName", reportName}, {"ReportDefName", reportDefName}, {"PatientID", patient}, {"JournalTypeID", caseBook}});
        call.Commit();
    }

private:
    Tracked Read(const Ticket &ticket, DataRowID row, int version, Contents contents)
    {
        Call call(store, ticket, miDocument);
        return ReadDocument(call, row, version, contents);
    }
    Recordset List(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const DataRowSelect &more)
    {
        Call call(store, ticket, miDocument);
        return DataRows(call).List(documentClass, patient, caseBook, more);
    }
    Recordset Seen(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const DataRowSelect &more)
    {
        Call call(store, ticket, miDocument);
        return WithSeenParents(call, DataRows(call).List(documentClass, patient, caseBook, more));
    }
    static Recordset Only(const QStringList &names, Recordset rows)
    {
        Recordset some;
        CopyFieldDefs(some, rows, names);
        for (; !rows.Eof(); rows.Next()) {
            QVariantList values;
            for (const QString &name : names)
                values << rows.Value(name);
            some.AddRow(values);
        }
        some.First();
        return some;
    }
};
}

void FollowAnswer(Store &store, DataRowID row)
{
    const Recordset answer = store.Read("SELECT c.ParentDataRowID, c.Direction, c.Type, c.MsgOurRef, v.Draft " + newestDocument
                                        + "JOIN DataRowVersion v ON v.DataRowID = c.DataRowID AND v.Version = c.Version "
                                        "WHERE c.DataRowID = ? AND c.ParentDataRowID IS NOT NULL AND r.Deleted = 0", {row});
    const char *const mark = answer.IsEmpty() ? nullptr : MarkOf(answer);
    if (!mark)
        return;
    if (!HasLeft(store, row))
        return AwaitAgain(store, answer);
    for (Recordset asked = QuestionsOf(store, answer); !asked.Eof(); asked.Next())      // none that may still wait
        if ((asked.RecordCount() == 1 || !answer.Text("MsgOurRef").isEmpty()) && asked.Text("Direction") != answer.Text("Direction"))
            SetInPlace(store, asked.Get<DataRowID>("DataRowID"), mark, true);
}

void FollowAnswers(Store &store, int message)
{
    for (Recordset sent = store.Read("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}); !sent.Eof(); sent.Next())
        FollowAnswer(store, sent.Get<DataRowID>(0));
}

std::array<Recordset, 5> DocumentWithTracking(Call &call, DataRowID id)
{
    return ReadDocument(call, id, -1, Contents::LeftOut);
}

void AddDocuments(Server &server)
{
    server.Add(tables).Add(documentClass).Provide<CoDocument, IDocument, DocumentServer>();
}
