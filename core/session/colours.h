#pragma once
#include "core/session/scheme.h"

// The colours of a session by the names that lists, tabs and panels ask for. All of them come from the one scheme.
class TZVWorkspaceColor {
public:
    TZVWorkspaceColor(const ColourScheme &scheme, int workspace) : scheme_(scheme), own_(scheme.workspaces[workspace]) {}

    QColor GetTabColor() const { return own_.tab; }
    QColor GetTabFontColor() const { return own_.title; }
    QColor GetTabFontColorHover() const { return scheme_.text; }
    QColor GetSlideEnterColor() const { return own_.tab.darker(106); }
    QColor GetTitleTextColor() const { return own_.title; }

private:
    const ColourScheme &scheme_;
    const ColourScheme::Workspace &own_;
};

class TZVDivWorkSpaceColor {
public:
    explicit TZVDivWorkSpaceColor(ColourScheme &scheme) : scheme_(scheme) {}

    QColor GetGridLineColor() const { return scheme_.grid; }
    QColor GetHighLightTextColor() const;               // warnings and values out of range; readable on every list
    QColor GetTabulatorColor() const { return scheme_.stripe; }
    QColor GetBandColor(int row) const;                 // of a group row
    QColor GetButtonFaceColor() const { return scheme_.heading; }
    QColor GetButtonTextColor() const { return scheme_.text; }
    QColor GetInfoColor() const { return scheme_.preview; }
    QColor GetInfoTextColor() const { return scheme_.text; }
    QColor GetTabBGColor() const { return scheme_.tabGround; }

    void SetUseTabulatorColor(bool on) { scheme_.stripes = on; }     // colours alternate rows

private:
    ColourScheme &scheme_;
};

class TZVFramesetColor {
public:
    TZVFramesetColor();
    TZVFramesetColor(const TZVFramesetColor &) = delete;
    TZVFramesetColor &operator=(const TZVFramesetColor &) = delete;

    // The palette that the user's desktop had before the program set its own; the start of the program fills it in.
    static inline QPalette desktop;

    void SetColorSchema(TColorSchema schema);
    TColorSchema GetColorSchema() const { return schema_; }
    bool LoadColorFile();                               // the user's own colours, where he has such a file

    const ColourScheme &Scheme() const { return scheme_; }         // SetLook shows it after a change
    const TZVWorkspaceColor &Workspace(int kind) const;     // 1 My work, 2 casebook, 3 patient administration
    TZVDivWorkSpaceColor &Div() { return div_; }

private:
    TColorSchema schema_ = csZRK;
    ColourScheme scheme_;                               // stays in its place: the sets below refer to it
    const TZVWorkspaceColor workspaces_[3];
    TZVDivWorkSpaceColor div_;
};

// Moves the colour away from the other one until their brightness differs by the step (0 to 255). Unchanged: it did so already.
QColor ContrastColor(const QColor &colour, const QColor &reference, int step);
QColor GrayColor(const QColor &colour);

// From a number with red in the low byte, as settings and records keep colours; 0xFF in the high byte names a system colour.
QColor IntToColor(int number);
