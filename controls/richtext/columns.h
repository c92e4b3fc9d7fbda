#pragma once

// Tables in texts are lines with tabs. One tab leads to the next column, and a column is as wide as its widest cell: so a result stands
// below its day wherever the text is written or read, whatever the letters and the length of a label.

using CellWidth = std::function<int(const QString &cell)>;      // in pixels
int WidthOf(const QString &cell);               // of tagged text in bold letters, the widest in which notes and fields are written

// Where the columns end that have one behind them.
QList<int> ColumnsOf(const QStringList &lines, const CellWidth &width = WidthOf);
int TableWidth(const QStringList &lines, const CellWidth &width = WidthOf);
// A tab in running text makes no row of a table: its columns would be as wide as a sentence.
constexpr int widestCell = 500;
bool IsRow(const QString &line, int widestCell = ::widestCell, const CellWidth &width = WidthOf);

// Whether results stand below the last cell of a line of days. A line without results below can also be a name with its value, as it stands
// below a keyword in older copies of notes.
bool HasResultsBelow(const QStringList &lines, qsizetype days);

// Rows that wrap would leave their days. What is wider than the room goes on below, with the labels again: doses are read in their order. These rows
// leave the first column free, so that what follows the table, a result of its first day as well, does not stand below the last days. Where there is
// room for one column only (0), it is not left free.
struct RowPart {
    qsizetype row, first, count;        // its cells from that one on
    bool isIndented;
};
QList<RowPart> FoldedRows(const QStringList &labels, const QList<qsizetype> &cells, qsizetype room);      // cells: behind each label, 0 for what stays whole, -1 for a heading
constexpr int casebookRoom = 370;               // in the casebook that is read, also on paper, and for readers who have chosen larger letters
QStringList FoldedTable(const QStringList &lines, int room, const CellWidth &width = WidthOf);
// What the rows of a text need between two places, where it can be scrolled.
int RoomForRows(QTextCursor from, int to = std::numeric_limits<int>::max());
// For what has no tab stops: blanks lead to the columns.
QString BlanksForTabs(const QString &text, const QFont &font);
// In a field, which shows what is typed, the rows can be scrolled while sentences wrap. To be called whenever its text, letters or width change.
void LineUpField(QPlainTextEdit &memo);
