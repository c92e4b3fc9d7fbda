#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "formats/messages/zrkmessage.h"
#include "formats/xml/generalreferral.h"
#include "formats/xml/radiologyorder.h"
#include "formats/xml/radiologyresult.h"
#include "modules/documents/document_data.h"
#include "modules/record/radiologynews.h"
#include "modules/record/sending.h"

namespace {
enum Copied { Always, WhenPresent, WhenFilled };

// The attachments and the messages name their texts alike.
void Copy(const TXMLNode &from, const TXMLNode &to, std::initializer_list<const char *> names, Copied when)
{
    for (const char *name : names)
        if (when == Always || (from.HasChild(name) && (when == WhenPresent || !from.Child(name).NodeText().isEmpty())))
            to.Child(name).SetNodeText(from.Child(name).NodeText());
}

template<class From, class To> void CopyQuestion(const From &from, const To &to)
{
    Copy(from, to, {"Anamnesis", "PreviousExamination", "QuestionAtIssue", "ReferralComment"}, WhenFilled);
    for (const TXMLNode diagnosis : from.Diagnosis()) {
        const TXMLNode sent = to.Diagnosis().Add();
        Copy(diagnosis, sent, {"Code"}, WhenFilled);
        Copy(diagnosis, sent, {"Name"}, Always);
    }
}

void WriteRadiologyOrder(const TXMLDocument &content, const TXMLNode &body)
{
    const auto order = GetZRKRadiologyOrder(content);
    const auto to = body.As<ZRKMessage::TXMLZRKRadiologyOrder>();
    CopyQuestion(order, to);
    for (const auto medication : order.Medication()) {
        const auto sent = to.Medication().Add();
        sent.SetMedication(medication.Medication());
        if (!medication.Doasage().isEmpty())
            sent.SetDosage(medication.Doasage());
        Copy(medication, sent, {"StartDate", "EndDate"}, WhenFilled);
    }
    to.SetUrgent(order.Urgent());
    to.SetImages(order.Images());
    to.SetPreliminaryAnswer(order.PreliminaryAnswer());
    if (order.HasChild("PatientInfo")) {
        const auto patient = order.PatientInfo();
        const auto sent = to.PatientInfo();
        if (patient.HasChild("Length"))
            sent.SetLength(patient.Length());
        if (patient.HasChild("Weight"))
            sent.SetWeight(patient.Weight());
        if (patient.HasChild("Pregnant") && patient.Pregnant())         // former orders have a "no" that nobody has said
            sent.SetPregnant(true);
        Copy(patient, sent, {"LastMenstruation"}, WhenPresent);
        if (patient.HasChild("Creatinin")) {
            Copy(patient.Creatinin(), sent.Creatinin(), {"Value"}, Always);
            Copy(patient.Creatinin(), sent.Creatinin(), {"Unit", "Date"}, WhenPresent);
        }
    }
    Copy(order, to, {"RequestedExaminationDate"}, WhenPresent);
    for (const TXMLNode examination : order.RequestedExamination()) {
        const TXMLNode sent = to.RequestedExamination().Add();
        Copy(examination, sent, {"Name"}, Always);
        Copy(examination, sent, {"Code", "Location"}, WhenFilled);
    }
}

void WriteRadiologyResult(const TXMLDocument &content, const TXMLNode &body)
{
    const auto result = GetZRKRadiologyResult(content);
    const auto to = body.As<ZRKMessage::TXMLZRKRadiologyResult>();
    const auto named = [](const TXMLNode &from, const auto &sent) {
        Copy(from, sent, {"Name"}, Always);
        Copy(from, sent, {"Code"}, WhenPresent);
        return sent;
    };
    Copy(result, to, {"Status"}, WhenFilled);
    for (const auto examination : result.PerformedExamination()) {
        const auto sent = named(examination, to.PerformedExamination().Add());
        Copy(examination, sent, {"Location", "Date", "Comment", "ExamninationReference"}, WhenPresent);
        for (const auto method : examination.Method()) {
            const auto sentMethod = named(method, sent.Method().Add());
            for (const TXMLNode finding : method.Findings())
                named(finding, sentMethod.Findings().Add());
        }
    }
    Copy(result, to, {"MedicalOpinion"}, WhenFilled);
}

void WriteGeneralReferral(const TXMLDocument &content, const TXMLNode &body)
{
    const auto referral = GetZRKGeneralReferral(content);
    const auto to = body.As<ZRKMessage::TXMLZRKGeneralReferral>();
    CopyQuestion(referral, to);
    to.SetUrgent(referral.Urgent());
}

void WriteGeneralReferralAnswer(const TXMLDocument &content, const TXMLNode &body)
{
    Copy(GetZRKGeneralReferralAnswer(content), body, {"QuestionAtIssue", "Status", "Answer"}, WhenFilled);
}

struct MessageKind {
    const char *extension, *type;
    void (*write)(const TXMLDocument &content, const TXMLNode &body);
};
constexpr MessageKind plainDocument{"", "ZRKDocument", nullptr};
constexpr MessageKind structuredKinds[] = {{"~R1", "ZRKRadiologyOrder", WriteRadiologyOrder}, {"~R2", "ZRKRadiologyResult", WriteRadiologyResult},
                                           {"~G1", "ZRKGeneralReferral", WriteGeneralReferral},
                                           {"~G2", "ZRKGeneralReferralAnswer", WriteGeneralReferralAnswer}};

// The first attachment decides.
const MessageKind *KindOf(const Recordset &attachments)
{
    if (attachments.Text("AttachmentType") != "E")
        return &plainDocument;
    for (const MessageKind &kind : structuredKinds)
        if (attachments.Text("Extension").trimmed() == kind.extension)
            return &kind;
    return nullptr;
}

void WriteCommonPart(const DocumentRows &rows, const QString &yourReference, bool isStructured, const ZRKMessage::TXMLZRKDocumentType &body)
{
    const Document document = rows.Head();
    if (!yourReference.isEmpty())
        body.SetYourRef(yourReference);
    body.SetOurRef(QString::number(document.id.value));
    body.SetOurRefVer(QString::number(document.version));
    body.SetDocName(document.name);
    if (!rows.tracking.IsNull("DoneBefore"))
        body.SetAnswerBefore(DateTimeToXML(rows.tracking.Date("DoneBefore")));
    if (!document.comment.isEmpty())
        body.SetComment(document.comment);
    if (!document.type.trimmed().isEmpty())
        body.SetType(document.type);
    body.SetTBConfirmed(document.toBeConfirmed);
    body.SetTBAnswered(document.toBeAnswered);
    for (Recordset each = rows.attachments; !each.Eof(); each.Next()) {
        if (isStructured && each.Text("AttachmentType") == "E")
            continue;
        const auto sent = body.Attachment().Add();
        sent.SetAttachmentName(each.Text("AttachmentName"));
        sent.SetAttachmentType(each.Text("AttachmentType"));
        if (!each.Text("AttachmentData").isEmpty())
            sent.SetAttachmentData(each.Text("AttachmentData"));
        sent.SetAttachment(BlobFieldToBase64(each, "Attachment"));
        if (!isStructured || !each.Text("Extension").isEmpty())
            sent.SetExtension(each.Text("Extension"));
    }
}
}

// The editor asks so, too, but "To send" does not open it.
static bool MayLeaveUnopened(const Document &document, const TXMLDocument &order)
{
    const QStringList known = KnownSince(GetZRKRadiologyOrder(order), document.patientID, document.caseBookID);
    return known.isEmpty()
           || MessageDlgHelp(known.join("\r\n") + "\r\n\r\n" + TZVDocumentData::tr("Do you want to send it all the same?"), mtWarning, mbYes | mbNo, {}, mbNo)
                  == mrYes;
}

bool TZVDocumentData::ProcessDataRow(DataRowID id)
{
    const DocumentRows rows = Ask(&IDocument::GetDocument, id);
    if (rows.document.IsEmpty())
        return false;
    const Document document = rows.Head();
    const MessageKind *const kind = KindOf(rows.attachments);
    if (!kind) {
        MessageDlgDefault(tr("The document was not sent: its first attachment is of an unknown kind."), mtError, mbOK);
        return false;
    }
    const TXMLDocument content = kind->write ? LoadXMLBytes(rows.attachments.Bytes("Attachment")) : TXMLDocument();
    if (const QueuedSending *const queued = QueuedSending::current;
        kind->write == WriteRadiologyOrder && queued && queued->isFromList && !MayLeaveUnopened(document, content))
        return false;
    QString reference = document.messageReference;
    if (reference.isEmpty() && document.parent)
        reference = GetMessageReference(document.parent);

    const auto message = NewZRKMessage();
    const auto body = message.Body().Child(kind->type).As<ZRKMessage::TXMLZRKDocumentType>();
    WriteCommonPart(rows, reference, kind->write, body);
    if (kind->write)
        kind->write(content, body);

    return SendCommunicationMessage(dynamic_cast<IDRMsgOut &>(*CoDocument::CreateRemote(FrameData()->host)), rows.document, message.XML(),
                                    rows.address.Get<AddressID>("AddressID"), tr("Document to") + ' ' + rows.address.Text("Name"),
                                    rows.person.Int("PersonID"));
}
