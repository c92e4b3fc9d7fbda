#include "modules/lab/lab_data.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "formats/messages/zrkmessage.h"
#include "modules/lab/lab_mini.h"
#include "modules/lab/lab_settings.h"
#include "modules/lab/order/order_edit.h"
#include "modules/lab/order/order_overview.h"
#include "modules/lab/quick/quickresult_edit.h"
#include "modules/lab/result/lab_view.h"
#include "modules/lab/result/result_edit.h"
#include "modules/lab/result/result_overview.h"
#include "modules/lab/tracking/lab_watch.h"
#include "modules/record/ownrecords.h"
#include "modules/record/sending.h"

namespace {
// Elements that would be empty stay away.
void SetFilled(const TXMLNode &node, std::initializer_list<std::pair<const char *, QString>> elements)
{
    for (const auto &[name, text] : elements)
        if (!text.isEmpty())
            node.Child(name).SetNodeText(text);
}
}

TZVLabData::TZVLabData(QObject *container)
    : RecordModuleBase(container, module, {.name = "LabOrder",
                                           .records = RecordsOf(&ILab::NewLabOrder, &ILab::GetLabOrders, &ILab::GetLabRecord, &ILab::SignDataRow),
                                           .icon = "laborder", .caption = tr("Lab"), .newMenu = tr("Lab"), .overviewMenu = tr("Lab"),
                                           .settingsFrame = Make<TZVLabSettingsFrame>})
{
    const auto opening = [this](const char *name, const QString &caption, const QString &hint, TModuleClass kind, bool ofResults) {
        const bool isNew = kind == mcNew;
        const char *const icon = ofResults ? "labresult" : "laborder", *const parameters = ofResults && kind != mcCustom2 ? results : "";
        const QString command = OpenFrameText(miLab, kind, isNew ? vsNew : vsNone, DataRowID(-1), parameters);
        TZVAction *const action = AddAction(name, isNew ? "catNew" : "catOverView", caption, hint, isNew ? Icon(icon, "newoverlay") : Icon(icon),
                                            [=, this] { ExecuteCommand(command); });
        action->setProperty("command", command);        // the navigator marks the list that is in front, not both
        return action;
    };
    act07NewLabOrder = opening("act07NewLabOrder", tr("Order"), tr("New lab order"), mcNew, false);
    act07NewLabResult = opening("act07NewLabResult", tr("Result"), tr("New lab result"), mcNew, true);
    act07OverViewLabO = opening("act07OverViewLabO", tr("Orders"), tr("Lab orders overview"), mcOverView, false);
    act07OverViewLabR = opening("act07OverViewLabR", tr("Results"), tr("Lab results overview"), mcOverView, true);
    act00OverViewLabO = opening("act00OverViewLabO", tr("Lab orders"), {}, mcOverView, false);
    act00OverViewLabR = opening("act00OverViewLabR", tr("Lab results"), {}, mcOverView, true);
    act0BWatchOrder = opening("act0BWatchOrder", tr("Lab orders"), tr("Lab tracking orders"), mcCustom1, false);
    act0BWatchResult = opening("act0BWatchResult", tr("Lab results"), tr("Lab tracking results"), mcCustom2, true);
    newMenu->addActions({act07NewLabOrder, act07NewLabResult});
    overviewMenu->addActions({act07OverViewLabO, act07OverViewLabR});
    MainMenuWatch->mnuVisa->addActions({act0BWatchOrder, act0BWatchResult});
}

QWidget *TZVLabData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    const TModuleClass kind = command.GetFrameKind();
    const auto has = [&](const char *parameter) { return !command.param.params.GetValue(parameter).trimmed().isEmpty(); };
    if (ContainerKind() == ckPatAdmin)
        return nullptr;
    if (kind == mcPreView || kind == mcSettings)
        return RecordModuleBase::CreateFrame(parent, command, target);
    if (ContainerKind() == ckMyWork) {
        switch (kind) {
        case mcMini: return new TfrmLabWatch(parent);
        case mcCustom1: return new TfrmLabOrderWatch(parent);
        case mcCustom2: return new TfrmLabResultWatch(parent);
        default: return nullptr;
        }
    }
    switch (kind) {
    case mcMini:
        return new TfrmLabMini(parent);
    case mcView:
        return new TfrmLabView(parent);
    case mcOverView:
        if (has("Results"))
            return new TfrmLabResultOverView(parent);
        return new TfrmLabOrderOverView(parent);
    case mcNew:
    case mcEdit: {
        // The casebook that is read, and the lists of other modules, do not know which kind of record they ask for.
        const DataRowID id = command.param.GetDataRowID();
        if (!has("Results") && !(kind == mcEdit && id && Ask(&ILab::IsLabResult, id)))
            return new TfrmLabOrderEdit(parent);
        const bool userHasChosen = kind == mcNew ? has("DataRowId") || has("FromOverView") : !has("FromWatch");
        if (userHasChosen ? has("Simple") : TZVLabSettings::Load().simpleResultMode)
            return new TfrmQuickResultEdit(parent);
        return new TfrmLabResultEdit(parent);
    }
    default:
        return nullptr;
    }
}

QList<QAction *> TZVLabData::GetActionManager(int containerKind)
{
    if (containerKind == ckCaseBook)
        return {act07NewLabOrder, act07NewLabResult, act07OverViewLabO, act07OverViewLabR, act00OverViewLabO, act00OverViewLabR};
    return containerKind == ckMyWork ? QList<QAction *>{act0BWatchOrder, act0BWatchResult} : QList<QAction *>();
}

ModuleMenu *TZVLabData::GetMainMenu(int containerKind)
{
    for (QAction *const entry : MainMenuWatch->mnuVisa->actions())
        MoveMenuItemToCategory(entry, mcaTracking);
    return containerKind == ckMyWork ? MainMenuWatch : containerKind == ckCaseBook ? MainMenu : nullptr;
}

void TZVLabData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (ContainerKind() == ckMyWork) {
        navigator.AddModuleItem(ngTracking, miLab, nullptr, -1, act0BWatchOrder);
        navigator.AddModuleItem(ngTracking, miLab, nullptr, -1, act0BWatchResult);
    } else if (ContainerKind() == ckCaseBook) {
        const auto settings = TZVLabSettings::Load();
        if (settings.navOrder)
            navigator.AddModuleItem(ngCasebook, miLab, act07NewLabOrder, 0, act00OverViewLabO);
        if (settings.navResult)
            navigator.AddModuleItem(ngCasebook, miLab, act07NewLabResult, 0, act00OverViewLabR);
    }
}

void TZVLabData::GetModuleCommands(int containerKind, CaseBookID, TZVOpenModuleCommandList &commands)
{
    const auto add = [&](const QString &what, TModuleClass kind, const char *parameters = "") {
        const QString caption = (kind == mcNew ? tr("New") : tr("Overview")) + " - " + what;
        commands.GetItem(AddModuleMenuCommand(commands, caption, kind, kind == mcNew ? vsNew : vsNone)).command.param.SetParamText(parameters);
    };
    if (containerKind == ckMyWork) {
        add(tr("Lab tracking order"), mcCustom1);
        add(tr("Lab tracking result"), mcCustom2);
    } else if (containerKind == ckCaseBook) {
        for (const TModuleClass kind : {mcOverView, mcNew}) {
            add(tr("Lab order"), kind);
            add(tr("Lab result"), kind, results);
        }
    }
}

void TZVLabData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    if (containerKind == ckCaseBook)
        info.options = {"1;" + tr("Recent events"), "2;" + tr("Results")};
    else if (containerKind == ckMyWork)
        info.caption = tr("Lab tracking");
}

RecordRows TZVLabData::NewResult()
{
    RecordRows result = FromLabRows(Ask(&ILab::GetLabResult));
    result.Append();
    WriteHead(result);
    result.Post();
    return result;
}

DataRowID TZVLabData::SaveRows(const RecordRows &rows)
{
    return Ask(IsResult(rows) ? &ILab::SaveLabResult : &ILab::SaveLabOrder, ToLabRows(rows));
}

QString TZVLabData::OrderMessage(const LabOrder &order, Recordset attentions)
{
    const auto message = NewZRKMessage();
    const auto body = message.Body().ZRKLabOrder();
    body.SetOurRef(QString::number(order.id.value));
    body.SetOurRefVer(QString::number(order.version));
    body.SetTag(order.tag);
    SetFilled(body, {{"Priority", order.priority}, {"Anamnesis", order.anamnesis}});
    for (const LabMedication &one : order.medication)
        SetFilled(body.Medication().Add(), {{"Medication", one.medication}, {"Dosage", one.dosage}, {"StartDate", DateTimeToXML(one.startDate)},
                                            {"EndDate", DateTimeToXML(one.endDate)}});
    for (const LabCopyTo &to : order.copyTo)
        SetFilled(body.CopyTo().Add(), {{"Name", to.name}, {"Address1", to.address1}, {"Address2", to.address2}, {"Zipcode", to.zipCode},
                                        {"City", to.city}, {"Receiver", to.receiver}});
    body.SetContagiousBlood(attentions.Locate("Category", QVariant("B")));
    body.SetPregnant(attentions.Locate("Category", QVariant("P")));
    SetFilled(body, {{"ReferralComment", order.referralComment}, {"RequestedSampleTime", DateTimeToXML(order.requestedSampleTime)}});
    for (const TZVAddInfoType &info : order.info)
        if (!info.value.isEmpty())
            SetFilled(body.AdditionalInfo().Add(), {{"Name", info.name}, {"Code", info.code}, {"Value", info.value}});
    for (const OrderedAnalysis &one : order.analyses)
        SetFilled(body.Analysis().Add(), {{"Analysis", one.analysis}, {"AnalysisCode", one.externalCode}, {"Specimen", one.specimen},
                                          {"SpecimenCode", one.specimenCode}, {"Location", one.location}, {"LocationCode", one.locationCode}});
    return message.XML();
}

bool TZVLabData::IsStillPregnant(const LabOrder &order, const Recordset &attentions)
{
    if (agreedOn_ == order.patientID || DoubtOfPregnancy(attentions).isEmpty())
        return true;
    if (!::IsStillPregnant(attentions))
        return false;
    agreedOn_ = order.patientID;
    return true;
}

bool TZVLabData::SendLabOrder(DataRowID id)
{
    const RecordRows rows = FromLabRows(Ask(&ILab::GetLabOrder, id));
    const LabOrder order = LabOrder::Read(rows);
    if (!order.id || order.deleted)
        return false;
    const Recordset attentions = Ask(&ILab::GetPatientAttentions, order.patientID, order.caseBookID, "BP");
    if (!IsStillPregnant(order, attentions))
        return false;
    const LabAddress lab = order.lab.value_or(LabAddress());
    return SendCommunicationMessage(dynamic_cast<IDRMsgOut &>(*CoLab::CreateRemote(FrameData()->host)), rows, OrderMessage(order, attentions), lab.addressID,
                                    tr("Lab order to") + ' ' + lab.name);
}

#include "moc_lab_data.cpp"
