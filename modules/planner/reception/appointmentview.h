#pragma once
#include "frames/viewframe.h"
#include "framework/ofmodule.h"
#include "modules/planner/planner_data.h"

// One appointment and its former versions.
class TfrmPlannerAppointmentView : public OfModule<TZVplannerData, ViewFrame> {
    Q_OBJECT

public:
    explicit TfrmPlannerAppointmentView(QWidget *parent);

    void Print() override { Module().PrintAppointmentCard(key.Text(), version_); }
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

private:
    Recordset ShowRow(int version) override;
    void Edit() override { Module().EditAppointment(this, key.Text()); }

    int version_ = -1;
};
