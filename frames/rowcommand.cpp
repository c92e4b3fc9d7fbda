#include "frames/rowcommand.h"
#include "frames/listframe.h"
#include "framework/macrocommand.h"

RowKey RowCommand::KeyOf(const TZVModuleParamCommand &command) const
{
    if (keyName)
        return command.params.GetValue(keyName).trimmed();
    return command.GetDataRowID() ? RowKey(command.GetDataRowID()) : RowKey();
}

bool RowCommand::IsFor(const TZVModuleParamCommand &command) const
{
    const QStringList given = command.GetParamText().split(':');
    return std::ranges::all_of(parameters.split(':', Qt::SkipEmptyParts), [&](const QString &own) { return given.contains(own, Qt::CaseInsensitive); });
}

QString RowCommand::Text(TModuleID module, TModuleClass kind, TViewState state, const RowKey &key) const
{
    TZVParamList all(parameters);
    if (keyName && !key.IsEmpty())
        all.SetValue(keyName, key.Text());
    return OpenFrameText(module, kind, state, DataRowID(keyName || key.IsEmpty() ? -1 : key.Number()), all.GetText());
}

void GoOnAsEditor(TZVFrame &frame, const RowKey &key, const RowCommand &command)
{
    const TZVOpenModuleCommand editor(command.Text(frame.GetModuleID(), mcEdit, vsEdit, key));
    frame.viewState = vsEdit;
    frame.frameKind = mcEdit;
    frame.dataRowID = editor.param.GetDataRowID();
    frame.commandText = editor.GetText();
    frame.SetCommandParams(editor.param.GetText());
}

void SelectStoredRow(const TZVFrame &editor, const RowCommand &command, const RowKey &key)
{
    const auto textOf = [&](const TZVFrame &frame, const RowCommand &of) { return of.Text(frame.GetModuleID(), mcEdit, vsEdit, key); };
    for (QWidget *const widget : QApplication::allWidgets())
        if (auto *const list = qobject_cast<ListFrame *>(widget); list && textOf(*list, list->rowCommand) == textOf(editor, command)) {
            const TZVTreeListRow *const chosen = list->TreeList->GetFocusedRow();
            if (list->GetParty() == editor.GetParty() || (chosen && list->Find(key) == chosen))         // from "My work" he has gone into the casebook
                list->storedRow = key;
        }
}

void ReplaceFrame(TZVFrame &frame, const QString &command)
{
    TZVMacroCommand step(command);
    step.SetCloseFirst(true);
    frame.ExecuteCommand(step.GetText());
}
