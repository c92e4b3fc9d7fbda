#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/accounting/accounting.h"
#include "modules/economy/accounting/sessionlist.h"
#include "modules/economy/dialogs/itemdialogs.h"
#include "modules/economy/dialogs/paymenttype.h"
#include "modules/economy/dialogs/selectdialogs.h"
#include "modules/economy/dialogs/showreceipt.h"
#include "modules/economy/fees/feedialogs.h"
#include "modules/economy/module/economy_data.h"
#include "modules/economy/session/ecsession.h"
#include "modules/economy/session/trrefund.h"
#include "modules/economy/settings/economy_settings.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
std::function<QWidget *()> LoggedIn(std::function<QWidget *()> make)
{
    return InCaseBook([make](OpenCaseBook &) { return make(); });
}

QWidget *PaymentType()
{
    TThisEcSession session;
    session.LoadPatient(PatientID(517), 0);
    session.SetPayingParty(AddressID(21), false);
    TArticleArray articles;
    articles.AddStoredArticle(8, ppPatient);
    articles.AddStoredArticle(9, ppPatient);
    auto *const dialog = new TFormPaymentType;
    dialog->Setup(articles, ppPatient, false, false, {}, LoadEcModuleCommonSettings(1), Ask(&IEcClient::GetPaymentTypes, 1, true), session);
    return dialog;
}

QWidget *Refund()
{
    auto refund = std::make_unique<TTrRefund>();
    refund->Load(4);
    return new TFormShowReceipt(std::move(refund), nullptr, {[](auto...) { return false; }, [](auto...) { return false; }});
}

QWidget *Accounting()
{
    auto *const page = new TFrameAccounting(1, "Kassa 1", true, 1, "Kassan");
    page->LoadSession(1, 1);
    Trigger(*page, "ButtonMore");
    return page;
}

QWidget *PaymentList()
{
    auto *const list = new TFrameSessionList(1, nullptr, LoadEcModuleCommonSettings(1));
    for (const char *option : {"ShowEnableFilter", "ShowEnableGrouping"})
        Trigger(*list->PanelListSettings, option);
    list->LoadList({.trSessionID = 1});
    return list;
}

QWidget *Settings()
{
    auto *const page = new TZVEconomySettingsFrame;
    page->LoadSettings();
    return page;
}

const Screen pictures[] = {
    {"economy-payment-type", LoggedIn(PaymentType), {780, 420}},
    {"economy-receipt", LoggedIn(Refund)},
    {"economy-accounting", LoggedIn(Accounting), {900, 620}},
    {"economy-payment-list", LoggedIn(PaymentList), {1000, 500}},
    {"economy-settings", LoggedIn(Settings), {640, 360}},
    {"economy-free-pass", [] { return new TFormFreePass("Frikort", "NumberMode|M <F>1300</F>"); }},
    {"economy-new-article", LoggedIn([] { return new TFormNewEcArticle(Ask(&IEcClient::GetItems, 2), 25); }), {480, 420}},
    {"economy-refund-type", LoggedIn([] { return new TFormCancelAndRefundType("Select refund type", Ask(&IEcClient::GetRefundTypes)); }), {440, 380}},
    {"economy-fee-calculation", LoggedIn([] { return new TFormFeeCalculate(Ask(&IEcClient::GetFeeCalculation, 2), {}, Amount(800)); }), {500, 300}},
    {"economy-fee-categories", LoggedIn([] { return new TFormEditPatientRebate(Ask(&IEcClient::GetPatientFeeCategories, PatientID(516), 1)); }), {860, 280}},
    {"economy-hot-keys", [] { return new TFormHotKeys; }},
    {"economy-diagnosis", [] { return new TFormEcSelectDiagnose; }},
    {"economy-close-session", [] { return new TFormCloseSessionConfirm; }},
    {"economy-session-history",
     FrameOf<TZVEconomyData>(0, "miEconomy;mcOverView;-1:Name|SessionHistory:EcModuleID|1:EcModuleName|Kassan:EcCashRegID|1"), {900, 400}},
    {"economy-pending", FrameOf<TZVEconomyData>(0, "miEconomy;mcOverView;-1:Name|PendingArticle"), {900, 400}},
};
}
