#pragma once
#include "modules/economy/claims/claimgrid.h"
#include "modules/economy/economyframe.h"

// The claims of one agreement in a period.
class TfrmEcClaimList : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEcClaimList(QWidget *parent = nullptr);

    void Print() override;

private:
    bool Begin() override;
    void Load() override;
    void EditClaim();

    ClaimGrid *const grid_;
    TZVDropDownMonthCalendar *const from_, *const to_;
    Recordset agreement_;
};
