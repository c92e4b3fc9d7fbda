#pragma once
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/economyframe.h"

// The claim bases that have been made in an economy module.
class TfrmEcClaimBasisOverView : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEcClaimBasisOverView(QWidget *parent = nullptr);

    bool MatchesCommand(const TZVModuleParamCommand &) override { return false; }
    QMenu *GetPopupMenu(QWidget *) override { return menu_; }

private:
    bool Begin() override;
    void Load() override;

    DataGrid *const list_;
    TZVDropDownMonthCalendar *const from_;
    QMenu *const menu_;
};
