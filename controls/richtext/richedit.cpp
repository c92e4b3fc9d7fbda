#include "controls/richtext/richedit.h"
#include "controls/style.h"
#include "core/base/guarded.h"

void RichPieces::Text(const QString &text, int style, int tag, bool paragraphs)
{
    qsizetype from = 0;
    for (qsizetype at = 0; at <= text.size(); ++at) {
        const QChar c = at < text.size() ? text[at] : QChar('\n');
        const bool ends = c == '\n' || c == '\r' || c == QChar::LineSeparator || c == QChar::ParagraphSeparator;
        if (!ends && c != '\t' && c != QChar::ObjectReplacementCharacter && !c.isNull())
            continue;
        if (at > from)
            Add(RichItem::Text, text.mid(from, at - from), style, tag);
        from = at + 1;
        if (at == text.size())
            break;
        if (c == '\t')
            Tab(style);
        else if (ends)
            Begin(paragraphs, style);
        if (c == '\r' && text.mid(from, 1) == "\n")
            from = ++at + 1;
    }
}

void RichPieces::Tab(int style)
{
    Add(RichItem::Tab, {}, style, 0);
}

void RichPieces::Begin(bool paragraph, int style)
{
    if (next_.paraStart || next_.lineBreak)
        items_ << next_;
    next_ = {.style = style, .paraStart = paragraph, .lineBreak = !paragraph};
}

void RichPieces::Add(RichItem::Kind kind, const QString &text, int style, int tag)
{
    next_.kind = kind;
    next_.text = text;
    next_.style = style;
    next_.tag = tag;
    items_ << next_;
    next_ = {};
}

QList<RichItem> RichPieces::Take()
{
    if (next_.paraStart || next_.lineBreak)
        items_ << std::exchange(next_, {});
    return std::exchange(items_, {});
}

namespace {
bool SameItems(std::span<const RichItem> one, std::span<const RichItem> other)
{
    return std::ranges::equal(one, other, [](const RichItem &a, const RichItem &b) { return a.SameAs(b); });
}
}

// Formats of the layout, not of the text: they are neither stored nor undone.
class TZVRichViewEdit::SpellingMarks : public QSyntaxHighlighter {
public:
    SpellingMarks(TZVRichViewEdit *editor, std::function<void(const QString &, bool &)> check)
        : QSyntaxHighlighter(editor->document()), editor_(editor), check_(std::move(check)) {}

protected:
    void highlightBlock(const QString &text) override
    {
        QTextCharFormat mark;
        mark.setUnderlineStyle(QTextCharFormat::SpellCheckUnderline);
        mark.setUnderlineColor(editor_->GetLiveSpellingColor());
        static const QRegularExpression words("\\p{L}[\\p{L}\\p{M}'’-]*");
        for (auto i = words.globalMatch(text); i.hasNext();) {
            const QRegularExpressionMatch word = i.next();
            bool misspelt = false;
            guarded(editor_, [&] { check_(word.captured(), misspelt); });
            if (misspelt)
                setFormat(int(word.capturedStart()), int(word.capturedLength()), mark);
        }
    }

private:
    TZVRichViewEdit *editor_;
    std::function<void(const QString &, bool &)> check_;
};

TZVRichViewEdit::TZVRichViewEdit(QWidget *parent, RichStyleSheet *sheet)
    : TRichView(parent, sheet), smart_(new QToolButton(viewport())), spellingColor_(Look().warning)
{
    setReadOnly(false);
    document()->setUndoRedoEnabled(false);
    smart_->setAutoRaise(true);
    smart_->setFocusPolicy(Qt::NoFocus);
    smart_->setIconSize({16, 16});
    smart_->setFixedSize(20, 20);
    smart_->setCursor(Qt::ArrowCursor);
    smart_->hide();
    connect(document(), &QTextDocument::contentsChange, this, [this] { itemsValid_ = false; });
    on(document(), &QTextDocument::contentsChanged, this, &TZVRichViewEdit::TextChanged);
    on(this, &QTextEdit::cursorPositionChanged, this, &TZVRichViewEdit::TellCaret);
    on(this, &QTextEdit::selectionChanged, this, &TZVRichViewEdit::TellCaret);
    on(this, &QTextEdit::currentCharFormatChanged, this, &TZVRichViewEdit::TellStyle);
    on(smart_, &QToolButton::clicked, this, [this] { emit OnSmartPopupClick(smart_); });
    settled_ = Items();
    ReplaceParagraphs(0, 1, {RichItem{.paraStart = true}});
    setTextCursor(QTextCursor(document()));     // the engine's own one would type without a style
    ClearUndo();
}

TZVRichViewEdit::~TZVRichViewEdit()
{
    // The text still changes while it goes, and the owner's handlers may be gone already.
    document()->disconnect(this);
    disconnect(this, nullptr, this, nullptr);
    delete marks_;
}

const QList<RichItem> &TZVRichViewEdit::Items() const
{
    if (!itemsValid_)
        items_ = Document().Items();
    itemsValid_ = true;
    return items_;
}

int TZVRichViewEdit::ItemAt(int position) const
{
    const QList<RichItem> &items = Items();
    const auto after = std::ranges::upper_bound(items, position, {}, &RichItem::position);
    return std::max(0, int(after - items.begin()) - 1);
}

TZVRichViewEdit::Caret TZVRichViewEdit::GetCaret() const
{
    const QTextCursor at = textCursor();
    return {at.anchor(), at.position()};
}

void TZVRichViewEdit::SetCaret(Caret caret)
{
    const int last = document()->characterCount() - 1;
    QTextCursor at(document());
    at.setPosition(std::clamp(caret.anchor, 0, last));
    at.setPosition(std::clamp(caret.position, 0, last), QTextCursor::KeepAnchor);
    setTextCursor(at);
}

int TZVRichViewEdit::GetCurrentStyle() const
{
    return std::max(0, textCursor().charFormat().intProperty(RichDocument::StyleNumber));
}

void TZVRichViewEdit::BeginUpdate()
{
    if (!depth_++)
        modified_ = document()->isModified();
}

void TZVRichViewEdit::EndUpdate()
{
    if (depth_ != 1) {
        depth_ = std::max(0, depth_ - 1);
        return;
    }
    const bool step = changed_;
    std::exception_ptr error;
    if (Process && (changed_ || due_))
        try {
            Process();
        } catch (...) {
            error = std::current_exception();
        }
    changed_ = due_ = false;
    const bool changed = Record(step);
    document()->setModified(modified_);
    depth_ = 0;
    TellCaret();
    TellStyle();
    if (changed) {
        emit OnChange();
        emit OnChanged();
    }
    if (error)
        std::rethrow_exception(error);
}

void TZVRichViewEdit::ProcessNow()
{
    BeginUpdate();
    due_ = true;
    EndUpdate();
}

// Whoever changed the text: the user, a drop, an input method or the program.
void TZVRichViewEdit::TextChanged()
{
    if (depth_) {
        changed_ = true;
        return;
    }
    BeginUpdate();
    changed_ = true;
    EndUpdate();
}

void TZVRichViewEdit::TellCaret()
{
    if (depth_ || !itemsValid_)     // the text has just changed: what follows from it comes first
        return;
    settledCaret_ = GetCaret();
    if (settledCaret_ == toldCaret_)
        return;
    toldCaret_ = settledCaret_;
    viewport()->update();           // the smart button goes along
    emit OnCaretMove();
}

void TZVRichViewEdit::TellStyle()
{
    if (!depth_ && itemsValid_ && toldStyle_ != GetCurrentStyle()) {
        toldStyle_ = GetCurrentStyle();
        emit OnCurTextStyleChanged();
    }
}

bool TZVRichViewEdit::Record(bool step)
{
    auto starts = [](const QList<RichItem> &items) {
        QList<qsizetype> starts;
        for (qsizetype i = 0; i < items.size(); ++i)
            if (items[i].paraStart)
                starts << i;
        return starts << items.size();
    };
    const QList<RichItem> old = std::exchange(settled_, Items());
    const Caret from = std::exchange(settledCaret_, GetCaret());
    const QList<qsizetype> a = starts(old), b = starts(settled_);
    const int countA = int(a.size()) - 1, countB = int(b.size()) - 1, most = std::min(countA, countB);
    auto same = [&](int i, int j) {
        return SameItems(std::span(old).subspan(a[i], a[i + 1] - a[i]), std::span(std::as_const(settled_)).subspan(b[j], b[j + 1] - b[j]));
    };
    int first = 0, last = 0;
    while (first < most && same(first, first))
        ++first;
    if (first == countA && first == countB)
        return false;
    while (first + last < most && same(countA - 1 - last, countB - 1 - last))
        ++last;
    if (first + last == most)       // only whole paragraphs came or went: one beside them gives them a place
        --(last ? last : first);
    if (restoring_ || !step)
        return restoring_;

    steps_.resize(done_);
    const Step now{first, old.mid(a[first], a[countA - last] - a[first]), settled_.mid(b[first], b[countB - last] - b[first]), from, settledCaret_, typed_};
    // Letters of one word go together, as the user thinks of them.
    if (done_ && !typed_.isNull() && !steps_.last().typed.isNull() && steps_.last().to == from && steps_.last().first == first
        && (typed_.isSpace() || !steps_.last().typed.isSpace()) && SameItems(steps_.last().after, now.before)) {
        steps_.last().after = now.after;
        steps_.last().to = now.to;
        steps_.last().typed = typed_;
        return true;
    }
    constexpr int mostSteps = 1000;
    if (steps_.size() == mostSteps)
        steps_.removeFirst();
    steps_ << now;
    done_ = int(steps_.size());
    return true;
}

void TZVRichViewEdit::Restore(int first, const QList<RichItem> &now, const QList<RichItem> &then, Caret caret)
{
    restoring_ = true;
    const auto done = qScopeGuard([this] { restoring_ = false; });
    Update([&] {
        ReplaceParagraphs(first, int(std::ranges::count(now, true, &RichItem::paraStart)), then);
        SetCaret(caret);
    });
}

void TZVRichViewEdit::Undo()
{
    if (!CanUndo())
        return;
    const Step step = steps_[--done_];
    Restore(step.first, step.after, step.before, step.from);
}

void TZVRichViewEdit::Redo()
{
    if (!CanRedo())
        return;
    const Step step = steps_[done_++];
    Restore(step.first, step.before, step.after, step.to);
}

void TZVRichViewEdit::ClearUndo()
{
    steps_.clear();
    done_ = 0;
}

QTextCharFormat TZVRichViewEdit::FormatOf(const RichItem &item) const
{
    QTextCharFormat format = Document().Sheet().CharFormat(item.style);
    if (item.tag)
        format.setProperty(RichDocument::Tag, item.tag);
    return format;
}

void TZVRichViewEdit::Write(QTextCursor &at, const QList<RichItem> &items)
{
    const RichItem *before = nullptr;
    for (const RichItem &item : items) {
        const QTextCharFormat format = FormatOf(item);
        const bool emptyBefore = before && !before->Length() && !before->lineBreak;     // a first line without text looks like the break behind it
        if (item.paraStart)
            at.insertBlock(Document().Sheet().BlockFormat(item.para), format);
        else if (item.lineBreak)
            at.insertText(QString(QChar(QChar::LineSeparator)), emptyBefore ? FormatOf(*before) : format);
        before = &item;
        if (item.kind == RichItem::Tab)
            at.insertText("\t", format);
        else if (!item.text.isEmpty())
            at.insertText(item.text, format);
    }
}

void TZVRichViewEdit::Insert(const QList<RichItem> &items)
{
    Update([&] {
        QTextCursor at = textCursor();
        at.beginEditBlock();
        at.removeSelectedText();
        Write(at, items);
        at.endEditBlock();
        at.clearSelection();
        setTextCursor(at);
    });
}

void TZVRichViewEdit::ReplaceParagraphs(int first, int count, QList<RichItem> items)
{
    Update([&] {
        const QTextBlock last = document()->findBlockByNumber(first + count - 1);
        QTextCursor at(document()->findBlockByNumber(first));
        at.beginEditBlock();
        at.setPosition(last.position() + last.length() - 1, QTextCursor::KeepAnchor);
        at.removeSelectedText();
        at.setBlockFormat(Document().Sheet().BlockFormat(items[0].para));
        at.setBlockCharFormat(FormatOf(items[0]));
        items[0].paraStart = false;
        Write(at, items);
        at.endEditBlock();
    });
}

void TZVRichViewEdit::SetFormats(const QList<RichItem> &items)
{
    Update([&] {
        QTextCursor at(document());
        at.beginEditBlock();
        for (const RichItem &item : items) {
            at.setPosition(item.position);
            if (item.paraStart && at.blockFormat().intProperty(RichDocument::StyleNumber) != item.para)
                at.setBlockFormat(Document().Sheet().BlockFormat(item.para));
            if (item.paraStart && !item.Length())
                at.setBlockCharFormat(FormatOf(item));
            // What is typed on a line that is still empty looks like the break before it.
            at.setPosition(item.position - item.lineBreak);
            at.setPosition(item.position + item.Length(), QTextCursor::KeepAnchor);
            if (at.hasSelection())
                at.setCharFormat(FormatOf(item));
        }
        at.endEditBlock();
    });
}

void TZVRichViewEdit::ConvertStyles(const std::function<int(int style)> &convert)
{
    const Caret caret = GetCaret();
    if (caret.anchor == caret.position) {
        setCurrentCharFormat(Document().Sheet().CharFormat(convert(GetCurrentStyle())));
        return TellStyle();
    }
    QList<RichItem> changed;
    for (RichItem item : Items()) {
        const int start = std::max(item.position, caret.From()), end = std::min(item.position + item.Length(), caret.To());
        const int style = item.kind == RichItem::Text && start < end ? convert(item.style) : item.style;
        if (style == item.style)
            continue;
        item.text = item.text.mid(start - item.position, end - start);
        item.position = start;
        item.style = style;
        item.paraStart = item.lineBreak = false;
        changed << item;
    }
    if (!changed.isEmpty())
        SetFormats(changed);
}

bool TZVRichViewEdit::SearchText(const QString &text, int options)
{
    QTextDocument::FindFlags flags;
    flags.setFlag(QTextDocument::FindCaseSensitively, options & soMatchCase);
    flags.setFlag(QTextDocument::FindBackward, !(options & soDown));
    flags.setFlag(QTextDocument::FindWholeWords, options & soWholeWord);
    return find(text, flags);
}

void TZVRichViewEdit::BeginRedraw()
{
    if (!frozen_++)
        viewport()->setUpdatesEnabled(false);
}

void TZVRichViewEdit::EndRedraw()
{
    if (frozen_ && !--frozen_)
        viewport()->setUpdatesEnabled(true);
}

void TZVRichViewEdit::SetSmartPopupVisible(bool on)
{
    smartVisible_ = on;
    PlaceSmartPopup();
    smart_->setVisible(on);
}

void TZVRichViewEdit::PlaceSmartPopup()
{
    if (!smartVisible_)
        return;
    QTextCursor end = textCursor();
    end.clearSelection();
    end.movePosition(QTextCursor::EndOfLine);
    const QRect line = cursorRect(end);
    const QPoint place(std::min(line.right() + 4, viewport()->width() - smart_->width()), line.center().y() - smart_->height() / 2);
    if (smart_->pos() != place)
        smart_->move(place);
}

void TZVRichViewEdit::SetOnSpellingCheck(std::function<void(const QString &, bool &)> handler)
{
    delete std::exchange(marks_, nullptr);
    if (handler)
        marks_ = new SpellingMarks(this, std::move(handler));
}

void TZVRichViewEdit::SetLiveSpellingColor(const QColor &color)
{
    spellingColor_ = color;
    if (marks_)
        marks_->rehighlight();
}

void TZVRichViewEdit::keyPressEvent(QKeyEvent *e)
{
    int key = e->key();
    if (OnKeyDown)
        guarded(this, [&] { OnKeyDown(key, e->modifiers()); });
    bool done = !key && e->key();       // letters of some keyboards have no number
    QChar typed = e->text().size() == 1 ? e->text()[0] : QChar();
    if (!done && !typed.isNull() && OnKeyPress) {
        guarded(this, [&] { OnKeyPress(typed); });
        done = typed.isNull();
    }
    if (done)
        return e->accept();
    if (e->matches(QKeySequence::Undo))
        return guarded(this, [this] { Undo(); });
    if (e->matches(QKeySequence::Redo) || e->keyCombination() == (Qt::CTRL | Qt::Key_Y))        // as on other systems; the words would be missing
        return guarded(this, [this] { Redo(); });
    // The engine's own paragraph break drops the styles behind an empty line, and at first does no more than that.
    if (e->matches(QKeySequence::InsertParagraphSeparator) && !isReadOnly())
        return guarded(this, [this] {
            Insert({RichItem{.style = GetCurrentStyle(), .para = textCursor().blockFormat().intProperty(RichDocument::StyleNumber), .paraStart = true}});
        });
    typed_ = typed.isPrint() ? typed : QChar();
    TRichView::keyPressEvent(e);
    typed_ = {};
}

void TZVRichViewEdit::keyReleaseEvent(QKeyEvent *e)
{
    int key = e->key();
    if (OnKeyUp)
        guarded(this, [&] { OnKeyUp(key, e->modifiers()); });
    if (key)
        TRichView::keyReleaseEvent(e);
}

void TZVRichViewEdit::contextMenuEvent(QContextMenuEvent *e)
{
    e->ignore();            // the frame has the menu
}

// The engine takes dragged text out and puts it in as one change of its own; what follows from it must wait until that is whole.
void TZVRichViewEdit::dropEvent(QDropEvent *e)
{
    guarded(this, [&] { Update([&] { TRichView::dropEvent(e); }); });
    if (e->source() != viewport())
        e->setDropAction(Qt::CopyAction);
}

void TZVRichViewEdit::paintEvent(QPaintEvent *e)
{
    PlaceSmartPopup();
    if (OnPaint) {
        QPainter painter(viewport());
        guarded(this, [&] { OnPaint(painter); });
    }
    TRichView::paintEvent(e);
}

QMimeData *TZVRichViewEdit::createMimeDataFromSelection() const
{
    QMimeData *data = TRichView::createMimeDataFromSelection();
    if (OnCopy)
        guarded(const_cast<TZVRichViewEdit *>(this), [&] { OnCopy(*data); });
    return data;
}

bool TZVRichViewEdit::canInsertFromMimeData(const QMimeData *data) const
{
    return OnCanPaste ? OnCanPaste(*data) : data->hasText();
}

void TZVRichViewEdit::insertFromMimeData(const QMimeData *data)
{
    guarded(this, [&] {
        if (OnPaste)
            return Update([&] { OnPaste(*data); });
        RichPieces pieces;
        pieces.Text(data->text(), GetCurrentStyle(), 0, true);
        Insert(pieces.Take());
    });
}
