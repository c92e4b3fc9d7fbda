#pragma once

// The full name of a file or folder under resources/, such as "sample" or "icons/new.svg": beside the sources while we build, in
// share/zrk where the program is installed. Empty when there is none.
QString ResourceFile(const QString &name);
