#include "modules/diagnoses/medicaladvice/medicaladvice_overview.h"

TfrmMedicalAdviceOverView::TfrmMedicalAdviceOverView(QWidget *parent) : RecordOverview(parent, tr("Medical advice"))
{
    using M = MedicalAdvice;
    helpContext = 24001;
    SetColumns({DateColumn(tr("Date"), 80),
                Column<M>("GivenTo", tr("Given to"), 120, &M::id, [](const M &m) { return Join(m.givenTo, ", "); }).ByText(),
                {"HealthIssueName", tr("Health issue"), 120, &M::healthIssueName},
                Column<M>("GivenBy", tr("By means of"), 120, &M::id, [](const M &m) { return Join(m.givenBy, ", "); }).ByText(),
                InitColumn(30),
                SignColumn(30),
                Column<M>("Comment", tr("Comment"), 200, &M::comment).AutoWidth()});
    ShowSlidePanel(ui::column(DateOrder("btnDateDesc", "btnDateAsc"), ui::stretch()));
}

QList<MiniGroup> TfrmMedicalAdviceMini::Load(int limit)
{
    MiniGroup group{.widths = {70, 500}};
    for (const MedicalAdvice &advice : Module().ReadLatest(limit)) {
        QString text = advice.healthIssueName + ": " + Join(advice.givenTo, ",");
        if (!advice.givenBy.empty())
            text += " (" + Join(advice.givenBy, ",") + ')';
        group.rows << QStringList{ShownText(advice.dataDate.ToQDate()), text};
    }
    return {group};
}

#include "moc_medicaladvice_overview.cpp"
