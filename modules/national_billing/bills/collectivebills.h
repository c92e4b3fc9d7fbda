#pragma once
#include "modules/national_billing/bills/agreementlist.h"

// The claims that were made under one agreement.
class TfrmEconomyDkCollectiveBills : public DkAgreementList<DkCollectiveBill> {
    Q_OBJECT

public:
    explicit TfrmEconomyDkCollectiveBills(QWidget *parent);

protected:
    void Fill() override;
    std::vector<DkCollectiveBill> Load() override;
    void Preview(const DkCollectiveBill &) override {}
    bool PrintCard(const DkCollectiveBill &row, bool direct) override;
    void PrintList() override;

private:
    static QList<Column<DkCollectiveBill>> Columns(const TfrmEconomyDkCollectiveBills *frame);
};

// What one claims.
class TfrmEconomyDkViewCollectiveBill : public TZVSlideFrame {
    Q_OBJECT

public:
    explicit TfrmEconomyDkViewCollectiveBill(QWidget *parent);
    void InitFrame() override;
    void Print() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override { links.AddLink()->moduleID = GetModuleID(); }

private:
    TfrmPreViewRich *const PreView;
    QLabel *const lblAgreement, *const lblPeriod, *const lblBills, *const lblReimbursement;
    std::map<PatientCardStatus, QLabel *> shares_;
    int id_ = 0;
};
