#include "modules/national_billing/bills/economydk_data.h"
#include "controls/fields/choicebox.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/session/codenumber.h"
#include "framework/modulemenus.h"
#include "framework/ofmodule.h"
#include "framework/settingsframe.h"
#include "modules/national_billing/bills/bill_dialogs.h"
#include "modules/national_billing/bills/bill_edit.h"
#include "modules/national_billing/bills/bill_lists.h"
#include "modules/national_billing/bills/collectivebills.h"
#include "modules/national_billing/bills/dkarticle_edit.h"
#include "modules/national_billing/bills/dkarticles.h"
#include "modules/national_billing/bills/dkminis.h"
#include "modules/national_billing/bills/dkpatientdata.h"
#include "modules/national_billing/bills/dkpayments.h"
#include "modules/national_billing/bills/dkpreviews.h"
#include "modules/national_billing/bills/dkreferrals.h"
#include "modules/national_billing/bills/invoice_list.h"

namespace {
class TZVEconomyDkSettingsFrame : public OfModule<TZVEconomyDkData, TZVSettingsFrame> {
public:
    explicit TZVEconomyDkSettingsFrame(QWidget *parent) : OfModule(parent)
    {
        setWindowTitle(TZVEconomyDkData::tr("Economy (DK)"));
        helpContext = 125100;
        setLayout(ui::column(ui::line(TZVEconomyDkData::tr("Default Agreement"), cbxDefAgreement), ui::stretch()));
        on(cbxDefAgreement, &QComboBox::currentIndexChanged, this, [this] { SetModified(); });
    }
    void LoadSettings() override
    {
        if (!IsLoaded()) {
            FillAgreementCombo(cbxDefAgreement);
            SelectAgreement(cbxDefAgreement, TEconomyDkSettings::GetDefaultAgreement());
        }
        TZVSettingsFrame::LoadSettings();
    }
    void SaveSettings() override
    {
        const std::optional<DkAgreement> chosen = GetAgreementRow(cbxDefAgreement);
        if (!IsModified() || !chosen)
            return;
        TEconomyDkSettings::SetDefaultAgreement(chosen->id);
        SetModified(false);
        Module().RefreshDefaultAgreements();
    }
    void CancelSettings() override {}

private:
    QComboBox *const cbxDefAgreement = ui::MakeField<QComboBox>("cbxDefAgreement", {}, ui::Wide::LongChoice);
};

using MakeFrame = QWidget *(*)(QWidget *parent);
template<class Frame> QWidget *Make(QWidget *parent)
{
    return new Frame(parent);
}

// By the parameter "Module" of a command.
struct FramesOfPart {
    const char *name;
    MakeFrame overview, editor, view;
    void (*preview)(TfrmPreViewRich &preview, const TZVModuleParamCommand &row) = nullptr;
};

void PreviewBill(TfrmPreViewRich &preview, const TZVModuleParamCommand &row)
{
    ShowBillPreview(preview, row.GetDataRowID().value);
}

constexpr FramesOfPart parts[] = {
    {"PatientBill", Make<TfrmEconomyDkPatientBills>, Make<TfrmEconomyDkEditBill>, Make<TfrmEconomyDkEditBill>, PreviewBill},
    {"MyWorkBill", Make<TfrmEconomyDkMyWorkBills>, Make<TfrmEconomyDkEditBill>, Make<TfrmEconomyDkEditBill>, PreviewBill},
    {"Articles", Make<TfrmEconomyDkMyWorkArticles>, Make<TfrmEconomyDkEditArticle>, Make<TfrmEconomyDkViewArticle>,
     [](TfrmPreViewRich &preview, const TZVModuleParamCommand &row) { ShowArticlePreview(preview, ArticleKeyOfParams(row.GetParamText()), dpList); }},
    {"Invoices", Make<TfrmEconomyDkMyWorkInvoices>, nullptr, Make<TfrmEconomyDkViewInvoice>,
     [](TfrmPreViewRich &preview, const TZVModuleParamCommand &row) { ShowInvoicePreview(preview, row.GetDataRowID().value, dpList); }},
    {"CollectiveBills", Make<TfrmEconomyDkCollectiveBills>, nullptr, Make<TfrmEconomyDkViewCollectiveBill>},
    {"Payments", Make<TfrmEconomyDkMyWorkPayments>, nullptr, nullptr},
    {"Referrals", Make<TfrmEconomyDkMyWorkReferrals>, Make<TfrmEconomyDkEditReferral>, Make<TfrmEconomyDkViewReferral>,
     [](TfrmPreViewRich &preview, const TZVModuleParamCommand &row) { ShowReferralPreview(preview, row.GetDataRowID().value, dpList); }},
};

bool IsMini(const QString &parameters, const char *name)
{
    return parameters.compare(name, Qt::CaseInsensitive) == 0;
}
}

TZVEconomyDkData::TZVEconomyDkData(QObject *container) : TZVdaModule(container, module), MainMenuMyWork(new ModuleMenu(this))
{
    SetCaption(tr("Economy (DK)"));
    SetImage(Icon("bill"));
    SetMessageFlags(hfAnyParty);
    const auto overview = [this](const char *name, const QString &caption, const char *icon, const QString &part) {
        const QString command = OpenFrameText(miEconomyDk, mcOverView, vsNone, DataRowID(-1), "Module|" + part);
        QAction *const action = AddAction(name, "catOverView", caption, caption, Icon(icon), [=, this] { ExecuteCommand(command); });
        if (part != "PatientBill")              // the navigator of "My work" marks only the list that is in front
            action->setProperty("command", command);
        return action;
    };
    const auto newBillOf = [this](const char *name, const QString &part) {
        return AddAction(name, "catNew", tr("Bill (DK)"), tr("New Bill (DK)"), Icon("bill", "newoverlay"), [=, this] {
            if (GetEconomyDk().LoadValidationDll())
                OpenFrame(mcNew, vsNew, DataRowID(-1), "Module|" + part);
        });
    };
    const auto subMenu = [this](const char *name, const char *category, QMenu *in) {
        QAction *const entry = AddAction(name, category, GetCaption(), GetCaption(), GetImage(), [] {});
        auto *const menu = new QMenu(GetCaption(), in);
        entry->setMenu(menu);
        in->addAction(entry);
        return menu;
    };

    MainMenu->mnuCreate->addAction(newPatientBill_ = newBillOf("act07NewBillDk", "PatientBill"));
    MainMenu->mnuVisa->addAction(viewPatientBills_ = overview("act07ViewEconomyDkPatientBills", tr("Bills (DK)"), "bill", "PatientBill"));
    ofPatient_ = {newPatientBill_, viewPatientBills_};

    QAction *const newBill = newBillOf("act0BNewBillDk", "MyWorkBill");
    QAction *const newReferral = AddAction("act0BNewReferralDk", "catNew", tr("Referral (DK)"), tr("New Referral (DK)"), Icon("transfer", "newoverlay"),
                                           [this] { OpenFrame(mcNew, vsNew, DataRowID(-1), "Module|Referrals"); });
    lists_ = {{overview("act0BViewEconomyDkMyWorkArticles", tr("Articles (DK)"), "economy", "Articles"), nullptr},
              {overview("act0BViewEconomyDkMyWorkBills", tr("Bills (DK)"), "bill", "MyWorkBill"), newBill},
              {overview("act0BViewEconomyDkMyWorkCollectiveBills", tr("CollectiveBills (DK)"), "collectivebill", "CollectiveBills"), nullptr},
              {overview("act0BViewEconomyDkMyWorkInvoices", tr("Invoices (DK)"), "invoice", "Invoices"), nullptr},
              {overview("act0BViewEconomyDkMyWorkPayments", tr("Payments (DK)"), "economy", "Payments"), nullptr},
              {overview("act0BViewEconomyDkMyWorkReferrals", tr("Referrals (DK)"), "transfer", "Referrals"), newReferral}};
    subMenu("act0BEconomyDKNew", "catNew", MainMenuMyWork->mnuCreate)->addActions({newBill, newReferral});
    QMenu *const overviews = subMenu("act0BEconomyDKOverview", "catOverView", MainMenuMyWork->mnuVisa);
    for (const auto &[list, add] : lists_)
        overviews->addAction(list);
    QAction *const combo = AddAction("act1ADefaultAgreement", "Toolbar", tr("Default Agreement"), tr("Default Agreement"), GetImage(), [] {});
    on(combo, &QAction::triggered, this, [this, combo] { PlaceDefaultAgreementCombo(qobject_cast<QWidget *>(combo->property("tag").value<QObject *>())); });
    ofMyWork_ = TZVdaModule::GetActionManager(ckMyWork).mid(ofPatient_.size());
}

TEconomyDk &TZVEconomyDkData::GetEconomyDk()
{
    economy_ = CurrentEconomyDk();
    return *economy_;
}

// Menus and navigator

QList<QAction *> TZVEconomyDkData::GetActionManager(int containerKind)
{
    if (containerKind == ckCaseBook)
        return ofPatient_;
    return GetParty()->GetContainerKind() == ckMyWork ? ofMyWork_ : QList<QAction *>();
}

ModuleMenu *TZVEconomyDkData::GetMainMenu(int containerKind)
{
    if (containerKind != ckCaseBook)
        return containerKind == ckMyWork ? MainMenuMyWork : nullptr;
    for (QAction *const action : ofPatient_)
        MoveMenuItemToCategory(action, mcaPatAdm);
    return MainMenu;
}

void TZVEconomyDkData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (GetParty()->GetContainerKind() != ckMyWork)
        navigator.AddModuleItem(ngPatient, GetModuleID(), newPatientBill_, -1, viewPatientBills_);
    else if (TZVNavigatorItem *const group = navigator.FindNode(ngAdministration); group && navigator.AddChildGroup(group, GetCaption(), ngEconomyDk))
        for (const auto &[list, add] : lists_)
            navigator.AddModuleItem(ngEconomyDk, GetModuleID(), add, -1, list);
}

void TZVEconomyDkData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    info.visible = containerKind == ckMyWork;
    info.options = info.visible ? QStringList{"BillsToDo;" + tr("Bills : ToDo")} : QStringList();
}

QSize TZVEconomyDkData::GetMiniSize(const QString &parameters) const
{
    const QSize usual = TZVdaModule::GetMiniSize(parameters);
    return IsMini(parameters, "TurnOver") ? QSize(usual.width(), 120) : usual;
}

// The default agreement on the tool bar

void TZVEconomyDkData::PlaceDefaultAgreementCombo(QWidget *place)
{
    if (!place || defaultAgreement_)
        return;
    defaultAgreement_ = ui::MakeField<QComboBox>("cbxDefaultAgreement", {}, ui::Wide::Code);
    defaultAgreement_->setToolTip(tr("Default Agreement"));
    place->layout()->addWidget(defaultAgreement_);
    on(ChoiceBox::Of(defaultAgreement_), &ChoiceBox::Settled, this, [this] {
        if (const std::optional<DkAgreement> chosen = GetAgreementRow(defaultAgreement_)) {
            TEconomyDkSettings::SetDefaultAgreement(chosen->id);
            PostPrivateUpdate(dpAgreements);
        }
    });
    FillDefaultAgreementCombo();
}

void TZVEconomyDkData::FillDefaultAgreementCombo()
{
    if (!defaultAgreement_)
        return;
    FillAgreementCombo(defaultAgreement_);
    SelectAgreement(defaultAgreement_, TEconomyDkSettings::GetDefaultAgreement());
}

void TZVEconomyDkData::RefreshDefaultAgreements()
{
    FillDefaultAgreementCombo();
    PostPrivateUpdate(dpAgreements);
}

void TZVEconomyDkData::PrivateUpdate(int value)
{
    TZVdaModule::PrivateUpdate(value);
    if (value == dpAgreements)
        FillDefaultAgreementCombo();
}

// Frames

QWidget *TZVEconomyDkData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    switch (command.GetFrameKind()) {
    case mcMini:
        if (IsMini(command.param.GetText(), "BillsToDo"))
            return new TfrmEconomyDkMiniBillsToDo(parent);
        if (IsMini(command.param.GetText(), "TurnOver"))
            return new TfrmEconomyDkMiniTurnOver(parent);
        return nullptr;
    case mcSettings: return new TZVEconomyDkSettingsFrame(parent);
    case mcPatAttributes: return new TfrmEconomyDkPatientAttributes(parent);
    case mcPatientPreView:
        AddPatientEconomySummary(*qobject_cast<TRichView *>(target), GetParty()->GetPatient().patientID);
        return nullptr;
    case mcOverView:
        if (command.param.params.GetValue("ModuleOrigin") == QString::number(miPlanner))
            TakeOverFromPlanner(command.param.params);
        [[fallthrough]];
    default: return CreateNamedFrame(parent, command);
    }
}

QWidget *TZVEconomyDkData::CreateNamedFrame(QWidget *parent, const TZVOpenModuleCommand &command)
{
    const QString name = command.param.params.GetValue("Module");
    const auto part = std::ranges::find_if(parts, [&](const FramesOfPart &part) { return name == part.name; });
    if (part == std::end(parts))
        return nullptr;
    const auto make = [&](MakeFrame frame) { return frame ? frame(parent) : nullptr; };
    switch (command.GetFrameKind()) {
    case mcOverView: return make(part->overview);
    case mcNew: case mcEdit: return make(part->editor);
    case mcView: return make(part->view);
    case mcPreView: {
        if (!part->preview)
            return nullptr;
        auto preview = std::make_unique<TfrmPreViewRich>(parent);
        part->preview(*preview, command.param);
        return preview.release();
    }
    default: return nullptr;
    }
}

void TZVEconomyDkData::TakeOverFromPlanner(const TZVParamList &params)
{
    const PatientID patient(params.GetValue("PatientID").toInt());
    const double visit = params.GetValue("AppStart").replace(',', '.').toDouble();
    const int bill = patient && visit != 0 ? ChoosePatientBill(patient, DateTime(visit)) : newBill;
    if (bill != noBill)
        OpenPatientBill(patient, bill);
}

int TZVEconomyDkData::ChoosePatientBill(PatientID patient, DateTime visit)
{
    const auto ofVisit = [&](const DkBill &bill) { return bill.billDate.Day() == visit.Day(); };
    std::vector<DkBill> bills = FromRows<DkBill>(TEconomyDk::GetBillList(0, patient, sinceEver, FarAhead(), bsAny));
    std::erase_if(bills, [&](const DkBill &bill) { return !bill.toBeCompleted && !ofVisit(bill); });        // a visit is not billed again unasked
    if (bills.empty())
        return newBill;
    if (bills.size() == 1 && bills.front().toBeCompleted && ofVisit(bills.front()))     // what is added to that of a former visit is claimed for its day
        return bills.front().id;
    TfrmEconomyDk_Choose_Bill dialog(QApplication::activeWindow(), bills, visit);
    dialog.setWindowTitle(dialog.windowTitle() + "   " + NameAndNumber(FrameData()->LoadPerson(patient)));
    return dialog.ShowModal() == mrOk ? dialog.GetBillID() : noBill;
}

void TZVEconomyDkData::OpenPatientBill(PatientID patient, int bill)
{
    OpenFrame(mcEdit, bill < 0 ? vsNew : vsEdit, DataRowID(bill), "Module|MyWorkBill:Patient|" + QString::number(patient.value));
}

void TZVEconomyDkData::OpenCollectiveBill(int collective)
{
    OpenFrame(mcView, vsView, DataRowID(collective), "Module|CollectiveBills");
}

void TZVEconomyDkData::OpenInvoiceBatch(const std::vector<DkInvoice> &invoices, bool newBatch)
{
    batch_ = invoices;
    TZVParamList params("Module|Invoices");
    if (!invoices.empty())
        params.Add("InvoiceBatchID", QString::number(invoices.front().batchID));
    params.Add("NewInvoiceBatch", newBatch ? "-1" : "0");
    OpenFrame(mcOverView, vsNone, DataRowID(-1), params.GetText());
}

std::optional<std::vector<DkInvoice>> TZVEconomyDkData::TakeInvoiceBatch()
{
    return std::exchange(batch_, std::nullopt);
}

#include "moc_economydk_data.cpp"
