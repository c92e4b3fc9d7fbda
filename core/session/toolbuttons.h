#pragma once

// What a tool button does, kept in the "tag" property of its action. Buttons with another tag or none stay as their frame sets them.
enum ToolTag { ttNone = 0, ttNew, ttEdit, ttView, ttSign, ttDelete, ttDiscontinue, ttSave, ttNewFromSelected };
void SetToolTag(QAction *action, ToolTag tag);
ToolTag GetToolTag(const QAction *action);

enum TToolBarFlag {
    tbfCanEdit = 0x01,
    tbfCanNew = 0x02,
    tbfModified = 0x04,             // the frame has unsaved changes
    tbfNewMode = 0x08,
    tbfSameCaseBook = 0x10,         // the record belongs to the party's casebook
    tbfRowSelected = 0x20,
    tbfOwnRecord = 0x40,            // its liable is the person for whom the party documents
    tbfLatestVersion = 0x80,
    tbfNoModuleRight = 0x100,
};
using TToolBarFlags = QFlags<TToolBarFlag>;
Q_DECLARE_OPERATORS_FOR_FLAGS(TToolBarFlags)

void UpdateOverViewButtons(QWidget *toolBar, TToolBarFlags flags);
void UpdateEditButtons(QWidget *toolBar, TToolBarFlags flags);
void UpdateNoteButtons(QWidget *toolBar, bool allowed, TToolBarFlags flags);    // frames with a record header
