#include "modules/national_billing/bills/collectivebills.h"
#include "core/base/dates.h"
#include "modules/national_billing/bills/dkpreviews.h"
#include "modules/national_billing/bills/dkprint.h"

QList<Column<DkCollectiveBill>> TfrmEconomyDkCollectiveBills::Columns(const TfrmEconomyDkCollectiveBills *frame)
{
    using C = DkCollectiveBill;
    return {{"period", tr("Period"), 90, &C::fromDate, [](const C &row) { return PeriodText(true, false, false, row.fromDate, row.toDate); }},
            {"from", tr("FromDate"), 90, &C::fromDate},
            {"to", tr("ToDate"), 90, &C::toDate},
            Column<C>("agreement", tr("Agreement"), 90, &C::agreementID, [frame](const C &row) { return frame->AgreementName(row.agreementID); }).ByText(),
            {"created", tr("Created"), 140, &C::created, [](const C &row) { return DateTimeToLongString(row.created); }},
            Column<C>("by", tr("Created by"), 70, &C::createdBy,
                      [](const C &row) { return FrameData()->GetUser(row.createdBy).initial; }).ByText().AutoWidth()};
}

TfrmEconomyDkCollectiveBills::TfrmEconomyDkCollectiveBills(QWidget *parent)
    : DkAgreementList(parent, tr("CollectiveBills (DK)"), Columns(this), &DkCollectiveBill::id, "CollectiveBills", dpCollectiveBills)
{
    helpContext = 125016;
    AddTool(ttView, [this] { View(); });
    AddSettingsTool();
    ShowSlidePanel(ui::column(ui::group(tr("Selection"), AgreementLine(), SpecialityLine(), btnUpdate), ui::stretch()));
}

void TfrmEconomyDkCollectiveBills::Fill()
{
    if (AgreementID())
        DkAgreementList::Fill();
}

std::vector<DkCollectiveBill> TfrmEconomyDkCollectiveBills::Load()
{
    std::vector<DkCollectiveBill> rows = TEconomyDk::GetCollectiveBills(AgreementID());
    std::ranges::stable_sort(rows, std::greater(), [](const DkCollectiveBill &row) { return std::tuple(row.fromDate, row.toDate, row.created); });
    return rows;
}

bool TfrmEconomyDkCollectiveBills::PrintCard(const DkCollectiveBill &row, bool direct)
{
    return PrintCollectiveBillById(GetParty(), row.id, direct);
}

void TfrmEconomyDkCollectiveBills::PrintList()
{
    const auto told = ReadForPaper();
    if (AgreementID())
        PrintCollectiveBillList(GetParty(), "EconomyDk_CollectiveBill_List", Rows.Records());
}

TfrmEconomyDkViewCollectiveBill::TfrmEconomyDkViewCollectiveBill(QWidget *parent)
    : TZVSlideFrame(parent), PreView(new TfrmPreViewRich), lblAgreement(ui::MakeField<QLabel>("lblAgreement")), lblPeriod(ui::MakeField<QLabel>("lblPeriod")),
      lblBills(ui::MakeField<QLabel>("lblBills")), lblReimbursement(ui::MakeField<QLabel>("lblReimbursement"))
{
    setWindowTitle(tr("View CollectiveBill (DK)"));
    helpContext = 125017;
    SetCanPrint(true);
    const auto share = [this](PatientCardStatus status, const char *name, const QString &caption) {
        auto *const image = new QLabel;
        image->setPixmap(EconomyDk_Images().Get(PatientCardImage(status)).pixmap(16));
        return ui::line(caption, image, shares_[status] = ui::MakeField<QLabel>(name));
    };
    SetWorkSpace(ui::toolBar({}), ui::page(
        PreView,
        ui::group(tr("Agreement"), ui::line(tr("Name:"), lblAgreement)),
        ui::group(tr("Timeperiod"), lblPeriod),
        ui::group(tr("Totals"), ui::line(tr("Nr of bills:"), lblBills), ui::line(tr("Reimbursement:"), lblReimbursement)),
        ui::group(tr("Patient Card Status"),
                  share(pcsRegistered, "lblRegistered", tr("Registered:")), share(pcsTelephone, "lblTelephone", tr("Telephone:")),
                  share(pcsHomeVisit, "lblHomeVisit", tr("Homevisit:")), share(pcsOutOfOrder, "lblOutOfOrder", tr("Out of order:")),
                  share(pcsUnreadable, "lblUnreadable", tr("Unreadable:")), share(pcsForgotten, "lblForgotten", tr("Forgotten:")),
                  share(pcsNoCard, "lblNoCard", tr("No card:")), share(pcsUnknown, "lblUnknown", tr("Unknown:")))));
    AddTool("btnClose", tr("Close"), "close", [this] { CloseFrame(); });
}

void TfrmEconomyDkViewCollectiveBill::InitFrame()
{
    TZVSlideFrame::InitFrame();
    id_ = TZVModuleParamCommand(GetCommandParams()).GetDataRowID().value;
    const Recordset row = Ask(&IEDkClient::GetCollectiveBill, id_);
    if (row.IsEmpty())                  // formed anew since the layout was stored
        return CloseFrame();
    const auto collective = FromRow<DkCollectiveBill>(row);
    const DkAgreement agreement = TEconomyDk::GetAgreement(collective.agreementID);
    const DkBillData data = TEconomyDk::GetCollectiveBillData(id_);
    const TCollectiveBillStatistics statistics = ComputeCollectiveBillStatistics(data);
    ShowCollectiveBillPreviewHead(*PreView);
    lblAgreement->setText(agreement.DisplayName());
    lblPeriod->setText(DateToDisplayString(false, collective.fromDate) + " - " + DateToDisplayString(false, collective.toDate));
    lblBills->setText(QString::number(statistics.totalBillsCount) + ' ' + tr("stk"));
    lblReimbursement->setText(FixedText(statistics.totalReimbursement) + ' ' + tr("DKK"));
    for (const auto &[status, label] : shares_)
        label->setText(statistics.PercentText(status));
}

void TfrmEconomyDkViewCollectiveBill::Print()
{
    PrintCollectiveBillById(GetParty(), id_, false);
}

#include "moc_collectivebills.cpp"
