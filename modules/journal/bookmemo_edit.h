#pragma once
#include "modules/journal/bookmemo_template.h"
#include "modules/record/recordedit.h"

class KeywordHelp;
class TTermPopupControl;
class TextFindDialog;

// Where a note is written: title, keywords with their values, and free text. A panel beside it explains the keyword at the caret.
class TfrmBookMemoEditRV : public RecordEdit<TZVBookMemoData> {
    Q_OBJECT

public:
    explicit TfrmBookMemoEditRV(QWidget *parent);

    void InitFrame() override;
    bool Save() override;
    void PrivateUpdate(int value) override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    QString GetViewName() const override { return "EditRV"; }
    QMenu *GetPopupMenu(QWidget *) override { return PopupMenu; }
    std::optional<bool> CanCopy() override;
    std::optional<bool> CanCut() override { return CanCopy(); }
    std::optional<bool> CanPaste() override;

protected:
    void FillChoices() override;
    void ShowRecord() override;
    void hideEvent(QHideEvent *event) override;

private:
    void MakeActions();
    QAction *AddEditAction(const char *name, const QString &caption, const QString &hint, const char *keys, const char *icon, std::function<void()> work);
    void LoadSettings();
    bool ValidateBeforeSave();
    QString AddTemplate(bool ask);                      // answers its name
    void ToggleAttribute(bool isSet, bool (TZVKeyWordRVEdit::*apply)());
    void ForceAutoCorrection();
    void CheckSpelling();
    void ShowFindDialog(bool replaces);
    void KeyDown(int &key, Qt::KeyboardModifiers shift);
    void UpdateActions();

    // What drops down under the caret, and the panel beside the note
    void ShowInputControl();
    void ShowKeywordList(const QString &text, int kind);
    QRect GetCaretScreenRect(int left) const;
    void TermSelected(const QString &name, TermID id);
    void ValueSelected(const QString &value, bool isBesideText);
    void PopupKeyDown(int &key, Qt::KeyboardModifiers shift);
    void UpdateKeywordInfo(bool forced);
    void UpdateSmartPopup();

    TZVKeyWordRVEdit *const ZVKeyWordRVEdit;
    KeywordHelp *const rvKeywordInfo;
    TTermPopupControl *const popup_;
    QMenu *const PopupMenu;
    QPointer<TextFindDialog> find_;
    QMap<QString, QAction *> actions_;
    TAvailableKeyWords keywords_;
    Recordset caseBookKeywords_;
    QStringList messages_;                              // what was changed when the note was loaded
    TermID shownTerm_;                                  // in the panel
    TPanelState panelState_ = spSlide;                  // before something dropped down
    bool autoCorrects_ = false, showButtonForKeywords_ = true, showButtonForValues_ = true;
    bool keepsText_ = false;                            // while a saved note is read again, its text stands as it was written
};
