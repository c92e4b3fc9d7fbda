#pragma once

// Is one text the beginning of the other? So an ATC group stands for its codes: J07 warns of J07BB02. Never for a blank text.
inline bool TextsStartAlike(const QString &a, const QString &b)
{
    const qsizetype length = std::min(a.trimmed().size(), b.trimmed().size());
    return length > 0 && QStringView(a).first(length) == QStringView(b).first(length);
}
