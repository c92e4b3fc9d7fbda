#pragma once
#include "framework/actions.h"

class TfrmMain;
class TfrmSettingsPanel;

// The user's tool bars with the commands of the shown container, and the shortcuts that he has chosen.
class MainToolBars : public QObject {
    Q_OBJECT

public:
    explicit MainToolBars(TfrmMain &main);

    void LoadToolbars();                                // of the user who has logged in; "My work" is there
    void SaveToolbars();                                // where he has moved them
    void ReloadToolbars(const QString &desktop);
    void PreparePanel(TfrmSettingsPanel &panel);        // the settings page that knows desktops and shortcuts

    // Another container is shown.
    void UpdateToolbarVisibility();
    void BindModuleButtons(bool createToolBars);
    void AssignShortCuts();                             // to the modules' commands

    QList<QAction *> GetModuleActions() const;          // that take part in the shown container and that the user may use there
    const TZVShortCutList &GetMainShortCuts() const { return MainShortCuts_; }
    const TZVShortCutList &GetModuleShortCuts() const { return ModuleShortCuts_; }

protected:
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    QList<QToolBar *> GetToolBars() const;
    void FillModuleShortCuts();
    void CreateModuleToolbar(QAction *action);

    TfrmMain &main_;
    const TZVShortCutList standard_;                    // as no user has chosen otherwise
    TZVShortCutList MainShortCuts_, ModuleShortCuts_;
};
