#pragma once
#include "modules/record/datarow.h"

class TfrmDataRowPreViewRich;

// A document as the document module, document tracking and the inbox see it.
struct Document : DataRow {
    QString name, comment;
    TermID heading;
    int docType = 0;                    // the template it was made from
    QString direction;                  // "I" incoming, "O" outgoing, "N"
    QString type;                       // of an answer: "C" confirmation, "P" preliminary, "F" final
    QString validated, priority, evaluationComment;     // "U" not yet, "A" accepted, "N" not accepted; "L", "N", "H"
    bool confirmed = false, answered = false;
    bool toBeValidated = false, toBeConfirmed = false, toBeAnswered = false;
    DataRowID parent;
    QString messageReference;           // the sender's, of the message that it came in

    // As lists, previews, casebook and paper name it: else a preliminary answer reads as final. That stands first, since lists cut long names.
    static QString Title(const QString &name, const QString &type);
    QString Title() const { return Title(name, type); }
    bool IsEvaluated() const { return !validated.isEmpty() && validated != "U"; }
    // Verdict, priority and comment; the caption stands before the verdict. The priority is told either of accepted ones or of the others.
    QString Evaluation(const QString &caption = {}, bool priorityOfAccepted = false) const;

    static constexpr auto Fields()
    {
        using D = Document;
        return std::tuple{
            Field{"DocName", &D::name}, Field{"Comment", &D::comment}, Field{"HeadingID", &D::heading}, Field{"DocTypeID", &D::docType},
            Field{"Direction", &D::direction}, Field{"Type", &D::type}, Field{"Validated", &D::validated}, Field{"VPrio", &D::priority},
            Field{"VComm", &D::evaluationComment}, Field{"Confirmed", &D::confirmed}, Field{"Answered", &D::answered},
            Field{"TBValidated", &D::toBeValidated}, Field{"TBConfirmed", &D::toBeConfirmed}, Field{"TBAnswered", &D::toBeAnswered},
            Field{"ParentDataRowID", &D::parent}, Field{"MsgOurRef", &D::messageReference}};
    }
};

// What IDocument answers, by name: const DocumentRows rows = Ask(&IDocument::GetDocumentInfo, id);
struct DocumentRows {
    Recordset document, attachments, address, person;
    Recordset tracking{QList<FieldDef>()};              // no row where the operation answers none

    DocumentRows() = default;
    DocumentRows(const std::array<Recordset, 4> &rows) : document(rows[0]), attachments(rows[1]), address(rows[2]), person(rows[3]) {}
    DocumentRows(const std::array<Recordset, 5> &rows) : document(rows[0]), attachments(rows[1]), address(rows[2]), person(rows[3]), tracking(rows[4]) {}
    Document Head() const { return FromRow<Document>(document); }
};

enum AnswerType { atNoAnswer = 0, atConfirmation = 2, atPreliminaryAnswer, atFinalAnswer };
QString AnswerTypeToCode(int type);
AnswerType AnswerTypeFromCode(const QString &code);

QString AttachmentKindText(const QString &kind);        // "T" "Text", "I" "Image", "O" "PDF-file", "F" "Form"
QString EvaluationText(const QString &validated);
QString PriorityText(const QString &priority);
QString AttachmentSizeText(int size);
QString AddressCaption(const QString &direction);       // "From:", "To:" or "Address:"
QString InOneLine(const QString &text);

// The rows of a document's preview. The places that show one differ in small things.
enum class DocumentPreview {
    Record,                             // in the view, and in other modules' previews
    List,                               // with the linked documents where asked for, and sizes in the short form
    Tracking,                           // the same, the links last; all that was asked for, also when it is done
};
void AddDocumentPreviewRows(TfrmDataRowPreViewRich &preview, const DocumentRows &rows, DocumentPreview kind, bool withLinks = false);
