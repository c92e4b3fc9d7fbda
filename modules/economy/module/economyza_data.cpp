#include "modules/economy/module/economyza_data.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/modulemenus.h"
#include "shell/link/insconnect.h"

TZVEconomyZAData::TZVEconomyZAData(QObject *container) : TZVdaModule(container, module), MainMenuMyWork(new ModuleMenu(this))
{
    SetCaption(tr("Economy (ZA)"));
    SetImage(Icon("economy"));
    const auto overview = [this](const char *name) { return AddAction(name, "catOverView", GetCaption(), {}, GetImage(), [this] { OpenFrame(mcOverView); }); };
    const auto bill = [this](const char *name) { return AddAction(name, "catSend", tr("Bill (ZA)"), {}, GetImage(), [this] { SendBill(); }); };
    QAction *const newBill = AddAction("act07EconomyZAPatientNewBill", "catNew", tr("New Bill (ZA)"), {}, Icon("economy", "newoverlay"), [this] {
        OpenFrame(mcOverView, vsNone, DataRowID(-1), "PatientID|" + PatientText());
    });
    overview_ = overview("act07EconomyZAPatientOverview");
    ActionManagerPatient = {newBill, overview_, bill("act40EconomyZAPatientSendTo")};
    ActionManagerMyWork = {overview("act0BEconomyZAMyWorkOverview"), bill("act40EconomyZAMyWorkSendTo")};
    for (QAction *const action : ActionManagerPatient + ActionManagerMyWork)
        action->setVisible(action == overview_);
    MainMenu->mnuCreate->addAction(newBill);
    MainMenu->mnuVisa->addAction(overview_);
    MainMenuMyWork->mnuVisa->addAction(ActionManagerMyWork.first());
    MoveMenuItemToCategory(newBill, mcaPatAdm);
    MoveMenuItemToCategory(overview_, mcaPatAdm);
}

QWidget *TZVEconomyZAData::CreateFrame(QWidget *, const TZVOpenModuleCommand &command, QObject *)
{
    if (command.GetFrameKind() != mcOverView)
        return nullptr;
    const TZVParamList &params = command.param.params;
    if (params.GetValue("PatientID").isEmpty()) {
        Send(Overview, {PatientText()});
        return nullptr;
    }
    QStringList fields{params.GetValue("PatientID"), params.GetValue("ModuleOrigin")};
    bool isNumber = false;
    if (const double start = params.GetValue("AppStart").replace(',', '.').toDouble(&isNumber); isNumber && std::isfinite(start))
        fields << DateTime(start).ToQDateTime().toString("yyyyMMddHHmm");
    Send(OpenPatient, fields);
    return nullptr;
}

QList<QAction *> TZVEconomyZAData::GetActionManager(int containerKind)
{
    return containerKind == ckCaseBook ? ActionManagerPatient : containerKind == ckMyWork ? ActionManagerMyWork : QList<QAction *>();
}

ModuleMenu *TZVEconomyZAData::GetMainMenu(int containerKind)
{
    return containerKind == ckCaseBook ? MainMenu : containerKind == ckMyWork ? MainMenuMyWork : nullptr;
}

void TZVEconomyZAData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (GetParty()->GetContainerKind() != ckMyWork)
        navigator.AddModuleItem(ngPatient, GetModuleID(), nullptr, -1, overview_);
}

void TZVEconomyZAData::VisualPartyChanged()
{
    TZVdaModule::VisualPartyChanged();
    Send(PatientShown, {PatientText()});
}

void TZVEconomyZAData::SendBill() const
{
    const TZVDataRowLinkList links = ContainerOf(*GetParty()).GetDataRowLinks();
    if (!links.isEmpty())
        Send(Bill, {QString::number(links.GetPatient().value), QString::number(ModuleIDToInt(links[0].moduleID)), QString::number(links[0].dataRowID.value)});
}

QString TZVEconomyZAData::PatientText() const
{
    return QString::number(GetParty()->GetPatient().patientID.value);
}

void TZVEconomyZAData::Send(Request request, const QStringList &fields) const
{
    if (TZVINSConnect *const link = TZVINSConnect::Instance())
        link->SendDataEvent(amDataRowNewWithData, GetModuleID(), QString::number(request) + ':' + fields.join(':'), 0);
}

#include "moc_economyza_data.cpp"
