#pragma once
#include "core/base/guarded.h"
#include "core/base/ids.h"

class TfrmMain;
class TZVFramesetContainer;

// The commands of the main window, its menus, and which of them can be used now.
class MainActions : public QObject {
    Q_OBJECT

public:
    explicit MainActions(TfrmMain &main);

    // "Send / print casebook", a dialog of the patient module; allmodules.cpp sets it.
    static inline std::function<void(PatientID patient)> sendCaseBook;

    QAction *Get(const char *name) const;               // a direct child of the main window
    QList<QAction *> GetAll() const;
    QAction *MakeEntry(const char *name, const QString &caption, QMenu *menu);      // the same command under another caption

    QMenu *const newMenu, *const overviews;             // filled by the modules of the shown container
    QMenu *const toolPanel;                             // the user's desktops
    QMenu *const tools, *const debug;                   // shown only where they are wanted
    QMenu *const popupMenu;                             // of every frame

    void UpdateActions();
    // While a casebook is opened, changed or closed nothing else can be started. Calls lie inside each other.
    void SetUIEnabled(bool on);
    bool IsUIEnabled() const { return disabled_ == 0; }

signals:
    void Enabled();                                     // again

private:
    QAction *Add(const char *name, const char *category, const char *icon, const QString &caption, std::function<void()> execute = {});
    QAction *AddForContainer(const char *name, const char *category, const char *icon, const QString &caption, std::function<void(TZVFramesetContainer &)> execute);
    void MakeActions();
    void AddEntries(QMenu *menu, std::initializer_list<const char *> names);
    void MakeMenus();
    void UpdateNewMenu(QMenu *menu, bool shown);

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
