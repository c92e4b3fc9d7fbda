#pragma once
#include "core/session/settings.h"
#include "framework/actions.h"
#include "framework/settingsframe.h"

// The user's tool bars in named desktops, and his shortcuts. The main window also uses it without showing it, to build the tool bars.
//
// The target is a QMainWindow of which only the tool-bar areas are used, so tool bars can be moved; the main window's own actions are
// direct children of the window around it. Each tool bar has its kind as property
// "tag": 0 "My work", 1 casebooks, 2 always. In it an action has a button named "btn" and its name, or a placeholder "comp_" and its
// name in which it builds a component. Buttons of module actions are hidden until they are bound to the module of a container.
class TfrmSettingsPanel : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TfrmSettingsPanel(QWidget *parent = nullptr);

    void LoadDesktops(TRegItem *root);                  // of the session's settings
    // The main window's lists; they get the stored shortcuts.
    void SetShortCutLists(TZVShortCutList *modules, TZVShortCutList *main);
    void FillShortCutTrees();
    void SetTargetControl(QMainWindow *target) { target_ = target; }
    void SetOnChange(std::function<void()> handler) { onChange_ = std::move(handler); }     // before tool bars are replaced
    bool largeToolButtons = false;

    void BuildToolBars();                               // of the current desktop
    bool SwitchDesktop(const QString &name);            // builds its tool bars and stores the choice
    void StoreToolBarPlaces();                          // where the user has moved them
    void CopySettings(TRegItem &item) const;            // "Settings\Desktop[n]\name"; the name of the current one in brackets
    bool WorkspaceChanged() const { return saved_; }

    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct ToolBar {
        QPoint place;
        QStringList actions;                            // "-" is a separator
    };
    struct Desktop {
        int number = 0;
        QString name;
        std::array<ToolBar, 3> toolBars;                // by kind
    };
    static Desktop StandardDesktop();
    void WriteDesktops();
    const TZVShortCutList::Entry *FindEntry(const QString &action) const;
    QString CaptionOf(const QString &action) const;
    QKeySequence ShortCutOf(const QString &action) const;
    void AddControl(QToolBar *bar, const QString &action);

    void MakePage();
    void ShowToolBars(int kind, int index);
    void ShowActions();
    void UpdateButtons();
    std::pair<int, int> Selected() const;               // kind and place in the tool bar, -1 for the tool bar itself
    QString SelectedAction() const;
    void MoveAction(int by);
    void AddDesktop();
    void SetShortCut(const QKeySequence &key);

    TRegItem *root_ = nullptr;
    TZVShortCutList *lists_[2] = {};
    QPointer<QMainWindow> target_;
    std::function<void()> onChange_;
    QList<Desktop> desktops_;
    int current_ = 0;
    QMap<QString, QString> shortCuts_;                  // chosen by the user; an empty one takes the action's own away
    bool saved_ = false;

    QComboBox *cmbDesktop_ = nullptr;
    QTreeWidget *treeToolBars_ = nullptr, *treeActions_ = nullptr;
    QKeySequenceEdit *edtShortCut_ = nullptr;
    QPushButton *btnDeleteDesktop_ = nullptr, *btnAdd_ = nullptr, *btnRemove_ = nullptr, *btnUp_ = nullptr, *btnDown_ = nullptr;
};

// A control in a tool bar is shown and hidden through the tool bar.
void ShowToolControl(QWidget *control, bool on);

// Runs an action that builds a component of its own in the place that its property "tag" names, also while it is disabled.
void ExecuteIn(QAction &action, QWidget *place);
