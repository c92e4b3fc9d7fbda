#pragma once
#include "controls/lists/rowmodel.h"
#include "framework/storedposform.h"
#include "modules/national_billing/bills/economydk_data.h"

// Makes one invoice of a patient's bills and prints it.
class TfrmEconomyDk_Bill_Patient_Invoice : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmEconomyDk_Bill_Patient_Invoice(QWidget *owner, TZVEconomyDkData &module, const QList<int> &ticked, int agreement, PatientID patient);

private:
    static QList<Column<DkBill>> Columns();
    bool StoreAndPrint();

    TZVEconomyDkData &module_;
    DkInvoice invoice_;                 // has an id once it is stored: a second OK only prints
    TZVDropDownMonthCalendar *const edtInvoiceDate;
    QComboBox *const cbxResponsible;
    TZVTreeList *const TreeList;
    RowModel<DkBill> rows_;
};

// Sends an invoice as a message. When the sending fails, the next OK goes on with the invoice that was stored.
class TfrmEconomyDk_Send_Invoice : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmEconomyDk_Send_Invoice(QWidget *owner, TZVEconomyDkData &module, const QList<int> &bills, int agreement, PatientID patient);    // a new one
    TfrmEconomyDk_Send_Invoice(QWidget *owner, TZVEconomyDkData &module, const DkInvoice &stored);

    // For a new invoice without bills yet: stores the bill and adds its id. Adding none keeps the dialog open.
    std::function<void(QList<int> &bills)> OnBeforeSave;
    bool HasBills() const { return !bills_.isEmpty(); }         // after Cancel: the editor's bill is stored

private:
    bool Check();
    bool StoreAndSend();

    TZVEconomyDkData &module_;
    DkInvoice invoice_;
    QList<int> bills_;
    QComboBox *const cbxReceiverAdress, *const cbxReceiverPerson, *const cbxResponsible;
    QLineEdit *const edRequisitionNumber;
    TZVDropDownMonthCalendar *const edRequisitionDate, *const edtInvoiceDate;
};

// One invoice for each patient who has bills to be invoiced in a period.
class TfrmEconomyDkBatchInvoicing : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmEconomyDkBatchInvoicing(QWidget *owner, TZVEconomyDkData &module, int agreement, DateTime from, DateTime to);

private:
    void FillUsers();
    bool Create();

    TZVEconomyDkData &module_;
    TZVDropDownMonthCalendar *const edtFrom, *const edtTo, *const edtInvoiceDate;
    QComboBox *const cbxAgreement, *const cbxResponsible;
    UserID responsible_ = FrameData()->user.userID;     // when an agreement was chosen, under which he may not be listed
};
