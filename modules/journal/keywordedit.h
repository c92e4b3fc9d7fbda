#pragma once
#include "controls/richtext/richedit.h"
#include "modules/journal/keywordparagraph.h"

class TZVKeywordRVERuler;

// Where case-book notes are written: keywords at the left, their values in a column beside them. After each change the paragraphs are
// read anew, headings and valid values get their look, and only then the owner hears of it. The owner knows the keywords.
class TZVKeyWordRVEdit : public QWidget {
    Q_OBJECT

public:
    enum TCopyOption { coCopyText = 1, coCopyUnicodeText = 2, coCopyKeywordText = 4, coCopyRTF = 8 };
    enum TPasteOption { poPasteText = 1, poPasteUnicodeText = 2, poPasteKeywordText = 4, poPasteRTF = 8 };
    struct FontAttributes {
        bool emphasized = false, strikeout = false, superscript = false, subscript = false;
        bool operator==(const FontAttributes &) const = default;
    };
    static const char CF_KEYWORDTEXT[];                 // the clipboard's name for text with its keywords

    explicit TZVKeyWordRVEdit(QWidget *parent = nullptr);

    TZVRichViewEdit *const RichViewEdit;

    // Asked while the text is read. They change nothing in the editor.
    std::function<void(TParagraph &para, const QList<TKeywordParent> &parents, TKeywordProperties &keywordProp)> OnGetKeywordProp;
    std::function<void(TParagraph &para, const QString &valueText, bool &isValid)> OnIsValidValue;
    std::function<void(int &key, Qt::KeyboardModifiers shift)> OnKeyDown, OnKeyUp;      // key 0: it is done with
    std::function<void(QChar &key)> OnKeyPress;

    TKeywordTagStrings KeywordTagStrings = HTMLTagStrings;
    int CopyOptions = 15, PasteOptions = 15;
    bool CurEmphasized = false, CurSuperscript = false, CurSubscript = false, CurStrikeout = false;     // of what is typed next

    void SetKeywordStructured(bool on);
    void SetReadOnly(bool on) { RichViewEdit->setReadOnly(on); }
    bool GetReadOnly() const { return RichViewEdit->isReadOnly(); }
    void SetKeywordValueColor(const QColor &color);     // invalid: the usual one
    void SetKeywordValueBkColor(const QColor &color);
    void SetLiveSpellingColor(const QColor &color) { RichViewEdit->SetLiveSpellingColor(color); }
    void SetOnSpellingCheck(std::function<void(const QString &word, bool &misspelt)> handler) { RichViewEdit->SetOnSpellingCheck(std::move(handler)); }
    QToolButton *SmartPopupProperties() const { return RichViewEdit->SmartPopupProperties(); }
    void SetSmartPopupVisible(bool on) { RichViewEdit->SetSmartPopupVisible(on); }
    bool GetSmartPopupVisible() const { return RichViewEdit->GetSmartPopupVisible(); }
    bool GetModified() const { return RichViewEdit->document()->isModified(); }
    void SetModified(bool on) { RichViewEdit->document()->setModified(on); }

    // Changes between them are one step and are told once.
    void BeginUpdate() { RichViewEdit->BeginUpdate(); }
    void EndUpdate() { RichViewEdit->EndUpdate(); }
    void BeginRedraw() { RichViewEdit->BeginRedraw(); }
    void EndRedraw() { RichViewEdit->EndRedraw(); }
    void ProcessAll() { RichViewEdit->ProcessNow(); }   // reads and styles the text anew
    bool ProcessParagraphsFromText();                   // reads it only; false: the levels are other ones
    void Undo() { RichViewEdit->Undo(); }
    void Redo() { RichViewEdit->Redo(); }
    bool CanUndo() const { return RichViewEdit->CanUndo(); }
    bool CanRedo() const { return RichViewEdit->CanRedo(); }
    void ClearUndo() { RichViewEdit->ClearUndo(); }

    // Attributes of the selection or of what is typed next. Headings and valid values refuse them: false.
    bool SetTextNormal() { return TrySetFontAttribute(1); }
    bool SetTextEmphasized() { return TrySetFontAttribute(2); }
    bool SetTextStrikeout() { return TrySetFontAttribute(3); }
    bool SetTextSuperscript() { return TrySetFontAttribute(4); }
    bool SetTextSubscript() { return TrySetFontAttribute(5); }
    bool TrySetFontAttribute(int code);
    bool CanSetFontAttribute() const;
    FontAttributes GetTextStyleAttributes(int style) const;
    FontAttributes GetItemAttributes(int item) const;
    FontAttributes GetCurrentAttributes() const { return GetTextStyleAttributes(RichViewEdit->GetCurrentStyle()); }

    // The paragraphs. An index outside throws EListError.
    int ParagraphCount() const { return int(paragraphs_.size()); }
    const TParagraph &Paragraphs(int i) const;
    int CurrentParagraph() const { return RichViewEdit->textCursor().blockNumber(); }
    int ParagraphOfItem(int item) const;                // -1: none
    bool IsKeywordParagraph(int i) const { return Paragraphs(i).IsKeyword(); }
    int GetLevel(int i) const { return Paragraphs(i).Level; }
    int GetTermID(int i) const { return Paragraphs(i).KeywordProp.TermID; }
    TKeywordValueType GetValueType(int i) const { return Paragraphs(i).KeywordProp.ValueType; }
    bool GetIsValid(int i) const { return Paragraphs(i).IsValid; }
    QString GetKeywordText(int i) const { return Paragraphs(i).Keyword; }
    QString GetFirstLineText(int i) const;
    QString GetValidValueText(int i) const { return GetIsValid(i) ? WithoutBlanksBehind(GetFirstLineText(i)) : QString(); }
    static QString WithoutBlanksBehind(QString text)       // a blank or tab that is typed after a value takes nothing from it
    {
        while (!text.isEmpty() && text.back().isSpace())
            text.chop(1);
        return text;
    }
    QString GetFreeText(int i) const;                   // what follows a valid value, or all; without tabs
    int GetParaTextLength(int i) const;                 // -1 outside
    int GetParentParagraph(int i) const;                // -1: none
    bool HasParentParagraph(int i) const { return GetParentParagraph(i) >= 0; }
    QList<const TParagraph *> GetChildParagraphs(int i) const;
    bool HasChildParagraphs(int i) const { return IsKeywordParagraph(i) && !GetChildParagraphs(i).isEmpty(); }

    // Items of the text
    int ItemCount() const { return int(RichViewEdit->Items().size()); }
    bool IsParaStartItem(int item) const { return Item(item).paraStart; }
    bool IsLineBreakItem(int item) const { return Item(item).lineBreak; }
    bool IsTabItem(int item) const { return Item(item).kind == RichItem::Tab; }
    int ItemTextLength(int item) const { return int(Item(item).text.size()); }
    int GetItemTag(int item) const { return Item(item).tag; }

    // Places
    TParaPos ItemPosToParaPos(TItemPos pos) const;
    TItemPos ParaPosToItemPos(TParaPos pos) const;
    std::pair<TParaPos, TParaPos> GetParaSelection() const;         // where it began, and the caret
    void SetParaSelection(TParaPos start, TParaPos end);
    std::pair<TItemPos, TItemPos> GetSelectionBounds() const;
    void SetSelectionBounds(TItemPos start, TItemPos end);
    TParaPos GetCaretParaPos() const { return GetParaSelection().first; }
    bool SetCaretParaPos(TParaPos pos) { return MoveCaret(Position(pos)); }         // true: the selection is another one
    bool SetCaret(TItemPos pos) { return MoveCaret(Position(pos)); }
    bool HasSelection() const { return RichViewEdit->textCursor().hasSelection(); }
    // 0 nowhere; 1 heading; 2 valid value; 3 value that is not valid; 4 other text of a keyword; 5 first line of a plain paragraph, 6 its other lines
    int GetPositionKind(TItemPos pos) const;
    int GetCaretPositionKind() const { return GetPositionKind(GetSelectionBounds().first); }
    QRect GetCaretRect() const { return RichViewEdit->cursorRect(); }               // in the viewport of RichViewEdit

    // Tagged text, in the tags of KeywordTagStrings
    QString GetParaTaggedTextByOffset(int i, int start = 1, int end = wholePara) const;     // from start up to end, without paragraph marks
    QString GetValueTaggedTextByOffset(int i, int start = 1, int end = wholePara) const;    // the free text alone
    QString GetParaValueTaggedText(int i) const { return GetValueTaggedTextByOffset(i); }   // as notes store it
    QString GetParaTaggedText(int i) const;
    QString GetParaPlainText(int i) const;
    QString GetRangeTaggedText(TParaPos start, TParaPos end) const;
    QString GetSelectionTaggedText() const;
    void InsertKeywordTaggedText(const QString &text);  // at the caret
    // Puts paragraphs in at the caret, or in place of all. They take the numbers from first up to after.
    void LoadTaggedParagraphs(const TParaRecs &records, int &first, bool replaceAll, int &after);

    bool CanPaste() const;

    // Commands; each is one step. An index that is no paragraph changes nothing.
    void InsertText(const QString &text, bool caretAtStart = false);
    void InsertLineBreak();
    void DeleteSelection() { InsertText({}); }
    void SelectParagraph(int i);                        // with the break behind it
    void SelectFirstLine(int i);
    void SelectKeywordHeading(int i);
    void SetFirstLineText(int i, const QString &text);
    void SetTypedFirstLineText(int i, const QString &text);         // only of a keyword that has a value type
    void SetKeywordAndKeywordProp(int i, const QString &keyword, const TKeywordProperties *prop, int level);
    void GetWordAt(int i, int position, QString &word, const QString &delimiters, int &start, int &end) const;
    bool SearchText(const QString &text, int options) { return RichViewEdit->SearchText(text, options); }
    void DeleteCurrentParagraph();
    // Also keywords of the list without value, unless they have sub-keywords. Other headings stay: any line that ends in a Tab looks like one.
    void DeleteAllEmptyParagraphs();
    void DeleteAllParagraphs();
    void MoveParaTo(int from, int to);                  // throws EListError

    // Moves of the caret; true: it moved
    bool GotoValueStart(int i);
    bool GotoParaValueStart(int i) { return GotoValueStart(i); }
    bool GotoKeywordStart(int i);
    bool GotoKeywordEnd(int i);
    bool GotoTextStart() { return GotoValueStart(CurrentParagraph()); }
    bool GotoTextEnd();
    bool GotoPrevKeyword();
    void GotoNextKeyword();
    void GotoPrevTextPos();
    void GotoNextTextPos();

    // Layout, in pixels
    int GetKeywordTextStartPos() const { return textStart_; }
    void SetKeywordTextStartPos(int position);
    void SetLayout(int firstTabOffset, int keywordTextStart, int levelIndent, int tabWidth);
    void SetTabWidth(int width) { SetLayout(firstTabOffset_, textStart_, levelIndent_, width); }
    void SetLevelIndent(int indent) { SetLayout(firstTabOffset_, textStart_, indent, tabWidth_); }
    int LevelIndent() const { return levelIndent_; }
    int TabWidth() const { return tabWidth_; }
    void SetShowKeywordTextStartPosLine(bool on);
    void SetRulerVisible(bool on);
    TZVKeywordRVERuler *Ruler() const { return ruler_; }

signals:
    void OnClick();
    void OnChange();                                    // once after each step, when all that follows from it is done
    void OnChanged();
    void OnCaretMove();
    void OnCurTextStyleChanged();
    void OnKeywordTextStartPosMoved();                  // the user dragged the column
    void OnSmartPopupClick(QToolButton *button);

protected:
    void mousePressEvent(QMouseEvent *e) override;
    void resizeEvent(QResizeEvent *e) override;

private:
    class NoteText;
    bool IsOfList(int i) const { return i < ParagraphCount() && paragraphs_[i].KeywordProp.TermID > 0; }
    bool KeepsKeyword(int position) const;              // a tab or break without which a keyword of the list is none
    bool IsBeforeKeyword() const { return RichViewEdit->GetCaret().position <= Item(paragraphs_[CurrentParagraph()].KeywordItemNo).position; }
    bool LeaveKeyword();
    static constexpr int wholePara = std::numeric_limits<int>::max();
    const RichItem &Item(int item) const;               // one without text outside
    QString ItemsText(int from, int to) const;
    int Position(TItemPos pos) const;                   // in the document
    int Position(TParaPos pos) const;
    TItemPos ItemPos(int position) const;
    TParaPos ParaPos(int position) const;
    bool MoveCaret(int position);
    int ValueStart(int i) const;                        // position in the document
    void Select(int from, int to) { RichViewEdit->SetCaret({from, to}); }

    TParagraph ParseParagraph(int firstItem) const;
    void Process();
    bool BeginTableBelow();
    void LineUpTables();
    QStringList LinesOf(int i) const;
    QList<RichItem> ApplyParagraphTextStyles(const TParagraph &para) const;
    void BuildTextStyles();
    void BuildParaStyles();
    int EditStyleConversion(int style, int code);
    int StyleWith(const FontAttributes &attributes);
    void EditCopy(QMimeData &data);
    void EditPaste(const QMimeData &data);
    bool CanPaste(const QMimeData &data) const;
    bool ReadRTF(const QMimeData &data, RichPieces &pieces, bool isTextOfKeyword);
    QList<bool> FindRows(const QStringList &lines) const;
    void ReadPlain(QString text, RichPieces &pieces) const;
    void BeginRow(RichPieces &pieces) const;
    void ReadTagged(const QString &text, const TKeywordTagStrings &tags, RichPieces &pieces);
    void UpdateRuler();

    RichStyleSheet *sheet_;
    TZVKeywordRVERuler *ruler_;
    QList<TParagraph> paragraphs_;
    int firstTabOffset_ = 0, textStart_ = 150, levelIndent_ = 30, tabWidth_ = 30;
    bool structured_ = true, showLine_ = true;
};
