#include "modules/diagnoses/heredity/heredity_data.h"
#include "controls/richtext/richpreview.h"
#include "modules/diagnoses/heredity/heredity_edit.h"
#include "modules/diagnoses/heredity/heredity_overview.h"

TZVHeredityData::TZVHeredityData(QObject *container)
    : RecordModule(container, module, {.name = "Heredity", .classID = "{5290F602-7BA9-41CA-BDC0-4F40664FEF1D}", .icon = "heredity",
                                       .caption = tr("Heredity"), .newHint = tr("Heredity"), .overview = tr("Heredity"), .overviewHint = tr("Heredity"),
                                       .overviewFrame = Make<TfrmHeredityOverView>, .editFrame = Make<TfrmHeredityEdit>, .viewFrame = Make<TfrmHeredityView>,
                                       .miniFrame = Make<TfrmHeredityMini>})
{
}

QString TZVHeredityData::Relatives(const Heredity &heredity)
{
    QStringList relatives;
    for (const auto &[has, name] : {std::pair(heredity.mother, tr("Mother")), {heredity.father, tr("Father")},
                                    {heredity.sibling, tr("Sibling")}, {heredity.other, OtherRelative(heredity)}})
        if (has)
            relatives << name;
    return relatives.join(", ");
}

QString TZVHeredityData::OtherRelative(const Heredity &heredity)
{
    return heredity.other && heredity.otherText.trimmed().isEmpty() ? tr("Other") : heredity.otherText;
}

static QString With(const QString &name, const QString &more)
{
    return more.isEmpty() ? name : name + ", " + more;
}

void TZVHeredityData::Preview(const Heredity &heredity, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(heredity.isRisk ? tr("Risk:") : tr("Heredity:"), With(heredity.name, Relatives(heredity)));
    AddUnlessEmpty(preview, tr("Comment:"), heredity.comment);
}

void TZVHeredityData::Entry(const Heredity &heredity, IDataRow &entry)
{
    entry.AddText(tr("Heredity"), false, With(With(heredity.name, Relatives(heredity)), heredity.isRisk ? tr("Risk") : QString()));
    if (!heredity.comment.isEmpty())
        entry.AddText({}, false, heredity.comment);
}

Recordset TZVHeredityData::PrintFields(const RecordRows &records) const
{
    using H = Heredity;
    return PrintTable<H>(Read(records), {{"Heredity", FieldType::String, 50, [](const H &h) { return h.name; }},
                                         {"Comment", FieldType::Memo, 0, [](const H &h) { return h.comment; }},
                                         {"Mother", FieldType::Boolean, 0, [](const H &h) { return h.mother; }},
                                         {"Father", FieldType::Boolean, 0, [](const H &h) { return h.father; }},
                                         {"Sibling", FieldType::Boolean, 0, [](const H &h) { return h.sibling; }},
                                         {"OtherRelative", FieldType::Memo, 0, [](const H &h) { return OtherRelative(h); }},
                                         {"Risk", FieldType::Boolean, 0, [](const H &h) { return h.isRisk; }}});
}

#include "moc_heredity_data.cpp"
