#pragma once
#include "framework/storedposform.h"

// Asks before a command opens a casebook for another person or date.
class TZVMsgBox {
    Q_DECLARE_TR_FUNCTIONS(TZVMsgBox)

public:
    QString text;
    TModalResult ShowModal() const;         // mrOk or mrCancel
};

// Lies over the main window while a dialog is open, without taking its place as the active window.
class TDimmerForm : public QWidget {
    Q_OBJECT

public:
    explicit TDimmerForm(QWidget *mainForm);
    static TDimmerForm *Instance();         // none before the main window

    void SetAlphaBlendValue(int value) { alpha_ = qBound(0, value, 255); }      // 0: never shown
    void ShowOverMainForm();

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    int alpha_ = 0;
};

// Shows a frame as a dialog. The frame ends it: static_cast<QDialog *>(window())->done(mrOk).
class TfrmFrameInterface : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmFrameInterface(QWidget *owner, const QString &name, const QString &caption);
    void SetFrame(QWidget *frame);
};

class TAboutBox {
    Q_DECLARE_TR_FUNCTIONS(TAboutBox)

public:
    static void ShowModal();
};

// A window that only shows a menu, for inspection.
class TDebugMenu : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TDebugMenu(QWidget *owner);
    QMenuBar *GetMainMenu() const { return menu_; }

private:
    QMenuBar *menu_;
};
