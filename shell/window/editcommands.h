#pragma once
#include "framework/modulemenus.h"

class TfrmMain;
class TZVMiniFrame;
class TZVNavigatorItem;

// Cut, copy, paste and links for whatever has the focus, and the two pop-up menus that modules add their own entries to.
class EditCommands : public QObject {
    Q_OBJECT

public:
    explicit EditCommands(TfrmMain &main);

    void UpdateEditActions();
    void Execute(QAction &action, Qt::Key key);         // C, V, X or A: what the control with the focus does for Ctrl and that key
    void CopyLinks();                                   // of the active frame, for "Paste Link"
    void PopupNavigator(TZVNavigatorItem *item, const QPoint &at);

protected:
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    void MainPopupMenuPopup();
    void FillSendTo();

    TfrmMain &main_;
    QPointer<QWidget> control_;                         // whose keys are watched
    QAction *act00MakeNew_;
    QPointer<TZVMiniFrame> mini_;                       // gets the new record
    QMenu *SendTo1_;
    QMenu *const PopupMenu_Navigator_;
    MergedMenu ofFrame_, ofNavigator_;                  // entries of modules
};
