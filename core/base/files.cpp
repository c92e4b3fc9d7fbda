#include "core/base/files.h"
#include <unistd.h>

namespace {
const QString product = "/Zarvik/ZRK/";

// Made for each run of the program with a name that nobody can guess, readable by the user alone.
struct TempFolder {
    QTemporaryDir folder{QDir::tempPath() + "/zrk-XXXXXX"};
    TempFolder() { folder.setAutoRemove(false); }
    ~TempFolder() { QDir().rmdir(folder.path()); }      // fails, and so keeps the folder, when files are left for other programs
};

QString TempPath()
{
    static QMutex alone;
    static std::unique_ptr<TempFolder> temp;
    const QMutexLocker lock(&alone);
    // The folder may have been cleaned away, since the program runs for weeks, and another user may have made one with that name.
    if (!temp || QFileInfo(temp->folder.path()).ownerId() != geteuid())
        temp = std::make_unique<TempFolder>();
    if (!temp->folder.isValid())
        throw EZVTempFileError(temp->folder.errorString());
    return temp->folder.path();
}

void CheckWritten(bool done, const QFileDevice &file)
{
    if (!done)
        throw EZVTempFileError(file.fileName() + ": " + file.errorString());
}

void Copy(QIODevice &from, QIODevice &to)
{
    for (;;) {
        const QByteArray block = from.read(1 << 20);
        if (block.isEmpty())
            return;
        if (to.write(block) != block.size())
            throw EZVTempFileError(to.errorString());
    }
}
}

QString GetUserDataFolder()
{
    return GetSpecialFolder(QStandardPaths::GenericDataLocation) + product;
}

QString GetCommonDataFolder()
{
    // The folder for all users, if an administrator has made one; otherwise that of the user.
    const QStringList places = QStandardPaths::standardLocations(QStandardPaths::GenericDataLocation);
    for (const QString &place : places.mid(1))
        if (const QFileInfo folder(place + product); folder.isDir() && folder.isWritable())
            return place + product;
    return GetSpecialFolder(QStandardPaths::GenericDataLocation) + "/Zarvik/Common/";
}

QString GetSpecialFolder(QStandardPaths::StandardLocation folder)
{
    const QString path = QStandardPaths::writableLocation(folder);
    if (path.isEmpty())
        throw Error(QCoreApplication::translate("Files", "The system does not tell where this folder is: %1")
                        .arg(QStandardPaths::displayName(folder)));
    return path;
}

qint64 GetFileSizeOf(const QString &fileName)
{
    const QFileInfo file(fileName);
    return file.exists() ? file.size() : -1;
}

QString FindFile(const QString &folder, const QString &name)
{
    const QDir dir(folder);
    if (!dir.exists(name))
        for (const QString &there : dir.entryList(QDir::Files | QDir::Hidden))
            if (there.compare(name, Qt::CaseInsensitive) == 0)
                return dir.filePath(there);
    return dir.filePath(name);
}

TZVTempFile::TZVTempFile(const QString &extension) : TZVTempFile(TempPath(), true, extension) {}

TZVTempFile::TZVTempFile(const QString &folder, bool deleteOnFree, const QString &extension) : deleteOnFree_(deleteOnFree)
{
    static std::atomic<unsigned> counter = 0;
    const QString path = folder.endsWith('/') ? folder : folder + '/';
    for (;;) {
        fileName_ = path + QString::asprintf("%08X.", counter++) + extension;
        QFile file(fileName_);
        if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly, QFileDevice::ReadOwner | QFileDevice::WriteOwner))
            return;
        if (!QFileInfo::exists(fileName_) && !QFileInfo(fileName_).isSymLink())
            throw EZVTempFileError(QCoreApplication::translate("Files", "Cannot create file %s").replace("%s", fileName_));
    }
}

TZVTempFile::~TZVTempFile()
{
    if (deleteOnFree_)
        QFile::remove(fileName_);
}

void TZVTempFile::LoadFromStream(QIODevice &stream)
{
    QFile file(fileName_);
    CheckWritten(file.open(QIODevice::WriteOnly | QIODevice::Truncate), file);
    Copy(stream, file);
    CheckWritten(file.flush(), file);
}

void TZVTempFile::SaveToStream(QIODevice &stream) const
{
    QFile file(fileName_);
    CheckWritten(file.open(QIODevice::ReadOnly), file);
    Copy(file, stream);
}

void TZVTempFile::DeleteFile()
{
    if (QFileInfo::exists(fileName_) && !QFile::remove(fileName_))
        throw EZVTempFileError(QCoreApplication::translate("Files", "Cannot delete file %s").replace("%s", fileName_));
}

QString NewRecordFileName(const QString &extension)
{
    TZVTempFile file(extension);
    file.SetDeleteOnFree(false);
    return file.GetFileName();
}

bool IsOwnTempFile(const QString &fileName, const QString &extension)
{
    const QFileInfo file(fileName);
    return file.isFile() && !file.isSymLink() && file.suffix() == extension && file.canonicalPath() == QFileInfo(TempPath()).canonicalFilePath();
}
