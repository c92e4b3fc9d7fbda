#include "core/base/savefile.h"
#include "core/base/error.h"
#include <unistd.h>

void SaveFile(const QString &fileName, const QByteArray &bytes)
{
    QSaveFile file(fileName);
    const bool isWritten = file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size();
    if (const QString reason = isWritten ? PutInPlace(file) : file.errorString(); !reason.isEmpty())
        throw Error(fileName + ": " + reason);
}

QString PutInPlace(QSaveFile &file)
{
    // On a full disk commit() would put an empty file there. A local disk tells it when it is written to, a share when all has to be on it.
    if (!file.flush())
        return file.errorString();
    if (fdatasync(file.handle()))
        return qt_error_string();
    return file.commit() ? QString() : file.errorString();
}
