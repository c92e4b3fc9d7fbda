#include "modules/journal/keywordedit.h"
#include "modules/journal/keywordruler.h"

static constexpr int narrowestLevel = 10, widest = 2000;     // stops beyond the page do no harm and need no change with its width

// Keywords at the left, indented by their level, and values in their column: one paragraph style for each level.
void TZVKeyWordRVEdit::BuildParaStyles()
{
    constexpr int levels = 25;
    sheet_->para.resize(levels);
    for (int level = 0; level < levels; ++level) {
        RichParaStyle &style = sheet_->para[level];
        style.name = QString::number(level);
        style.left = level ? textStart_ : 0;
        style.first = -style.left;
        style.before = style.after = 10;
        style.tabs.clear();
        for (int k = 1; k < level; ++k) {
            const int x = k * levelIndent_ + firstTabOffset_;
            if (x >= textStart_ - levelIndent_ + 5)
                break;
            style.tabs << x;
        }
        for (int x = textStart_; level && x < widest; x += tabWidth_)
            style.tabs << x;
    }
    sheet_->para[0].tabs = PlainTabs(levelIndent_, textStart_, tabWidth_);
}

QList<int> TZVKeyWordRVEdit::PlainTabs(int levelIndent, int textStart, int tabWidth)
{
    QList<int> tabs;
    const bool isFormer = tabWidth == formerTabWidth;
    levelIndent = std::max(levelIndent, narrowestLevel);
    for (int x = levelIndent; isFormer && x < textStart - levelIndent + 5; x += levelIndent)
        tabs << x;
    for (int x = isFormer ? textStart : 3 * tabWidth; x < widest; x += tabWidth)
        tabs << x;
    return tabs;
}

void TZVKeyWordRVEdit::SetLayout(int firstTabOffset, int keywordTextStart, int levelIndent, int tabWidth)
{
    firstTabOffset_ = firstTabOffset;
    textStart_ = keywordTextStart;
    levelIndent_ = std::max(levelIndent, narrowestLevel);
    tabWidth_ = std::max(tabWidth, 20);
    BuildParaStyles();
    RichViewEdit->Format();
    UpdateRuler();
}

void TZVKeyWordRVEdit::SetKeywordTextStartPos(int position)
{
    SetLayout(firstTabOffset_, position, levelIndent_, tabWidth_);
}

void TZVKeyWordRVEdit::SetShowKeywordTextStartPosLine(bool on)
{
    showLine_ = on;
    RichViewEdit->viewport()->update();
}

void TZVKeyWordRVEdit::SetRulerVisible(bool on)
{
    ruler_->setVisible(on);
}

void TZVKeyWordRVEdit::UpdateRuler()
{
    ruler_->SetLeftMarginPos(int(RichViewEdit->document()->documentMargin()));
    ruler_->SetRightMarginPos(width() - int(RichViewEdit->document()->rootFrame()->frameFormat().rightMargin()) - RichViewEdit->verticalScrollBar()->sizeHint().width());
    ruler_->SetKeywordTextStartPos(textStart_ + 2);
    ruler_->SetTabs(sheet_->para.value(RichViewEdit->textCursor().blockFormat().intProperty(RichDocument::StyleNumber)).tabs);
}

void TZVKeyWordRVEdit::resizeEvent(QResizeEvent *e)
{
    QWidget::resizeEvent(e);
    UpdateRuler();
}
