#include "modules/national_billing/bills/dkpayments.h"
#include "core/base/dates.h"
#include "modules/national_billing/bills/dkpreviews.h"

QList<Column<DkPayment>> TfrmEconomyDkMyWorkPayments::Columns(const TfrmEconomyDkMyWorkPayments *frame)
{
    using P = DkPayment;
    return {{"date", tr("Date"), 85, &P::paymentDate, [](const P &row) { return DateToDisplayString(false, row.paymentDate); }},
            {"code", tr("PatientCodeID"), 90, &P::codeNumber, [](const P &row) { return row.DisplayCodeID(); }},
            Column<P>("name", tr("PatientName"), 120, &P::name).AutoWidth(),
            Column<P>("agreement", tr("Agreement"), 70, &P::agreementID, [frame](const P &row) { return frame->AgreementName(row.agreementID); }).ByText(),
            {"type", tr("Type"), 70, &P::typeDescription},
            {"amount", tr("Amount"), 76, &P::amount, [](const P &row) { return MoneyText(row.amount); }},
            {"created", tr("Created"), 116, &P::created, [](const P &row) { return DateTimeToLongString(row.created); }},
            Column<P>("by", tr("Created by"), 70, &P::createdBy, [](const P &row) { return FrameData()->GetUser(row.createdBy).initial; }).ByText()};
}

TfrmEconomyDkMyWorkPayments::TfrmEconomyDkMyWorkPayments(QWidget *parent)
    : DkAgreementList(parent, tr("Payments (DK)"), Columns(this), &DkPayment::id, "Payments", dpPayments)
{
    helpContext = 125018;
    AddTool(ttView, [this] { View(); });
    AddSettingsTool();
    const auto kind = [this](const char *name, const QString &caption) {
        auto *const tick = ui::MakeField<QCheckBox>(name, caption);
        tick->setChecked(true);
        on(tick, &QCheckBox::toggled, this, [this] { Refresh(); });
        return tick;
    };
    ShowSlidePanel(ui::column(ui::group(tr("Selection"), AgreementLine(), SpecialityLine(), ui::line(tr("Payments"), kind("chkBills", tr("Bills"))),
                                        kind("chkInvoices", tr("Invoices")), btnUpdate), ui::stretch()));
}

void TfrmEconomyDkMyWorkPayments::Fill()
{
    if (AgreementID())
        DkAgreementList::Fill();
}

void TfrmEconomyDkMyWorkPayments::Preview(const DkPayment &row)
{
    ShowPaymentPreview(*PreView, row.id);
}

void TfrmEconomyDkMyWorkPayments::UpdateButtons()
{
    DkAgreementList::UpdateButtons();
    Tool("btnView")->setEnabled(false);
}

#include "moc_dkpayments.cpp"
