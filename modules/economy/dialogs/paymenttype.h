#pragma once
#include "framework/storedposform.h"
#include "modules/economy/dialogs/amountedit.h"
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/settings/ecsettings.h"

class TArticleArray;
class TRichView;
class TThisEcSession;

// How a new payment is paid and by whom, beside the receipt that will be registered.
class TFormPaymentType : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormPaymentType(QWidget *owner = nullptr);

    struct ArticlePrice {
        Amount fee, compensation, tax;
        QString name, code;
    };
    struct PaymentType {
        int ecPaymentTypeID = 0, type = 0, reportDefID = 0, ecArticleID = 0;
        QString name;
        ArticlePrice article;                           // that the type adds to the receipt
    };
    enum Mode { Register = 1, SaveOnly, RegisterWithoutPrinting };

    // Before Setup. The first two let the user choose, put the choice into the session and answer the name, or nothing.
    std::function<QString()> OnGetCompany, OnGetRelative;
    std::function<ArticlePrice(int ecArticleID)> OnGetArticle;       // none: the types add no article to what is paid
    bool InvoiceMode = false;                           // a company invoice: invoice kinds only, the company pays, nothing is only saved

    void Setup(const TArticleArray &articles, int partyKind, bool noPrintDefault, bool companyInvoiceFromCashReg, const QString &adjustedFeeCaption,
               const IXMLEcModuleCommonSettings &settings, Recordset paymentTypes, const TThisEcSession &session);
    void HideRelative();
    bool SelectPaymentType(int ecPaymentTypeID);        // false when it is not offered

    // After ShowModal, which answers mrAbort for "Cancel and reset"
    Mode RegisterMode = Register;
    PaymentType Current() const;                        // all 0 when there is none
    std::optional<Amount> AdjustedFee() const { return ReadAmount(EditAdjustedFee->text()); }      // none: it stays as it is
    QRadioButton *const RadioButtonPatient, *const RadioButtonPayingParty, *const RadioButtonRelative;
    QCheckBox *const CheckBoxShowPrinterSettings;

private:
    void PayerChosen();
    void ShowPayer();
    void UpdateButtons();
    void ShowPreview();
    void Finish(Mode mode);

    TZVTreeList *const grid_;
    AmountEdit *const EditAdjustedFee;
    TRichView *const preview_;
    QLabel *const LabelPayingParty, *const LabelRelative, *const payerImage_, *const payerName_;
    QPushButton *const ButtonRegister, *const ButtonNoPrint, *const ButtonSave;
    QWidget *payers_;
    std::vector<PaymentType> types_;
    std::vector<ArticlePrice> articles_;
    bool hasPatient_ = false, disableSaveOnly_ = false, companyInvoiceFromCashReg_ = false, noPrintDefault_ = false;
};
