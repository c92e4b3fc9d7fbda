#include "modules/journal/keywordedit.h"

// What the editor reads out of its text: paragraphs, keywords and their values, and places in them.

QString KeywordValueTypeToString(int type)
{
    static const char *const names[] = {"kvtNone", "kvtDate", "kvtTime", "kvtText", "kvtMask", "kvtCustom"};
    return QString::fromLatin1(type >= 0 && type < int(std::size(names)) ? names[type] : "unknown");
}

const RichItem &TZVKeyWordRVEdit::Item(int item) const
{
    static const RichItem none;
    return item >= 0 && item < ItemCount() ? RichViewEdit->Items()[item] : none;
}

QString TZVKeyWordRVEdit::ItemsText(int from, int to) const
{
    QString text;
    for (int n = from; n <= std::min(to, ItemCount() - 1); ++n)
        text += IsTabItem(n) ? "\t" : Item(n).text;
    return text;
}

TParagraph TZVKeyWordRVEdit::ParseParagraph(int first) const
{
    const QList<RichItem> &items = RichViewEdit->Items();
    TParagraph para;
    para.FirstItemNo = para.ValueItemNo = first;
    para.LastItemNo = first;
    while (para.LastItemNo + 1 < items.size() && !items[para.LastItemNo + 1].paraStart)
        ++para.LastItemNo;
    if (structured_) {
        // A heading may still be in several pieces, because it was pasted or partly emphasised. Styling it makes them one.
        auto isNext = [&](int n, RichItem::Kind kind) { return n <= para.LastItemNo && items[n].kind == kind && !items[n].lineBreak; };
        int n = first;
        while (isNext(n, RichItem::Tab))
            ++n;
        const int heading = n;
        QString keyword;
        int tag = 0;
        for (; isNext(n, RichItem::Text); ++n) {
            keyword += items[n].text;
            tag = tag ? tag : items[n].tag;
        }
        if (isNext(n, RichItem::Tab) && !keyword.trimmed().isEmpty()) {
            para.Keyword = keyword;
            para.KeywordItemNo = heading;
            para.Level = 1 + heading - first;
            para.ValueItemNo = n + 1;
            para.KeywordProp.TermID = tag;
        }
    }
    int end = para.ValueItemNo;
    while (end <= para.LastItemNo && !items[end].lineBreak)
        ++end;
    para.FirstLineEndItemNo = end - 1;
    return para;
}

bool TZVKeyWordRVEdit::ProcessParagraphsFromText()
{
    QList<TParagraph> now;
    QList<TKeywordParent> parents;
    bool sameLevels = true;
    // A handler that fails must not keep the paragraphs from following the text: they are what is saved.
    std::exception_ptr error;
    for (int item = 0; item < ItemCount(); item = now.last().LastItemNo + 1) {
        TParagraph para = ParseParagraph(item);
        auto ask = [&](auto work) {
            try {
                work();
            } catch (...) {
                para.AskAgain = true;
                error = error ? error : std::current_exception();
            }
        };
        const int k = int(now.size());
        const TParagraph *const before = k < ParagraphCount() ? &paragraphs_[k] : nullptr;
        sameLevels &= before && before->Level == para.Level;
        if (para.IsKeyword()) {
            while (parents.size() < para.Level - 1)
                parents << TKeywordParent{QStringLiteral("Parent is missing!!!"), -1};
            parents.resize(para.Level - 1);
            const auto known = std::ranges::find_if(std::as_const(paragraphs_), [&](const TParagraph &old) {
                return old.KeywordProp.TermID == para.KeywordProp.TermID && old.IsKeyword() && old.Keyword == para.Keyword && !old.AskAgain;
            });
            if (known != paragraphs_.cend())
                para.KeywordProp = known->KeywordProp;
            else if (OnGetKeywordProp)
                ask([&] {
                    TKeywordProperties prop = para.KeywordProp;
                    OnGetKeywordProp(para, parents, prop);
                    para.KeywordProp = prop;
                });
            parents << TKeywordParent{para.Keyword, para.KeywordProp.TermID};
        }
        if (para.HasValueType()) {
            para.FirstLineText = ItemsText(para.ValueItemNo, para.FirstLineEndItemNo);
            // The same text can be a value of one keyword and not of another.
            if (before && before->FirstLineText == para.FirstLineText && before->Keyword == para.Keyword && before->KeywordProp == para.KeywordProp
                && !before->AskAgain)
                para.IsValid = before->IsValid;
            else if (OnIsValidValue)
                ask([&] { OnIsValidValue(para, para.FirstLineText, para.IsValid); });
        }
        now << para;
    }
    sameLevels &= now.size() == paragraphs_.size();
    paragraphs_ = now;
    if (error)
        std::rethrow_exception(error);
    return sameLevels;
}

const TParagraph &TZVKeyWordRVEdit::Paragraphs(int i) const
{
    if (i < 0 || i >= ParagraphCount())
        throw EListError(tr("List index out of bounds (%1)").arg(i));
    return paragraphs_[i];
}

int TZVKeyWordRVEdit::ParagraphOfItem(int item) const
{
    for (int i = 0; i < ParagraphCount(); ++i)
        if (paragraphs_[i].FirstItemNo <= item && item <= paragraphs_[i].LastItemNo)
            return i;
    return -1;
}

QString TZVKeyWordRVEdit::GetFirstLineText(int i) const
{
    return ItemsText(Paragraphs(i).ValueItemNo, Paragraphs(i).FirstLineEndItemNo);
}

QString TZVKeyWordRVEdit::GetFreeText(int i) const
{
    const TParagraph &para = Paragraphs(i);
    const int first = para.IsValid ? para.FirstLineEndItemNo + 1 : para.ValueItemNo;
    QString text;
    for (int n = first; n <= para.LastItemNo; ++n)
        text += (IsLineBreakItem(n) && !(para.IsValid && n == first) ? "\n" : "") + Item(n).text;
    return text;
}

int TZVKeyWordRVEdit::GetParaTextLength(int i) const
{
    return RichViewEdit->document()->findBlockByNumber(i).length() - 1;
}

int TZVKeyWordRVEdit::GetParentParagraph(int i) const
{
    if (i <= 0 || GetLevel(i) <= 1)
        return -1;
    int parent = i - 1;
    while (parent >= 0 && paragraphs_[parent].Level != paragraphs_[i].Level - 1)
        --parent;
    return parent;
}

QList<const TParagraph *> TZVKeyWordRVEdit::GetChildParagraphs(int i) const
{
    QList<const TParagraph *> children;
    for (int k = i + 1; k < ParagraphCount() && paragraphs_[k].Level > GetLevel(i); ++k)
        if (paragraphs_[k].Level == GetLevel(i) + 1)
            children << &paragraphs_[k];
    return children;
}

int TZVKeyWordRVEdit::Position(TItemPos pos) const
{
    const int n = std::clamp(pos.Item, 0, ItemCount() - 1);
    const RichItem &item = Item(n);
    return item.position + std::clamp(pos.Offset - (item.kind == RichItem::Text), 0, item.Length());
}

int TZVKeyWordRVEdit::Position(TParaPos pos) const
{
    const QTextBlock block = RichViewEdit->document()->findBlockByNumber(std::max(0, pos.Para));
    if (!block.isValid())
        return RichViewEdit->document()->characterCount() - 1;
    return block.position() + std::clamp(pos.Offset - 1, 0, block.length() - 1);
}

TItemPos TZVKeyWordRVEdit::ItemPos(int position) const
{
    const int item = RichViewEdit->ItemAt(position);
    return {item, position - Item(item).position + (Item(item).kind == RichItem::Text)};
}

TParaPos TZVKeyWordRVEdit::ParaPos(int position) const
{
    const QTextBlock block = RichViewEdit->document()->findBlock(position);
    return block.isValid() ? TParaPos{block.blockNumber(), position - block.position() + 1} : TParaPos{ParagraphCount(), 1};
}

TParaPos TZVKeyWordRVEdit::ItemPosToParaPos(TItemPos pos) const
{
    return pos.Item < ItemCount() ? ParaPos(Position(pos)) : TParaPos{ParagraphCount(), 1};
}

TItemPos TZVKeyWordRVEdit::ParaPosToItemPos(TParaPos pos) const
{
    return ItemPos(Position(pos));
}

std::pair<TParaPos, TParaPos> TZVKeyWordRVEdit::GetParaSelection() const
{
    const auto caret = RichViewEdit->GetCaret();
    return {ParaPos(caret.anchor), ParaPos(caret.position)};
}

void TZVKeyWordRVEdit::SetParaSelection(TParaPos start, TParaPos end)
{
    Select(Position(start), Position(end));
}

std::pair<TItemPos, TItemPos> TZVKeyWordRVEdit::GetSelectionBounds() const
{
    const auto caret = RichViewEdit->GetCaret();
    return {ItemPos(caret.anchor), ItemPos(caret.position)};
}

void TZVKeyWordRVEdit::SetSelectionBounds(TItemPos start, TItemPos end)
{
    Select(Position(start), Position(end));
}

int TZVKeyWordRVEdit::GetPositionKind(TItemPos pos) const
{
    const int i = ParagraphOfItem(pos.Item);
    if (i < 0)
        return 0;
    const TParagraph &para = paragraphs_[i];
    // Right behind the keyword's tab its value begins, also while it is empty.
    if (para.IsKeyword() && pos.Item < para.ValueItemNo && pos != TItemPos{para.ValueItemNo - 1, 1})
        return 1;
    if (pos.Item > para.FirstLineEndItemNo)
        return para.IsKeyword() ? 4 : 6;
    return para.IsValid ? 2 : para.KeywordProp.ValueType != kvtNone ? 3 : para.IsKeyword() ? 4 : 5;
}
