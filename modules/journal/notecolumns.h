#pragma once
#include "controls/richtext/columns.h"

constexpr int widestSharedCell = 300;           // of a row whose columns other keywords have too

// Each line with its own tags, and so each cell: it can stand elsewhere, and what is crossed out stays so.
QStringList WithOwnTags(const QStringList &lines);

// For lines that were lined up by hand, where a tab led to the next stop behind a place. What was seen below each other becomes one column.
void OneTabAColumn(QStringList &lines, const std::function<int(const QString &cell)> &width, const std::function<int(int line, int place)> &nextStop);
int WrittenWidth(const QString &cell);          // in the editor
// The same for a text from elsewhere, in whose tables a tab may lead to the next column already.
void OneTabAColumnByHand(QStringList &lines, const std::function<int(const QString &cell)> &width, const std::function<int(int line, int place)> &nextStop);
