#include "controls/fields/termeditors.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "tests/screens/screens.h"

namespace {
QString Tr(const char *text) { return QCoreApplication::translate("screens", text); }

// Without a column the row only has the focus.
TZVTreeList *Packages(int column, bool readOnly = false)
{
    auto *list = new TZVTreeList;
    list->AddColumn(Tr("Quantity"), 60).SetInput(CellInput::Masked("\\d{1,3}"));
    list->AddColumn(Tr("Benefit"), 60).SetInput(CellInput::OneOf({"No", "Yes"}));
    list->AddColumn(Tr("Package"), 120).SetAutoWidth(true);
    list->AddColumn(Tr("Main"), 40).SetInput(CellInput::Tick);
    list->AddColumn(Tr("Valid to"), 80).SetInput(CellInput::Date);
    list->AddColumn(Tr("Price"), 70).SetInput(CellInput::Amount);
    list->OnCanEdit = [](const TZVTreeListRow *row, int column, CellInput &) { return row->GetIndex() < 2 || column == 0; };
    for (const QStringList &texts : {QStringList{"2", "Yes", "100 st", TickText(true), "2024-06-14", "1234,50"}, {"", "No", "30 st"}, {"", "", "10 st"}}) {
        TZVTreeListRow *row = list->AddRow();
        for (int i = 0; i < texts.size(); ++i)
            row->GetCell(i)->SetText(texts[i]);
    }
    list->SetReadOnly(readOnly);
    list->SetSelectedRow(0);
    if (column >= 0)
        list->SubTreeList->openPersistentEditor(list->SubTreeList->model()->index(0, column));
    return list;
}

const Screen cells("edited-cells", [] {
    auto *frame = new QWidget;
    frame->setLayout(ui::column(Packages(-1), Packages(0), Packages(1), Packages(4), Packages(5), Packages(-1, true)));
    return frame;
}, {700, 620});
}
