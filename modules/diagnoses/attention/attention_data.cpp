#include "modules/diagnoses/attention/attention_data.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/attention.h"
#include "framework/captions.h"
#include "modules/diagnoses/attention/attention_edit.h"
#include "modules/diagnoses/attention/attention_overview.h"

QString TAttentionType::GetCaption(const QString &code)
{
    return code.isEmpty() ? QString() : WarningTypeCaption(code[0]);
}

TZVAttentionData::TZVAttentionData(QObject *container)
    : WarnsInBoth(container, module, {.name = "attention", .classID = "{BA162160-93A3-4CCB-ADE3-242C6A1FD128}", .icon = "attention", .dataSet = "Attention",
                                      .caption = tr("Attention"), .newHint = tr("New attention"), .overview = tr("Attentions"),
                                      .overviewHint = tr("Attentions overview"),
                                      .overviewFrame = Make<TfrmAttentionOverView>, .editFrame = Make<TfrmAttentionEdit>, .viewFrame = Make<TfrmAttentionView>,
                                      .miniFrame = Make<TfrmAttentionMini>})
{
    OfferBarButton();
}

bool TZVAttentionData::HasCurrentRecords()
{
    return OfPatient(&IAttention::GetAttentionCount) > 0;
}

void TZVAttentionData::DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &)
{
    Ask(&IAttention::CancelAttention, id, version, GetParty()->workFor.userID, GetParty()->GetDate(), comment);
}

void TZVAttentionData::Preview(const Attention &attention, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Text:"), attention.text);
    if (attention.category != "N")
        preview.AddTextRow(tr("Category:"), TAttentionType::GetCaption(attention.category));
    if (!attention.atcCode.trimmed().isEmpty())
        preview.AddTextRow(tr("ATC:"), attention.atcCode + " - " + attention.atcCodeDesc);
    AddUnlessEmpty(preview, tr("Comment:"), attention.comment);
    if (attention.IsDiscontinued())
        preview.AddTextRow(tr("Discontinued"), DiscontinuedText(attention));
}

void TZVAttentionData::Entry(const Attention &attention, IDataRow &entry)
{
    const bool hasType = attention.category != "N";
    entry.AddText(tr("Attention"), false, hasType ? QString() : attention.text);
    if (hasType)
        entry.AddText(TAttentionType::GetCaption(attention.category), true, attention.text);
    if (!attention.atcCode.trimmed().isEmpty())
        entry.AddText(tr("ATC"), true, attention.atcCode);
    if (!attention.comment.isEmpty())
        entry.AddText({}, true, attention.comment);
    if (attention.IsDiscontinued())
        entry.AddText(tr("Discontinued"), true, DiscontinuedText(attention));
}

Recordset TZVAttentionData::PrintFields(const RecordRows &records) const
{
    return PrintTable<Attention>(Read(records), {{"Category", FieldType::String, 50, [](const Attention &a) { return TAttentionType::GetCaption(a.category); }},
                                                 {"Text", FieldType::String, 200, [](const Attention &a) { return a.text; }},
                                                 {"Comment", FieldType::Memo, 0, [](const Attention &a) { return a.comment; }},
                                                 {"ATCCode", FieldType::String, 8, [](const Attention &a) { return a.atcCode; }},
                                                 {"ATCCodeDesc", FieldType::String, 100, [](const Attention &a) { return a.atcCodeDesc; }},
                                                 {"CanceledDate", FieldType::DateTime, 0,
                                                  [](const Attention &a) { return QVariant::fromValue(a.canceledDate); }}});
}

std::unique_ptr<QWidget> TZVAttentionData::PrintOptions(Recordset &printed)
{
    printed.SetSort("Category");
    return nullptr;
}

#include "moc_attention_data.cpp"
