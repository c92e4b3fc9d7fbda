#pragma once
#include "modules/economy/reports/reportviews.h"

class TFrameAccounting;
class TFrameGenericReport;

// One session of a cash register: its accounting, its payments and, once asked for, its report.
class TfrmEcSessionReport : public EcReportFrame {
    Q_OBJECT

public:
    explicit TfrmEcSessionReport(QWidget *parent = nullptr);
    ~TfrmEcSessionReport() override;

    void Print() override;

private:
    enum Tab { AccountingTab, PaymentListTab, ReportTab };
    bool Begin() override;
    void Load() override;
    void LoadPaymentList();

    QTabWidget *const TabControl1;
    TFrameAccounting *accounting_ = nullptr;
    TFrameGenericReport *report_ = nullptr;
};
