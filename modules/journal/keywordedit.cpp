#include "modules/journal/keywordedit.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "modules/journal/keywordruler.h"

namespace {
enum Style { stNormal, stKeyword, stValue, stEmphasized };
const QColor yellow("#FFFF00");         // emphasis is known by it elsewhere
}

// Who goes through a note means the values. A keyword of the list is chosen or deleted as a whole: what is typed at it goes to its value.
class TZVKeyWordRVEdit::NoteText : public TZVRichViewEdit {
public:
    explicit NoteText(TZVKeyWordRVEdit &owner) : TZVRichViewEdit(nullptr, new RichStyleSheet), owner_(owner) {}

protected:
    void keyPressEvent(QKeyEvent *e) override
    {
        const int from = textCursor().position();
        const bool moves = e->key() >= Qt::Key_Home && e->key() <= Qt::Key_PageDown && !(e->modifiers() & Qt::ShiftModifier);
        if (!moves && !isReadOnly() && !textCursor().hasSelection() && (WouldPart(*e) || OnlyLeaves(*e)))
            return e->accept();
        TZVRichViewEdit::keyPressEvent(e);
        // Only from the start of its value the caret goes on into a heading.
        if (moves && IsAtHeading() && (from < textCursor().block().position() || from > ValueStart()))
            owner_.GotoTextStart();
    }

    void inputMethodEvent(QInputMethodEvent *e) override
    {
        if (!e->preeditString().isEmpty() || !e->commitString().isEmpty())
            owner_.LeaveKeyword();
        TZVRichViewEdit::inputMethodEvent(e);
    }

    void mouseReleaseEvent(QMouseEvent *e) override
    {
        TZVRichViewEdit::mouseReleaseEvent(e);
        const bool isBehindText = e->button() == Qt::LeftButton && e->pos().x() > cursorRect().right();
        if (isBehindText && IsAtHeading() && textCursor().position() == ValueStart() - 1)
            owner_.GotoTextStart();
    }

    void insertFromMimeData(const QMimeData *data) override
    {
        // Home leads to the value. A whole keyword there would take it from its own.
        const QTextCursor caret = textCursor();
        if (IsWholeKeyword(*data) && !IsUpdating() && !caret.hasSelection() && caret.position() == ValueStart())
            SetCaret({caret.block().position(), caret.block().position()});
        const bool areParagraphs = textCursor().atBlockStart() && data->text().endsWith('\n');      // they go before the keyword
        if (!areParagraphs && !IsUpdating())            // what is dragged goes where it is dropped
            owner_.LeaveKeyword();
        TZVRichViewEdit::insertFromMimeData(data);
    }

private:
    // Copied from a note, with the end of its line? The rows of a table are text.
    static bool IsWholeKeyword(const QMimeData &data)
    {
        const QStringList lines = data.text().split('\n', Qt::SkipEmptyParts);
        const bool isTable = std::ranges::all_of(lines, [](const QString &line) { return line.count('\t') > 1; });
        return data.text().endsWith('\n') && !isTable && data.data(CF_KEYWORDTEXT).replace('\0', "").trimmed().startsWith("<Keyword>");
    }

    int ValueStart() const { return owner_.ValueStart(owner_.CurrentParagraph()); }
    bool IsAtHeading() const { return !textCursor().hasSelection() && owner_.GetCaretPositionKind() == 1; }

    // Does the key take what makes a keyword of its name?
    bool WouldPart(const QKeyEvent &e) const
    {
        QTextCursor to = textCursor();
        if (e.key() == Qt::Key_Backspace && !(e.modifiers() & ~Qt::ShiftModifier))
            to.movePosition(QTextCursor::PreviousCharacter);
        else if (e.matches(QKeySequence::DeleteStartOfWord))
            to.movePosition(QTextCursor::PreviousWord);
        else if (e.matches(QKeySequence::Delete))
            to.movePosition(QTextCursor::NextCharacter);
        else if (e.matches(QKeySequence::DeleteEndOfWord))
            to.movePosition(QTextCursor::NextWord);
        const auto [first, last] = std::minmax({textCursor().position(), to.position()});
        for (int position = first; position < last; ++position)
            if (owner_.KeepsKeyword(position))
                return true;
        return false;
    }

    // Tab before a keyword sets its level, Enter a paragraph above it. Within it they only lead to its value.
    bool OnlyLeaves(const QKeyEvent &e)
    {
        const bool isTab = e.key() == Qt::Key_Tab, isEnter = e.key() == Qt::Key_Return || e.key() == Qt::Key_Enter;
        if (e.modifiers() & Qt::ControlModifier || (isTab && owner_.IsBeforeKeyword()) || (isEnter && textCursor().atBlockStart()))
            return false;
        const bool isTyped = !e.text().isEmpty() && e.text()[0].isPrint();
        return (isTab || isEnter || isTyped) && owner_.LeaveKeyword() && !isTyped;
    }

    TZVKeyWordRVEdit &owner_;
};

TZVKeyWordRVEdit::TZVKeyWordRVEdit(QWidget *parent) : QWidget(parent), RichViewEdit(new NoteText(*this)),
    sheet_(&RichViewEdit->Document().Sheet()), ruler_(new TZVKeywordRVERuler)
{
    sheet_->setParent(this);
    setLayout(ui::areas(ruler_, RichViewEdit));
    setFocusProxy(RichViewEdit);
    RichViewEdit->setMinimumHeight(24);     // on a much enlarged screen the line that is written stays in sight; Qt wants room for three
    BuildTextStyles();
    BuildParaStyles();
    RichViewEdit->document()->setDocumentMargin(8);
    // The smart button stands in this margin and never on the text.
    QTextFrameFormat frame = RichViewEdit->document()->rootFrame()->frameFormat();
    frame.setRightMargin(24);
    RichViewEdit->document()->rootFrame()->setFrameFormat(frame);

    RichViewEdit->Process = [this] { Process(); };
    RichViewEdit->OnKeyDown = [this](int &key, Qt::KeyboardModifiers shift) { if (OnKeyDown) OnKeyDown(key, shift); };
    RichViewEdit->OnKeyUp = [this](int &key, Qt::KeyboardModifiers shift) { if (OnKeyUp) OnKeyUp(key, shift); };
    RichViewEdit->OnKeyPress = [this](QChar &key) { if (OnKeyPress) OnKeyPress(key); };
    RichViewEdit->OnCopy = [this](QMimeData &data) { EditCopy(data); };
    RichViewEdit->OnPaste = [this](const QMimeData &data) { EditPaste(data); };
    RichViewEdit->OnCanPaste = [this](const QMimeData &data) { return CanPaste(data); };
    RichViewEdit->OnPaint = [this](QPainter &painter) {
        if (showLine_)
            painter.fillRect(textStart_ + 1 - RichViewEdit->horizontalScrollBar()->value(), 0, 1, RichViewEdit->height(), Look().hairline);
    };
    on(RichViewEdit, &TZVRichViewEdit::OnChange, this, &TZVKeyWordRVEdit::OnChange);
    on(RichViewEdit, &TZVRichViewEdit::OnChanged, this, &TZVKeyWordRVEdit::OnChanged);
    on(RichViewEdit, &TZVRichViewEdit::OnSmartPopupClick, this, &TZVKeyWordRVEdit::OnSmartPopupClick);
    on(RichViewEdit, &TZVRichViewEdit::OnCaretMove, this, [this] {
        UpdateRuler();
        emit OnCaretMove();
    });
    on(RichViewEdit, &TZVRichViewEdit::OnCurTextStyleChanged, this, [this] {
        const FontAttributes now = GetCurrentAttributes();
        CurEmphasized = now.emphasized;
        CurStrikeout = now.strikeout;
        CurSuperscript = now.superscript;
        CurSubscript = now.subscript;
        emit OnCurTextStyleChanged();
    });
    on(ruler_, &TZVKeywordRVERuler::OnKeywordTextStartPosMoved, this, [this] {
        SetKeywordTextStartPos(ruler_->GetKeywordTextStartPos() - 2);
        emit OnKeywordTextStartPosMoved();
    });
    ProcessAll();
    ClearUndo();
}

void TZVKeyWordRVEdit::BuildTextStyles()
{
    auto add = [this](const char *name, bool bold, int shift = 0, bool strikeOut = false, QColor background = {}) {
        RichTextStyle style;
        style.name = QString::fromLatin1(name);
        style.bold = bold;
        style.shift = shift;
        style.strikeOut = strikeOut;
        style.color = strikeOut ? Look().warning : QColor();
        style.background = background;
        sheet_->text << style;
    };
    add("Normal", false);
    add("Keyword", true);
    add("Value", true);
    add("Emphasized", true, 0, false, yellow);
    add("Emphasized superscript", true, 1, false, yellow);
    add("Emphasized struck superscript", true, 1, true, yellow);
    add("Emphasized subscript", true, -1, false, yellow);
    add("Emphasized struck subscript", true, -1, true, yellow);
    add("Emphasized struck", true, 0, true, yellow);
    add("Superscript", false, 1);
    add("Struck superscript", false, 1, true);
    add("Subscript", false, -1);
    add("Struck subscript", false, -1, true);
    add("Struck", false, 0, true);
    SetKeywordValueColor({});
}

void TZVKeyWordRVEdit::SetKeywordValueColor(const QColor &color)
{
    sheet_->text[stValue].color = color.isValid() ? color : Look().workspaces[1].title;
    RichViewEdit->Format();
}

void TZVKeyWordRVEdit::SetKeywordValueBkColor(const QColor &color)
{
    sheet_->text[stValue].background = color;
    RichViewEdit->Format();
}

void TZVKeyWordRVEdit::SetKeywordStructured(bool on)
{
    structured_ = on;
    ProcessAll();
}

// Reads the text and gives it its look. The look can join pieces, so the text is read again; that asks the owner nothing new.
void TZVKeyWordRVEdit::Process()
{
    std::exception_ptr error;
    try {
        ProcessParagraphsFromText();
        if (BeginTableBelow())
            ProcessParagraphsFromText();
    } catch (...) {
        error = std::current_exception();
    }
    QList<RichItem> changed;
    for (const TParagraph &para : std::as_const(paragraphs_))
        changed << ApplyParagraphTextStyles(para);
    if (!changed.isEmpty()) {
        RichViewEdit->SetFormats(changed);
        try {
            ProcessParagraphsFromText();
        } catch (...) {
            error = error ? error : std::current_exception();
        }
    }
    LineUpTables();
    if (error)
        std::rethrow_exception(error);
}

// The items that do not look as they should: headings, valid values and the paragraph's level have fixed styles, and bold text typed
// behind a heading is no heading. Only headings carry a term.
QList<RichItem> TZVKeyWordRVEdit::ApplyParagraphTextStyles(const TParagraph &para) const
{
    QList<RichItem> changed;
    for (int n = para.FirstItemNo; n <= para.LastItemNo; ++n) {
        RichItem item = Item(n);
        item.tag = 0;
        if (para.IsKeyword() && n < para.ValueItemNo - 1) {
            item.style = stKeyword;
            item.tag = n >= para.KeywordItemNo ? para.KeywordProp.TermID : 0;
        } else if (para.IsKeyword() && n == para.ValueItemNo - 1) {
            item.style = stNormal;
        } else if (para.IsValidValueItem(n)) {
            item.style = stValue;
        } else if (item.style == stKeyword || item.style == stValue) {
            item.style = stNormal;
        }
        if (item.paraStart)
            item.para = std::min(para.Level, int(sheet_->para.size()) - 1);
        if (!item.SameAs(Item(n)))
            changed << item;
    }
    return changed;
}

TZVKeyWordRVEdit::FontAttributes TZVKeyWordRVEdit::GetTextStyleAttributes(int style) const
{
    const RichTextStyle s = sheet_->text.value(style);
    return {s.bold && s.background == yellow, s.strikeOut, s.shift > 0, s.shift < 0};
}

TZVKeyWordRVEdit::FontAttributes TZVKeyWordRVEdit::GetItemAttributes(int item) const
{
    return IsTabItem(item) ? FontAttributes() : GetTextStyleAttributes(Item(item).style);
}

int TZVKeyWordRVEdit::EditStyleConversion(int style, int code)
{
    RichTextStyle s = sheet_->text.value(style);
    if (code == 1)
        s = sheet_->text[stNormal];
    else if (code == 2)
        s.bold = true, s.background = yellow;
    else if (code == 3)
        s.strikeOut = true, s.color = Look().warning;
    else if (code == 4 || code == 5)
        s.shift = code == 4 ? 1 : -1;
    return s.LooksLike(sheet_->text.value(style)) ? style : sheet_->TextLike(s);
}

int TZVKeyWordRVEdit::StyleWith(const FontAttributes &a)
{
    int style = stNormal;
    for (const auto &[on, code] : {std::pair(a.emphasized, 2), {a.superscript, 4}, {a.subscript, 5}, {a.strikeout, 3}})
        if (on)
            style = EditStyleConversion(style, code);
    return style;
}

bool TZVKeyWordRVEdit::CanSetFontAttribute() const
{
    if (GetReadOnly())
        return false;
    const auto caret = RichViewEdit->GetCaret();
    TItemPos start = ItemPos(caret.From());
    const int last = RichViewEdit->ItemAt(std::max(caret.From(), caret.To() - 1));      // what only begins at the end is not selected
    for (; start.Item <= last; start = {start.Item + 1, IsTabItem(start.Item + 1) ? 0 : 1})
        if (GetPositionKind(start) < 3)
            return false;
    return true;
}

bool TZVKeyWordRVEdit::TrySetFontAttribute(int code)
{
    if (!CanSetFontAttribute())
        return false;
    RichViewEdit->ConvertStyles([&](int style) { return EditStyleConversion(style, code); });
    return true;
}

void TZVKeyWordRVEdit::mousePressEvent(QMouseEvent *)
{
    emit OnClick();
}
