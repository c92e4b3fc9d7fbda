#pragma once
#include "modules/national_billing/bills/agreementlist.h"

// The payments under one agreement. The server keeps none yet, so there is nothing to view or print.
class TfrmEconomyDkMyWorkPayments : public DkAgreementList<DkPayment> {
    Q_OBJECT

public:
    explicit TfrmEconomyDkMyWorkPayments(QWidget *parent);

protected:
    void Fill() override;
    std::vector<DkPayment> Load() override { return TEconomyDk::GetPaymentList(AgreementID()); }
    void Preview(const DkPayment &row) override;
    void UpdateButtons() override;

private:
    static QList<Column<DkPayment>> Columns(const TfrmEconomyDkMyWorkPayments *frame);
};
