#include "framework/macrostore.h"
#include "core/base/msgdialogs.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"
#include "framework/macrocommand.h"

namespace {
constexpr const char *branches[] = {"dbCommonCommandList", "dbUserCommandList"};

// The id is part of the name: macros that two workstations add at the same time do not take each other's place.
QString MacroPath(int kind, const QString &id)
{
    return QString("Kind[%1]\\cmd[%2]").arg(kind).arg(id);
}

QString AttachedPath(const MacroPlace &place, const QString &id)
{
    return place.node + "\\cmd[" + id + ']';
}
}

TMactoListCommand::TMactoListCommand(Lists lists, bool load)
{
    for (int i = 0; i < 2; ++i)
        lists_[i] = load && (lists & (1 << i)) ? LoadDbSettings(branches[i]) : std::make_unique<TRegItem>(branches[i]);
}

QString TMactoListCommand::GetDefaultMacro(bool user, const MacroPlace &place) const
{
    return TZVCustomSettings(lists_[user].get()).ReadString(place.node + "\\Default", {});
}

QString TMactoListCommand::FindMacroByName(bool user, int kind, const QString &id) const
{
    return GetMacro(user, kind, id).name;
}

TCommandInfoRec TMactoListCommand::GetMacro(bool user, int kind, const QString &id) const
{
    const TZVCustomSettings macro(lists_[user]->FindItem(MacroPath(kind, id)));
    return {{macro.ReadString("GUID", {}), user}, macro.ReadString("Name", {}), macro.ReadString("Command", {})};
}

bool TMactoListCommand::NameExists(bool user, int kind, const QString &name) const
{
    TRegItem *macros = lists_[user]->FindItem(QString("Kind[%1]").arg(kind));
    for (int i = 0; macros && i < macros->Count(); ++i)
        if (TZVCustomSettings(macros->GetChild(i)).ReadString("Name", {}).compare(name, Qt::CaseInsensitive) == 0)
            return true;
    return false;
}

QStringList TMactoListCommand::GetAttached(bool user, const MacroPlace &place) const
{
    QStringList ids;
    TRegItem *list = lists_[user]->FindItem(place.node);
    for (int i = 0; list && i < list->Count(); ++i)
        if (list->GetChild(i)->Name().contains("cmd["))
            ids << list->GetChild(i)->GetValueAsString();
    return ids;
}

QString TMactoListCommand::GetMacroCommandCaption(bool user, int kind, const QString &id) const
{
    const TCommandInfoRec macro = GetMacro(user, kind, id);
    return macro.id.isEmpty() ? QString() : TZVMacroHeader{macro.name, macro.id}.GetText() + macro.command;
}

TCommandInfoRec TMactoListCommand::AddMacro(bool user, const QString &name, const QString &command, const QString &id, int kind)
{
    const TZVCustomSettings macro(lists_[user].get(), MacroPath(kind, id));
    macro.WriteString("GUID", id);
    macro.WriteString("Name", name);
    macro.WriteString("Command", command);
    return GetMacro(user, kind, id);
}

void TMactoListCommand::Attach(bool user, const MacroPlace &place, const QString &id)
{
    TZVCustomSettings(lists_[user].get()).WriteString(AttachedPath(place, id), id);
}

void TMactoListCommand::Detach(bool user, const MacroPlace &place, const QString &id)
{
    if (lists_[user]->FindItem(AttachedPath(place, id)))
        lists_[user]->DeleteItem(AttachedPath(place, id));
    if (GetDefaultMacro(user, place) == id)
        SetDefaultMacro(user, place, {});
    // A macro that is no longer offered anywhere is deleted. Nobody would see it any more, but its name could not be used again.
    TRegItem &list = *lists_[user];
    for (int i = 0; i < list.Count(); ++i)
        if (!list.GetChild(i)->Name().startsWith("Kind[") && list.GetChild(i)->FindItem("cmd[" + id + ']'))
            return;
    if (list.FindItem(MacroPath(place.kind, id)))
        list.DeleteItem(MacroPath(place.kind, id));
}

void TMactoListCommand::SetDefaultMacro(bool user, const MacroPlace &place, const QString &id)
{
    TZVCustomSettings(lists_[user].get()).WriteString(place.node + "\\Default", id);
}

void TMactoListCommand::Save()
{
    for (const auto &list : lists_)
        if (list->IsModified())
            SaveDbSettings(*list);
}

bool AddUserMacro(const MacroPlace &place, const QString &name, const QString &command, bool isStartMacro)
{
    if (name.trimmed().isEmpty()) {         // a macro without a name could not be chosen
        MessageDlgDefault(QCoreApplication::translate("Macros", "A macro needs a name."), mtInformation, mbOK);
        return false;
    }
    TMactoListCommand store(TMactoListCommand::User);
    if (store.NameExists(true, place.kind, name)) {
        MessageDlgDefault(QCoreApplication::translate("Macros", "The macro name already exists"), mtInformation, mbOK);
        return false;
    }
    const QString id = QUuid::createUuid().toString().toUpper();
    store.AddMacro(true, name, command, id, place.kind);
    store.Attach(true, place, id);
    if (isStartMacro)
        store.SetDefaultMacro(true, place, id);
    store.Save();
    return true;
}

QString GetStartMacro(const MacroPlace &place)
{
    if (!TZVCustomSettings(GetModuleFramesetSettingsNode(FrameData()->settings.get())).Read<TUserModFramesetSettings>().runDefaultMacro)
        return {};
    for (const bool user : {true, false}) {
        const TMactoListCommand macros(user ? TMactoListCommand::User : TMactoListCommand::Common);
        if (const QString id = macros.GetDefaultMacro(user, place); !id.isEmpty())
            return macros.GetMacroCommandCaption(user, place.kind, id);
    }
    return {};
}

void SaveCommonRunList(CaseBookID type, const QString &text)
{
    const std::unique_ptr<TRegItem> common = LoadDbSettings("dbCommonOverView");
    TZVCustomSettings(common.get()).WriteString(QString("RunList\\RunList[%1]\\Run").arg(type.value), text);
    SaveDbSettings(*common);
}
