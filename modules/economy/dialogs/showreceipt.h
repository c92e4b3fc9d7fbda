#pragma once
#include "framework/storedposform.h"
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/session/corrections.h"

class TTrMain;

// A stored payment or refund. It takes the transaction over, loaded and with its party.
class TFormShowReceipt : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormShowReceipt(std::unique_ptr<TTrMain> transaction, const IXMLEcModuleCommonSettings *settings, const ReceiptHandlers &handlers);
    ~TFormShowReceipt() override;

private:
    QWidget *MainGroup();
    QWidget *MorePanel(const QString &ecUnitCaption);
    void ShowStoredStatus();
    void ShowStatus(const QString &status);
    void ShowArticle();
    void ShowMore(bool on);
    void Corrected(const QString &status, const QString &message);
    void OnClick(QPushButton *button, const std::function<void()> &work);

    const std::unique_ptr<TTrMain> transaction_;
    const ReceiptHandlers handlers_;
    DataGrid *const articles_, *const items_;
    QLabel *const LabelStatus;
    QPushButton *const ButtonMore, *const ButtonArticleCode, *const ButtonItemCode, *const ButtonViewClaim, *const ButtonRefund, *const ButtonCancellation;
    QWidget *more_, *patient_;
    bool busy_ = false;
};

// The values in the clinic's code systems that were stored with an article line or with one of its items.
class TFormShowCodeSys : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormShowCodeSys(const QString &caption);
    int FillArticleCodes(const Recordset &codes) { return Fill(codes, false); }
    int FillItemCodes(const Recordset &codes) { return Fill(codes, true); }

private:
    int Fill(Recordset codes, bool ofItem);
    DataGrid *const grid_;
};

void ShowCancellation(int trMainID, const QString &ecCashRegName, TZVParty *party);
