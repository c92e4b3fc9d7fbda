#pragma once
#include "controls/lists/rowkey.h"
#include "core/base/moduleid.h"

class TZVFrame;
class TZVModuleParamCommand;

// How commands name a row that is no data row: by their row number, or by a parameter. List, view and editor share one:
//     inline const RowCommand waitingCommand{"TmWaitingID", "EditType|eWaitingItem"};
struct RowCommand {
    const char *keyName = nullptr;
    QString parameters;                 // by which the module knows the frame to make

    RowKey KeyOf(const TZVModuleParamCommand &command) const;           // empty when it names none
    bool IsFor(const TZVModuleParamCommand &command) const;             // it has all of the parameters
    QString Text(TModuleID module, TModuleClass kind, TViewState state, const RowKey &key = {}) const;
};

void SelectStoredRow(const TZVFrame &editor, const RowCommand &command, const RowKey &key);      // in the lists beside the editor

// The frame is now the editor of what it has stored: a second save stores nothing twice, and New does not bring it back.
void GoOnAsEditor(TZVFrame &frame, const RowKey &key, const RowCommand &command = {});
// Closes the frame and runs the command: from a view to its editor.
void ReplaceFrame(TZVFrame &frame, const QString &command);
