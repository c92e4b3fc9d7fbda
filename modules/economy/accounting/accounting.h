#pragma once
#include "controls/layout.h"
#include "modules/economy/dialogs/amountedit.h"
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/dialogs/smalldialogs.h"

// The figures of one session of a cash register.
struct TCurrentAccounting {
    int ecCashRegID = 0;
    QString cashRegName;
    int trSessionID = 0;
    Amount cashRegTotal, accumulatedCash;               // what is in the box: with the change, and without
    Amount cardTotal, cardTax, invoiceTotal, invoiceTax, invoiceBasisTotal, myCash, myCard, cashTotal, cashTax;
    Amount depositsAndCorrections, changeAmount, incomingBalance;
    int ccSameSession = 0, ccInOtherSession = 0, ccByOtherSession = 0;      // cancellations
    int rCount = 0;                                     // refunds
    Amount rSubFee, rSubTax;
    DateTime minTrDate, maxTrDate;
    int minNumber = 0, maxNumber = 0;
    QList<UserID> userIDs;                              // of the log, as they first appear
};

// The cash balance and the log of a session; where the owner allows it, the cashier changes the box and closes the session here.
class TFrameAccounting : public QWidget {
    Q_OBJECT

public:
    TFrameAccounting(int ecCashRegID, const QString &cashRegName, bool allowCashOperations, int ecModuleID, const QString &ecModuleName);

    // Set before LoadSession. The buttons of a report that has no handler are not offered.
    std::function<void()> OnSessionClosed;
    std::function<void(const TCurrentAccounting &figures, const Recordset &events, const SessionReportOptions &options)> OnStandardReport;
    std::function<void(int ecCashRegID, const QString &cashRegName, int trSessionID, const QString &ecModuleName, int ecModuleID)> OnDefinedReport;

    void LoadSession(int trSessionID, int ecCashRegID);
    const TCurrentAccounting &Figures() const { return figures_; }

protected:
    void showEvent(QShowEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct CashField {
        AmountEdit *edit;
        int eventType, sign;
    };
    QWidget *Balances();
    QWidget *CashBoxChanges();
    void Refresh();
    void Layout();
    void RegisterEvent(const CashField &field);
    bool SaveEvents(const QList<std::pair<int, Amount>> &events);
    ui::Item Value(const char *name, const QString &caption, std::function<QString()> text);
    void CloseSession();

    const bool allowCashOperations_;
    const int ecModuleID_;
    const QString ecModuleName_;
    TCurrentAccounting figures_;
    Recordset events_;
    bool sessionOpen_ = false, detailed_ = false;
    DataGrid *const cxGridEvents;
    QList<CashField> fields_;
    QList<std::pair<QLabel *, std::function<QString()>>> values_;
    QWidget *short_, *details_, *other_, *cashBox_;
    QPushButton *ButtonMore, *ButtonStandardReport, *ButtonDefinedReport, *ButtonCloseSession;
};
