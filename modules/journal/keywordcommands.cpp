#include "modules/journal/keywordedit.h"

// Commands on whole keywords and moves between them.

bool TZVKeyWordRVEdit::MoveCaret(int position)
{
    const auto before = RichViewEdit->GetCaret();
    Select(position, position);
    return RichViewEdit->GetCaret() != before;
}

void TZVKeyWordRVEdit::InsertText(const QString &text, bool caretAtStart)
{
    RichPieces pieces;
    pieces.Text(text, RichViewEdit->GetCurrentStyle(), 0, true);
    const int start = RichViewEdit->GetCaret().From();
    RichViewEdit->Update([&] {
        RichViewEdit->Insert(pieces.Take());
        if (caretAtStart)
            Select(start, start);
    });
}

void TZVKeyWordRVEdit::InsertLineBreak()
{
    RichPieces pieces;
    pieces.LineBreak(RichViewEdit->GetCurrentStyle());
    RichViewEdit->Insert(pieces.Take());
}

int TZVKeyWordRVEdit::ValueStart(int i) const
{
    const TParagraph &para = Paragraphs(i);
    return para.IsKeyword() ? Item(para.ValueItemNo - 1).position + 1 : Item(para.FirstItemNo).position;
}

bool TZVKeyWordRVEdit::KeepsKeyword(int position) const
{
    const TParaPos at = ParaPos(position);
    const int length = GetParaTextLength(at.Para);
    return (IsOfList(at.Para) && position == ValueStart(at.Para) - 1) || (length > 0 && at.Offset > length && IsOfList(at.Para + 1));
}

// From a keyword of the list to its value.
bool TZVKeyWordRVEdit::LeaveKeyword()
{
    return !GetReadOnly() && !HasSelection() && IsOfList(CurrentParagraph()) && GetCaretPositionKind() == 1 && GotoTextStart();
}

void TZVKeyWordRVEdit::SelectParagraph(int i)
{
    Select(Position(TParaPos{i, 1}), Position(i + 1 < ParagraphCount() ? TParaPos{i + 1, 1} : TParaPos{i, wholePara}));
}

void TZVKeyWordRVEdit::SelectFirstLine(int i)
{
    if (i < 0 || i >= ParagraphCount())
        return;
    const RichItem &last = Item(paragraphs_[i].FirstLineEndItemNo);
    Select(ValueStart(i), last.position + last.Length());
}

void TZVKeyWordRVEdit::SelectKeywordHeading(int i)
{
    if (i >= 0 && i < ParagraphCount())
        Select(Position(TParaPos{i, 1}), ValueStart(i));
}

void TZVKeyWordRVEdit::SetFirstLineText(int i, const QString &text)
{
    if (i < 0 || i >= ParagraphCount())
        return;
    RichPieces pieces;
    pieces.Text(text);
    RichViewEdit->Update([&] {
        SelectFirstLine(i);
        RichViewEdit->Insert(pieces.Take());
    });
}

void TZVKeyWordRVEdit::SetTypedFirstLineText(int i, const QString &text)
{
    if (i >= 0 && i < ParagraphCount() && paragraphs_[i].HasValueType())
        SetFirstLineText(i, text);
}

void TZVKeyWordRVEdit::SetKeywordAndKeywordProp(int i, const QString &keyword, const TKeywordProperties *prop, int level)
{
    if (i < 0 || i >= ParagraphCount())
        return;
    RichPieces pieces;
    const bool isKeyword = !keyword.trimmed().isEmpty() && level > 0;
    for (int tab = 1; isKeyword && tab < level; ++tab)
        pieces.Tab();
    pieces.Text(keyword, 0, prop ? prop->TermID : 0);
    if (isKeyword)
        pieces.Tab();
    RichViewEdit->Update([&] {
        SelectKeywordHeading(i);
        RichViewEdit->Insert(pieces.Take());
        if (prop && isKeyword)          // it is read as if it had stood here before, with these properties
            paragraphs_[i] = {.Keyword = keyword, .Level = level, .KeywordProp = *prop};
    });
}

void TZVKeyWordRVEdit::GetWordAt(int i, int position, QString &word, const QString &delimiters, int &start, int &end) const
{
    word.clear();
    start = end = position;
    if (i < 0 || i >= ParagraphCount())
        return;
    const QString text = RichViewEdit->document()->findBlockByNumber(i).text();
    auto isInWord = [&](int offset) {
        const QChar c = text[offset - 1];
        return c != '\t' && c != ' ' && c != QChar::LineSeparator && !delimiters.contains(c);
    };
    const int length = int(text.size());
    start = std::max(1, std::min(position, length));
    while (start > 1 && isInWord(start - 1))
        --start;
    end = std::clamp(position - 1, 0, length);
    while (end < length && isInWord(end + 1))
        ++end;
    if (end < start)
        start = end;
    word = text.mid(std::max(start - 1, 0), end - start + 1).trimmed();
}

void TZVKeyWordRVEdit::DeleteCurrentParagraph()
{
    RichViewEdit->Update([this] {
        SelectParagraph(CurrentParagraph());
        DeleteSelection();
    });
    GotoTextStart();
}

void TZVKeyWordRVEdit::DeleteAllParagraphs()
{
    RichViewEdit->Update([this] {
        RichViewEdit->selectAll();
        DeleteSelection();
    });
}

void TZVKeyWordRVEdit::DeleteAllEmptyParagraphs()
{
    QList<int> empty;                   // from the last to the first: a keyword whose sub-keywords are all gone goes too
    int kept = 0;                       // the level of the next paragraph that stays
    for (int i = ParagraphCount() - 1; i >= 0; --i) {
        const TParagraph &para = paragraphs_[i];
        const bool hasChildren = para.IsKeyword() && kept > para.Level;
        const bool mayGo = !para.IsKeyword() || para.KeywordProp.TermID > 0;
        if (mayGo && !hasChildren && (GetValidValueText(i) + GetFreeText(i)).trimmed().isEmpty())
            empty << i;
        else
            kept = para.Level;
    }
    const int current = CurrentParagraph();
    RichViewEdit->Update([&] {
        // The caret stays where it is: other cursors do the work.
        QTextCursor at(RichViewEdit->document());
        at.beginEditBlock();
        for (int i : empty) {
            at.setPosition(Position(TParaPos{i, 1}));
            at.setPosition(Position(i + 1 < RichViewEdit->document()->blockCount() ? TParaPos{i + 1, 1} : TParaPos{i, wholePara}), QTextCursor::KeepAnchor);
            at.removeSelectedText();
        }
        at.endEditBlock();
    });
    if (empty.contains(current))
        GotoTextStart();
}

void TZVKeyWordRVEdit::MoveParaTo(int from, int to)
{
    if (from < 0 || from >= ParagraphCount())
        throw EListError(tr("OrigParaNo out of bounds in TZVKeywordRVEdit.MoveParaTo( %1 );").arg(from));
    if (to < 0 || to >= ParagraphCount())
        throw EListError(tr("DestParaNo out of bounds in TZVKeywordRVEdit.MoveParaTo( %1 );").arg(to));
    if (from == to)
        return;
    // The paragraph changes places with those that it passes, in one piece: it is never out of the text.
    const int first = std::min(from, to), last = std::max(from, to);
    auto items = [&](int i, int k) { return RichViewEdit->Items().mid(paragraphs_[i].FirstItemNo, paragraphs_[k].LastItemNo - paragraphs_[i].FirstItemNo + 1); };
    const QList<RichItem> moved = items(from, from);
    const int offset = CurrentParagraph() == from ? GetCaretParaPos().Offset : 1;
    RichViewEdit->Update([&] {
        RichViewEdit->ReplaceParagraphs(first, last - first + 1, from < to ? items(from + 1, to) + moved : moved + items(to, from - 1));
        SetCaretParaPos({to, offset});
    });
}

bool TZVKeyWordRVEdit::GotoValueStart(int i)
{
    return i >= 0 && i < ParagraphCount() && MoveCaret(ValueStart(i));
}

bool TZVKeyWordRVEdit::GotoKeywordStart(int i)
{
    return IsKeywordParagraph(i) && MoveCaret(Item(paragraphs_[i].KeywordItemNo).position);
}

bool TZVKeyWordRVEdit::GotoKeywordEnd(int i)
{
    return IsKeywordParagraph(i) && MoveCaret(ValueStart(i) - 1);
}

bool TZVKeyWordRVEdit::GotoTextEnd()
{
    return SetCaretParaPos({CurrentParagraph(), wholePara});
}

bool TZVKeyWordRVEdit::GotoPrevKeyword()
{
    const int c = CurrentParagraph();
    if (RichViewEdit->GetCaret().anchor > ValueStart(c))
        return GotoValueStart(c);
    return c > 0 ? GotoValueStart(c - 1) : SetCaretParaPos({0, 1});
}

void TZVKeyWordRVEdit::GotoNextKeyword()
{
    const int c = CurrentParagraph();
    if (RichViewEdit->GetCaret().anchor < ValueStart(c))
        GotoValueStart(c);
    else if (c + 1 < ParagraphCount())
        GotoValueStart(c + 1);
    else
        GotoTextEnd();
}

void TZVKeyWordRVEdit::GotoPrevTextPos()
{
    if (CurrentParagraph() == 0 && RichViewEdit->GetCaret().anchor <= ValueStart(0))
        GotoKeywordStart(0);
    else if (!GotoTextStart() && GotoPrevKeyword())
        GotoTextEnd();
}

void TZVKeyWordRVEdit::GotoNextTextPos()
{
    if (CurrentParagraph() == 0 && RichViewEdit->GetCaret().anchor < ValueStart(0))
        GotoTextStart();
    else if (!GotoTextEnd())
        GotoNextKeyword();
}
