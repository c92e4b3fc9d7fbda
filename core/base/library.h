#pragma once

enum LibraryResult { LibraryRead, LibraryHasNoEntry, LibraryMissing };

// An entry of the resource library Zrkresource: schema, style sheet, code list or picture. The folder ends with a separator;
// an empty one stands for the program's own.
LibraryResult ReadLibraryEntry(const QString &folder, const QString &name, QByteArray &bytes);
