#include "modules/national_billing/bills/dkminis.h"
#include "controls/fields/choicebox.h"
#include "modules/national_billing/bills/economydk_utils.h"

namespace {
void OpenBills(TZVMiniFrame &mini)
{
    mini.OpenFrame(mcOverView, vsNone, DataRowID(-1), "Module|MyWorkBill");
}
}

// Bills are also written, completed and invoiced in casebooks.
TfrmEconomyDkMiniBillsToDo::TfrmEconomyDkMiniBillsToDo(QWidget *parent) : GridMini(parent, tr("Bills : ToDo"))
{
    SetMessageFlags(hfAnyParty);
    ReloadAlsoOn(amPrivateUpdate);
}

void TfrmEconomyDkMiniBillsToDo::Activate()
{
    OpenBills(*this);
}

QList<MiniGroup> TfrmEconomyDkMiniBillsToDo::Load(int)
{
    std::map<int, std::array<int, 3>> counts;
    const int waiting = bsToBeCompleted | bsToBeInvoiced | bsToBeCollectivelyBilled;
    for (const DkBill &bill : FromRows<DkBill>(TEconomyDk::GetBillList(0, {}, sinceEver, Now().AddMonths(12).AddDays(20), waiting))) {
        auto &[toComplete, toInvoice, toClaim] = counts[bill.agreementID];
        toComplete += bill.toBeCompleted;
        toInvoice += bill.toBeInvoiced;
        toClaim += bill.toBeCollectivelyBilled;
    }
    MiniGroup group{.widths = {75, 80, 70, 110}, .rows = {{{}, tr("To complete"), tr("To invoice"), tr("To collectively bill")}}, .alignments = {0, 2, 2, 2}};
    for (const DkAgreement &agreement : TEconomyDk::GetUserAgreements(FrameData()->user.userID)) {
        group.rows << QStringList(agreement.DisplayName());
        for (const int count : counts[agreement.id])
            group.rows.last() << QString::number(count);
        group.Cell(0).font.bold = true;
    }
    return {group};
}

TfrmEconomyDkMiniTurnOver::TfrmEconomyDkMiniTurnOver(QWidget *parent) : GridMini(parent, tr("TurnOver (TEST DATA)")), cbxAgreement(new ChoiceBox(this))
{
    cbxAgreement->hide();
    auto *const button = new QToolButton(this);
    button->setObjectName("btnAgreement");
    button->setArrowType(Qt::DownArrow);
    button->setAutoRaise(true);
    button->setToolTip(tr("Agreement"));
    button->setGeometry(96, 0, 16, 16);                 // behind the agreement's name
    on(button, &QToolButton::clicked, this, [this, button] { ChooseAgreement(button); });
}

void TfrmEconomyDkMiniTurnOver::Activate()
{
    OpenBills(*this);
}

void TfrmEconomyDkMiniTurnOver::ChooseAgreement(const QWidget *button)
{
    auto *const menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (int index = 0; index < cbxAgreement->count(); ++index)
        on(menu->addAction(cbxAgreement->itemText(index).replace('&', "&&")), &QAction::triggered, this, [this, index] {
            cbxAgreement->setCurrentIndex(index);
            Refresh();
        });
    menu->popup(button->mapToGlobal(button->rect().bottomLeft()));
}

QList<MiniGroup> TfrmEconomyDkMiniTurnOver::Load(int)
{
    if (!cbxAgreement->count()) {
        FillAgreementCombo(cbxAgreement);
        SelectDefaultAgreement(cbxAgreement);
    }
    MiniGroup group{.widths = {115, 70, 70, 70}, .rows = {{cbxAgreement->currentText()}}, .alignments = {0, 1, 1, 1}};
    group.Cell(0).font.bold = true;
    for (int back = 0; back < 3; ++back)
        group.rows[0] << MonthName(Today().AddMonths(-back).ToQDate().month(), QLocale::ShortFormat);
    const int place = cbxAgreement->currentIndex();
    if (place < 0)
        return {group};
    const auto add = [&](const QString &label, int first, int terms) {
        group.rows << QStringList(label);
        for (int month = 1; month <= 3; ++month)
            group.rows.last() << MoneyText(Amount(terms * (place + month) + first));
    };
    add(tr("Reimbursement"), 5, 1);
    add(tr("Patient fee"), 2, 1);
    add(tr("Uncomplete in all"), 1, 1);
    const QString rule = "---------------------------------------------------";
    group.rows << QStringList{"", rule, rule, rule};
    add(tr("Total turnover"), 5 + 2 + 1, 3);
    return {group};
}

#include "moc_dkminis.cpp"
