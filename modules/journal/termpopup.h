#pragma once
#include "controls/popup.h"
#include "core/base/recordset.h"
#include "core/session/terms.h"

class TZVKeyWordRVEdit;

// Whether a text is a value of that term: an editor shows such values in their own look.
bool IsValidTermValue(const QString &text, const TzvTerm &term);
QString NumericValueMask();                             // a regular expression with the decimal sign of the user's locale
bool MatchesRegExMask(const QString &mask, const QString &text);        // the whole text

// What drops down under the caret of a note: the keywords to choose from, or an input that fits the keyword's term.
class TTermPopupControl : public QObject {
    Q_OBJECT

public:
    static constexpr int longestValue = 100;
    TTermPopupControl(QWidget *owner, TZVKeyWordRVEdit *editor, std::function<const TzvTerm &(TermID)> getTerm);
    ~TTermPopupControl() override;

    // The caret is a rectangle on the screen, as high as its line. Terms are TermID, TermName and Active. Only active keywords are offered.
    void ShowTermList(const QRect &caret, const Recordset &allKeywords, TermID current, const QString &searchText, const Recordset &caseBookKeywords);
    void ShowValueInput(const QRect &caret, TermID term, const QString &text);      // nothing for a term without values
    void Close();
    void Leave();                                       // as a click elsewhere does: what is typed or ticked is kept
    bool IsOpen() const { return form_ && form_->isVisible(); }
    void RepeatItemChanged() { emit OnItemChanged(item_, flag_); }

    std::function<void(int &key, Qt::KeyboardModifiers shift)> OnPopupKeyDown;      // before the input gets it; key 0: it is done with

signals:
    void OnTermSelected(const QString &termName, TermID term);
    void OnValueSelected(const QString &text, bool isBesideText);       // the line has a text that is no value, nor the beginning of this one
    void OnItemChanged(TermID term, int flag);          // another one is highlighted; -1 and 1 when all is closed
    void OnPopupHidden();                               // after the editor has the focus again

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void PopUp(const QRect &caret, QWidget *contents, QWidget *focus);
    void ItemChanged(TermID term, int flag);
    void ValueChosen();
    void PopupHidden();
    void WriteInNote(qsizetype replaced, const QString &text);
    bool BelongsToNote(const QKeyEvent &key);
    TZVfrmPopUp *const form_;
    const QPointer<TZVKeyWordRVEdit> editor_;
    const std::function<const TzvTerm &(TermID)> getTerm_;
    std::function<void()> confirm_;                     // takes what is chosen
    std::function<void()> leave_;                       // takes what is typed or ticked, when the user goes on elsewhere without Enter
    QString typed_;                                     // in place of a value
    bool isLooking_ = false;
    QTimer away_;                                       // since the last key or click
    TermID item_;
    int flag_ = 0;
};
