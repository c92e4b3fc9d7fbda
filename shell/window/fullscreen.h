#pragma once
#include "framework/storedposform.h"

class TfrmMain;

// Floats over the window while the shown container has the whole of it: names whose casebook that is, leads back, and switches
// between "My work", casebook and tab pages.
class TfrmCloseFullScreen : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmCloseFullScreen(TfrmMain &main);
    void ShowName();
    void reject() override;

private:
    void RefreshMenu();

    TfrmMain &main_;
    QLabel *const lblName_;
    QMenu *const PopupMenu1_;
};

// The whole window for the pages of the shown container. The menu bar comes back while the mouse is at the upper edge.
class FullScreen : public QObject {
    Q_OBJECT

public:
    explicit FullScreen(TfrmMain &main);

    bool IsOn() const { return on_; }
    void Toggle();
    void Leave() { if (on_) Toggle(); }
    void UpdateCaption() { if (form_) form_->ShowName(); }

private:
    void ShowMenuBar();                                 // or hides it, as the mouse and open menus want it

    TfrmMain &main_;
    QPointer<TfrmCloseFullScreen> form_;
    QTimer tmrFullScreen_;
    bool on_ = false, navigatorWasFixed_ = true;
};
