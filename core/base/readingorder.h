#pragma once

// A name in a line that goes on behind it: an Arabic or Hebrew one would turn round the number that follows.
inline QString WithinLine(const QString &name)
{
    const auto isFromRight = [](QChar c) { return c.direction() == QChar::DirR || c.direction() == QChar::DirAL; };      // the first name alone can be
    return std::ranges::any_of(name, isFromRight) ? "\u200E" + name + "\u200E" : name;
}

// Several lines that are shown in one cell. Each has a direction of its own: behind an Arabic one "5 mg x 2" would be read as "mg x 2 5".
inline QString ReadByLine(const QString &text)
{
    const QStringList lines = text.contains('\n') ? text.split('\n') : QStringList();
    return std::ranges::any_of(lines, &QString::isRightToLeft) ? "\u2068" + lines.join("\u2069\n\u2068") + "\u2069" : text;
}
