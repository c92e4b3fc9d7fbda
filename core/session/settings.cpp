#include "core/session/settings.h"
#include "core/base/compress.h"
#include "core/base/files.h"
#include "core/base/guarded.h"
#include "core/base/savefile.h"
#include "core/facade/frameset.h"

namespace {
bool IsOnServer(const QString &branch) { return branch.startsWith("db", Qt::CaseInsensitive); }
bool IsOfUser(const QString &branch) { return branch.startsWith("dbUser", Qt::CaseInsensitive); }

QString FileOf(const QString &branch)
{
    static const QHash<QString, std::function<QString()>> folders{
        {"iniuser", GetUserDataFolder}, {"inicommon", GetCommonDataFolder}, {"common", GetCommonDataFolder},
        {"user", [] { return GetSpecialFolder(QStandardPaths::GenericConfigLocation) + "/Zarvik/ZRK/"; }},
        {"login", [] { return GetSpecialFolder(QStandardPaths::GenericConfigLocation) + "/Zarvik/ZRK/"; }}};
    const auto found = folders.find(branch.toLower());
    if (found == folders.end())
        throw Error(QCoreApplication::translate("Settings", "There are no settings \"%1\".").arg(branch));
    return (*found)() + branch.toLower() + ".xml";
}

QString FirstPart(const QString &path) { return path.section('\\', 0, 0, QString::SectionSkipEmpty); }
}

TZVSettings::TZVSettings() : root_(std::make_unique<TRegItem>("settings")) {}

std::unique_ptr<TRegItem> TZVSettings::LoadBranch(const QString &name) const
{
    std::unique_ptr<TRegItem> branch;
    if (IsOnServer(name)) {
        const Recordset row = CoFrameSet::CreateRemote(user_.host)->LoadBranch(user_.ticket, name, IsOfUser(name) ? user_.userID : AnyUserID());
        if (row.IsEmpty() || row.IsNull("Setting"))
            return nullptr;
        try {
            branch = TRegItem::LoadXML(Inflate(row.Bytes("Setting")));
        } catch (const ConvertError &e) {
            throw SettingsError(e.Text());
        }
    } else {
        QFile file(FileOf(name));
        if (!file.exists())
            return nullptr;
        if (!file.open(QIODevice::ReadOnly))
            throw Error(file.fileName() + ": " + file.errorString());
        const QByteArray xml = file.readAll();
        file.close();
        try {
            branch = TRegItem::LoadXML(xml);
        } catch (const SettingsError &e) {
            // A damaged file is renamed. Otherwise it would be reported at each start, and no setting could be stored any more.
            const QString aside = file.fileName() + ".damaged";
            QFile::remove(aside);
            if (!file.rename(aside))
                throw;
            throw SettingsError(QCoreApplication::translate("Settings", "%1\nThe program begins with new ones. The old ones are in %2").arg(e.Text(), aside));
        }
    }
    return branch;
}

void TZVSettings::SaveBranch(TRegItem &branch) const
{
    // The stored settings are read first, and only the changes written: an administrator, or the same user elsewhere, may have stored others. If
    // reading fails, nothing is written.
    std::unique_ptr<TRegItem> stored = LoadBranch(branch.Name());
    if (stored)
        branch.ApplyChangesTo(*stored);
    const QByteArray xml = (stored ? *stored : branch).SaveXML();
    if (IsOnServer(branch.Name())) {
        CoFrameSet::CreateRemote(user_.host)->SaveBranch(user_.ticket, branch.Name(), IsOfUser(branch.Name()) ? user_.userID : AnyUserID(), Deflate(xml));
    } else {
        const QString file = FileOf(branch.Name());
        QDir().mkpath(QFileInfo(file).path());
        SaveFile(file, xml);
    }
    branch.ChangesAreStored();
}

void TZVSettings::SetLoginName(const QString &name)
{
    if (std::unique_ptr<TRegItem> branch = LoadBranch(name))
        root_->Attach(std::move(branch));
    else
        root_->GetItem(name);
}

TRegItem *TZVSettings::LoadAll()
{
    root_ = std::make_unique<TRegItem>("settings");
    for (const char *name : {"dbUser", "dbCommon", "User", "Common", "IniUser", "IniCommon"}) {
        std::unique_ptr<TRegItem> branch;
        try {
            branch = LoadBranch(name);
        } catch (const SettingsError &) {
            HandleError(nullptr, std::current_exception());
        }
        root_->Attach(branch ? std::move(branch) : std::make_unique<TRegItem>(name));
    }
    return root_.get();
}

std::unique_ptr<TRegItem> TZVSettings::LoadItem(const QString &path, bool wrap)
{
    const QString name = FirstPart(path);
    auto root = std::make_unique<TRegItem>("settings");
    std::unique_ptr<TRegItem> branch = LoadBranch(name);
    root->Attach(branch ? std::move(branch) : std::make_unique<TRegItem>(name));
    return wrap ? std::move(root) : root->CloneItem(path);
}

void TZVSettings::SaveAll(TRegItem &root)
{
    std::exception_ptr first;
    for (int i = 0; i < root.Count(); i++) {
        try {
            if (root.GetChild(i)->IsModified())
                SaveBranch(*root.GetChild(i));
        } catch (...) {
            if (!first)
                first = std::current_exception();
        }
    }
    if (first)
        std::rethrow_exception(first);
    root.SetModified(false);
}

void TZVSettings::SaveDbItemByName(TRegItem &item)
{
    SaveBranch(item);
}

std::unique_ptr<TRegItem> LoadSettingsForUser(const TUserRec &user, const QString &path, bool root)
{
    TZVSettings settings;
    settings.SetUserRec(user);
    return settings.LoadItem(path, root);
}
