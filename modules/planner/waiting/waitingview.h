#pragma once
#include "frames/viewframe.h"
#include "framework/ofmodule.h"
#include "modules/planner/planner_data.h"

// One place on a waiting list and its former versions.
class TfrmPlannerWaitingView : public OfModule<TZVplannerData, ViewFrame> {
    Q_OBJECT

public:
    explicit TfrmPlannerWaitingView(QWidget *parent);

    void Print() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

private:
    Recordset ShowRow(int version) override;
    void UpdateButtons() override;
    void Call();

    Recordset shown_;
};
