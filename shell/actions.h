#pragma once
#include "core/base/guarded.h"

class TfrmMain;

// The commands of the main window, its menus, and which of them can be used now.
class MainActions : public QObject {
    Q_OBJECT

public:
    explicit MainActions(TfrmMain &main);

    QAction *Get(const char *name) const;               // a direct child of the main window
    QMenu *const newMenu, *const overviews;             // filled by the modules of the shown container
    QMenu *const popupMenu;                             // of every frame
    void ShowDebugMenu(bool on) {}

    void UpdateActions();
    // While a casebook is opened, changed or closed nothing else can be started. Calls lie inside each other.
    void SetUIEnabled(bool on);
    bool IsUIEnabled() const { return disabled_ == 0; }

signals:
    void Enabled();                                     // again

private:
    void UpdateNewMenu(QMenu *menu);
    QAction *Add(const char *name, const QString &caption, const char *icon, const QString &category, std::function<void()> execute);
    void MakeMenus();

    TfrmMain &main_;
    int disabled_ = 0;
};

class UIDisabled {
public:
    explicit UIDisabled(MainActions &actions) : actions_(actions) { actions.SetUIEnabled(false); }
    ~UIDisabled() { guarded(&actions_, [this] { actions_.SetUIEnabled(true); }); }
    Q_DISABLE_COPY_MOVE(UIDisabled)

private:
    MainActions &actions_;
};
