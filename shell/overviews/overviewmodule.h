#pragma once
#include "framework/module.h"
#include "framework/overviewstore.h"

// The overviews that a container offers: the user's own and the common ones that are assigned to his unit or to the type of the casebook.
class TZVOverWiev : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miOverView, mfSettings | mfMyWork | mfCaseBook | mfPatAdmin};
    explicit TZVOverWiev(QObject *container);
    ~TZVOverWiev() override;

    // What others have to know of a change of the stored overviews: what it was, and for which containers.
    enum Update { PrivateChanged = 2, CommonChanged = 4, OfMyWork = 8, OfCaseBooks = 16, OfPatAdmin = 32 };

    // The overview that a command names: "user:ovMyWork:3", "Common:ovJournal:1". Without a name there is none.
    std::optional<TOverViewRec> OverviewToOpen(const TZVModuleParamCommand &command);       // a common one only where it is offered

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void PrivateUpdate(int change) override;
    QList<QAction *> GetActionManager(int) override { return {}; }
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    QString GetCaption(const QString &commandText = {}) const override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

private:
    struct List {                       // an entry of the menus, with its overviews
        std::unique_ptr<QMenu> menu;
        int group;
        bool filled = false;
    };
    int Kind() const;
    static TOverViewRec ReadOverview(const TZVModuleParamCommand &command, TRegItem *common = nullptr);
    TRegItem *GetCommonSettings();      // read once until something changes
    QList<OverviewEntry> GetCommonOverviews();
    void Fill(List &list);
    void AddNavigatorItems(List &list);

    List private_, common_;
    std::unique_ptr<TRegItem> commonSettings_;
    QElapsedTimer commonSettingsAge_;
    QPointer<TZVCustomTreeNavigator> navigator_;
};
