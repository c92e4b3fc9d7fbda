#include "modules/diagnoses/heredity/heredity_overview.h"
#include "core/facade/heredity.h"

TfrmHeredityOverView::TfrmHeredityOverView(QWidget *parent) : RecordOverview(parent, tr("Heredity"))
{
    using H = Heredity;
    helpContext = 26001;
    const auto cross = [](const char *name, const QString &caption, bool H::*relative) {
        return Column<H>(name, caption, 60, relative, [relative](const H &heredity) { return heredity.*relative ? QString('X') : QString(); });
    };
    SetColumns({DateColumn(tr("Date"), 110),
                {"HeredityText", tr("Heredity"), 100, &H::name},
                cross("Mother", tr("Mother"), &H::mother),
                cross("Father", tr("Father"), &H::father),
                cross("Sibling", tr("Sibling"), &H::sibling),
                {"OtherRelativeText", tr("Other"), 120, &H::otherText, &TZVHeredityData::OtherRelative},
                InitColumn(30),
                SignColumn(30),
                Column<H>("Comment", tr("Comment"), 120, &H::comment).AutoWidth()});
    const QString relatives = tr("Heredity"), risk = tr("Risk");
    Rows->group = [=](const H &heredity) { return heredity.isRisk ? risk : relatives; };
    Rows->headings = {{relatives, true, true}, {risk, true, true}};
    ShowSlidePanel(ui::column(DateOrder("rdoDescending", "rdoAscending"), ui::stretch()));
}

QList<MiniGroup> TfrmHeredityMini::Load(int limit)
{
    MiniGroup group{.widths = {70, 100, 140}};
    for (const Heredity &heredity : FromRows<Heredity>(Module().OfPatient(&IHeredity::GetLatestHeredity, limit)))
        group.rows << QStringList{ShownText(heredity.dataDate.ToQDate()), heredity.name, heredity.isRisk ? tr("Risk") : TZVHeredityData::Relatives(heredity)};
    return {group};
}

#include "moc_heredity_overview.cpp"
