#pragma once
#include "controls/lists/treelist.h"

// A cell of a date keeps a text that is none, so whoever stores it looks first. An empty one is right, too. When it cannot be read, the user
// is told and led there.
bool CheckDateCell(TZVTreeList &list, TZVTreeListRow *row, int column);
void BringToFront(QWidget *field);                      // with the tabs that it stands on
