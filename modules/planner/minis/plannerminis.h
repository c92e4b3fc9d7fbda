#pragma once
#include "frames/minis.h"
#include "framework/ofmodule.h"
#include "modules/planner/planner_data.h"

class TfrmPlannerMiniMyWork : public OfModule<TZVplannerData, GridMini> {
    Q_OBJECT

public:
    explicit TfrmPlannerMiniMyWork(QWidget *parent);

    QString GetCaption() const override { return tr("Appointment"); }
    void Activate() override { OpenFrame(mcOverView, vsView, DataRowID(-1), "StoredViewIndex|-5:ViewType|vPlannerItem"); }
    void NewDataRow() override { Module().NewAppointment(); }
    void Refresh() override;
    void PrivateUpdate(int value) override;

private:
    QList<MiniGroup> Load(int limit) override;
    int UserKey() const;
};

class TfrmPlannerMiniWaitList : public GridMini {
    Q_OBJECT

public:
    explicit TfrmPlannerMiniWaitList(QWidget *parent);

    QString GetCaption() const override { return tr("Waiting"); }
    void Activate() override { OpenFrame(mcOverView, vsNone, DataRowID(-1), "OverViewType|WaitingList"); }
    void NewDataRow() override { OpenFrame(mcNew, vsNew, DataRowID(-1), "EditType|eWaitingItem"); }

private:
    QList<MiniGroup> Load(int limit) override;
};

class TfrmPlannerMiniCaseBook : public OfModule<TZVplannerData, GridMini> {
    Q_OBJECT

public:
    explicit TfrmPlannerMiniCaseBook(QWidget *parent);
    void PrivateUpdate(int) override { ShowSoon(); }

    QString GetCaption() const override { return tr("Appointment"); }
    void NewDataRow() override { Module().NewAppointment(); }

private:
    QList<MiniGroup> Load(int limit) override;
};
