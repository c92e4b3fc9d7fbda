#include "modules/economy/claims/claimbasis_view.h"
#include "modules/economy/module/economy_data.h"
#include "tests/screens/screens.h"

namespace {
std::function<QWidget *()> Frame(const QString &name, const EconomyFrame::Parameters &parameters, TModuleClass kind = mcOverView, const QString &login = "anna")
{
    return [=] {
        RegisterModuleDataClass<TZVEconomyData>();
        return ModuleFrame(TZVEconomyData::module.id, 0, EconomyCommand(name, parameters, kind, vsView), {}, login)();
    };
}

const EconomyFrame::Parameters agreement{{"EcModuleID", "2"}, {"EcContractID", "1"}};
const QSize size(1024, 600);
const Screen invoice("economy-companyinvoice", Frame("CompanyInvoice", {{"EcModuleID", "1"}, {"AddressID", "21"}}), size);
const Screen summation("economy-summation-new", Frame("PeriodSummationNew", {{"EcModuleID", "1"}}, mcNew), size);
const Screen basis("economy-claimbasis", Frame("ClaimBasisView", agreement, mcOverView, "karin"), size);
const Screen list("economy-claimlist", Frame("ClaimList", agreement, mcOverView, "karin"), size);
const Screen claim("economy-claim", Frame("ClaimView", {{"TrArticleClaimID", "1"}, {"AgreementID", "77"}, {"AgreementName", "Region Norr"}}, mcView), size);
const Screen printOut("economy-claimbasis-print", [] { return new TFormSelectClaimBasisPrintOut(nullptr); });
}
