#pragma once
#include "controls/lists/treelist.h"
#include "modules/lab/lab_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/answers.h"
#include "tests/support/window/window.h"

// Work in the lab's editors, whose lists are edited in their cells.
namespace lab {
inline TZVTreeList &List(QWidget &frame, const char *name)
{
    return *frame.findChild<TZVTreeList *>(name);
}

// "Plasma|2024-06-15", a text for each row.
inline QStringList Lines(const TZVTreeList &list, const QList<int> &columns)
{
    QStringList lines;
    for (const TZVTreeListRow *row = list.GetRow(0); row; row = row->GetNext()) {
        QStringList cells;
        for (const int column : columns)
            cells << row->GetText(column);
        lines << cells.join('|');
    }
    return lines;
}

// Types or chooses, and leaves the cell open as the user does before he saves.
inline bool Enter(TZVTreeList &list, int row, int column, const QString &text)
{
    for (QTabWidget *const tabs : list.window()->findChildren<QTabWidget *>())
        for (int page = 0; page < tabs->count(); ++page)
            if (tabs->widget(page)->isAncestorOf(&list))
                tabs->setCurrentIndex(page);
    if (!list.EditCell(list.GetRow(row), column))
        return false;
    QWidget *const editor = list.SubTreeList->indexWidget(list.SubTreeList->currentIndex());
    editor->setObjectName("openCell");
    if (auto *const choice = qobject_cast<QComboBox *>(editor); choice && choice->isEditable())
        return choice->setEditText(text), true;
    return Type(*editor, "openCell", text);
}

inline DataRowID Newest(CaseBooks &desk)
{
    return DataRowID(desk.clinic.Value("SELECT MAX(DataRowID) FROM DataRow WHERE ModuleID = 4").toInt());
}

inline LabOrder Order(DataRowID id)
{
    return LabOrder::Read(FromLabRows(Ask(&ILab::GetLabOrder, id)));
}

inline LabResult Result(DataRowID id)
{
    return LabResult::Read(FromLabRows(Ask(&ILab::GetLabResultById, id)));
}
}
