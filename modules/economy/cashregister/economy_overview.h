#pragma once
#include "frames/slideframe.h"
#include "modules/economy/cashregister/articlepanel.h"
#include "modules/economy/dialogs/paymenttype.h"
#include "modules/economy/session/articlearray.h"
#include "modules/economy/session/ecsession.h"

class EcPatientArea;
class TFrameAccounting;
class TFrameGenericReport;
class TFrameSessionList;

// The cash register: articles are collected in a new payment and paid. Opened for a claim, it exchanges the article of that claim.
class TfrmeconomyOverView : public TZVSlideFrame {
    Q_OBJECT

public:
    explicit TfrmeconomyOverView(QWidget *parent = nullptr);
    ~TfrmeconomyOverView() override;

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void PrivateUpdate(int value) override;
    void UpdateAllDataRows() override;
    void EscapePressed(bool &handled) override;
    bool Save() override;               // what is collected is saved by its payment
    void Refresh() override;
    void Print() override;
    void TogglePreView() override { articles_->TogglePreview(); }
    QMenu *GetPopupMenu(QWidget *sender) override;

    // For the patient area
    TArticleArray *CurrentPayment() const { return articleArray_.get(); }       // none while there is none
    void DiscardNewPayment();                           // without the start dialogue
    void FollowPatient();                               // after the session got another patient, or none: the new payment is for the same one
    bool AddPendingArticle(int trArticleID, int payingPart);
    void RegisterNewPayment(bool fromItemChoice);
    void PaymentCorrected();                            // refunded or cancelled: a shown payment list is out of date
    void OpenCompanyInvoice(int trMainID, AddressID company);       // 0 and none: that of the session
    void UpdateToolButtons();                           // patient or company has changed
    void FocusStartControl();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    enum Page { NewPaymentPage, AccountingPage, PaymentListPage, ReportsPage };
    enum PartResult { Registered, Dropped, Cancelled };
    // The claim that is being edited
    struct Claim {
        int ecContractID = 0, trArticleClaimID = 0, version = 0;
        Amount fee;
        bool modified = false;
    };
    // What was chosen in the payment dialog
    struct Terms {
        TFormPaymentType::PaymentType type;
        TFormPaymentType::Mode mode = TFormPaymentType::Register;
        AddressID company;
        int relativeID = 0;
    };

    // economy_overview.cpp
    void MakeTools();
    QWidget *MainPage();
    bool Open();
    bool FindFeeArticles();
    void ReadOptions();
    void LoadFrameSettings();
    void KeepDraggedSize(const QSplitter *splitter);
    void SaveSizes();
    void ApplyLayout();
    void ApplySizes();
    void ShowCaption();
    void ShowVisitDate();
    void Escape();
    void WhenNoDialog(const std::function<void()> &work);
    void PageControl1Change();
    void ShowReportsPage();
    void LoadPaymentList();
    bool OpenSessionIfClosed();
    void OpenCustomerReports(int trSessionID);
    void TellOfEndedAgreements();                        // whose last visits are still to be claimed
    void OpenEconomyFrame(const QString &name, const QList<std::pair<QString, QString>> &further = {});
    bool LoadClaimFromCommand(const TZVParamList &params);
    void ShowClaim(const QString &title, const TTrArticle &line, Amount claimed);

    // newpayment.cpp
    QWidget *PaymentSummary();
    bool CheckResponsible();
    static bool ConfirmNoPatient();
    bool MayAdd(const EcArticle &article);
    bool IsOfSameAgreement(int ecContractID);
    bool ChooseItemsOf(const EcArticle &article);
    EcArticlePanel::Added AddArticle(const EcArticle &listed, bool keepChoice);
    bool AddStructureArticle(const EcStructureArticle &combined);
    bool AddWholeArticle(const EcArticle &article, int payingPart, int ecContractID);
    bool AddFeeArticle(int ecArticleID, const QString &name, Amount fee, double vatRate, int payingPart);
    bool AddLine(const EcArticle &article, int payingPart, int ecContractID);
    void SetClaimData(TTrArticle &line, const EcArticle &article, int ecContractID) const;
    void SelectDiagnosis(TTrArticle &line);
    TArticleArray &NewPayment();
    void RemoveLines(const std::function<bool(const TTrArticle &line)> &which);
    void UpdateNewPaymentPanel();
    void ReadCatalogue();
    void LeavePatient(bool hadPatient);
    void DropNewPayment();

    // registering.cpp
    PartResult RegisterPart(int payingPart);
    PartResult SaveClaimVersion();
    PartResult AskAndStore(int payingPart, int lastOwnLine);
    TModalResult AskPaymentType(TFormPaymentType &dialog, Terms &terms);
    static Terms TermsOf(const TFormPaymentType &dialog, const TThisEcSession &session);
    bool Store(const TThisEcSession &session, const Terms &terms, int payingPart);
    bool FeeCalculation(int payingPart);
    void RemoveLinesAfter(int lastArticleIndex);
    void AskWhichLinesAreStored();
    void RemoveLinesPaidElsewhere();
    TFormPaymentType::ArticlePrice ArticleAmounts(int ecArticleID) const;
    QString SelectCompanyForPayment();
    void ButtonGroupRegistrationClick();
    PartResult RegisterGroup(std::list<TTrArticle> &collected);

    TThisEcSession session_;
    IXMLEcModuleCommonSettings settings_;
    EcRegisterOptions options_;
    EcCatalogue catalogue_;
    Recordset ADOEcFeeCalculate;
    int feeCalcArticleID_ = 0, editableFeeArticleID_ = 0;
    Claim claim_;
    std::unique_ptr<TArticleArray> articleArray_;       // the new payment; none without lines
    QList<int> toDelete_;                               // stored lines of an attempt that failed: the patient would be asked for them once more
    bool opened_ = false, patientDialogueOfModule_ = false, whoAndWhereOfModule_ = false;

    EcUnitChooser *const units_;
    EcArticlePanel *const articles_;
    EcPatientArea *const patient_;
    TZVTreeList *const cxGridNewReceipt;
    RowModel<TTrArticle> lines_;
    QTabWidget *PageControl1;
    QSplitter *columns_, *middle_, *right_;
    QWidget *PanelPaymentSummary, *PanelSlideSettingMain, *PanelSlideListSetting, *lowerMiddle_, *upperRight_, *lowerRight_;
    QLabel *LabelVisitDate, *LabelNewReceiptTotal, *LabelSums;
    QPushButton *ButtonRegister;
    QCheckBox *CheckBoxEnablePositionChange;
    TRichView *RichViewOriginalClaim;
    QMenu *PopupMenu1;
    QAction *ActionAddArtToNewReceipt;
    std::function<void()> collect_;                     // what that action does in the list that the menu was opened on
    TFrameAccounting *accounting_ = nullptr;
    TFrameGenericReport *report_ = nullptr;
    TFrameSessionList *sessionList_ = nullptr;
};
