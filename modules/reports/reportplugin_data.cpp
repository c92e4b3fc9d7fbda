#include "modules/reports/reportplugin_data.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/files.h"
#include "core/facade/reportplugin.h"
#include "core/session/framedata.h"
#include "modules/reports/reportplugin_container.h"
#include "modules/reports/reportplugin_overview.h"
#include "modules/reports/reportplugin_view.h"
#include "shell/link/insconnect.h"

std::function<bool()> IsHubConnected = [] {
    const TZVINSConnect *const link = TZVINSConnect::Instance();
    return link && link->IsConnected();
};

TZVReportPluginData::TZVReportPluginData(QObject *container)
    : TZVdaModule(container, module), viewAction_(AddAction("act0BViewPluginReport", "catOverView", tr("Reports"), tr("Plugin reports"), Icon("report"),
                                                            [this] { OpenFrame(mcOverView); }))
{
    SetCaption(tr("Report"));
    SetImage(Icon("report"));
    MainMenu->mnuVisa->addAction(viewAction_);
}

QWidget *TZVReportPluginData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcSettings: return new TZVReportPluginSettingsFrame(parent);
    case mcOverView: return new TfrmReportPluginOverView(parent);
    case mcEdit: return new TfrmReportPluginContainerV2(parent);
    case mcView: return new TfrmReportPluginView(parent);
    default: return nullptr;
    }
}

void TZVReportPluginData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngAdministration, GetModuleID(), nullptr, -1, viewAction_);
}

void TZVReportPluginData::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, tr("Overview"), mcOverView);
}

Recordset TZVReportPluginData::GetPluginReports()
{
    return CoReportPlugin::CreateRemote(FrameData()->host)->GetReports(FrameData()->ticket);
}

bool TZVReportPluginData::FetchReportDll(const QString &guid, TDllRunRec &report)
{
    const Recordset row = CoReportPlugin::CreateRemote(FrameData()->host)->GetReport(FrameData()->ticket, guid);
    QByteArray library = row.Bytes("DLL");
    if (library.isEmpty())
        return false;
    QBuffer content(&library);
    content.open(QIODevice::ReadOnly);
    TZVTempFile file("dll");
    file.LoadFromStream(content);
    file.SetDeleteOnFree(false);
    report = {file.GetFileName(), row.Int("RunParam"), row.Text("Name")};
    return true;
}

Recordset TZVReportPluginData::ExecuteReportQuery(const QUuid &guid, const QString &query, const QString &parameters)
{
    return CoReportPlugin::CreateRemote(FrameData()->host)->ExecuteQuery(FrameData()->ticket, guid.toString(), query, parameters);
}

#include "moc_reportplugin_data.cpp"
