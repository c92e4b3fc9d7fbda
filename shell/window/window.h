#pragma once
#include "core/session/framedata.h"
#include "core/session/userrights.h"
#include "framework/storedposform.h"
#include "shell/window/form.h"

class CasebookOpener;
class DebugViews;
class EditCommands;
class FramesetSettings;
class FullScreen;
class Help;
class MacroActions;
class MainActions;
class MainCaption;
class MainCommands;
class MainContainers;
class MainMessages;
class MainSession;
class MainToolBars;
class Notification;
class StartList;
class ToolsMenu;
class TZVFramesetContainer;
class TZVMacroCommand;
class TZVStatusBarPlugin;
class UnitViews;
class WorkForChoice;

// The main window of the client. It owns the parts that do the work, one class for each; they reach each other through it.
class TfrmMain : public QMainWindow {
    Q_OBJECT

public:
    TfrmMain();
    ~TfrmMain() override;

    // What other areas call
    bool IsLoggedIn() const;
    int GetActiveIndex() const;                                 // 0: "My work"
    TZVFramesetContainer *GetContainer(int index) const;        // none outside the list
    TZVFramesetContainer *GetActiveContainer() const;
    TZVFramesetContainer *GetMyWorkContainer() const;
    TZVParty *GetPartyInFront() const;                          // of the user at the desk: none while a login covers what is open
    bool SwitchToContainer(int index);                          // false when the user has to stay where he is
    void ExecuteCommandText(const QString &text);               // "Journal:7:4711#miDiagnose;mcOverView;-1:"; see MainCommands
    void UpdateCaption();
    void UpdateActions();
    void Exit();                                                // asks where something is not saved

    MainForm form;
    std::unique_ptr<TZVFrameData> frameData;                    // from the first login to the end; FrameData() is the same
    QString loginName;                                          // as typed; empty after a login without one
    TZVUserRights userRights;

    const std::unique_ptr<TZVStatusBarPlugin> statusPanels;
    const std::unique_ptr<MainActions> actions;
    const std::unique_ptr<MainCaption> caption;
    const std::unique_ptr<FramesetSettings> settings;
    const std::unique_ptr<WorkForChoice> workFor;
    const std::unique_ptr<UnitViews> unitViews;
    const std::unique_ptr<MainContainers> containers;
    const std::unique_ptr<CasebookOpener> casebooks;
    const std::unique_ptr<MainCommands> commands;
    const std::unique_ptr<StartList> startList;
    const std::unique_ptr<MainSession> session;
    const std::unique_ptr<MainMessages> messages;
    const std::unique_ptr<MainToolBars> toolBars;
    const std::unique_ptr<EditCommands> edit;
    const std::unique_ptr<MacroActions> macros;
    const std::unique_ptr<FullScreen> fullScreen;
    const std::unique_ptr<Notification> notification;
    const std::unique_ptr<ToolsMenu> tools;
    const std::unique_ptr<Help> help;
    const std::unique_ptr<DebugViews> debugViews;

protected:
    bool focusNextPrevChild(bool next) override { return FocusNextField(this, next); }
    void showEvent(QShowEvent *e) override;
    void closeEvent(QCloseEvent *e) override;

private:
    bool MayClose();
    bool closeInProgress_ = false;
    QTimer tmrRemoveDblClik_;
};
