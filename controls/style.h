#pragma once
#include "core/session/scheme.h"

// Our own icons (resources/icons/NAME.svg), crisp at any size. A badge lies over it: "newoverlay" on actions that make something
// new, "dot" on what is not finished.
QIcon Icon(const QString &name, const QString &badge = {});

// Forms set no font: they take one of these.
enum class TextStyle { Normal, Small, Bold, CasebookName, Title, Alarm };       // Small: mini grids, status bar, captions over values
QFont TextFont(TextStyle style);

// What a row or a cell of a list changes of its text's look.
struct ListFont {
    QColor color;               // none: that of the list
    bool bold = false, italic = false, strikeOut = false;
};
QFont Apply(const ListFont &font, QFont usual);

// The look of the whole program; call it before the first window, and again to switch the colours.
void SetLook(const ColourScheme &scheme);
const ColourScheme &Look();
