#include "core/session/toolbuttons.h"

namespace {
// Enables buttons as "rule" answers for their tag. Buttons with tags that the rule does not know stay as they are.
template<class Rule> void Update(QWidget *toolBar, Rule rule)
{
    for (QAction *action : toolBar->actions())
        if (const std::optional<bool> enabled = rule(GetToolTag(action)))
            action->setEnabled(*enabled);
}
}

void SetToolTag(QAction *action, ToolTag tag)
{
    action->setProperty("tag", int(tag));
}

ToolTag GetToolTag(const QAction *action)
{
    return ToolTag(action->property("tag").toInt());
}

void UpdateOverViewButtons(QWidget *toolBar, TToolBarFlags flags)
{
    const bool right = !flags.testFlag(tbfNoModuleRight), row = flags & tbfRowSelected, canNew = flags & tbfCanNew, canEdit = flags & tbfCanEdit;
    Update(toolBar, [&](ToolTag tag) -> std::optional<bool> {
        switch (tag) {
        case ttNew: return canNew && right;
        case ttEdit: return canEdit && row;
        case ttView: case ttSign: return row;
        case ttDelete: return canEdit && row && right;
        case ttDiscontinue: case ttNewFromSelected: return canNew && row && right;
        default: return {};
        }
    });
}

void UpdateEditButtons(QWidget *toolBar, TToolBarFlags flags)
{
    const bool canNew = flags & tbfCanNew, canEdit = flags & tbfCanEdit;
    Update(toolBar, [&](ToolTag tag) -> std::optional<bool> {
        switch (tag) {
        case ttEdit: return canEdit;
        case ttSave: return flags & tbfModified && (flags & tbfNewMode ? canNew : canEdit);
        case ttNewFromSelected: return canNew;
        default: return {};
        }
    });
}

void UpdateNoteButtons(QWidget *toolBar, bool allowed, TToolBarFlags flags)
{
    const bool canNew = flags & tbfCanNew, isNew = flags & tbfNewMode, modified = flags & tbfModified, own = flags & tbfSameCaseBook;
    Update(toolBar, [&](ToolTag tag) -> std::optional<bool> {
        switch (tag) {
        case ttNew: return canNew && !(flags & tbfNoModuleRight);
        case ttEdit: return flags & tbfCanEdit && own;
        // An unchanged record can be signed by readers, too; changes only by users who may write for the owner of the record.
        case ttSign: return isNew ? allowed && modified : bool(flags & (modified ? tbfOwnRecord : tbfLatestVersion));
        case ttSave: return allowed && modified && (isNew || own);
        case ttNewFromSelected: return canNew;
        default: return {};
        }
    });
}
