#pragma once
#include "framework/module.h"
#include "modules/national_billing/bills/economydk_utils.h"

// What has changed, as the value of a private update. The outbox tells of a message that was canceled or restored.
enum DkPart { dpOutbox = -1, dpAgreements, dpBills, dpInvoices, dpReferrals, dpCollectiveBills, dpPayments };

struct TEconomyDkSettings {
    static int GetDefaultAgreement();           // -1: none
    static void SetDefaultAgreement(int agreement);
};

// Danish billing: bills to the health insurance and to patients, and the articles, referrals, invoices and claims around them.
class TZVEconomyDkData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miEconomyDk, mfMini | mfSettings | mfMyWork | mfCaseBook | mfPatAttributes};
    explicit TZVEconomyDkData(QObject *container);

    TEconomyDk &GetEconomyDk();
    void OpenPatientBill(PatientID patient, int bill);          // a new one for a negative id
    void OpenCollectiveBill(int collective);
    void OpenInvoiceBatch(const std::vector<DkInvoice> &invoices, bool newBatch);
    std::optional<std::vector<DkInvoice>> TakeInvoiceBatch();   // once; none after a restart
    static constexpr int newBill = -1, noBill = -2;
    int ChoosePatientBill(PatientID patient, DateTime visit);   // one that is to be completed
    void RefreshDefaultAgreements();

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &) override {}
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &parameters) const override;
    void PrivateUpdate(int value) override;

private:
    QWidget *CreateNamedFrame(QWidget *parent, const TZVOpenModuleCommand &command);
    void TakeOverFromPlanner(const TZVParamList &params);
    void PlaceDefaultAgreementCombo(QWidget *place);
    void FillDefaultAgreementCombo();

    std::shared_ptr<TEconomyDk> economy_;
    std::optional<std::vector<DkInvoice>> batch_;
    QPointer<QComboBox> defaultAgreement_;      // on the tool bar, while this container is shown
    ModuleMenu *const MainMenuMyWork;
    QList<QAction *> ofPatient_, ofMyWork_;
    QList<std::pair<QAction *, QAction *>> lists_;      // of "My work", each with its "New" if it has one
    QAction *newPatientBill_, *viewPatientBills_;
};
