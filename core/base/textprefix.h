#pragma once

// Is one text the beginning of the other? So an ATC group stands for its codes: J07 warns of J07BB02. Never for a blank text.
inline bool TextsStartAlike(const QString &a, const QString &b)
{
    const QStringView x = QStringView(a).trimmed(), y = QStringView(b).trimmed();
    return !x.isEmpty() && !y.isEmpty() && (x.startsWith(y, Qt::CaseInsensitive) || y.startsWith(x, Qt::CaseInsensitive));
}
