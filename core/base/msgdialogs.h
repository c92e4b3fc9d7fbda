#pragma once

// The one way to ask or tell the user something. Nothing else opens a message box, so a test can answer every question.

enum TModalResult { mrNone = 0, mrOk = 1, mrCancel = 2, mrAbort = 3, mrRetry = 4, mrYes = 6, mrNo = 7 };

enum TMsgDlgType { mtWarning, mtError, mtInformation, mtConfirmation, mtCustom };

enum TMsgDlgButton { mbYes = 1, mbNo = 2, mbOK = 4, mbCancel = 8, mbAbort = 16, mbRetry = 32 };
Q_DECLARE_FLAGS(TMsgDlgButtons, TMsgDlgButton)
Q_DECLARE_OPERATORS_FOR_FLAGS(TMsgDlgButtons)

// A type of its own, so that arguments in the wrong order do not compile.
struct HelpContext {
    int value = 0;

    constexpr HelpContext() = default;
    constexpr explicit HelpContext(int number) : value(number) {}
};

// Without caption it is that of the program. The box shows plain text: a name or a note can hold "<".
TModalResult MessageDlgCaption(const QString &caption, const QString &text, TMsgDlgType type, TMsgDlgButtons buttons, HelpContext help,
                               TMsgDlgButton defaultButton);
TModalResult MessageDlgHelp(const QString &text, TMsgDlgType type, TMsgDlgButtons buttons, HelpContext help, TMsgDlgButton defaultButton);
// The default button is OK, else Yes, else Retry.
TModalResult MessageDlgDefault(const QString &text, TMsgDlgType type, TMsgDlgButtons buttons);

struct Question {
    QString caption, text;
    TMsgDlgType type = mtCustom;
    TMsgDlgButtons buttons = mbOK;
    HelpContext help;
    TMsgDlgButton defaultButton = mbOK;

    TModalResult Harmless() const;      // what Esc and the window's button answer: Cancel, else No, else OK; never a consent
};

// Who answers in place of the user; an empty one brings the box back. Returns who did before.
using Answerer = std::function<TModalResult(const Question &)>;
Answerer SetAnswerer(Answerer answerer);

// The help topic of a form; the shell knows how to show it.
void ShowHelpTopic(HelpContext help);
void SetHelpViewer(std::function<void(HelpContext)> viewer);
