#pragma once
#include "core/base/recordset.h"
#include "framework/module.h"

class TZVFrameData;

struct TModuleAndCashRegItem {
    int ecCashRegID = 0, ecModuleID = 0;
    QString ecCashRegName, ecModuleName;
    int index = 0;                                      // from 1, in the order of the server
};

// The cash register and what follows from it: invoices, summations and claims. Its frames open one another by commands alone.
class TZVEconomyData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miEconomy, mfMini | mfSettings | mfMyWork | mfCaseBook | mfPatAdmin | mfPatAttributes};
    explicit TZVEconomyData(QObject *container);

    // Those of the login's unit that the user may use; the first is the default. One with the number 0 when there is none.
    static const QList<TModuleAndCashRegItem> &CashRegisterList();
    // The command that opens a register in "My work", from wherever it is given.
    static QString CashRegisterCommand(const TModuleAndCashRegItem &cashRegister, PatientID patient = {});

    Recordset GetPatientRebateStatuses() const;

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    void Activate() override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;
    void DataRowDeleted(TModuleID sender, DataRowID id) override { DataRowUpdated(sender, id); }

private:
    void EnsureCashRegisterMenus();
    void FillCashRegisterMenu(QMenu *menu, const QString &caption, bool payment);
    QAction *CashRegisterAction(int position, bool payment);
    void OpenCashRegister(const TModuleAndCashRegItem &cashRegister, bool withPatient);
    void AddPatientPreview(TRichView &view) const;
    void TakeOverFromPlanner(const TZVParamList &params);
    void HandleDiagnosisMessage(TModuleID sender, const QString &xml);
    void ReceiveExportFile(const TZVParamList &params);
    void OfferSummationView(int trSummationID);

    ModuleMenu *const MainMenu1;                        // where a patient is open
    QAction *act0FNewPaymentDefault, *act0BOpenCashRegDefault, *claimMenu_;
    QList<QAction *> myWorkActions_;
    bool hasRegisterMenus_ = false;
};

// Opens the economy frame of that "Name" with further parameters: EconomyCommand("ClaimList", {{"EcModuleID", "2"}}).
QString EconomyCommand(const QString &name, const QList<std::pair<QString, QString>> &params = {}, TModuleClass kind = mcOverView,
                       TViewState state = vsEdit);
