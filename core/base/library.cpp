#include "core/base/library.h"

LibraryResult ReadLibraryEntry(const QString &folder, const QString &name, QByteArray &bytes)
{
    const QString file = (folder.isEmpty() ? QCoreApplication::applicationDirPath() + '/' : folder) + "Zrkresource.rcc", root = "/Zrkresource";
    if (!QResource::registerResource(file, root))
        return LibraryMissing;
    const bool found = [&] {
        const QResource entry(root + '/' + name);
        bytes = entry.uncompressedData();
        bytes.detach();         // copied, since the memory of the library is gone when it is closed
        return entry.isValid();
    }();
    QResource::unregisterResource(file, root);
    return found ? LibraryRead : LibraryHasNoEntry;
}
