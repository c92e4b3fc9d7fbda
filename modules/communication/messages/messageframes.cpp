#include "modules/communication/messages/messageframes.h"
#include "core/base/ansi.h"
#include "core/base/dates.h"
#include "core/base/text.h"
#include "core/facade/address.h"
#include "core/facade/document.h"
#include "core/facade/errors.h"
#include "core/facade/lab.h"
#include "formats/xml/generalreferral.h"
#include "formats/xml/radiologyresult.h"
#include "modules/communication/messages/communication_data.h"
#include "modules/communication/messages/communication_pages.h"
#include "modules/communication/messages/communication_settings.h"

namespace {
using namespace ZRKMessage;
using Names = std::initializer_list<const char *>;

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MessageFrames)
};

// Here a child that holds no plain text is an error, and so are two of them: a value that is silently left out could be the one that matters.
QString Value(const TXMLNode &node, const char *child)
{
    if (TXMLItems(node, child).Count() > 1)
        throw ConvertError(Texts::tr("\"%1\" stands there more than once").arg(child));
    return node.HasChild(child) ? node.Child(child).NodeText() : QString();
}

std::optional<bool> Flag(const TXMLNode &node, const char *child)
{
    const QString text = Value(node, child).trimmed();
    try {
        return text.isEmpty() ? std::nullopt : std::optional(XMLValue<bool>(text));
    } catch (const ConvertError &) {
        throw ConvertError(Texts::tr("%1: \"%2\" is neither true nor false").arg(child, text));
    }
}

void SetPresent(Recordset &row, const char *field, const QString &text)
{
    if (!text.isEmpty())
        row.Set(field, text);
}

// A laboratory's columns stand at every eighth letter. Frames and paper have other tab stops: the mark below "I" would stand below "S".
QString TabsAsBlanks(const QString &text)
{
    QString plain;
    int column = 0;
    for (const QChar letter : text) {
        const int width = letter == '\t' ? 8 - column % 8 : 1;
        plain += letter == '\t' ? QString(width, ' ') : QString(letter);
        column = letter == '\n' ? 0 : column + width;
    }
    return plain;
}

// Who may not use the module of the answered record can still read the message; the server refuses its filing.
void UnlessOutOfSight(const std::function<void()> &look)
{
    try {
        look();
    } catch (const FacadeError &error) {
        if (error.Number() != erNoReadAccess && error.Number() != erInsufficientRights)
            throw;
    }
}

// An attached file comes in Base64, or as the text that it holds. "Ingen cancer" could be read as both, but no line of Base64 has a blank within.
QByteArray FileContent(const QString &sent)
{
    static const QRegularExpression words(R"(\S[ \t]+\S)");
    if (!sent.contains(words))
        try {
            return Base64DecodeAnsi(sent.toUtf8());
        } catch (const ConvertError &) {
        }
    try {
        return ToAnsi(sent);
    } catch (const ConvertError &) {            // the code page lacks one of its letters
        return sent.toUtf8();
    }
}

// Fields that have the names of their elements.
void SetTexts(Recordset &row, const TXMLNode &node, Names names)
{
    for (const char *name : names)
        SetPresent(row, name, Value(node, name));
}

void SetTimes(Recordset &row, const TXMLNode &node, Names names)
{
    for (const char *name : names)
        if (const QString text = Value(node, name); !text.isEmpty())
            row.Set(name, XMLToDateTime(text));
}

void CopyElements(const TXMLNode &target, const TXMLNode &source, Names always, Names whenPresent)
{
    for (const char *name : always)
        target.Child(name).SetNodeText(Value(source, name));
    for (const char *name : whenPresent)
        if (source.HasChild(name))
            target.Child(name).SetNodeText(Value(source, name));
}

TXMLDocument ImportGeneralReferral(const TXMLZRKGeneralReferral &body)
{
    const auto referral = NewZRKGeneralReferral();
    CopyElements(referral, body, {}, {"Anamnesis", "PreviousExamination", "QuestionAtIssue", "ReferralComment"});
    referral.SetUrgent(Flag(body, "Urgent").value_or(false));
    for (const TXMLNode &diagnosis : body.Diagnosis())
        CopyElements(referral.Diagnosis().Add(), diagnosis, {"Code", "Name"}, {});
    return referral.OwnerDocument();
}

TXMLDocument ImportGeneralReferralAnswer(const TXMLNode &body)
{
    const auto answer = NewZRKGeneralReferralAnswer();
    CopyElements(answer, body, {}, {"QuestionAtIssue", "Answer", "Status"});
    return answer.OwnerDocument();
}

TXMLDocument ImportRadiologyResult(const TXMLZRKRadiologyResult &body)
{
    const auto result = NewZRKRadiologyResult();
    CopyElements(result, body, {}, {"Status"});
    for (const TXMLPerformedExamination &sent : body.PerformedExamination()) {
        const auto examination = result.PerformedExamination().Add();
        CopyElements(examination, sent, {"Name"}, {"Code"});
        examination.SetLocation(Value(sent, "Location").isEmpty() ? "N" : sent.Location());
        CopyElements(examination, sent, {}, {"Date", "Comment", "ExamninationReference"});
        for (const TXMLMethod &sentMethod : sent.Method()) {
            const auto method = examination.Method().Add();
            CopyElements(method, sentMethod, {"Name"}, {"Code"});
            for (const TXMLNode &findings : sentMethod.Findings())
                CopyElements(method.Findings().Add(), findings, {"Name"}, {"Code"});
        }
    }
    CopyElements(result, body, {}, {"MedicalOpinion"});
    return result.OwnerDocument();
}

// Documents, radiology results, referrals and their answers: each becomes an incoming document.
class TZVDocumentInputMessage : public TZVMessageFrame {
    Q_DECLARE_TR_FUNCTIONS(TZVDocumentInputMessage)

public:
    TZVDocumentInputMessage()
    {
        setLayout(ui::areas(ui::group(tr("Document"), ui::line(tr("Header:"), cmbHeading))));
        on(cmbHeading, &QComboBox::currentIndexChanged, this, [this] { UpdateReady(); });
    }

    void InitMessage() override
    {
        TZVMessageFrame::InitMessage();
        if (!Message.Body().HasChild(MsgType))
            Faults << tr("No content of this type");
        FillHeadings(cmbHeading);
        const auto settings = TZVCommunicationSettings::Load();
        const TermID standard = MsgType == "ZRKDocument" ? settings.defaDocHeader
                              : MsgType == "ZRKRadiologyResult" ? settings.defaRadResHeader : settings.defaGenRefHeader;
        cmbHeading->setCurrentIndex(cmbHeading->findData(standard.value));
    }

    DataRowID ImportMessage() override
    {
        auto [document, attachments, address, person] = Ask(&IDocument::NewDocument);
        const TXMLNode body = Body();
        const Reference *const answered = Answered();
        const QString type = answered && body.HasChild("Type") ? Value(body, "Type") : " ";
        const DateTime sent = SentTime(Message.Envelope());
        AppendRecord(document);
        SetTexts(document, body, {"DocName"});
        QStringList comment{Value(body, "Comment")};        // also what the document has no field for
        if (const QString before = Value(body, "AnswerBefore").section('T', 0, 0); !before.isEmpty())
            comment << tr("Answer wanted before %1").arg(before);
        if (!answered && Value(body, "Type") == "P")
            comment << tr("Preliminary answer");
        comment.removeAll(QString());
        SetPresent(document, "Comment", comment.join("\r\n"));
        if (Flag(body, "Urgent").value_or(false))
            document.Set("VPrio", "H");         // else it waits among all others to be evaluated
        document.Set("HeadingID", cmbHeading->currentData());
        document.Set("Direction", "I");
        document.Set("Validated", "U");         // not evaluated yet: the tracking lists look for that
        document.Set("Type", type);
        document.Set("MsgCreatedDate", sent.IsEmpty() ? Received : sent);
        if (answered)
            document.Set("ParentDataRowID", answered->row);
        if (!Value(body, "OurRef").isEmpty()) {
            document.Set("MsgOurRef", Value(body, "OurRef"));
            document.Set("MsgOurRefVer", Value(body, "OurRefVer"));
        }
        if (type != "C" && type != "P" && type != "F") {
            document.Set("TBValidated", true);
            for (const char *wish : {"TBConfirmed", "TBAnswered"})
                document.Set(wish, Flag(body, wish).value_or(false));
        }
        document.Post();
        AppendSender(address);
        AppendPerson(person);
        AppendAttachments(attachments);

        const DataRowID id = Ask(&IDocument::SaveDocument, document, attachments, address, person);
        if (answered)
            Ask(&IDocument::MarkAnswered, answered->row, id, true);
        return id;
    }

private:
    bool HasAll() const override { return TZVMessageFrame::HasAll() && cmbHeading->currentIndex() >= 0; }

    std::optional<Reference> Search() const override
    {
        const auto found = [](DataRowID id, const Recordset &row) {
            return Reference{id, row.Get<CaseBookID>("JournalTypeID"), row.Get<UserDataID>("OwnedBy"), {}, IsPrivateHere(row)};
        };
        if (const DataRowID ours = YourRef()) {
            const Recordset row = Ask(&ICommunication::GetDataRowInfo, ours);
            return IsPatientsRow(row) && row.Int("ModuleID") == miDocument ? std::optional(found(ours, row)) : std::nullopt;
        }
        // What repeats an earlier message of the sender goes below the first document of that series.
        const QString theirs = TextOf(Body(), "OurRef");
        Recordset series = theirs.isEmpty() ? Recordset() : Ask(&IDocument::FindMessageDocuments, theirs, FromAddressID, GetPatientID());
        if (!series.IsOpen() || series.IsEmpty())
            return {};
        const auto parent = series.Get<DataRowID>("ParentDataRowID");
        for (; !series.Eof(); series.Next())
            if (series.IsNull("ParentDataRowID"))
                return found(series.Get<DataRowID>("DataRowID"), series);
        const Recordset row = Ask(&IDocument::GetDocumentInfo, parent)[0];
        return IsPatientsRow(row) ? std::optional(found(parent, row)) : std::nullopt;
    }

    void AppendPerson(Recordset &person) const
    {
        if (!FromAddressID)
            return;
        const QString eid = Value(Message.Header().Sender(), "ID"), name = Value(Message.Header().Sender(), "Name");
        Recordset known = eid.isEmpty() ? Recordset() : Ask(&IAddress::GetChildAddresses, FromAddressID);
        const bool hasPersons = known.IsOpen() && !known.IsEmpty();
        if (hasPersons ? !known.Locate("EID", eid) : name.isEmpty())
            return;
        person.Append();
        if (hasPersons)
            CopyFieldValues(person, known, {"PersonID", "Name"});
        else
            person.Set("Name", name);
        person.Post();
    }

    void AppendAttachments(Recordset &attachments) const
    {
        const auto body = Body().As<TXMLZRKDocumentType>();
        const auto addForm = [&](const char *mark, const TXMLDocument &form) {
            form.SetEncoding("UTF-8");
            attachments.Append();
            attachments.Set("AttachmentName", Value(body, "DocName"));
            attachments.Set("AttachmentType", "E");
            attachments.Set("Extension", mark);
            attachments.Set("SortOrder", 0);
            attachments.Set("Attachment", QVariant(form.Bytes()));
            attachments.Post();
        };
        if (MsgType == "ZRKRadiologyResult")
            addForm("~R2", ImportRadiologyResult(body.As<TXMLZRKRadiologyResult>()));
        else if (MsgType == "ZRKGeneralReferral")
            addForm("~G1", ImportGeneralReferral(body.As<TXMLZRKGeneralReferral>()));
        else if (MsgType == "ZRKGeneralReferralAnswer")
            addForm("~G2", ImportGeneralReferralAnswer(body));

        int order = 0;
        for (const TXMLNode &sent : body.Attachment()) {
            if (Value(sent, "AttachmentType") == "E")
                continue;
            attachments.Append();
            SetTexts(attachments, sent, {"AttachmentName", "AttachmentType", "AttachmentData"});
            // It ends the name of the file that is written when somebody opens the attachment.
            attachments.Set("Extension", Value(sent, "Extension").remove(QRegularExpression(R"([/\\\s])")));
            attachments.Set("SortOrder", order++);
            attachments.Set("Attachment", QVariant(FileContent(Value(sent, "Attachment"))));
            attachments.Post();
        }
    }

    QComboBox *const cmbHeading = ui::MakeField<QComboBox>("cmbHeading", {}, ui::Wide::LongChoice);
};

class TZVLabResultInputMessage : public TZVMessageFrame {
    Q_DECLARE_TR_FUNCTIONS(TZVLabResultInputMessage)

public:
    TZVLabResultInputMessage()
    {
        SetLabelLook(lbxError, false, true);
        setLayout(ui::areas(ui::group(tr("Lab report"), ui::line(tr("Errors:"), lbxError))));
    }

    void InitMessage() override
    {
        TZVMessageFrame::InitMessage();
        const bool isWhole = Processable();
        Faults << CheckReport();
        const QStringList words = Processable() ? QStringList() : Comments();
        HasWords = !words.isEmpty() && !HasValues() && isWhole;
        lbxError->setText((Faults + words).join('\n'));
    }

    DataRowID ImportMessage() override
    {
        return Processable() ? Ask(&ILab::SaveLabResult, Rows()) : DataRowID(-1);
    }

private:
    // Throws for what cannot be read.
    LabRows Rows() const
    {
        LabRows rows = Ask(&ILab::GetLabResult);
        auto &[result, specimens, analyses, address, medications, copyTo] = rows;
        const auto body = Body().As<TXMLZRKLabResult>();
        const Reference *const order = Answered();
        AppendRecord(result);
        SetTexts(result, body, {"Status", "Priority"});
        for (const char *memo : {"Anamnesis", "ObserversComment"})
            result.Set(memo, NormalizeLineBreaks(Value(body, memo)));
        SetPresent(result, "LID", Value(body, "OurRef"));
        result.Set("ReferredBy", order ? order->referredBy : GetUserID());
        if (order)
            result.Set("OrderDataRowID", order->row);
        result.Post();
        FillLabResultDataSets(body, AnsweredAt(), specimens, analyses, copyTo, medications);
        AppendSender(address);
        return rows;
    }

    QStringList CheckReport() const
    {
        const auto specimens = Body().As<TXMLZRKLabResult>().Specimen();
        QStringList findings;
        if (!specimens.Count())
            findings << tr("No specimen in report");
        for (const TXMLSpecimen &specimen : specimens) {
            const QString name = tr("Specimen") + " \"" + TextOf(specimen, "Specimen") + "\" ";
            if (!specimen.Result().Count())
                findings << name + tr("has no analysies.");
            for (const TXMLNode &result : specimen.Result())
                if (TextOf(result, "Analysis").isEmpty())
                    findings << name + tr("has analysies with no name.");
            if (TextOf(specimen, "SampleTime").isEmpty())
                findings << name + tr("has no sample time.");
        }
        try {
            if (findings.isEmpty())
                Rows();
        } catch (const FacadeError &) {
            throw;
        } catch (const Error &error) {
            findings << error.Text();
        }
        return findings;
    }

    // Nobody here gets them before the laboratory sends the report anew, so it has to hear of it at once.
    bool HasValues() const
    {
        for (const TXMLSpecimen &specimen : Body().As<TXMLZRKLabResult>().Specimen())
            for (const TXMLNode &result : specimen.Result())
                if (!TextOf(result, "Value").trimmed().isEmpty())
                    return true;
        return false;
    }

    QStringList Comments() const
    {
        const auto body = Body().As<TXMLZRKLabResult>();
        QStringList comments{TextOf(body, "ObserversComment")};
        for (const TXMLSpecimen &specimen : body.Specimen()) {
            comments << TextOf(specimen, "Comment");
            for (const TXMLNode &result : specimen.Result())
                comments << TextOf(result, "Comment") << TextOf(result, "Text");
        }
        comments.removeIf([](const QString &text) { return text.trimmed().isEmpty(); });
        return comments;
    }

    std::optional<Reference> Search() const override
    {
        if (!YourRef())
            return {};
        const Recordset order = Ask(&ILab::GetLabOrder, YourRef())[0];
        if (!IsPatientsRow(order))
            return {};
        return Reference{YourRef(), order.Get<CaseBookID>("JournalTypeID"), order.Get<UserDataID>("ReplyTo"), order.Get<UserDataID>("ReferredBy"),
                         IsPrivateHere(order), order.Get<UserDataID>("OwnedBy")};
    }

    // When the laboratory has answered, as far as the report itself does not tell.
    DateTime AnsweredAt() const
    {
        const DateTime sent = SentTime(Message.Envelope());
        return sent == sent.Day() ? Received : sent;
    }

    static void FillLabResultDataSets(const TXMLZRKLabResult &body, DateTime answered, Recordset &specimens, Recordset &analyses, Recordset &copyTo,
                                      Recordset &medications)
    {
        int group = 0;
        for (const TXMLSpecimen &specimen : body.Specimen()) {
            specimens.Append();
            specimens.Set("GroupID", ++group);
            SetTimes(specimens, specimen, {"ReportedTime", "SampleTime"});
            // Without a time it would count as reported when it is filed. Of two answers the one that is filed last need not be the newer one.
            if (const DateTime reported = specimens.Date("ReportedTime"); reported == reported.Day())
                specimens.Set("ReportedTime", answered);
            SetTexts(specimens, specimen, {"Specimen", "Location"});
            SetPresent(specimens, "GroupComment", NormalizeLineBreaks(Value(specimen, "Comment")));
            specimens.Post();
            for (const TXMLNode &result : specimen.Result()) {
                analyses.Append();
                analyses.Set("GroupID", group);
                SetTexts(analyses, result, {"Analysis", "Status", "Unit", "Range"});
                SetPresent(analyses, "Result", Value(result, "Value"));
                SetPresent(analyses, "ExternalCode", Value(result, "AnalysisCode"));
                SetPresent(analyses, "AnalysisComment", NormalizeLineBreaks(Value(result, "Comment")));
                SetPresent(analyses, "ResultText", TabsAsBlanks(NormalizeLineBreaks(Value(result, "Text"))));
                if (const std::optional<bool> pathological = Flag(result, "Pathological"))
                    analyses.Set("Pathological", *pathological);
                if (const QString image = Value(result, "Image"); !image.isEmpty())
                    analyses.Set("ResultImage", QVariant(Base64DecodeAnsi(image.toUtf8())));
                analyses.Post();
            }
        }
        for (int i = 0; i < body.Medication().Count(); ++i) {
            medications.Append();
            SetTexts(medications, body.Medication().Items(i), {"Medication", "Dosage"});
            SetTimes(medications, body.Medication().Items(i), {"StartDate", "EndDate"});
            medications.Set("SortOrder", i);
            medications.Post();
        }
        for (int i = 0; i < body.CopyTo().Count(); ++i) {
            if (Value(body.CopyTo().Items(i), "Name").isEmpty())
                continue;
            copyTo.Append();
            SetTexts(copyTo, body.CopyTo().Items(i), {"Name", "Address1", "Address2", "Zipcode", "City", "Receiver"});
            copyTo.Set("SortOrder", i);
            copyTo.Post();
        }
    }

    QLabel *const lbxError = ui::MakeField<QLabel>("lbxError");
};

// Its owner files the copy; this only tells when a casebook has been chosen.
class TZVCaseBookInputMessage : public TZVMessageFrame {
    bool HasAll() const override { return Processable() && GetCaseBookID(); }
};
}

TZVMessageFrame *TZVMessageFrame::Create(const QString &type)
{
    if (type == "ZRKLabResult")
        return new TZVLabResultInputMessage;
    if (type == "ZRKCasebook")
        return new TZVCaseBookInputMessage;
    return TZVCommunicationData::IsProcessableMessageType(type) ? new TZVDocumentInputMessage : nullptr;
}

// The format has one content to a message, and only one would be filed.
void TZVMessageFrame::InitMessage()
{
    int contents = 0;
    for (const TXMLNode &node : Message.Body().ChildNodes())
        contents += TZVCommunicationData::IsProcessableMessageType(node.NodeName().section(':', -1));
    if (contents > 1)
        Faults << tr("More than one content in the message");
}

void TZVMessageFrame::SetPatient(PatientID id, bool isPrivate)
{
    patient_ = id;
    private_ = isPrivate;
    reference_.reset();
    UpdateReady();
}

void TZVMessageFrame::SetPlace(UserDataID owner, CaseBookID caseBook)
{
    user_ = owner;
    caseBook_ = caseBook;
    UpdateReady();
}

void TZVMessageFrame::UpdateReady()
{
    const bool wasReady = std::exchange(ready_, HasAll());
    if (wasReady != ready_ && OnReadyChange)
        OnReadyChange();
}

std::optional<TZVMessageFrame::Reference> TZVMessageFrame::FindReferencedRow()
{
    reference_.reset();
    UnlessOutOfSight([this] {
        if (patient_)
            reference_ = Search();
    });
    return reference_;
}

PatientID TZVMessageFrame::AnswersOther(PatientID patient) const
{
    const auto named = NamedRow();
    return named && named->Get<PatientID>("PatientID") != patient ? named->Get<PatientID>("PatientID") : PatientID();
}

bool TZVMessageFrame::AnswersDeleted() const
{
    const auto named = NamedRow();
    return named && named->Bool("Deleted") && named->Get<PatientID>("PatientID") == patient_;
}

std::optional<Recordset> TZVMessageFrame::NamedRow() const
{
    std::optional<Recordset> named;
    UnlessOutOfSight([&] {
        if (const DataRowID ours = YourRef()) {
            const Recordset row = Ask(&ICommunication::GetDataRowInfo, ours);
            // A copy of what another clinic has asked for names that clinic's record. Here the number can be that of anything.
            const TModuleID answered = MsgType == "ZRKLabResult" ? miLab : miDocument;
            if (!row.IsEmpty() && row.Int("ModuleID") == answered)
                named = row;
        }
    });
    return named;
}

DataRowID TZVMessageFrame::YourRef() const
{
    return DataRowID(std::max(0, TextOf(Body(), "YourRef").toInt()));
}

bool TZVMessageFrame::IsPatientsRow(const Recordset &row) const
{
    return !row.IsEmpty() && !row.Bool("Deleted") && row.Get<PatientID>("PatientID") == patient_;
}

// Another unit would lose sight of the answer to its question.
bool TZVMessageFrame::IsPrivateHere(const Recordset &row)
{
    return row.Bool("Private") && row.Get<UnitID>("UnitID") == FrameData()->unitID;
}

const TZVMessageFrame::Reference *TZVMessageFrame::Answered() const
{
    return reference_ && reference_->caseBook == caseBook_ ? &*reference_ : nullptr;
}

void TZVMessageFrame::AppendRecord(Recordset &record) const
{
    record.Append();
    record.Set("PatientID", patient_);
    record.Set("Private", private_ || (reference_ && reference_->isPrivate));
    record.Set("JournalTypeID", caseBook_);
    record.Set("OwnedBy", user_);
    record.Set("UnitID", FrameData()->unitID);
    record.Set("DataDate", Today());
}

void TZVMessageFrame::AppendSender(Recordset &address) const
{
    const Recordset known = FromAddressID ? Ask(&IAddress::GetAddress, FromAddressID) : Recordset();
    address.Append();
    if (known.IsOpen() && !known.IsEmpty())
        CopyFieldValues(address, known, {"AddressID", "Name", "Address1", "Address2", "ZipCode", "City"});
    else
        SetTexts(address, Message.Envelope().FromSystem(), {"Name", "Address1", "Address2", "ZipCode", "City"});
    address.Post();
}

#include "moc_messageframes.cpp"
