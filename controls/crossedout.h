#pragma once

// Says in words that a text was crossed out, where the line through it would be lost.
inline QString CrossedOut(const QString &text)
{
    return QCoreApplication::translate("CrossedOut", "[crossed out: %1]").arg(text);
}
