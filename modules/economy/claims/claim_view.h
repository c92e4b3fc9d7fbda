#pragma once
#include "modules/economy/claims/claimhelpers.h"
#include "modules/economy/economyframe.h"

class TfrmVersionInfo;

// One version of a claim, with the payment that it came from.
class TfrmEcClaimView : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEcClaimView(QWidget *parent = nullptr);

private:
    bool Begin() override;
    void Load() override;
    void ShowGeneral(const Recordset &row);
    void ShowArticle();
    void ShowItems();
    RichTable AddSection(const QString &heading, const QString &third, const QList<QStringList> &rows);

    TRichView *const RichViewMain;
    TfrmVersionInfo *const frmVersionInfo1;
    EcClaim claim_;
};
