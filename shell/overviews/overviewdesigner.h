#pragma once
#include "framework/overviewstore.h"
#include "framework/storedposform.h"
#include "shell/overviews/overviewlayout.h"

class TDesignPanel;
class TZVdaModule;
class TZVDesignComponent;
class TZVPanel;

// Draws an overview: panels on a grid, each with a small view of a module. OK: it was stored.
class TfrmPanelEdit : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmPanelEdit(QWidget *owner, TOverviewKind kind, const OverviewEntry &overview = {-1});      // a new one has no number yet

    void reject() override;

protected:
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    enum Filter { FilterOff, CaseBookModules, PatAdminModules };
    struct MiniEntry {                  // of the menu "Minimodules"
        QAction *action;
        TModuleID module;
        QString parameters;
    };
    void MakeMenus(QMenuBar &bar);
    QAction *AddCommand(QWidget *menu, const char *name, const QString &caption, std::function<void()> execute, bool checkable = false);
    QAction *Command(const char *name) const { return findChild<QAction *>(name); }

    int ContainerKind() const;
    bool IsOffered(int moduleFlags) const;
    void SetFilter(Filter filter);
    void BuildModuleMenu();
    void CheckModuleItems();
    void AssignModule(const MiniEntry &entry);
    void GuessBestSize();
    void ShowModule(TZVPanel &panel);   // its name and icon

    TZVPanel *AddPanel(const OverviewPanel &drawn);
    void AddPanelAt(QPoint at);
    void SelectPanel(TZVPanel *panel);
    void DeletePanel();
    void Clear();
    void AlignPanels();
    void Sort();
    void ShowProperties();

    OverviewLayout GetLayout() const;
    void LoadLayout(const QString &text);
    void SetModified(bool on);
    QString GetTypeName() const;
    bool Save();                        // false: the user has cancelled
    bool SaveAs();
    bool Store(const QString &name, int number);
    void Export();
    void Import();

    const TOverviewKind kind_;
    Filter filter_ = FilterOff;
    int number_;
    QString name_;
    bool modified_ = false, sorted_ = false;
    QMargins margins_;                  // as last sorted
    QList<TZVPanel *> panels_;          // in the order in which they were drawn
    QList<MiniEntry> entries_;

    QScrollArea *const area_;
    TDesignPanel *const design_;
    TZVDesignComponent *const frame_;
    QMenu *const panelMenu_, *const popModuler_;
    QLabel *status_[4];                 // mouse, chosen panel, margins, name of the overview
};

// Asks for the name of a new overview.
class TfrmSaveOverView : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmSaveOverView(QWidget *owner, TOverviewKind kind, const QString &name);
    QString GetOverviewName() const { return edtName->text().trimmed(); }

private:
    bool Save();
    QListWidget *const lstOverview;
    QLineEdit *const edtName;
};
