#pragma once
#include "modules/economy/economyframe.h"

// The companies that have articles to be invoiced, or invoices in a period.
class TfrmEconomyCompanyOverview : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEconomyCompanyOverview(QWidget *parent = nullptr);

    QMenu *GetPopupMenu(QWidget *) override { return PopupMenu1; }

private:
    bool Begin() override;
    void Load() override;
    const TZVTreeListRow *Company() const;
    void UpdateButtons();
    void ViewCompanyInvoice();

    TZVTreeList *const ZVTreeList1;
    QRadioButton *const RadioButtonPending;
    TZVDropDownMonthCalendar *const cxDateEditPendingTo, *const cxDateEditFrom, *const cxDateEditTo;
    QMenu *const PopupMenu1;
};
