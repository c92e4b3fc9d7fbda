#include "modules/skeleton/skeleton_overview.h"

TfrmXXXXOverView::TfrmXXXXOverView(QWidget *parent) : RecordOverview(parent, tr("xxyxx"))
{
    SetColumns({DateColumn(tr("Date")),
                Column<XXXX>("Name", tr("Name"), 200, &XXXX::name).AutoWidth(),
                InitColumn(30),
                SignColumn(30)});
}

QList<MiniGroup> TfrmXXXXMini::Load(int)
{
    MiniGroup group{.widths = {70, 200}};
    for (const XXXX &record : FromRows<XXXX>(Module().GetRows()))
        group.rows << QStringList{ShownText(record.dataDate.ToQDate()), record.name};
    return {group};
}

#include "moc_skeleton_overview.cpp"
