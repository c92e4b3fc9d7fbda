#pragma once
#include "controls/richtext/richview.h"
#include "core/session/terms.h"

// What the user should know of the keyword that he writes, or how notes are written.
class KeywordHelp : public TRichView {
    Q_OBJECT

public:
    KeywordHelp();
    void ShowTerm(const TzvTerm &term, bool withType);
    void ShowEditingTips();
    static QString InputIcon(TermInput input);          // none for a keyword without value
    static QString InputHint();
};

// Searches a text, and replaces what it finds. It stays open while the user writes.
class TextFindDialog : public QDialog {
    Q_OBJECT

public:
    TextFindDialog(QWidget *owner, bool replaces);

    std::function<void(const QString &text, int options)> OnFind;           // options of TZVRichViewEdit
    std::function<void(const QString &text, int options, const QString &with, bool all)> OnReplace;

private:
    int Options() const;
    QLineEdit *edtFind_;
    QCheckBox *chkWholeWord_, *chkMatchCase_;
    QRadioButton *rbUp_ = nullptr;
};
