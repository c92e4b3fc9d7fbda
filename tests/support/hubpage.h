#pragma once
#include "core/base/resources.h"

// What those read who write programs that work with ours. Its examples are run, so that they go on working.
inline QString HubPage()
{
    QFile file(ResourceFile("../intsrv/README.md"));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

// Its blocks of code that begin so, each in one line.
inline QStringList HubExamples(const QString &begin)
{
    QStringList found;
    for (const QString &block : HubPage().split("\n\n"))
        if (block.startsWith("    " + begin))
            found << QString(block).replace("\n    ", "").trimmed();
    return found;
}
