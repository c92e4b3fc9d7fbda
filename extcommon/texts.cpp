#include "extcommon/texts.h"
#include "core/base/ansi.h"
#include "core/base/error.h"
#include "core/base/files.h"
#include "core/base/msgdialogs.h"
#include "core/base/tags.h"
#include "core/session/settings.h"
#include "framework/errors.h"

QString FileNameOf(const QString &text)
{
    return ReplaceGuarded(QString(text).replace(GuardValue(".."), "_"), [](const QString &sign) { return sign == "/" || sign == "\\" ? "_" : sign; });
}

QString AddressOf(const QString &text)
{
    static const QRegularExpression scheme("^\\w+:");
    if (!scheme.match(text).hasMatch())
        return PlainValue(text);                // the whole address is a value, such as the home page of the unit
    return ReplaceGuarded(text, [](const QString &sign) { return QString::fromLatin1(QUrl::toPercentEncoding(sign, "@,:")); });
}

QStringList CommandLineOf(const QString &text)
{
    QStringList arguments = QProcess::splitCommand(text);
    std::ranges::transform(arguments, arguments.begin(), PlainValue);
    return arguments;
}

bool WriteTextFile(const QString &fileName, const QString &text, bool append)
{
    const QDir folder = QFileInfo(fileName).dir();
    if (!folder.exists() && !QDir().mkdir(folder.path()))
        return false;
    QString lines = text;
    if (!lines.contains('\r'))
        lines.replace('\n', "\r\n");
    const QByteArray bytes = NamesToAnsi(lines + "\r\n");
    QFile file(fileName);
    constexpr auto ownOnly = QFile::ReadOwner | QFile::WriteOwner;          // of a new file: it tells of a patient
    if (!file.open(append ? QIODevice::Append : QIODevice::WriteOnly, ownOnly) || file.write(bytes) != bytes.size() || !file.flush())
        throw Error(QCoreApplication::translate("ExtCommon", "The file cannot be written: ") + file.errorString());
    return true;
}

void OpenFile(const QString &name, const QString &parameters)
{
    const QString file = FileNameOf(name), program = QFileInfo(file).isExecutable() && !QFileInfo(file).isDir() ? file : QStandardPaths::findExecutable(file);
    if (!(program.isEmpty() ? QProcess::startDetached("xdg-open", {QFileInfo::exists(file) ? QFileInfo(file).absoluteFilePath() : AddressOf(name)})
                            : QProcess::startDetached(program, CommandLineOf(parameters))))
        TZVError::WriteLog("Error=a document of an external module cannot be opened\n");
}

std::optional<QString> ReadIniFile(const QString &fileName, const QString &section, const QString &key)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    bool isHere = false;
    for (const QString &line : FromAnsi(file.readAll()).split('\n')) {
        const QString text = line.trimmed();
        if (text.startsWith('['))
            isHere = text.mid(1).section(']', 0, 0).trimmed().compare(section, Qt::CaseInsensitive) == 0;
        else if (isHere && text.contains('=') && text.section('=', 0, 0).trimmed().compare(key, Qt::CaseInsensitive) == 0) {
            const QString value = text.section('=', 1).trimmed();
            const bool isQuoted = value.size() > 1 && (value[0] == '"' || value[0] == '\'') && value.back() == value[0];
            return isQuoted ? value.mid(1, value.size() - 2) : value;
        }
    }
    return {};
}

QString ReadIniString(const QString &fileName, const QString &section, const QString &key, const QString &standard)
{
    if (QFile::exists(fileName))
        return ReadIniFile(fileName, section, key).value_or(standard);
    MessageDlgDefault(QCoreApplication::translate("ExtCommon", "Can´t find the inifile! :") + fileName, mtInformation, mbOK);
    return standard;
}

// The product's own keys are its settings; those of others lie in a file, each a section.
QString ReadRegistryString(const QString &keyPath, const QString &valueName)
{
    static const QStringList roots{"HKEY_CURRENT_USER", "HKEY_LOCAL_MACHINE", "HKEY_USERS", "HKEY_PERFORMANCE_DATA", "HKEY_CURRENT_CONFIG", "HKEY_DYN_DATA"};
    const QString first = keyPath.section('\\', 0, 0), root = roots.contains(first) ? first : roots.first(), path = keyPath.section('\\', 1);
    const QString own = "software\\zarvik\\zrk\\";
    if (!path.startsWith(own, Qt::CaseInsensitive))
        return ReadIniFile(GetUserDataFolder() + "registry.ini", root + '\\' + path, valueName).value_or(QString());
    const QString place = path.mid(own.size()), branch = place.section('\\', 0, 0);
    if (!QStringList{"user", "login", "common"}.contains(branch.toLower()))
        return {};
    const std::unique_ptr<TRegItem> settings = TZVSettings().LoadItem(branch, true);
    const TRegItem *const value = settings->FindItem(place + '\\' + valueName);
    return value ? value->GetValueAsString() : QString();
}
