#pragma once

// The first digits of a price are another price, and "1+0" is not "1+0+1": a number is shown whole, or "…" stands for it.
QString CutText(const QString &text, const QFontMetrics &metrics, int width);

// What the edges of the list and of the pages around it leave of a cell's width.
QRect CellInSight(const QWidget *surface, QRect cell);

// Writes into a cell of a list or grid, also where the edge of the list or of a page around it cuts the cell.
void PaintCellText(QPainter *painter, const QWidget *surface, QRect place, int alignment, QString text);
