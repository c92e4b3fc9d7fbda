#pragma once

// The row that a typed word means, looked for from this one on, or -1. What is called so goes before what only begins so, and "k" before "K": the order
// of the list would give who types "Havrix" the "Havrix Junior". Which letters are one word each list knows itself.
int FindTyped(const QString &word, int from, int count, const auto &text)
{
    const QString whole = word.trimmed();
    int found = -1, best = 0;
    for (int i = 0; i < count; ++i) {
        const int row = (std::max(from, 0) + i) % count;
        const QString name = text(row);
        const int likeness = name == whole ? 3 : !name.compare(whole, Qt::CaseInsensitive) ? 2 : name.startsWith(word, Qt::CaseInsensitive);
        if (likeness > best) {
            best = likeness;
            found = row;
        }
    }
    return found;
}
