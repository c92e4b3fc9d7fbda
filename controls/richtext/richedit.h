#pragma once
#include "controls/richtext/richview.h"

// Puts the items together that go into an edited text. They continue the paragraph in which they are put.
class RichPieces {
public:
    // Tabs and line ends inside the text stay what they are; a line end begins a line or a paragraph.
    void Text(const QString &text, int style = 0, int tag = 0, bool paragraphs = false);
    void Tab(int style = 0);
    void LineBreak(int style = 0) { Begin(false, style); }
    void Paragraph(int style = 0) { Begin(true, style); }
    QList<RichItem> Take();

private:
    void Begin(bool paragraph, int style);
    void Add(RichItem::Kind kind, const QString &text, int style, int tag);
    QList<RichItem> items_;
    RichItem next_;
};

// Rich text that is written, in the styles of a sheet. After each change of the user the owner may bring styles in line with the text.
// What a step has changed is kept as items, not as formats: undo takes the owner's styling back with the step, and the sheet may get
// other colours and indents in between.
class TZVRichViewEdit : public TRichView {
    Q_OBJECT

public:
    struct Caret {                                      // positions in the document
        int anchor = 0, position = 0;
        int From() const { return std::min(anchor, position); }
        int To() const { return std::max(anchor, position); }
        bool operator==(const Caret &) const = default;
    };
    enum SearchOption { soMatchCase = 1, soDown = 2, soWholeWord = 4 };

    explicit TZVRichViewEdit(QWidget *parent = nullptr, RichStyleSheet *sheet = &TdmRichViewStyle::RVStyle());
    ~TZVRichViewEdit() override;

    // The text, as it stands now. Of a place between two items the second one is the item.
    const QList<RichItem> &Items() const;
    int ItemAt(int position) const;
    Caret GetCaret() const;
    void SetCaret(Caret caret);
    int GetCurrentStyle() const;                        // in which the next letter is typed

    // All between them is one step, and handlers hear of it once. EndUpdate passes on what the owner's handlers throw, when all is done.
    void BeginUpdate();
    void EndUpdate();
    bool IsUpdating() const { return depth_ > 0; }
    void ProcessNow();                                  // brings styles in line although nothing was changed; no step
    template<class F> void Update(F work)
    {
        BeginUpdate();
        try {
            work();
        } catch (...) {
            EndUpdate();
            throw;
        }
        EndUpdate();
    }

    void Insert(const QList<RichItem> &items);          // in place of the selection; the caret stands behind them
    void ReplaceParagraphs(int first, int count, QList<RichItem> items);        // whole paragraphs by others
    void SetFormats(const QList<RichItem> &items);      // items of the text with the style, tag and paragraph style they shall have
    void ConvertStyles(const std::function<int(int style)> &convert);           // of the selection, or of what is typed next
    bool SearchText(const QString &text, int options);  // from the caret; what is found is selected

    void Undo();
    void Redo();
    bool CanUndo() const { return done_ > 0 && !isReadOnly(); }
    bool CanRedo() const { return done_ < steps_.size() && !isReadOnly(); }
    void ClearUndo();

    void BeginRedraw();                                 // nothing is painted until as many EndRedraw
    void EndRedraw();

    // A small button at the end of the caret's line. Its owner gives it picture and hint.
    QToolButton *SmartPopupProperties() const { return smart_; }
    void SetSmartPopupVisible(bool on);
    bool GetSmartPopupVisible() const { return smartVisible_; }

    // Words that the handler calls misspelt are underlined while they are typed.
    void SetOnSpellingCheck(std::function<void(const QString &word, bool &misspelt)> handler);
    void SetLiveSpellingColor(const QColor &color);
    QColor GetLiveSpellingColor() const { return spellingColor_; }

    std::function<void()> Process;                      // brings the styles in line with the text
    std::function<void(int &key, Qt::KeyboardModifiers shift)> OnKeyDown, OnKeyUp;      // key 0: it is done with
    std::function<void(QChar &key)> OnKeyPress;         // a null character is not typed
    std::function<void(QPainter &painter)> OnPaint;     // on the viewport, behind the text
    std::function<void(QMimeData &data)> OnCopy;        // may add to what is copied and take away
    std::function<void(const QMimeData &data)> OnPaste; // also for what is dropped
    std::function<bool(const QMimeData &data)> OnCanPaste;

signals:
    void OnChange();                                    // the text is another one, and all that follows from it is done
    void OnChanged();                                   // after it
    void OnCaretMove();
    void OnCurTextStyleChanged();
    void OnSmartPopupClick(QToolButton *button);

protected:
    void keyPressEvent(QKeyEvent *e) override;
    void keyReleaseEvent(QKeyEvent *e) override;
    void contextMenuEvent(QContextMenuEvent *e) override;
    void dropEvent(QDropEvent *e) override;
    void paintEvent(QPaintEvent *e) override;
    QMimeData *createMimeDataFromSelection() const override;
    bool canInsertFromMimeData(const QMimeData *data) const override;
    void insertFromMimeData(const QMimeData *data) override;

private:
    struct Step {
        int first = 0;                                  // paragraph
        QList<RichItem> before, after;                  // the paragraphs that differ
        Caret from, to;
        QChar typed;
    };
    class SpellingMarks;
    void TextChanged();
    void TellCaret();
    void TellStyle();
    bool Record(bool step);
    void Restore(int first, const QList<RichItem> &now, const QList<RichItem> &then, Caret caret);
    void Write(QTextCursor &at, const QList<RichItem> &items);
    QTextCharFormat FormatOf(const RichItem &item) const;
    void PlaceSmartPopup();

    mutable QList<RichItem> items_;
    mutable bool itemsValid_ = false;
    QList<RichItem> settled_;                           // the text after the last step
    Caret settledCaret_, toldCaret_;
    QList<Step> steps_;
    int done_ = 0;                                      // steps that are not undone
    int depth_ = 0, frozen_ = 0, toldStyle_ = 0;
    bool changed_ = false, due_ = false, restoring_ = false, modified_ = false;
    QChar typed_;
    QToolButton *smart_;
    bool smartVisible_ = false;
    SpellingMarks *marks_ = nullptr;
    QColor spellingColor_;
};
