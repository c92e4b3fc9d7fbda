#include "controls/lists/fillanew.h"

RowKey TagOf(const TZVTreeListRow &row)
{
    return row.GetTag() ? RowKey(row.GetTag()) : RowKey();
}

void FillAnew(TZVTreeList &list, const RowKeyOf &keyOf, const std::function<void()> &fill)
{
    const TZVTreeListRow *const focused = list.GetFocusedRow();
    const RowKey selected = focused ? keyOf(*focused) : RowKey();
    std::set<RowKey> ticked, above;
    for (const TZVTreeListRow *row : list.GetCheckedRows())
        if (const RowKey key = keyOf(*row); !key.IsEmpty()) {
            ticked.insert(key);
            while ((row = row->GetParent()))
                above.insert(keyOf(*row));
        }
    fill();
    if (selected.IsEmpty() && ticked.empty())
        return;
    const TZVTreeListRow *focus = nullptr;
    for (int i = 0; i < list.GetRowCount(); ++i) {              // opening a row can bring new ones
        TZVTreeListRow *const row = list.GetRow(i);
        const RowKey key = keyOf(*row);
        if (key.IsEmpty())
            continue;
        if (!focus && key == selected)
            focus = row;
        if (above.contains(key) && !row->GetExpanded()) {
            row->SetExpanded(true);
            list.ExpandRows();
        }
        if (!ticked.contains(key))
            continue;
        row->SetChecked(true);
        for (TZVTreeListRow *heading = row->GetParent(); heading; heading = heading->GetParent())
            heading->SetExpanded(true);
    }
    list.ExpandRows();
    if (focus)
        list.SetSelectedRow(focus->GetIndex());
}

void FindAnew(TZVCustomTreeList &list, const std::function<void()> &find)
{
    TZVCustomcxTreeList &grid = *list.SubTreeList;
    grid.selectionModel()->clear();                             // or Down would go to the place of the former row
    list.Clear();
    grid.WhyEmpty = {};
    auto notRead = qScopeGuard([&] {
        list.Clear();
        grid.WhyEmpty = [] { return TZVCustomTreeList::tr("This could not be read."); };
        grid.viewport()->update();
    });
    find();
    notRead.dismiss();
}
