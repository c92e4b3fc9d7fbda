#pragma once

// What a line through a text says, where only its words go on.
inline QString CrossedOut(const QString &text)
{
    return QCoreApplication::translate("CrossedOut", "[crossed out: %1]").arg(text);
}
