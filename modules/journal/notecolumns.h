#pragma once

// Tables in notes are lines with tabs. One tab leads to the next column, and a column is as wide as its widest cell: so a result stands
// below its day wherever the note is written or read, whatever the letters and the length of a label. All texts are tagged.

int WidthOf(const QString &cell);               // in bold letters
// Where the columns end that have one behind them.
QList<int> ColumnsOf(const QStringList &lines);
int TableWidth(const QStringList &lines);
// A tab in running text makes no row of a table: its columns would be as wide as a sentence.
bool IsRow(const QString &line, int widestCell = 500);
constexpr int widestSharedCell = 300;           // where other keywords have the same columns

// Each line with its own tags, and so each cell: it can stand elsewhere, and what is crossed out stays so.
QStringList WithOwnTags(const QStringList &lines);
// Rows that wrap would leave their days. What is wider than the room goes on below, with the labels again.
QStringList FoldedTable(const QStringList &lines, int room);

// For lines that were lined up by hand, where a tab led to the next stop behind a place. What was seen below each other becomes one column.
void OneTabAColumn(QStringList &lines, const std::function<int(const QString &cell)> &width, const std::function<int(int line, int place)> &nextStop);
int WrittenWidth(const QString &cell);          // in the editor
// The same for a text from elsewhere, in whose tables a tab may lead to the next column already.
void OneTabAColumnByHand(QStringList &lines, const std::function<int(const QString &cell)> &width, const std::function<int(int line, int place)> &nextStop);
