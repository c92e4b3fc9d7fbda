#pragma once
#include "framework/storedposform.h"
#include "modules/economy/claims/claimgrid.h"
#include "modules/economy/economyframe.h"
#include "modules/economy/settings/ecsettings.h"

// The claims that go to the funder under one number: while they are gathered, and after the basis was made.
class TfrmEcClaimBasisView : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEcClaimBasisView(QWidget *parent = nullptr);

    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void Print() override;

private:
    bool Begin() override;
    void Load() override;
    void BuildHeader();
    void UpdateButtons();
    QString Funder() const;

    void CreateClaimBasis();
    bool MayLackDiagnoses(DateTime to, const QList<int> &seen) const;
    bool ConfirmAll(DateTime to, const QList<int> &seen);
    void EditDiagnosis();
    void EditClaim();
    void CreateFiles() { RunFileExports(basis_, "hideall"); }
    void ExportClaimBasisToXML(QString fileName);       // without one the user is asked
    void PrintClaims(const EcClaims &claims, bool summary, bool list);

    TRichView *const RichViewClaimBasisHeader;
    QWidget *const PanelClaimBasisSettings;
    TZVDropDownMonthCalendar *const to_;
    QCheckBox *const CheckBoxCreateFile;
    ClaimGrid *const grid_;
    IXMLEcModuleCommonSettings settings_;
    Recordset agreement_;
    int basis_ = 0, contract_ = 0;                      // no basis: it is not made yet
    DateTime created_;
    QString creator_;
};

class TFormSelectClaimBasisPrintOut : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormSelectClaimBasisPrintOut(QWidget *owner);

    QCheckBox *const CheckBoxSummary, *const CheckBoxList;
};
