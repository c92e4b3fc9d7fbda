#pragma once
#include "core/session/scheme.h"

// Styles of rich text, addressed by their place or name. Places never change: new styles are only appended, because stored texts
// and callers name them by number.
struct RichTextStyle {
    QString name;
    QString font;                       // empty: the program's font
    double size = 10;                   // in points
    bool bold = false, italic = false, underline = false, strikeOut = false;
    int shift = 0;                      // 1 superscript, -1 subscript
    QColor color, background, hover;    // invalid: those of the palette
    bool jump = false;                  // text that can be clicked

    bool LooksLike(const RichTextStyle &other) const;       // equal in everything but the name
};

struct RichParaStyle {
    enum Side { Left = 1, Top = 2, Right = 4, Bottom = 8 };

    QString name;
    int left = 0, right = 0, first = 0;
    // A negative space after puts the next paragraph beside this one: the heading of a keyword and its value share a line.
    int before = 0, after = 0;
    Qt::Alignment alignment = Qt::AlignLeft;
    QList<int> tabs;
    QColor background, border;          // the border shows when its colour is valid
    int borderWidth = 1;
    int borderSides = Left | Top | Right | Bottom;

    bool LooksLike(const RichParaStyle &other) const;
};

class RichStyleSheet : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    // A style changed here shows in an open view after it is formatted again.
    QList<RichTextStyle> text;
    QList<RichParaStyle> para;

    int FindText(QStringView name) const;                   // exact name, -1 when absent
    int TextLike(const RichTextStyle &style, int from = 0); // an equal style from that place on; appended when there is none
    int ParaLike(const RichParaStyle &style, int from = 0);

    QFont Font(int style) const;
    QTextCharFormat CharFormat(int style) const;
    QTextBlockFormat BlockFormat(int style) const;
};

// The one sheet that all rich-text views of the program share.
class TdmRichViewStyle {
public:
    static RichStyleSheet &RVStyle();
    // With each change of the program's look. Open views show it once they are formatted again.
    static void ApplyFramesetColors(ColourScheme scheme);
};

enum RichTextNumber {
    rtTitle = 0, rtLevel1 = 1, rtLevel2 = 2, rtLevel3 = 3, rtLevel4 = 4, rtValue = 5, rtText = 6, rtEmphasized = 7, rtLink = 8,
    rtSubscript = 9, rtSuperscript = 10, rtStrikeOut = 11, rtTitle10Bold = 12, rtClassC = 13, rtClassD = 14, rtHighLight = 15,
    rtMonoSpace = 16, rtEconomyItalic = 17
};
enum RichParaNumber {
    rpDefault = 0, rpMemoTitle = 1, rpKeywordName = 2, rpKeywordValue = 3, rpKeywordInfo = 4, rpText = 5, rpValueJournal = 6,
    rpInfoJournal = 7, rpSubKeyword = 8, rpTitleJournal = 9, rpNameJournal = 10, rpDrug = 13, rpStandAlone = 14, rpSequence = 15,
    rpRightAlign = 16
};
