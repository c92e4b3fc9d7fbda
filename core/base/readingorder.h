#pragma once

// A name in a line that goes on behind it: an Arabic or Hebrew one would turn round the number that follows.
inline QString WithinLine(const QString &name)
{
    return name.isRightToLeft() ? "\u200E" + name + "\u200E" : name;
}
