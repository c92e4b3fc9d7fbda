#include "modules/economy/module/economy_data.h"
#include "controls/navigator.h"
#include "controls/richtext/laidoutonce.h"
#include "controls/richtext/richview.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "formats/messages/modulemessage.h"
#include "frames/addresses/addressformlist.h"
#include "frames/minis.h"
#include "frames/patientstyles.h"
#include "framework/macrocommand.h"
#include "modules/economy/accounting/sessionhistory.h"
#include "modules/economy/cashregister/economy_overview.h"
#include "modules/economy/claims/claim_list.h"
#include "modules/economy/claims/claim_view.h"
#include "modules/economy/claims/claimbasis_overview.h"
#include "modules/economy/claims/claimbasis_view.h"
#include "modules/economy/claims/claimdiagnose.h"
#include "modules/economy/invoices/companyinvoice.h"
#include "modules/economy/module/pendingarticles.h"
#include "modules/economy/reports/companyoverview.h"
#include "modules/economy/reports/reportviews.h"
#include "modules/economy/reports/sessionreport.h"
#include "modules/economy/session/economyfunctions.h"
#include "modules/economy/session/ecsession.h"
#include "modules/economy/settings/economy_settings.h"
#include "modules/economy/summations/summation_overview.h"
#include "modules/economy/summations/summation_view.h"

namespace {
// The same for all containers of one login.
struct LoginRegisters {
    Ticket ticket;
    UnitID unit;
    QList<TModuleAndCashRegItem> list{{}};
    bool claimDiagnosisPrompt = false, hasSwePrivateModule = false;
};

void LoadCashRegisters(LoginRegisters &registers)
{
    Recordset rows = Ask(&IEcClient::GetUnitCashRegisters, registers.unit);
    if (!rows.IsEmpty())
        registers.list.clear();
    std::set<int> modules;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        registers.list << TModuleAndCashRegItem{rows.Int("EcCashRegID"), rows.Int("EcModuleID"), rows.Text("EcCashRegName"),
                                                rows.Text("EcModuleName"), rows.RecNo()};
        modules.insert(rows.Int("EcModuleID"));
    }
    for (const int ecModuleID : modules)
        if (const IXMLEcModuleCommonSettings settings = LoadEcModuleCommonSettings(ecModuleID); IsSwePrivate(settings)) {
            registers.hasSwePrivateModule = true;
            registers.claimDiagnosisPrompt |= settings.AddDiagnosisToArticle() > 0;
        }
}

// Read when a login first needs them: "My work" builds its menus before it is told of the new session.
const LoginRegisters &Registers()
{
    static LoginRegisters registers;
    if (registers.ticket != FrameData()->ticket || registers.unit != FrameData()->unitID) {
        registers = {FrameData()->ticket, FrameData()->unitID};
        guarded(qApp, [] { LoadCashRegisters(registers); });
    }
    return registers;
}

QString RegisterCaption(const TModuleAndCashRegItem &cashRegister)
{
    return cashRegister.ecCashRegName.trimmed() + " (" + cashRegister.ecModuleName.trimmed() + ')';
}

void AddRegisterParams(TZVParamList &params, const TModuleAndCashRegItem &cashRegister)
{
    params.Add("Name", "CashRegister");
    params.Add("EcCashRegID", QString::number(cashRegister.ecCashRegID));
    params.Add("EcModuleID", QString::number(cashRegister.ecModuleID));
    params.Add("EcCashRegName", cashRegister.ecCashRegName);
    params.Add("EcModuleName", cashRegister.ecModuleName);
}

// Name and validity of each; where they are of several economy modules, these are named.
QList<QStringList> StatusLines(Recordset statuses)
{
    statuses.Last();
    const int lastModule = statuses.Int("EcModuleID");
    statuses.First();
    const bool several = statuses.Int("EcModuleID") != lastModule;
    QList<QStringList> lines;
    for (; !statuses.Eof(); statuses.Next()) {
        const QString end = statuses.IsNull("ValidTo") ? TZVEconomyData::tr("Not limited") : DateToDisplayString(false, statuses.Date("ValidTo"));
        lines << QStringList{statuses.Text("EcItemName"), TZVEconomyData::tr("Valid to") + ": " + end};
        if (several)
            lines.last() << statuses.Text("EcModuleName");
    }
    return lines;
}

class TfrmEcPatStatus : public GridMini {
public:
    explicit TfrmEcPatStatus(QWidget *parent) : GridMini(parent, TZVEconomyData::tr("Economy - discount/status")) {}
    void Activate() override { ExecuteCommand(TZVEconomyData::CashRegisterCommand(Registers().list.first(), GetParty()->GetPatient().patientID)); }

private:
    QList<MiniGroup> Load(int) override
    {
        const QList<QStringList> lines = StatusLines(GetPatientItemRegistrations(GetParty()->GetPatient().patientID));
        return {{.widths = QList{120, 130, 100}.first(lines.value(0).size()), .rows = lines}};
    }
};

template<class Frame> QWidget *Make(QWidget *parent)
{
    return new Frame(parent);
}

struct NamedFrame {
    TModuleClass kind;
    const char *name;
    QWidget *(*make)(QWidget *parent);
};
constexpr NamedFrame frames[] = {
    {mcOverView, "CashRegister", Make<TfrmeconomyOverView>},
    {mcOverView, "SessionHistory", Make<TfrmEconomySessionHistoryView>},
    {mcOverView, "PendingArticle", Make<TfrmEconomyPendingArticleOverview>},
    {mcOverView, "CompanyInvoice", Make<TfrmEconomyCompanyInvoice>},
    {mcOverView, "PeriodSummationOverView", Make<TfrmEcPeriodSummationOverView>},
    {mcOverView, "PeriodSummationView", Make<TfrmEcPeriodSummationView>},
    {mcOverView, "ExportFileView", Make<TfrmEcExportFileView>},
    {mcNew, "PeriodSummationNew", Make<TfrmEcPeriodSummationNew>},
    {mcOverView, "ClaimBasisOverView", Make<TfrmEcClaimBasisOverView>},
    {mcOverView, "ClaimBasisView", Make<TfrmEcClaimBasisView>},
    {mcNew, "ClaimBasisView", Make<TfrmEcClaimBasisView>},
    {mcOverView, "ClaimList", Make<TfrmEcClaimList>},
    {mcView, "ClaimView", Make<TfrmEcClaimView>},
    {mcOverView, "SessionReport", Make<TfrmEcSessionReport>},
    {mcOverView, "CustReports", Make<TfrmEcCustReport>},
    {mcOverView, "CompanyOverview", Make<TfrmEconomyCompanyOverview>},
    {mcOverView, "EcReportDisplay", Make<TfrmEcReportDisplay>},
};
}

QString EconomyCommand(const QString &name, const QList<std::pair<QString, QString>> &params, TModuleClass kind, TViewState state)
{
    TZVOpenModuleCommand command(miEconomy, kind);
    command.param.SetViewState(state);
    command.param.params.Add("Name", name);
    for (const auto &[key, value] : params)
        command.param.params.Add(key, value);
    return command.GetText();
}

TZVEconomyData::TZVEconomyData(QObject *container) : TZVdaModule(container, module), MainMenu1(new ModuleMenu(this))
{
    SetCaption(tr("Economy"));
    SetImage(Icon("economy"));
    act0FNewPaymentDefault = AddAction("act0FNewPaymentDefault", "catNew", tr("Payment"), tr("Payment"), Icon("economy", "newoverlay"),
                                       [this] { OpenCashRegister(CashRegisterList().first(), true); });
    act0BOpenCashRegDefault = AddAction("act0BOpenCashRegDefault", "catOverView", tr("Cash register"), tr("Cash register"), Icon("economy"),
                                        [this] { OpenCashRegister(CashRegisterList().first(), false); });
    myWorkActions_ = {act0FNewPaymentDefault, act0BOpenCashRegDefault};
    const auto add = [this](QMenu *menu, const char *name, const QString &caption, const char *icon, const char *frame,
                            const QList<std::pair<QString, QString>> &params = {}) {
        const bool isNew = menu == MainMenu->mnuCreate;
        const QString command = EconomyCommand(frame, params, isNew ? mcNew : mcOverView, isNew ? vsNew : vsView);
        menu->addAction(myWorkActions_.emplace_back(AddAction(name, isNew ? "catNew" : "catOverView", caption, caption, Icon(icon, isNew ? "newoverlay" : ""),
                                                              [this, command] { ExecuteCommand(command); })));
    };
    add(MainMenu->mnuCreate, "act0BNewPeriodSummation", tr("Summation"), "summary", "PeriodSummationNew");
    add(MainMenu->mnuCreate, "act0BNewClaimBasis", tr("Claim basis"), "document", "ClaimBasisView");
    QMenu *const economy = MainMenu->mnuVisa->addMenu(tr("Economy"));
    add(economy, "act0BPeriodSummation", tr("Period summation"), "summary", "PeriodSummationOverView");
    add(economy, "act0BEcCustReports", tr("Reports"), "report", "CustReports");
    add(economy, "act08InstantReport", tr("Instant report"), "report", "CustReports", {{"ReportType", "InstantReport"}});
    add(economy, "act08SessionReport", tr("Session History"), "clock", "SessionHistory");
    add(economy, "act0BCompanyOverView", tr("Company list"), "company", "CompanyOverview");
    add(economy, "act0BEconomyCompanyInvoice", tr("Company invoice"), "company", "CompanyInvoice");
    add(economy, "act08PendingArticle", tr("Pending article"), "pending", "PendingArticle");
    QMenu *const claims = MainMenu->mnuVisa->addMenu(tr("Claim/Reimbursement"));
    claimMenu_ = claims->menuAction();
    add(claims, "act0BCurrentClaimBasis", tr("Claim basis in progress"), "document", "ClaimBasisView");
    add(claims, "act08ClaimList", tr("Claim list"), "overview", "ClaimList");
    add(claims, "act08ClaimBasisOverView", tr("Claim basis - log"), "overview", "ClaimBasisOverView");
    Events().SetOnNewWithData([this](TModuleID sender, const QString &xml) { HandleDiagnosisMessage(sender, xml); });
}

void TZVEconomyData::Activate()
{
    TZVdaModule::Activate();
    SetMessageFlags(hfOthersNew | hfOthersUpdated | hfOthersDeleted | hfCaseBookModules | hfWhileInactive);
}

const QList<TModuleAndCashRegItem> &TZVEconomyData::CashRegisterList()
{
    return Registers().list;
}

QString TZVEconomyData::CashRegisterCommand(const TModuleAndCashRegItem &cashRegister, PatientID patient)
{
    if (!cashRegister.ecCashRegID)
        return {};
    TZVMacroCommand step({myWork, PatientID(0)}, TZVOpenModuleCommand(miEconomy, mcOverView));
    AddRegisterParams(step.module.param.params, cashRegister);
    if (cashRegister.index)
        step.module.param.params.Add("Index", QString::number(cashRegister.index));
    if (patient)
        step.module.param.params.Add("EcPatientID", QString::number(patient.value));
    return step.GetText();
}

void TZVEconomyData::OpenCashRegister(const TModuleAndCashRegItem &cashRegister, bool withPatient)
{
    ExecuteCommand(CashRegisterCommand(cashRegister,
                                       withPatient && GetParty()->GetContainerKind() != ckMyWork ? GetParty()->GetPatient().patientID
                                       : PatientID()));
}

// Menus and navigator

QAction *TZVEconomyData::CashRegisterAction(int position, bool payment)
{
    const QList<TModuleAndCashRegItem> &registers = CashRegisterList();
    const QString name = (payment ? "actNewPaymentDyn" : "actOpenCashRegDyn") + QString::number(position);
    QAction *action = position ? findChild<QAction *>(name) : payment ? act0FNewPaymentDefault : act0BOpenCashRegDefault;
    if (!action)
        action = AddAction(name, payment ? "catNew" : "catOverView", {}, {}, CashRegisterAction(0, payment)->icon(),
                           [this, position] { OpenCashRegister(CashRegisterList().value(position), true); });
    action->setText(registers.size() > 1 ? RegisterCaption(registers[position]).replace('&', "&&") : payment ? tr("Payment") : tr("Cash register"));
    action->setEnabled(registers.value(position).ecCashRegID);
    if (!action->isEnabled())
        action->setToolTip(tr("You don't have access to any cash register. Please contact your administrator."));
    return action;
}

QList<QAction *> TZVEconomyData::GetActionManager(int containerKind)
{
    CashRegisterAction(0, false);
    QAction *const payment = CashRegisterAction(0, true);
    return containerKind == ckMyWork ? myWorkActions_ : containerKind == ckCaseBook || containerKind == ckPatAdmin ? QList{payment} : QList<QAction *>();
}

ModuleMenu *TZVEconomyData::GetMainMenu(int containerKind)
{
    claimMenu_->setVisible(Registers().hasSwePrivateModule);
    EnsureCashRegisterMenus();
    return containerKind == ckCaseBook || containerKind == ckPatAdmin ? MainMenu1 : MainMenu;
}

void TZVEconomyData::EnsureCashRegisterMenus()
{
    if (std::exchange(hasRegisterMenus_, true))
        return;
    FillCashRegisterMenu(MainMenu->mnuVisa, tr("Cash register"), false);
    FillCashRegisterMenu(MainMenu->mnuCreate, tr("Payment"), true);
    FillCashRegisterMenu(MainMenu1->mnuCreate, tr("Payment"), true);
}

void TZVEconomyData::FillCashRegisterMenu(QMenu *menu, const QString &caption, bool payment)
{
    if (CashRegisterList().size() > 1)
        menu = menu->addMenu(CashRegisterAction(0, payment)->icon(), caption);
    for (int i = 0; i < CashRegisterList().size(); ++i)
        menu->addAction(CashRegisterAction(i, payment));
}

void TZVEconomyData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (GetParty()->GetContainerKind() != ckMyWork)
        return;
    const QList<TModuleAndCashRegItem> &registers = CashRegisterList();
    const bool several = registers.size() > 1;
    TZVNavigatorItem *const item = navigator.AddModuleItem(ngAdministration, miEconomy, nullptr, -1,
                                                           several ? nullptr : CashRegisterAction(0, false), tr("Cash register"));
    for (int i = 0; item && several && i < registers.size(); ++i) {
        QAction *const action = CashRegisterAction(i, false);
        action->setProperty("command", TZVMacroCommand(CashRegisterCommand(registers[i])).module.GetText());
        navigator.AddModuleChildItem(item, miEconomy, nullptr, -1, action, RegisterCaption(registers[i]));
    }
}

void TZVEconomyData::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    for (const TModuleAndCashRegItem &cashRegister : CashRegisterList()) {
        const int item = AddModuleMenuCommand(commands, tr("Cash register") + ' ' + cashRegister.ecCashRegName + '/' + cashRegister.ecModuleName, mcOverView);
        AddRegisterParams(commands.GetItem(item).command.param.params, cashRegister);
    }
}

void TZVEconomyData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    info.visible = containerKind == ckCaseBook || containerKind == ckPatAdmin;
    if (info.visible)
        info.options = {"MINIMODPATSTATUS;" + tr(" Patient status")};
}

// Frames

QWidget *TZVEconomyData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    for (const NamedFrame &frame : frames)
        if (frame.kind == command.GetFrameKind() && command.param.params.GetValue("Name") == frame.name)
            return frame.make(parent);
    switch (command.GetFrameKind()) {
    case mcMini: return GetParty()->GetContainerKind() == ckMyWork ? nullptr : new TfrmEcPatStatus(parent);
    case mcSettings: return new TZVEconomySettingsFrame(parent);
    case mcOverView: TakeOverFromPlanner(command.param.params); break;
    case mcNew: ReceiveExportFile(command.param.params); break;
    case mcPatientPreView: AddPatientPreview(*qobject_cast<TRichView *>(target)); break;
    default: break;
    }
    return nullptr;
}

// An open register takes an arriving patient by itself. Where there is none, he would stand at the desk and nobody be told. The
// registers pass over a patient of the waiting list; he comes this way too.
void TZVEconomyData::TakeOverFromPlanner(const TZVParamList &params)
{
    const PatientID patient(params.GetValue("PatientID").toInt());
    TThisEcSession session;
    if (patient && params.Has("ModuleOrigin") && SelectCashRegister(session))
        ExecuteCommand(CashRegisterCommand({session.ecCashRegID, session.ecModuleID, session.ecCashRegName, session.ecModuleName}, patient));
}

Recordset TZVEconomyData::GetPatientRebateStatuses() const
{
    return GetPatientItemRegistrations(GetParty()->GetPatient().patientID);
}

void TZVEconomyData::AddPatientPreview(TRichView &view) const
{
    const PatientID patient = GetParty()->GetPatient().patientID;
    const QList<QStringList> statuses = StatusLines(GetPatientRebateStatuses());
    const Recordset preset = Ask(&IEcClient::GetPatientPayingParty, patient);
    QList<QStringList> payers;
    if (const auto company = preset.Get<AddressID>("AddressID"))
        payers << QStringList{tr("Company") + ": ", TZVAddressFormList().GetAddressField(company, "Name")};
    if (preset.Int("RelativeID") > 0)
        if (Recordset relatives = Ask(&IEcClient::GetPatientRelatives, patient); relatives.Locate("RelativeID", preset.Int("RelativeID")))
            payers << QStringList{tr("Relative") + ": ", relatives.Text("Name")};
    if (statuses.isEmpty() && payers.isEmpty())
        return;
    RichWriter text = view.Writer();
    text.AddText(tr("Economy"), ptHeading, ppHeading);
    const auto add = [&](const QString &heading, const QList<QStringList> &lines, const QList<int> &widths) {
        if (lines.isEmpty())
            return;
        text.AddText(heading, ptSubheading, ppSubheading);
        const RichTable table = text.AddTable(int(lines.size()), int(widths.size()));
        const LaidOutOnce once(table.Table()->document());
        table.SetWidths(QTextLength::FixedLength, widths);
        for (int row = 0; row < lines.size(); ++row)
            for (int column = 0; column < lines[row].size(); ++column)
                table.Cell(row, column).AddText(lines[row][column], ptText, column ? ppDefault : ppLine);
    };
    add(tr("Discount/status"), statuses, {150, 150, 150});
    add(tr("Optional payer"), payers, {150, 200});
}

// What others tell the module

void TZVEconomyData::HandleDiagnosisMessage(TModuleID sender, const QString &xml)
{
    if (sender != miDiagnose || !Registers().claimDiagnosisPrompt)
        return;
    QList<TFormClaimDiagnoseAndConfirm::Diagnosis> diagnoses;
    for (const auto diagnosis : GetZRKModuleMessage(LoadXMLText(xml)).Module().Diagnose())
        diagnoses.append({diagnosis.Code(), diagnosis.Name()});
    if (!diagnoses.isEmpty())
        TFormClaimDiagnoseAndConfirm::Offer(GetParty()->GetPatient().patientID, diagnoses, GetParty()->GetDate());
}

void TZVEconomyData::DataRowUpdated(TModuleID sender, DataRowID id)
{
    if (sender == miDiagnose && id && Registers().claimDiagnosisPrompt)
        TFormClaimDiagnoseAndConfirm::OfferInPlaceOf(id, GetParty()->GetPatient().patientID, GetParty()->GetCaseBookID());
}

void TZVEconomyData::ReceiveExportFile(const TZVParamList &params)
{
    const int summation = params.GetValue("TRSUMMATIONID").toInt(), fileExport = params.GetValue("ECFILEEXPORTID").toInt();
    const QString description = params.GetValue("ECFILEEXPORTDESCR"), content = params.GetValue("FILECONTENT");
    if (summation > 0 && fileExport > 0 && !description.isEmpty() && !content.isEmpty()) {
        const WaitCursor wait;
        Ask(&IEcClient::SaveExportFile, fileExport, summation, description, content);
    } else {
        if (summation || fileExport || !description.isEmpty() || !content.isEmpty())
            MessageDlgCaption(tr("Log file"), QStringList{tr("Wrong or incomplete parameters."), {}, "TrSummationID = " + QString::number(summation),
                                                          "EcFileExportID = " + QString::number(fileExport), "FileExportDescription = " + description.trimmed(),
                                                          "File content exists = " + QString(content.isEmpty() ? "0" : "-1")}.join("\r\n"),
                              mtInformation, mbOK, {}, mbOK);
        return;
    }
    if (params.GetValue("MSG").trimmed().toUpper() == "READY")
        OfferSummationView(summation);
}

void TZVEconomyData::OfferSummationView(int trSummationID)
{
    if (MessageDlgCaption(tr("New summation"), tr("New summation created. All files are generated. Do you want to view the summation report?"), mtConfirmation,
                          mbYes | mbNo, {}, mbYes) != mrYes)
        return;
    if (const Recordset summation = Ask(&IEcClient::GetSummation, trSummationID); summation.RecordCount() == 1)
        ExecuteCommand(EconomyCommand("PeriodSummationView", {{"EcModuleID", summation.Text("EcModuleID")}, {"TrSummationID", QString::number(trSummationID)}},
                                      mcOverView, vsView));
}

#include "moc_economy_data.cpp"
