#include "modules/drawing_dictation/drawing/draw_overview.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/draw.h"
#include "core/facade/errors.h"
#include "modules/drawing_dictation/drawing/drawsettings.h"

namespace {
enum { colDate, colName, colData, colInit, colSign, colComment };
}

TfrmDrawOverView::TfrmDrawOverView(QWidget *parent) : RecordOverview(parent, tr("Draw"))
{
    helpContext = 17001;
    SetColumns({DateColumn(tr("Date"), 115),
                {"Name", tr("Drawing/Image/Objects"), 150, &Drawing::name},
                Column<Drawing>("Data", tr("Data"), 300, &Drawing::name, [](const Drawing &) { return QString(); }).ByText(),
                InitColumn(30),
                SignColumn(30),
                Column<Drawing>("Comment", tr("Comment"), 120, &Drawing::comment, [](const Drawing &d) { return CRLFToSpace(d.comment); }).AutoWidth()});
    ShowSlidePanel(ui::column(DateOrder("rdoDescending", "rdoAscending"), ui::stretch()));
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::Expanding, this, &TfrmDrawOverView::AddContents);
}

void TfrmDrawOverView::ShowRows(const RecordRows &rows)
{
    nodesToExpand_ = TZVDrawSettings::Load().nodesToExpand;
    RecordOverview::ShowRows(rows);
}

void TfrmDrawOverView::Look(const Drawing &, TZVTreeListRow &row)
{
    for (const int column : {colDate, colName})
        row.GetCell(column)->GetFont().bold = true;
    row.SetHasChildren(true);
    if (row.GetData() < nodesToExpand_) {
        AddContents(&row);
        row.SetExpanded(true);
    }
}

void TfrmDrawOverView::AddContents(TZVTreeListRow *row)
{
    if (row->GetLevel() || row->GetChildCount())
        return;
    auto [drawing, images, items] = Ask(&IDraw::GetDrawingContents, Rows->Get(row)->id);
    for (; !images.Eof(); images.Next()) {
        TZVTreeListRow *const image = row->AddChild(images.Text("ImageName"));
        image->SetRowKind(rkGroup);
        for (const DrawItemText &text : ItemTexts(items, images.Int("ImageID"))) {
            if (text.details.isEmpty())
                continue;
            TZVTreeListRow *const object = image->AddChild();
            object->SetEnabled(row->GetEnabled());
            object->GetCell(colName)->SetText(text.kind);
            object->GetCell(colData)->SetText(text.details);
            object->GetCell(colComment)->SetText(CRLFToSpace(text.comment));
            image->SetExpanded(true);
        }
    }
}

void TfrmDrawOverView::UpdatePreView()
{
    if (const Drawing *const drawing = Current(); drawing && IsPreViewOpen())
        Module().FillDataRowPreview(*PreView, drawing->id);
    else
        PreView->ClearPreview();
}

void TfrmDrawOverView::Print()
{
    QList<DataRowID> ids;
    for (const DataRow &row : CheckedRows())
        ids << row.id;
    if (ids.isEmpty())
        Module().PrintAllDrawings();
    else
        Module().PrintDrawings(ids);
}

QList<MiniGroup> TfrmDrawMini::Load(int)
{
    MiniGroup group{.widths = {70, 150}};
    for (const Drawing &drawing : Module().Read(Module().GetRows()))
        group.rows << QStringList{ShownText(drawing.dataDate.ToQDate()), drawing.name};
    return {group};
}

#include "moc_draw_overview.cpp"
