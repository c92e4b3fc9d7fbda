#pragma once
#include "frames/viewframe.h"
#include "modules/national_billing/bills/agreementlist.h"

class DkCheckList;

// The invoices of an agreement, or those that batch invoicing has just made.
class TfrmEconomyDkMyWorkInvoices : public DkAgreementList<DkInvoice> {
    Q_OBJECT

public:
    explicit TfrmEconomyDkMyWorkInvoices(QWidget *parent);

    void InitFrame() override;
    void Print() override;

protected:
    bool eventFilter(QObject *combo, QEvent *event) override;

private:
    enum Debtor { dbNone, dbPatient, dbGroup2, dbNotGroup2, dbAddress };
    static QList<Column<DkInvoice>> Columns(TfrmEconomyDkMyWorkInvoices *frame);
    void ChooseDebtor(Debtor debtor);
    void ShowDebtor(Debtor debtor, PatientID patient = {});
    void ShowNumbers();
    void Send();

    std::vector<DkInvoice> Load() override;
    void Preview(const DkInvoice &invoice) override;
    void UpdateButtons() override;

    std::optional<std::vector<DkInvoice>> batch_;
    Debtor debtor_ = dbNone;
    PatientID patient_;
    DkCheckList *const clbInvoiceSelection;
    QComboBox *const cbxDebitor, *const cbxAddress;
    QPushButton *const btnPatient;
    QLabel *const lblPatientCodeNumber, *const lblPatientName;
    QLineEdit *const edtInvoiceNr, *const edtBillNr;
    QWidget *grpInvoices, *grpDebitor;
    QTimer selecting_;
};

class TfrmEconomyDkViewInvoice : public ViewFrame {
    Q_OBJECT

public:
    explicit TfrmEconomyDkViewInvoice(QWidget *parent);

    void Print() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

private:
    Recordset ShowRow(int version) override;
};
