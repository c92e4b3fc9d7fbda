#pragma once
#include "core/session/scheme.h"

// What the style and the controls that paint themselves have in common.
enum class Way { Up, Right, Down, Left };

// Colours that are not valid leave out the fill or the edge. The edge lies inside the rectangle.
void PaintBox(QPainter *painter, const QRectF &rect, const QColor &fill, const QColor &edge, double radius = 3, double width = 1);
void PaintChevron(QPainter *painter, const QRect &rect, Way way, const QColor &color);
void PaintTick(QPainter *painter, const QRect &rect, Qt::CheckState state, bool enabled);

// Which workspace a container and all inside it belong to: 1 My work, 2 casebook, 3 patient administration; 0 elsewhere.
void SetWorkspace(QWidget *container, int workspace);
int GetWorkspace(const QWidget *widget);
QColor TitleColor(const QWidget *widget);               // the accent colour outside of workspaces

// The ground behind navigator and tabs: from the workspace's colour at the top to the window colour. Any part paints its piece of the
// whole, so that parts beside each other show one ground.
void PaintGround(QPainter *painter, const QWidget *part, const QRect &rect);

// A text from a record as a hint: a tool tip would take "<" for markup.
QString HintText(const QString &text);
