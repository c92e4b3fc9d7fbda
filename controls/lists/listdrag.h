#pragma once
#include "controls/dragobject.h"

class TZVCustomTreeList;

// Lets the selected row be dragged onto the appointment book. No object: this row is not dragged.
void CarryDragObjects(TZVCustomTreeList *list, std::function<std::optional<TzvDragObject>()> make);
