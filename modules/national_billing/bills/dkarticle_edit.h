#pragma once
#include "frames/editframe.h"
#include "modules/national_billing/bills/economydk_facade.h"

class CheckedGrid;

// Makes an article of the clinic's own, or changes what may be changed of any article. What that is follows from its number.
class TfrmEconomyDkEditArticle : public EditFrame {
    Q_OBJECT

public:
    explicit TfrmEconomyDkEditArticle(QWidget *parent);
    void InitFrame() override;
    bool Save() override;

protected:
    void FillChoices() override;
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void Announce(bool isNew) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    enum Kind { akReimbursed, akPrivate, akPayersWithFee, akForbidden, akPayers };
    enum Cell { ccCode, ccText };

    Kind GetKind() const;
    bool IsFree() const;
    void ShowAmounts(const DkArticle &article);
    void ApplyKind();
    QLineEdit *AmountField(const char *name);
    bool ValidateCode(int row, int column, const QString &text);
    void DeleteCode(int row);
    void InsertCode();
    QString CodeText(int row, int column) const;
    bool IsCodeTaken(int row) const;
    bool CheckCodes();

    QLineEdit *const edtArticleNr, *const edtReimbursementBase, *const edtReimbursementFactor, *const edtPatientFee, *const edtTaxPercentage;
    QComboBox *const cbxInconvenienceCode, *const cbxSpeciality, *const cbxArticleGroup;
    QCheckBox *const chkMainArticle, *const chkLocal;
    CheckedGrid *const sgArticleCodes;
};
