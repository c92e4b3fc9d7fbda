#include "controls/richtext/richstyle.h"
#include "controls/richtext/richdocument.h"
#include "core/session/colours.h"

bool RichTextStyle::LooksLike(const RichTextStyle &o) const
{
    return font == o.font && size == o.size && bold == o.bold && italic == o.italic && underline == o.underline
        && strikeOut == o.strikeOut && shift == o.shift && color == o.color && background == o.background && hover == o.hover && jump == o.jump;
}

bool RichParaStyle::LooksLike(const RichParaStyle &o) const
{
    return left == o.left && right == o.right && first == o.first && before == o.before && after == o.after && alignment == o.alignment
        && tabs == o.tabs && background == o.background && border == o.border && borderWidth == o.borderWidth && borderSides == o.borderSides;
}

namespace {
template<class Style> int Find(const QList<Style> &styles, QStringView name)
{
    const auto found = std::ranges::find_if(styles, [&](const Style &style) { return style.name == name; });
    return found == styles.end() ? -1 : int(found - styles.begin());
}

template<class Style> int Like(QList<Style> &styles, const Style &style, int from)
{
    for (int i = std::max(from, 0); i < styles.size(); ++i)
        if (styles[i].LooksLike(style))
            return i;
    styles << style;
    return int(styles.size()) - 1;
}
}

int RichStyleSheet::FindText(QStringView name) const { return Find(text, name); }
int RichStyleSheet::TextLike(const RichTextStyle &style, int from) { return Like(text, style, from); }
int RichStyleSheet::ParaLike(const RichParaStyle &style, int from) { return Like(para, style, from); }

QFont RichStyleSheet::Font(int style) const
{
    QFont font = QApplication::font();
    if (style < 0 || style >= text.size())
        return font;
    const RichTextStyle &s = text[style];
    if (!s.font.isEmpty())
        font.setFamilies({s.font});
    font.setPointSizeF(s.size);
    font.setBold(s.bold);
    font.setItalic(s.italic);
    font.setUnderline(s.underline);
    font.setStrikeOut(s.strikeOut);
    return font;
}

QTextCharFormat RichStyleSheet::CharFormat(int style) const
{
    QTextCharFormat format;
    format.setFont(Font(style));
    format.setProperty(RichDocument::StyleNumber, style);
    if (style < 0 || style >= text.size())
        return format;
    const RichTextStyle &s = text[style];
    if (s.color.isValid())
        format.setForeground(s.color);
    if (s.background.isValid())
        format.setBackground(s.background);
    if (s.shift)
        format.setVerticalAlignment(s.shift > 0 ? QTextCharFormat::AlignSuperScript : QTextCharFormat::AlignSubScript);
    return format;
}

// Texts are kept for readers who have chosen other letters: what is lined up by stops stays so.
static double WidthOfLetters(const RichStyleSheet &sheet)
{
    static const QString letters("0123456789-/.,abcdefghijklmnopqrstuvwxyz");
    QFont usual = QApplication::font();
    usual.setPointSizeF(RichTextStyle().size);
    usual.setBold(true);
    double widest = 1;
    if (&sheet == &TdmRichViewStyle::RVStyle())
        for (const int style : {rtText, rtEmphasized, rtStrikeOut})
            widest = std::max(widest, QFontMetricsF(sheet.Font(style)).horizontalAdvance(letters) / QFontMetricsF(usual).horizontalAdvance(letters));
    return widest;
}

QTextBlockFormat RichStyleSheet::BlockFormat(int style) const
{
    QTextBlockFormat format;
    format.setProperty(RichDocument::StyleNumber, style);
    if (style < 0 || style >= para.size())
        return format;
    const RichParaStyle &s = para[style];
    format.setLeftMargin(s.left);
    format.setRightMargin(s.right);
    format.setTextIndent(s.first);
    format.setTopMargin(std::max(s.before, 0));
    format.setBottomMargin(std::max(s.after, 0));
    format.setAlignment(s.alignment);
    const double scale = s.tabs.isEmpty() ? 1 : WidthOfLetters(*this);
    QList<QTextOption::Tab> tabs;
    for (int tab : s.tabs)
        tabs << QTextOption::Tab(tab * scale, QTextOption::LeftTab);
    if (!tabs.isEmpty()) {
        format.setTabPositions(tabs);
        format.setLayoutDirection(Qt::LeftToRight);     // a row that begins with an Arabic or Hebrew word has its days where the others have them
    }
    if (s.background.isValid())
        format.setBackground(s.background);
    return format;
}

RichStyleSheet &TdmRichViewStyle::RVStyle()
{
    static RichStyleSheet *sheet = [] {
        auto *s = new RichStyleSheet(qApp);
        const QColor quiet("#5A6872"), accent("#0F5FA6"), warning("#A3211A"), yellow("#FFFF00");
        auto style = [&](const char *name, double size = 10, bool bold = false, QColor color = {}) -> RichTextStyle & {
            RichTextStyle text;
            text.name = QString::fromLatin1(name);
            text.size = size;
            text.bold = bold;
            text.color = color;
            s->text << text;
            return s->text.last();
        };
        style("CBM_Titel", 12, true);
        style("KeyWord_Level1", 11, true);
        style("KeyWord_Level2", 10, true);
        style("KeyWord_Level3", 10, true, quiet);
        style("KeyWord_Level4", 10, true, quiet);
        style("KeyWord_Value");
        style("KeyWord_Text");
        style("KeyWord_EmhasizedText", 10, true).background = yellow;
        RichTextStyle &link = style("KeyWord_HyperLinkText", 10, false, accent);
        link.underline = link.jump = true;
        link.hover = accent.darker(130);
        style("KeyWord_BsuBscripts").shift = -1;
        style("KeyWord_PsuPerscript").shift = 1;
        style("KeyWord_StrikeOut", 10, false, warning).strikeOut = true;
        style("Titel10Bold", 10, true);
        style("Interaction_C", 10, true, QColor("#744700")).background = QColor("#FFEBBF");
        style("Interaction_D", 10, true, warning).background = QColor("#FBE4E1");
        style("ZRKHighLight", 10, false, warning);
        style("MonoSpace").font = "DejaVu Sans Mono";
        style("Economy Italic").italic = true;

        for (const char *name : {"Default", "MemoTitle", "KeyWordName", "KeyWordValue", "KeyWordInfo", "JournalText", "KeyWordValue_Journal",
                                 "KeyWordInfo_Journal", "JournalSubKeyword", "MemoTitle_Journal", "KeyWordName_Journal", "Free11", "Free12",
                                 "DrugText", "KeyWordInfoStandAlone", "Sequence", "EconomyRightAlign"}) {
            RichParaStyle para;
            para.name = QString::fromLatin1(name);
            s->para << para;
        }
        s->para[rpMemoTitle].after = 6;
        s->para[rpKeywordName].before = 6;
        s->para[rpKeywordName].after = -1;
        s->para[rpKeywordValue].left = s->para[rpKeywordInfo].left = 260;
        s->para[rpStandAlone].left = 2;
        for (const int text : {rpKeywordInfo, rpInfoJournal, rpStandAlone})
            for (int i = 1; i < 100; ++i)
                s->para[text].tabs << 25 * i;
        s->para[rpSubKeyword].left = 10;
        s->para[rpInfoJournal].right = 1;           // by which it is told apart from other texts with the same tabs
        s->para[rpRightAlign].alignment = Qt::AlignRight;
        return s;
    }();
    return *sheet;
}

void TdmRichViewStyle::ApplyFramesetColors(ColourScheme scheme)
{
    RVStyle().text[rtHighLight].color = TZVDivWorkSpaceColor(scheme).GetHighLightTextColor();
    RVStyle().text[rtLink].color = scheme.accent;
    RVStyle().text[rtLink].hover = scheme.accent.darker(130);
}
