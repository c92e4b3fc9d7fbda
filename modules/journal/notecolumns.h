#pragma once
#include "controls/richtext/columns.h"

constexpr int widestSharedCell = 300;           // of a row whose columns other keywords have too

// Each line with its own tags, and so each cell: it can stand elsewhere, and what is crossed out stays so.
QStringList WithOwnTags(const QStringList &lines);

// A text from elsewhere, whose tables may be lined up by hand with tabs that led to the next stop behind a place: what was seen below each other
// becomes one column.
void OneTabAColumnByHand(QStringList &lines, const std::function<int(const QString &cell)> &width, const std::function<int(int line, int place)> &nextStop);
