#include "core/base/resources.h"

QString ResourceFile(const QString &name)
{
    QDir folder(QCoreApplication::applicationDirPath());
    do {
        for (const char *place : {"resources/", "share/zrk/"})
            if (const QString file = folder.filePath(place + name); QFileInfo::exists(file))
                return file;
    } while (folder.cdUp());
    return QString();
}
