#pragma once
#include "modules/economy/economyframe.h"
#include "modules/economy/session/economyfunctions.h"
#include "modules/economy/settings/ecsettings.h"

// What waits to be billed to one company, and the invoices it has got.
class TfrmEconomyCompanyInvoice : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEconomyCompanyInvoice(QWidget *parent = nullptr);

    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    QMenu *GetPopupMenu(QWidget *sender) override;

private:
    // What a row stands for; all is 0 for headings and for the lines of an invoice.
    struct Entry {
        int trArticleID = 0, trMainID = 0, number = 0;
        bool pending = false;
        bool operator==(const Entry &) const = default;
    };

    bool Begin() override;
    void Load() override;
    void AddArticles(Recordset articles, bool deleted);
    void AddInvoices();
    void FocusInvoice(int trMainID);
    void ShowCaption();
    void UpdateButtons();

    static Entry Of(const TZVTreeListRow *row);
    Entry Focused() const { return Of(ZVTreeList1->GetFocusedRow()); }
    std::vector<TZVTreeListRow *> ChosenArticles() const;

    bool ChooseCompany();
    void SelectAllPending();
    void DeleteArticles();
    void NewInvoice();
    void ViewPayment();
    void PrintArticle();
    void OpenInvoiceReport(int trMainID, int number);

    TZVTreeList *const ZVTreeList1;
    QCheckBox *const showDeleted_;
    QRadioButton *const descending_;
    QMenu *const invoiceMenu_, *const articleMenu_;
    IXMLEcModuleCommonSettings settings_;
    TEcItemTypeNameArr itemTypes_;
};
