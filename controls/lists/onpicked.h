#pragma once
#include "controls/lists/treelist.h"

// Enter and a double click do the same with a row. An Enter that is held down does it once: its repeats would meet whatever has come of it.
inline void OnPicked(const TZVTreeList *list, QObject *receiver, const std::function<void()> &pick)
{
    on(list->SubTreeList, &TZVCustomcxTreeList::RowDblClick, receiver, [pick] { pick(); });
    on(list->SubTreeList, &TZVCustomcxTreeList::KeyDown, receiver, [pick](QKeyEvent *key) {
        if (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter)
            return;
        key->accept();
        if (!key->isAutoRepeat())
            pick();
    });
}
