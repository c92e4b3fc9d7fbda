#include "modules/documents/document_data.h"
#include "formats/xml/documentdata.h"
#include "modules/documents/document_dialogs.h"
#include "modules/documents/document_edit.h"
#include "modules/documents/document_overview.h"
#include "modules/documents/document_settings.h"
#include "modules/documents/document_view.h"

namespace {
DocumentRows RowsOf(const RecordRows &record)
{
    return std::array<Recordset, 5>{record, record.children[0], record.children[1], record.children[2], record.children[3]};
}

TZVModuleParamCommand NewLinked(DataRowID parent)
{
    TZVModuleParamCommand command;
    command.SetViewState(vsNew);
    command.params.Add("PId");
    command.params.Add("DId", QString::number(parent.value));
    return command;
}
}

TZVDocumentData::TZVDocumentData(QObject *container)
    : RecordModule(container, module, {.name = "Document", .icon = "document", .caption = tr("Document"), .newHint = tr("New document"),
                                       .overview = tr("Documents"), .overviewHint = tr("Documents overview"),
                                       .overviewFrame = Make<TfrmDocumentOverView>, .editFrame = Make<TfrmDocumentEdit>,
                                       .viewFrame = Make<TfrmDocumentView>,
                                       .miniFrame = Make<TfrmDocumentMini>, .settingsFrame = Make<TZVDocumentSettingsFrame>})
{
}

const StructuredKind *TZVDocumentData::FindStructuredKind(const QString &extension)
{
    const auto kind = std::ranges::find(std::as_const(StructuredKinds), extension.trimmed(), &StructuredKind::extension);
    return kind == StructuredKinds.cend() ? nullptr : &*kind;
}

RecordRows TZVDocumentData::GetRows()
{
    return OfPatient(&IDocument::GetDocumentList);
}

RecordRows TZVDocumentData::GetRow(DataRowID id, int version)
{
    const DocumentRows rows = version == -1 ? DocumentRows(Ask(&IDocument::GetDocumentInfo, id)) : Ask(&IDocument::GetDocumentVersion, id, version);
    return {rows.document, {rows.attachments, rows.address, rows.person, rows.tracking}};
}

void TZVDocumentData::SignRow(DataRowID id, int version)
{
    Ask(&IDocument::SignDocument, id, version);
}

void TZVDocumentData::DeleteRow(DataRowID id, int version)
{
    DocumentRows rows = RowsOf(GetRow(id, version));
    DeleteAllRecords(rows.document);
    Ask(&IDocument::SaveDocument, rows.document, rows.attachments, rows.address, rows.person);
}

void TZVDocumentData::WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview)
{
    AddDocumentPreviewRows(preview, RowsOf(record), DocumentPreview::Record);
}

void TZVDocumentData::WriteEntry(const RecordRows &record, IDataRow &entry)
{
    const DocumentRows rows = RowsOf(record);
    const Document document = rows.Head();
    QStringList place{rows.person.Text("Name").trimmed(), rows.address.Text("Name").trimmed(), rows.address.Text("Address1").trimmed(),
                      rows.address.Text("Address2").trimmed()};
    place.removeAll(QString());
    if (!place.isEmpty())
        place.prepend(document.direction == "I" ? tr("from") : document.direction == "O" ? tr("to") : tr("address"));
    entry.AddText(tr("Document"), false, document.Title() + ' ' + place.join(' '));
    if (!document.comment.trimmed().isEmpty())
        entry.AddText({}, true, InOneLine(document.comment));
    if (const QString evaluation = document.Evaluation(tr("Evaluation") + ": "); !evaluation.isEmpty())
        entry.AddText({}, true, evaluation);
}

void TZVDocumentData::OpenNewLinkedDocument(DataRowID parent, int docType, const QString &values)
{
    TZVModuleParamCommand command = NewLinked(parent);
    command.params.Add("TemplateId", QString::number(docType));
    command.params.Add("XMLData", values);
    ExecuteCommand(TZVOpenModuleCommand(GetModuleID(), mcNew, command).GetText());
}

void TZVDocumentData::ChooseLinkedDocument(QWidget *owner, DataRowID parent, const QString &parentCaption)
{
    TZVModuleParamCommand command = NewLinked(parent);
    if (TZVDocumentSettings::Load().newStarts) {
        TDocChoose chooser(owner, GetParty()->GetCaseBookID());
        chooser.cbxLinc->setChecked(true);
        chooser.cbxLinc->setEnabled(false);
        chooser.lblDocName->setText(parentCaption);
        if (chooser.ShowModal() == mrOk)
            command.params.Add("TemplateId", QString::number(chooser.TemplateID));
    }
    command.params.Add("DisChooseBox", "True");
    ExecuteCommand(TZVOpenModuleCommand(GetModuleID(), mcNew, command).GetText());
}

void TZVDocumentData::FillAnswerMenu(QMenu &menu, const std::function<void(int)> &answer)
{
    Recordset templates = Ask(&IDocument::GetCaseBookDocTypes, GetParty()->GetCaseBookID());
    const std::pair<AnswerType, QString> kinds[] = {{atConfirmation, tr("Confirmation")}, {atPreliminaryAnswer, tr("Prel. answer")},
                                                    {atFinalAnswer, tr("Final answer")}};
    for (const auto &[type, caption] : kinds) {
        QMenu *const ofKind = menu.addMenu(caption);
        for (templates.First(); !templates.Eof(); templates.Next())
            if (AnswerTypeFromCode(templates.Text("Type")) == type)
                on(ofKind->addAction(templates.Text("Name").replace("&", "&&")), &QAction::triggered, &menu,
                   [answer, id = templates.Int("DocTypeID")] { answer(id); });
        ofKind->menuAction()->setEnabled(!ofKind->isEmpty());
    }
}

Recordset PrepareDocumentPrintDataSet()
{
    using enum FieldType;
    Recordset rows{QList<FieldDef>()};
    TZVReportManager::AddJournalFieldDefs(rows);
    for (const FieldDef &field : QList<FieldDef>{
             {"DocName", String, 80}, {"DocRub", String, 50}, {"comm", Memo}, {"Dir", String, 10}, {"DocWatch", String, 80}, {"PName", String, 50},
             {"PTitle", String, 50}, {"AddrName", String, 50}, {"Address1", String, 50}, {"Address2", String, 50}, {"ZipCode", String, 10},
             {"City", String, 50}, {"Printing", Boolean}, {"AddressId", Integer}, {"UnitID", Integer}, {"Evaluated", String, 20}, {"EvalPrio", String, 20},
             {"EvalComment", Memo}, {"Confirmed", Boolean}, {"Answered", Boolean}, {"ToBeEvaluated", Boolean}, {"ToBeAnswered", Boolean},
             {"ToBeConfirmed", Boolean}, {"Attachments", Memo}})
        rows.AddField(field);
    rows.Append();
    rows.Post();
    return rows;
}

QString BuildDocumentData(const DocumentRows &rows)
{
    const Document document = rows.Head();
    const auto values = NewDocumentData();
    const auto add = [&](const char *name, const QString &value, bool wanted) {
        if (!wanted)
            return;
        const auto item = values.Add();
        item.SetName(name);
        item.SetValue(value);
    };
    add("OurRef", rows.document.Text("DataRowID"), true);
    add("HeadId", rows.document.Text("HeadingID"), true);
    add("Direction", document.direction, document.direction == "I" || document.direction == "O");
    add("YourRef", document.messageReference, !document.messageReference.isEmpty());
    add("AddressID", rows.address.Text("AddressID"), rows.address.Int("AddressID") > 0);
    add("PersonId", rows.person.Text("PersonID"), rows.person.Int("PersonID") > 0);
    add("Validated", document.validated, document.IsEvaluated());
    add("VPrio", document.priority, !document.priority.isEmpty());
    add("VComm", document.evaluationComment, !document.evaluationComment.isEmpty());
    values.OwnerDocument().SetEncoding("UTF-8");
    return values.OwnerDocument().XML();
}

DataRowID QuestionOf(const Document &answer)
{
    const auto asks = [&](DataRowID id) {
        const Document other = DocumentRows(Ask(&IDocument::GetDocumentInfo, id)).Head();
        return other.direction == "I" && other.messageReference == answer.messageReference;
    };
    if (answer.parent && answer.direction == "O" && !answer.messageReference.isEmpty() && !asks(answer.parent))
        for (Recordset linked = Ask(&IDocument::GetLinkedDocuments, answer.parent); !linked.Eof(); linked.Next())
            if (const auto id = linked.Get<DataRowID>("DataRowID"); asks(id))
                return id;
    return answer.parent;
}

QString GetMessageReference(DataRowID id)
{
    return Ask(&IDocument::GetDocumentInfo, id)[0].Text("MsgOurRef");
}

#include "moc_document_data.cpp"
