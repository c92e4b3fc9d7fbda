#pragma once

enum TColorSchema { csWindow, csZRK, csXPTheme, csCustom, csZRK_Flat };

// The colours of the whole program by what they mean. The style paints with them; TZVFramesetColor hands them to lists and tabs.
struct ColourScheme {
    struct Workspace { QColor tab, title; };

    QColor window, base;            // bars, dialogs, read-only fields; lists, fields and pages
    QColor stripe, grid, heading;   // alternate rows, lines between columns, group rows and heads
    QColor tabGround;               // behind the tabs at the left edge
    QColor hairline, edge;          // between areas; of fields and buttons
    QColor text, quiet;             // quiet: labels of shown values, disabled, rows of other casebooks
    QColor accent;                  // focus, default button, links, ticks
    QColor selection, idleSelection;
    QColor warning, warningFill;
    QColor due, dueFill, dueLine;   // not finished: unsigned, unsaved, another date than today
    QColor preview;                 // preview strips and hints
    Workspace workspaces[3];        // My work, casebook, patient administration
    bool flat = false;              // no gradients
    bool stripes = true;            // alternate rows have a colour of their own
};

// csWindow and csXPTheme take their greys from the desktop's palette.
ColourScheme MakeScheme(TColorSchema schema, const QPalette &desktop);
