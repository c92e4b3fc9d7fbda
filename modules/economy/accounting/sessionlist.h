#pragma once
#include "core/base/recordset.h"
#include "modules/economy/session/corrections.h"

class PaymentData;
class PaymentGrid;

// Which payments a list shows, and what its printout says of them.
struct SessionListQuery {
    enum Mode { Period = 1, Session, Payments };
    Mode mode = Session;
    int trSessionID = 0, ecCashRegID = 0;
    QString cashRegName;
    DateTime fromDate, toDate;                          // of a period
    QList<int> ids;                                     // the article lines that a report has found

    QString listName, applicationName, cashRegisters, cashRegUnits, responsibleCareProviders, cashiers, states, companies, units;
    int reportDefID = 0, invoiceNumber = 0;
    AddressID companyAddressID;
};

// Registered payments with their articles below them, or the articles alone, in the columns that the user has chosen.
class TFrameSessionList : public QWidget {
    Q_OBJECT

public:
    TFrameSessionList(int ecModuleID, TZVParty *party, const IXMLEcModuleCommonSettings &settings);
    ~TFrameSessionList() override;

    QWidget *const PanelListSettings;                   // the owner gives it a place in its slide panel
    QMenu *const PopupMenu;
    ReceiptHandlers Handlers;
    QList<int> ArticleFilter;                           // EcArticleIDs; empty: all

    void LoadList(const SessionListQuery &query);
    void Reload();                                      // the chosen payment stays chosen
    void ViewAsArticles();
    void PrintList();

private:
    bool IsChecked(const char *key) const;
    void MakeOptions();
    void ShowView(const QString &articles);             // those to which the list is limited
    void Update();
    void ShowDetails();
    QString FilteredArticles() const;
    int CurrentPayment() const;
    void ViewPayment();
    void Print();
    Recordset Header() const;

    const int ecModuleID_;
    TZVParty *const party_;
    const IXMLEcModuleCommonSettings settings_;
    SessionListQuery query_;
    std::unique_ptr<PaymentData> data_;
    QList<QCheckBox *> options_;
    QLabel *const LabelListType, *const lblNotRead;
    PaymentGrid *const paymentGrid_, *const detailGrid_, *const articleGrid_;
    bool asArticles_ = false;
};
