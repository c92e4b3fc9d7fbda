#include "modules/record/documentrows.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "core/base/text.h"
#include "core/facade/document.h"
#include "core/facade/docwatch.h"
#include "core/session/ask.h"
#include "frames/docwatch.h"
#include "frames/outputs.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(DocumentRows)
};

const QString lineBreak = "\r\n";

QString AddressText(const DocumentRows &rows, DocumentPreview kind)
{
    const auto line = [](const QString &text) { return text.trimmed().isEmpty() ? QString() : text.trimmed() + lineBreak; };
    QStringList person{rows.person.Text("Name").trimmed(), rows.person.Text("Title").trimmed()};
    person.removeAll(QString());
    QString text = line(person.join(", ")) + line(rows.address.Text("Name")) + line(rows.address.Text("Address1")) + line(rows.address.Text("Address2"));
    const QString zipCode = rows.address.Text("ZipCode").trimmed(), city = rows.address.Text("City").trimmed();
    const bool gap = kind >= DocumentPreview::List ? !zipCode.isEmpty() : !city.isEmpty();
    text += zipCode + (gap ? "  " : "") + city;
    return text.endsWith(lineBreak) ? text.chopped(lineBreak.size()) : text;
}

QString DateAndName(DataRowID id)
{
    const Recordset document = Ask(&IDocWatch::GetDocumentTracking, id)[0];
    return document.Text("DataDate") + ' ' + document.Text("DocName");
}
}

QString AnswerTypeToCode(int type)
{
    return type == atConfirmation ? "C" : type == atPreliminaryAnswer ? "P" : type == atFinalAnswer ? "F" : "";
}

AnswerType AnswerTypeFromCode(const QString &code)
{
    return code == "C" ? atConfirmation : code == "P" ? atPreliminaryAnswer : code == "F" ? atFinalAnswer : atNoAnswer;
}

QString AttachmentKindText(const QString &kind)
{
    return kind == "T" ? Texts::tr("Text") : kind == "I" ? Texts::tr("Image") : kind == "O" ? Texts::tr("PDF-file") : kind == "F" ? Texts::tr("Form") : "";
}

QString EvaluationText(const QString &validated)
{
    return validated == "A" ? Texts::tr("Accepted") : validated == "N" ? Texts::tr("Not accepted") : "";
}

QString PriorityText(const QString &priority)
{
    return priority == "L" ? Texts::tr("Low") : priority == "H" ? Texts::tr("High") : Texts::tr("Normal");
}

QString AttachmentSizeText(int size)
{
    const QStringList units{Texts::tr(" Bytes"), Texts::tr(" KB"), Texts::tr("MB"), Texts::tr(" GB")};
    double number = size;
    int unit = 0;
    for (; number >= 1024; ++unit)
        number /= 1024;
    QLocale locale;
    locale.setNumberOptions({});
    return locale.toString(number, 'f', 2) + units[unit];
}

QString AddressCaption(const QString &direction)
{
    return direction == "I" ? Texts::tr("From:") : direction == "O" ? Texts::tr("To:") : Texts::tr("Address:");
}

QString InOneLine(const QString &text)
{
    return QString(text).remove('\r').replace('\n', ' ');
}

QString Document::Title(const QString &name, const QString &type)
{
    return AnswerTypeFromCode(type) == atPreliminaryAnswer ? Texts::tr("Prel. answer: %1").arg(name) : name;
}

QString Document::Evaluation(const QString &caption, bool priorityOfAccepted) const
{
    QStringList lines;
    if (IsEvaluated())
        lines << caption + EvaluationText(validated) + ((validated == "A") != priorityOfAccepted ? ""
                                                        : ", " + Texts::tr("Priority: ") + PriorityText(priority));
    if (!evaluationComment.isEmpty())
        lines << InOneLine(evaluationComment);
    return lines.join(lineBreak);
}

void AddDocumentPreviewRows(TfrmDataRowPreViewRich &preview, const DocumentRows &rows, DocumentPreview kind, bool withLinks)
{
    const Document document = rows.Head();
    const auto add = [&](const QString &label, const QString &text) {
        if (!text.trimmed().isEmpty())
            preview.AddTextRow(label, text);
    };
    const bool isTracking = kind == DocumentPreview::Tracking;
    preview.AddTextRow(isTracking ? Texts::tr("Name in list:") : Texts::tr("Name:"), document.Title());
    add(AddressCaption(document.direction), AddressText(rows, kind));
    if (const Sent sent = isTracking ? Sent() : GetSent(document.id, document.version); sent.state >= Sent::formerVersion)
        add(Texts::tr("Sent:"), StateText(sent, Texts::tr("This document has been sent")) + " (" + DateTimeToShortString(sent.time) + ')');
    add(Texts::tr("Comment:"), document.comment.trimmed());

    const auto addLinks = [&] {
        if (document.parent)
            return add(Texts::tr("Linked to:"), DateAndName(document.parent));
        QStringList linked;
        for (Recordset ids = Ask(&IDocument::GetLinkedDocuments, document.id); !ids.Eof(); ids.Next())
            linked << DateAndName(ids.Get<DataRowID>("DataRowID"));
        add(Texts::tr("Linked documents:"), linked.join(lineBreak));
    };
    if (withLinks && !isTracking)
        addLinks();

    QStringList attachments, status, awaited;
    Recordset each = rows.attachments;
    for (each.First(); !each.Eof(); each.Next()) {
        const int size = each.Int("AttSize");
        attachments << each.Text("AttachmentName").trimmed() + ", " + AttachmentKindText(each.Text("AttachmentType")) + " ("
                           + (kind >= DocumentPreview::List ? FormatByteSize(size) : AttachmentSizeText(size)) + ')';
    }
    add(Texts::tr("Attachments:"), attachments.join(lineBreak));
    add(Texts::tr("Tracking:"), TrackingText(rows.tracking));
    add(Texts::tr("Evaluation:"), document.Evaluation({}, isTracking));

    if (document.confirmed)
        status << Texts::tr("Confirmed");
    if (document.answered)
        status << Texts::tr("Answered");
    add(Texts::tr("Status:"), status.join(", "));
    if (document.toBeValidated && (isTracking || !document.IsEvaluated()))
        awaited << Texts::tr("Evaluated");
    if (document.toBeConfirmed && (isTracking || !document.confirmed))
        awaited << Texts::tr("Confirmed");
    if (document.toBeAnswered && (isTracking || !document.answered))
        awaited << Texts::tr("Answered");
    if (!awaited.isEmpty())
        add(Texts::tr("Settings:"), Texts::tr("To be:") + ' ' + awaited.join(", "));
    if (withLinks && isTracking)
        addLinks();
}
