#include "framework/frame.h"
#include "modules/national_billing/bills/bill_dialogs.h"
#include "modules/national_billing/bills/invoice_dialogs.h"
#include "tests/screens/screens.h"

namespace {
void PinPanel(QWidget &frame)
{
    frame.findChild<QComboBox *>("cbxAgreement")->setCurrentIndex(0);
    static_cast<TZVFrame &>(frame).ToggleSlidePanel();
}

// A dialog with the module behind it.
template<class Make> auto Dialog(Make make)
{
    return InCaseBook([make](OpenCaseBook &) -> QWidget * {
        auto *const module = new TZVEconomyDkData(nullptr);
        QWidget *const dialog = make(*module);
        module->setParent(dialog);
        return dialog;
    });
}

const auto frame = FrameOf<TZVEconomyDkData>;
constexpr PatientID per(4711);

const Screen ofPatient("dk-bills-patient", frame(4711, "miEconomyDk;mcOverView;-1:Module|PatientBill", PinPanel), {1024, 500});
const Screen ofAgreement("dk-bills-mywork", frame(0, "miEconomyDk;mcOverView;-1:Module|MyWorkBill", PinPanel), {1024, 500});
const Screen invoices("dk-invoices", frame(0, "miEconomyDk;mcOverView;-1:Module|Invoices", PinPanel), {1024, 500});
const Screen invoice("dk-invoice", frame(0, "miEconomyDk;mcView;vsView:1:Module|Invoices", {}), {1024, 400});
const Screen print("dk-patient-invoice",
                   Dialog([](auto &module) { return new TfrmEconomyDk_Bill_Patient_Invoice(nullptr, module, {4, 5}, 1, per); }),
                   {460, 480});
const Screen send("dk-send-invoice", Dialog([](auto &module) { return new TfrmEconomyDk_Send_Invoice(nullptr, module, {4}, 1, per); }));
const Screen batch("dk-batch", Dialog([](auto &module) { return new TfrmEconomyDkBatchInvoicing(nullptr, module, 1, Today(), Today()); }));
const Screen collective("dk-collective", Dialog([](auto &module) { return new TfrmEconomyDkModal_Collective_Bill(nullptr, module, 1); }));
const Screen complete("dk-complete", Dialog([](auto &) { return new TfrmEconomyDk_Bill_Complete(nullptr, Today(), Today()); }));
const Screen referrals("dk-choose-referral", Dialog([](auto &) { return new TfrmEconomyDkBillReferrals(nullptr, 1, per, 1); }), {720, 300});
}
