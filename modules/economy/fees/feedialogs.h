#pragma once
#include "core/base/amount.h"
#include "framework/storedposform.h"
#include "modules/economy/dialogs/datagrid.h"

struct CalculatedFee {
    int ecFeeCalculateID = 0;
    QString name;
    Amount fee, vat;
    double vatRate = 0;
};

// By the rule of the current row (Name, Expr, ExprVar, VAT, FeeIncludesVAT), from the totals of a receipt. Throws for a faulty rule.
CalculatedFee CalculateFee(const Recordset &rule, Amount totalFee, Amount totalReimb);

// Offers the fee of each rule; ShowModal answers mrOk, mrSkip or mrCancel.
class TFormFeeCalculate : public TZVStoredPosForm {
    Q_OBJECT

public:
    static constexpr TModalResult mrSkip = TModalResult(5);
    TFormFeeCalculate(Recordset rules, Amount totalFee, Amount totalReimb);
    CalculatedFee Current() const;

private:
    DataGrid *const grid_;
};

// OK writes the changes into the rows.
class TFormEditPatientRebate : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormEditPatientRebate(const Recordset &rows);

private:
    bool Store();
    TZVTreeList *const list_;
    Recordset rows_;
};

class TFormEcPrintPayments : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormEcPrintPayments(Recordset payments);
    Recordset Checked() const;                          // VisitDate, PaymentType, ArticleName, Fee, Status

private:
    DataGrid *const grid_;
};
