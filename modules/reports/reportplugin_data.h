#pragma once
#include "core/base/recordset.h"
#include "framework/module.h"

// A report that was fetched from the server.
struct TDllRunRec {
    QString fileName;                   // whoever fetched it deletes it
    int runParam = 0;                   // the form to show
    QString name;
};

// Reports of other makers, which the clinic keeps on its server.
class TZVReportPluginData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miReport, mfSettings | mfMyWork};
    explicit TZVReportPluginData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

    static Recordset GetPluginReports();
    static bool FetchReportDll(const QString &guid, TDllRunRec &report);
    static Recordset ExecuteReportQuery(const QUuid &guid, const QString &query, const QString &parameters);

private:
    TZVAction *const viewAction_;
};

// Reports run only beside the hub, which their makers may use. A test puts its own answer in its place.
extern std::function<bool()> IsHubConnected;
