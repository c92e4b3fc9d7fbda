#pragma once
#include "core/base/ansi.h"

// For files that leave the program in the workstation's code page: "?" stands for what that does not have.
inline QByteArray ToAnsiOrMark(QString text)
{
    QByteArray all(256, '\0');
    std::iota(all.begin(), all.end(), 0);
    const QString known = FromAnsi(all);
    for (QChar &c : text)
        if (c.unicode() > 127 && !known.contains(c))
            c = c == u'\u2212' ? '-' : '?';     // the minus of some regional formats
    return ToAnsi(text);
}
