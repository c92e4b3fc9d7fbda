#pragma once
#include "core/base/record.h"
#include "framework/module.h"

struct TZVWebBrowserSettings {
    bool defaultBrowser = false;        // the system's, in place of ours
    bool newTab = true;

    static TZVWebBrowserSettings Load();
    static constexpr auto Fields()
    {
        return std::tuple{Field{"DefaultBrowser", &TZVWebBrowserSettings::defaultBrowser}, Field{"NewTab", &TZVWebBrowserSettings::newTab}};
    }
};

struct WebLink {
    QString name, url, description;

    static constexpr auto Fields() { return std::tuple{Field{"Name", &WebLink::name}, Field{"URL", &WebLink::url}, Field{"Description", &WebLink::description}}; }
};

// A program of another maker that the hub runs for the patient in front.
struct ExtModuleEntry {
    int id = 0;
    QString name, classID;
    bool caseBook = false, myWork = false, sendTo = false, mini = false;

    bool IsOfferedIn(int containerKind) const { return containerKind == ckMyWork ? myWork : caseBook; }
    static constexpr auto Fields()
    {
        using M = ExtModuleEntry;
        return std::tuple{Field{"ExtModuleID", &M::id}, Field{"Name", &M::name}, Field{"ClassID", &M::classID}, Field{"Casebook", &M::caseBook},
                          Field{"Mywork", &M::myWork}, Field{"SendTo", &M::sendTo}, Field{"Minimodule", &M::mini}};
    }
};

// Web pages, the user's links, outside programs in a tab, and the unit's external modules.
class TZVWebBrowserData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miWebBrowser, mfMini | mfSettings | mfMyWork | mfCaseBook | mfPatAdmin};
    explicit TZVWebBrowserData(QObject *container);
    ~TZVWebBrowserData() override;

    static Recordset GetWebAddresses();
    void SaveWebAddresses(const Recordset &links);      // menu and navigator follow
    static void RunExtModule(int id, const QString &data = {});
    static QString PageCommand(const QString &url, const QString &caption = {});
    void OpenFile(const QString &name);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QString GetCaption(const QString &commandText = {}) const override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    void Activate() override {}                         // it hears no messages

private:
    const std::vector<ExtModuleEntry> &GetExtModules() const;
    void BuildMenu(int containerKind);
    void RefreshLinks();
    void OpenLink(int id);
    void SendToExtModule(int id);

    TZVAction *act0BViewBrowser, *act0BOpenFile, *act00Links;
    QMenu *const menu_;
    QPointer<TZVCustomTreeNavigator> navigator_;
    std::map<int, QAction *> sendTo_;
    mutable std::optional<std::vector<ExtModuleEntry>> extModules_;
};
