#include "core/base/checkedlibrary.h"
#include "core/base/checkedprogram.h"
#include "core/base/clinicclock.h"
#include <dlfcn.h>
#include <fcntl.h>
#include <link.h>
#include <sys/mman.h>
#include <unistd.h>

static bool IsListed(const QByteArray &sum)
{
    for (const QString &name : {QString("/etc/zrk/plugins.sha256"), QCoreApplication::applicationDirPath() + "/plugins.sha256"}) {
        QFile list(name);
        if (!list.open(QFile::ReadOnly))
            continue;
        for (const QByteArray &line : list.readAll().split('\n'))
            if (line.left(64).toLower() == sum)
                return true;
    }
    return false;
}

bool StartCheckedProgram(const QByteArray &content, const QStringList &arguments, const QMap<QString, QString> &variables)
{
    if (!IsListed(QCryptographicHash::hash(content, QCryptographicHash::Sha256).toHex()))
        return false;
    // The compared bytes are started from sealed memory, so that nobody can exchange the file after the check. The new process inherits the memory,
    // since the interpreter of a script opens it again.
    const int memory = memfd_create("program", MFD_ALLOW_SEALING);
    QFile copy;
    if (memory < 0 || !copy.open(memory, QFile::WriteOnly, QFile::AutoCloseHandle) || copy.write(content) != content.size() || !copy.flush()
        || fcntl(memory, F_ADD_SEALS, F_SEAL_WRITE | F_SEAL_GROW | F_SEAL_SHRINK) != 0)
        throw Error(QString::fromLocal8Bit(strerror(errno)));
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (auto variable = variables.begin(); variable != variables.end(); ++variable)
        environment.insert(variable.key(), variable.value());
    QProcess process;
    process.setProgram(QString("/proc/self/fd/%1").arg(memory));
    process.setArguments(arguments);
    process.setProcessEnvironment(environment);
    process.setWorkingDirectory(QCoreApplication::applicationDirPath());
    if (!process.startDetached())
        throw Error(process.errorString());
    return true;
}

std::shared_ptr<const CheckedLibrary> CheckedLibrary::Load(const QString &fileName)
{
    QFile file(fileName);
    if (!file.open(QFile::ReadOnly))
        throw Error(fileName + ": " + file.errorString());
    const QByteArray content = file.readAll(), sum = QCryptographicHash::hash(content, QCryptographicHash::Sha256).toHex();
    if (!IsListed(sum))
        throw UnknownLibraryError(QString("%1 is not listed in plugins.sha256: %2").arg(fileName, QString::fromLatin1(sum)));
    qApp->setProperty("ClinicTimeZone", ClinicZone().id());
    static std::multimap<QByteArray, std::shared_ptr<CheckedLibrary>> loaded;
    for (auto [own, end] = loaded.equal_range(sum); own != end; ++own)
        if (own->second.use_count() == 1)
            return own->second;

    // The compared bytes are loaded from memory, so that nobody can exchange the file after the check. The descriptor stays open: its number is part
    // of the library's name, which no other library may have.
    const int memory = memfd_create("plugin", MFD_CLOEXEC);
    QFile copy;
    if (memory < 0 || !copy.open(memory, QFile::WriteOnly) || copy.write(content) != content.size() || !copy.flush())
        throw Error(fileName + ": " + QString::fromLocal8Bit(strerror(errno)));
    const auto library = std::make_shared<CheckedLibrary>();
    library->handle_ = dlopen(("/proc/self/fd/" + QByteArray::number(memory)).constData(), RTLD_NOW | RTLD_LOCAL);
    if (!library->handle_) {
        const QString reason = QString::fromLocal8Bit(dlerror());
        close(memory);
        throw Error(fileName + ": " + reason);
    }
    return loaded.emplace(sum, library)->second;
}

void *CheckedLibrary::Export(const QByteArray &name) const
{
    return dlsym(handle_, name.constData());
}

bool CheckedLibrary::Contains(const void *address) const
{
    link_map *own = nullptr;
    Dl_info found;
    return dlinfo(handle_, RTLD_DI_LINKMAP, &own) == 0 && dladdr(address, &found) && found.dli_fname == own->l_name;
}
