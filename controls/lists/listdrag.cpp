#include "controls/lists/listdrag.h"
#include "controls/lists/treelist.h"

void CarryDragObjects(TZVCustomTreeList *list, std::function<std::optional<TzvDragObject>()> make)
{
    list->SubTreeList->SetDragMode(true, false);
    on(list->SubTreeList, &TZVCustomcxTreeList::StartDrag, list, [list, make = std::move(make)](bool &allow) {
        allow = false;          // the list's own drag carries nothing
        if (const std::optional<TzvDragObject> object = make()) {
            auto *const drag = new QDrag(list->SubTreeList);
            drag->setMimeData(object->ToMimeData());
            drag->exec(Qt::MoveAction | Qt::CopyAction);
        }
    });
}
