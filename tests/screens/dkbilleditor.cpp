#include "modules/national_billing/bills/dkpatientdata.h"
#include "modules/national_billing/bills/economydk_data.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
void FirstAgreement(QWidget &frame)
{
    Type(frame, "cbxAgreement", frame.findChild<QComboBox *>("cbxAgreement")->itemText(0));
}

auto Frame(const QString &command, void (*use)(QWidget &) = nullptr)
{
    return FrameOf<TZVEconomyDkData>(0, "miEconomyDk;" + command, use);
}

const QString article = "Module|Articles:ArticleNr|2101:InconvenienceCode|000:SpecialityType|SPC:SpecialityNr|58";

const Screen bill("dk-bill", Frame("mcEdit;vsEdit:5:Module|MyWorkBill"), {1024, 600});
const Screen newBill("dk-bill-new", Frame("mcNew;vsNew:-1:Module|MyWorkBill:Patient|515"), {1024, 600});
const Screen patient("dk-patient-data", InCaseBook([](OpenCaseBook &) { return new TfrmEconomyDkPatientData(nullptr, nullptr, PatientID(4711)); }));
const Screen collectives("dk-collective-bills", Frame("mcOverView;-1:Module|CollectiveBills", FirstAgreement), {1024, 300});
const Screen collective("dk-collective-bill", Frame("mcView;vsView:1:Module|CollectiveBills"), {1024, 560});
const Screen articles("dk-articles",
                      Frame("mcOverView;-1:Module|Articles",
                            [](QWidget &frame) { frame.findChild<QComboBox *>("cbxSpeciality")->setCurrentIndex(0); }),
                      {1024, 300});
const Screen articleEdit("dk-article-edit", Frame("mcEdit;vsEdit:-1:" + article), {1024, 600});
const Screen articleView("dk-article", Frame("mcView;vsView:-1:" + article), {1024, 400});
const Screen referrals("dk-referrals", Frame("mcOverView;-1:Module|Referrals"), {1024, 300});
const Screen referralEdit("dk-referral-edit", Frame("mcEdit;vsEdit:1:Module|Referrals"), {1024, 600});
const Screen referralView("dk-referral", Frame("mcView;vsView:1:Module|Referrals"), {1024, 400});
const Screen payments("dk-payments", Frame("mcOverView;-1:Module|Payments", FirstAgreement), {1024, 200});
const Screen toDo("dk-mini-todo", Frame("mcMini;BillsToDo"), {400, 100});
const Screen turnOver("dk-mini-turnover", Frame("mcMini;TurnOver"), {400, 120});
}
