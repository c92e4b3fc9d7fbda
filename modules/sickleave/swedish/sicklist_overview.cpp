#include "modules/sickleave/swedish/sicklist_overview.h"
#include "core/base/text.h"
#include "core/facade/sicklist.h"

TfrmSickListOverView::TfrmSickListOverView(QWidget *parent) : RecordOverview(parent, tr("Sickleave (SV)"))
{
    using S = SickList;
    helpContext = 14001;
    SetColumns({DateColumn(tr("Date"), 95),
                {"DiagnosisCode", tr("Nr"), 50, &S::diagnosisCode},
                {"Diagnosis", tr("Diagnosis"), 250, &S::diagnosis, [](const S &s) { return ReplaceLineBreaks(s.diagnosis, " "); }},
                InitColumn(30),
                SignColumn(30),
                Column<S>("Comment", tr("Comment"), 230, &S::comment, [](const S &s) { return ReplaceLineBreaks(s.comment, " "); }).AutoWidth()});
    const QString current = tr("Aktuella"), earlier = tr("Tidigare");
    Rows->group = [=](const S &s) { return std::max({s.end25, s.end50, s.end75, s.end100}) < Today() ? earlier : current; };
    Rows->headings = {{current, true, true}, {earlier, true, true}};
    AddTool("btnExtend", tr("E&xtend"), "repeat", [this] {
        if (const S *const certificate = Current())
            OpenFrame(mcNew, vsNew, certificate->id, "Extend");
    }, ttNewFromSelected, "btnSign");
    ShowSlidePanel(ui::column(DateOrder("rdoDescending", "rdoAscending"), ui::stretch()));
}

void TfrmSickListOverView::Fill()
{
    RecordRows rows = LoadRows();
    rows.SetSort(order + ", DataRowID DESC");
    ShowRows(rows);
}

// The question counts ticks, and a certificate counts once however many of its periods have one.
void TfrmSickListOverView::Delete()
{
    for (TZVTreeListRow *const row : TreeList->GetCheckedRows())
        if (row->GetLevel() > 1) {
            row->GetParent()->SetChecked(true);
            row->SetChecked(false);
        }
    RecordOverview::Delete();
}

// With its periods: only they tell one leave for the same illness from the next. Of several, the names must all find place.
bool TfrmSickListOverView::TellsOf(const TZVTreeListRow &row, const TZVTreeListRow &chosen) const
{
    const DataRow *const told = RecordOf(&row), *const record = RecordOf(&chosen);
    return told && record && told->id == record->id && (row.GetData() >= 0 || TreeList->GetCheckedCount() < 3);
}

void TfrmSickListOverView::Look(const SickList &certificate, TZVTreeListRow &row)
{
    row.SetExpanded(true);
    for (const SickList::Period &period : certificate.Periods()) {
        TZVTreeListRow &below = *row.AddChild();
        below.SetEnabled(row.GetEnabled());
        below.GetCell(1)->SetText(QString::number(period.percent) + '%');
        below.GetCell(2)->SetText(period.Text());
    }
}

QList<MiniGroup> TfrmSickListMini::Load(int)
{
    constexpr int newest = 5;
    MiniGroup group{.widths = {70, 60, 200}};
    for (const SickList &certificate : FromRows<SickList>(Module().OfPatient(&ISickList::GetLatestSickLists, newest))) {
        group.rows << QStringList{ShownText(certificate.dataDate.ToQDate()), certificate.diagnosisCode, ReplaceLineBreaks(certificate.diagnosis, " ")};
        for (const SickList::Period &period : certificate.Periods())
            group.rows << QStringList{tr("    nedsatt:"), QString::number(period.percent) + '%', period.Text()};
    }
    return {group};
}

#include "moc_sicklist_overview.cpp"
