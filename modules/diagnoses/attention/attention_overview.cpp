#include "modules/diagnoses/attention/attention_overview.h"

TfrmAttentionOverView::TfrmAttentionOverView(QWidget *parent) : RecordOverview(parent, tr("Attentions"))
{
    helpContext = 9001;
    SetColumns({DateColumn(tr("Date"), 130),
                {"Text", tr("Text"), 130, &Attention::text},
                InitColumn(),
                SignColumn(),
                {"CanceledDate", tr("Discontinued"), 70, &Attention::canceledDate},
                Column<Attention>("Comment", tr("Comment"), 200, &Attention::comment).AutoWidth()});
    TreeList->SubTreeList->setUniformRowHeights(false);         // the last words can be an exception
    TreeList->GetColumn(TreeList->GetColCount() - 1)->SetSingleLine(true);
    const QString current = tr("Current"), discontinued = tr("Discontinued");
    // What warns in his other casebook can be ended here too.
    Rows->group = [=, this](const Attention &attention) {
        const QString type = TAttentionType::GetCaption(attention.category);
        return (attention.IsDiscontinued() ? discontinued : IsOwn(attention) ? current : doubleRegistered) + (type.isEmpty() ? type : '\n' + type);
    };
    const TAttentionType types;
    for (const QString &state : {current, doubleRegistered, discontinued}) {
        Rows->headings.push_back({state, state != discontinued, state != doubleRegistered});
        for (int i = 0; i < types.Count(); ++i)
            Rows->headings.push_back({state + '\n' + types.GetName(i)});
    }
    OfferDiscontinue("btnCancelAttention");
}

DiscontinueForm TfrmAttentionOverView::Discontinuing(const RecordRows &record)
{
    const auto attention = FromRow<Attention>(record);
    return {.name = "frmCancelAttention", .caption = tr("Discontinue attention"),
            .rows = {{tr("Text:"), attention.text}, {tr("ATC-code:"), attention.atcCode}, {tr("ATC description:"), attention.atcCodeDesc},
                     {tr("Type:"), TAttentionType::GetCaption(attention.category)}},
            .promptsForReason = true, .announcesNewRow = true, .helpContext = 9005};
}

QList<MiniGroup> TfrmAttentionMini::Load(int)
{
    const TAttentionType types;
    QList<MiniGroup> groups;
    for (int i = 0; i < types.Count(); ++i)
        groups << MiniGroup{.caption = types.GetName(i), .widths = {70, 70, 200}};
    for (const Attention &attention : FromRows<Attention>(Module().GetRows()))
        for (int i = 0; i < types.Count(); ++i)
            if (!attention.IsDiscontinued() && attention.category == types.GetCode(i))
                groups[i].rows << QStringList{ShownText(attention.dataDate.ToQDate()), attention.atcCode, attention.text};
    return WithWholeTexts(groups);
}

#include "moc_attention_overview.cpp"
