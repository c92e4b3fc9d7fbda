#pragma once
#include "controls/lists/treelist.h"
#include "tests/support/window/window.h"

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
