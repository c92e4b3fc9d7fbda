#include "core/base/savefile.h"
#include "core/base/error.h"

void SaveFile(const QString &fileName, const QByteArray &bytes)
{
    QSaveFile file(fileName);
    // On a full disk only flush() tells that the end was not written: commit() would put an empty file there.
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush() || !file.commit())
        throw Error(fileName + ": " + file.errorString());
}
