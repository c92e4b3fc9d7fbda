#pragma once
#include "controls/richtext/richedit.h"
#include "framework/storedposform.h"
#include "modules/journal/spelling.h"

// Walks through the misspelt words of a note, or of its selection, and writes corrections into it; each is a step that can be undone.
// The owner shows the dialog only when a dictionary could be reached.
class TfrmModalSpellChecker : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmModalSpellChecker(QWidget *owner, TZVRichViewEdit *note, std::unique_ptr<Spelling> spelling = std::make_unique<Spelling>());
    ~TfrmModalSpellChecker() override;
    bool IsConnected() const { return spelling_->IsReady(); }

protected:
    void showEvent(QShowEvent *e) override;

private:
    void GetStarted();
    void LoadNextItemForSpellCheck();                   // the next misspelt word
    void ShowDone();
    int WriteBackItem();                                // answers where the word now ends in the note
    void Change();
    void Leave(std::function<void()> word);
    void UpdateButtons();

    TZVRichViewEdit *const note_;
    const std::unique_ptr<Spelling> spelling_;
    const TZVRichViewEdit::Caret caret_;
    QTextCursor at_, end_, back_;                       // they stay in place while the text between them changes
    RichItem item_;                                     // that holds the word
    Spelling::Word word_;
    QTextCursor from_, to_;                             // the word in the dialog, whatever is typed around it or in its place
    bool started_ = false, filling_ = false;
    bool edited_ = false, typed_ = false;               // by the user; and no suggestion was chosen since
    QWidget *Panel1 = nullptr, *Panel2 = nullptr;
    TZVRichViewEdit *RichViewEdit1 = nullptr;
    QListWidget *ListBox1 = nullptr;
    QPushButton *btnChange = nullptr, *Button1 = nullptr;
};
