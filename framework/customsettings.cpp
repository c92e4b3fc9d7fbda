#include "framework/customsettings.h"
#include "core/session/framedata.h"

namespace {
TZVSettings SessionSettings()
{
    if (!FrameData())
        throw Error(QCoreApplication::translate("Settings", "Nobody is logged in"));
    TUserRec user;
    FrameData()->FillUserRec(user);
    TZVSettings settings;
    settings.SetUserRec(user);
    return settings;
}
}

TZVCustomSettings::TZVCustomSettings(TRegItem *root, const QString &path) : node_(root ? root->GetItem(path) : nullptr) {}

QVariant TZVCustomSettings::ReadValue(const QString &name, const QVariant &standard) const
{
    const TRegItem *item = node_ ? node_->FindItem(name) : nullptr;
    return item && item->Value().isValid() ? item->Value() : standard;
}

bool TZVCustomSettings::ReadBool(const QString &name, bool standard) const
{
    return SettingToBool(ReadValue(name, standard), standard);
}

int TZVCustomSettings::ReadInteger(const QString &name, int standard) const
{
    bool ok = false;
    const int value = ReadValue(name, standard).toInt(&ok);
    return ok ? value : standard;
}

QString TZVCustomSettings::ReadString(const QString &name, const QString &standard) const
{
    return ReadValue(name, standard).toString();
}

// Colours are stored with red in the low byte. A high byte names a colour of another desktop, which we do not have.
QColor TZVCustomSettings::ReadColor(const QString &name, const QColor &standard) const
{
    bool ok = false;
    const qint64 value = ReadValue(name, {}).toLongLong(&ok);
    return ok && value >= 0 && value <= 0xFFFFFF ? QColor(value & 0xFF, value >> 8 & 0xFF, int(value >> 16)) : standard;
}

void TZVCustomSettings::WriteColor(const QString &name, const QColor &value) const
{
    WriteInteger(name, value.red() | value.green() << 8 | value.blue() << 16);
}

TColorSchema TZVCustomSettings::ReadColorSchema(const QString &name, TColorSchema standard) const
{
    constexpr const char *names[] = {"csWindow", "csZRK", "csXPTheme", "csCustom", "csZRK_Flat"};
    const QString text = ReadString(name, {});
    const auto *found = std::ranges::find_if(names, [&](const char *n) { return text.compare(QLatin1String(n), Qt::CaseInsensitive) == 0; });
    const int number = found == std::end(names) ? ReadInteger(name, standard) : int(found - names);
    return number >= csWindow && number <= csZRK_Flat ? TColorSchema(number) : standard;
}

void TZVCustomSettings::ReadStrings(const QString &name, TZVVarArray &list) const
{
    list.clear();
    if (node_)
        node_->ReadValueList(name, list);
}

void TZVCustomSettings::WriteValue(const QString &name, const QVariant &value) const
{
    if (!node_)
        return;
    TRegItem *item = node_->GetItem(name);
    item->SetDataType(value.typeId() == QMetaType::QByteArray ? sdBinary : value.typeId() == QMetaType::QString ? sdString : sdInteger);
    item->SetValue(value);
}

void TZVCustomSettings::WriteStrings(const QString &name, const TZVVarArray &list) const
{
    if (node_)
        node_->WriteValueList(name, list);
}

QString ModuleSettingsPath(TModuleID module)
{
    return "dbUser\\Module\\" + ModuleIDToName(module);
}

QString LocalSettingsPath(TModuleID module)
{
    return "IniUser\\Module\\" + ModuleIDToName(module);
}

std::unique_ptr<TRegItem> LoadDbSettings(const QString &branch)
{
    return SessionSettings().LoadItem(branch, false);
}

void SaveDbSettings(TRegItem &branch)
{
    const WaitCursor wait;
    SessionSettings().SaveDbItemByName(branch);
}

TRegItem *GetModuleFramesetSettingsNode(TRegItem *root)
{
    return root->GetItem(TUserModFramesetSettings::path);
}

static QString DefaultCaseBookName(UnitID unit)
{
    return "\\UnitID_" + QString::number(unit.value) + "\\DefaultCasebookID";
}

CaseBookID TUserModFramesetSettings::GetDefaultCaseBookID(TRegItem *root, UnitID unit)
{
    return CaseBookID(TZVCustomSettings(root, path).ReadInteger(DefaultCaseBookName(unit), -1));
}

void TUserModFramesetSettings::SetDefaultCaseBookID(TRegItem *root, UnitID unit, CaseBookID caseBook)
{
    TZVCustomSettings(root, path).WriteInteger(DefaultCaseBookName(unit), caseBook.value);
}
