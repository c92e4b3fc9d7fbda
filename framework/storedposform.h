#pragma once
#include "core/base/msgdialogs.h"

// Tab in a window. Qt takes a frame that hands its focus to one of its fields for that field, and would never come to those above it.
bool FocusNextField(QWidget *window, bool next);

// What a dialog says of its buttons, where they are not the usual ones.
struct DialogButtons {
    std::function<bool()> onOK;             // checks and stores; when it answers false or throws, the dialog stays open
    std::function<void()> onHelp;           // in place of the form's help topic
    QString okCaption, cancelCaption, helpCaption;
    const char *okName = "btnOK", *cancelName = "btnCancel", *helpName = "btnHelp";         // nullptr: no such button
    QList<QWidget *> first, beforeHelp;     // buttons of the dialog's own
};

// Base of every dialog and tool window: it opens where the user left it, on the screen in any case. The place is kept under the
// object name, so a form that names itself in its constructor has one of its own.
class TZVStoredPosForm : public QDialog {
    Q_OBJECT

public:
    explicit TZVStoredPosForm(QWidget *owner = nullptr, const QString &name = {});
    ~TZVStoredPosForm() override;

    HelpContext helpContext;
    bool useStoredSize = true;

    // OK, Cancel and Help, connected; OK is the default and closes with mrOk.
    //     setLayout(column(list, ButtonRow({.onOK = [this] { return Store(); }})));
    QLayout *ButtonRow(const DialogButtons &buttons = {});
    QPushButton *OKButton() const { return ok_; }       // of that row: to enable it, or to click it for a double click
    QPushButton *CancelButton() const { return cancel_; }

    bool PositionRestored();                // a form with a size of its own takes it only when the user has left none
    int exec() override;
    TModalResult ShowModal();               // a closed window is mrCancel
    void ShowHelp() const { ShowHelpTopic(helpContext); }
    void setVisible(bool visible) override;
    void reject() override;                 // asks before a text is lost that was written here; a form with a question of its own calls QDialog's

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override { return FocusNextField(this, next); }

private:
    QPushButton *ok_ = nullptr, *cancel_ = nullptr, *help_ = nullptr;
    std::optional<bool> restored_;
    bool shown_ = false;
};

// "IniUser\Forms\" and the name of the form: left, top, width, height and window state. Without a stored place the main window is
// maximized and others stay as they are.
bool RestoreFormPosition(QWidget *form, bool keepWindowState, bool withSize = true);
void SaveFormPosition(const QWidget *form);
void EnsureFormOnScreen(QWidget *form);

int LookupHelpID(const QString &name);      // 0 when the help has none of that name
