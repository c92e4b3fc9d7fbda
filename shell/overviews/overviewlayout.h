#pragma once
#include "core/base/moduleid.h"

// One panel of an overview: which small view of a module it shows, and where.
struct OverviewPanel {
    int number = 0;                     // from 1, as sorted; 0 when it was drawn after that
    QRect place;
    double spaceL = 0, spaceT = 0;      // gaps to the neighbours at the left and above,
    int panelL = 0, panelT = 0;         // whose numbers these are; 0: none
    QString parameters;                 // of the small view
    TModuleID module = miNone;
    bool operator==(const OverviewPanel &) const = default;
};

// The drawing of an overview. As a text it lies in the settings and in ".ovd" files.
struct OverviewLayout {
    QMargins margins;
    QSize size;                         // of the area on which it was drawn
    bool borders = false, autoSize = false, icons = false;
    QList<OverviewPanel> panels;

    static OverviewLayout FromText(const QString &text);        // throws ConvertError
    QString GetText() const;

    // Where the panels stand on an area of another size, each beside its neighbours.
    QList<QRect> ScaledTo(QSize area) const;
    // Numbers the panels by columns, puts them into that order and finds neighbours and margins.
    void Sort();
};

// What a panel needs to show all that it has; below 0: as much as it was drawn.
struct PanelNeed {
    int height = -1;
    bool warns = false;
};

// Panels below each other share the height of their column: those that warn get what they need before others do.
void ShareColumns(QList<QRect> &places, const QList<PanelNeed> &needs);

// Parameters can hold the signs that divide a layout text.
QString EscapeParams(const QString &text);
QString UnescapeParams(const QString &text);
