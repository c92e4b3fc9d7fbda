#pragma once
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/session/corrections.h"

class EcUnitChooser;
class TArticleArray;
class TRichView;
class TZVModuleFrame;
class TZVPreViewSlide;

// What the patient area asks of its cash register. All must be set.
struct EcRegisterHooks {
    std::function<TArticleArray *()> newPayment;        // none while there is none
    std::function<void()> discardPayment;               // drops it and its panel, without the start dialogue
    std::function<void()> followPatient;                // after the session got another patient, or none: the new payment is for the same one
    std::function<bool(int trArticleID, int payingPart)> addPending;
    std::function<void()> registerPayment;
    std::function<std::optional<int>(int ecArticleID)> payingPartOf;        // nothing for an unknown article
    std::function<Recordset()> moduleItems;             // GetItems

    std::function<QString()> nameSearch;                // of the article list
    // The next typed character begins anew; an empty one ends the search.
    std::function<void(const QString &name)> setNameSearch;
    std::function<bool()> showsSimpleArticles;
    std::function<void()> clearNameSearchIfMarked;

    std::function<void()> focusStartControl;
    std::function<void()> updateToolButtons;            // patient or company has changed
    std::function<void()> paymentCorrected;             // refunded or cancelled: a shown payment list is out of date
    std::function<void(int trMainID, AddressID company)> openCompanyInvoice;        // 0 and none: that of the session
};

// Whom the next payment is for and who pays it, with what the patient has paid before and has still to pay.
class EcPatientArea : public QTabWidget {
    Q_OBJECT

public:
    EcPatientArea(TZVModuleFrame *frame, TThisEcSession &session, const IXMLEcModuleCommonSettings &settings, EcUnitChooser *units,
                  const EcRegisterHooks &hooks);

    QPushButton *const ButtonGroupRegistration;         // the register connects and enables it
    TZVTreeList *const ZVTreeListPendingArticle;
    bool opened = false;                                // the register has opened: the start dialogue may come
    bool patientDialogPending = false, whoAndWhereDone = false;

    void ApplyLayout();                                 // the pages and columns of the settings and of claim editing; the status

    void ShowPatient(PatientID patient);
    void ClearPatient(bool pending);
    void ClearPatientCard();
    void ChangePatient(PatientID patient);              // from outside; asks before a new payment is dropped
    void PatientTextPayload(const QString &text);
    void StartDialogue(bool force);
    void ChooseCompany(AddressID known = {});           // asks where none is known
    void ShowCompany();
    bool SelectRelative();                              // false: the session keeps whom it had

    void RefreshPage();                                 // after a registration
    void ReloadPayments();                              // where they are shown
    void MarkPendingInPayment();                        // after lines have left the new payment
    bool AddPendingToPayment();                         // all that was chosen
    ReceiptHandlers Handlers();                         // for the views of receipts

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    static constexpr int reimbursementColumn = 3;       // of the previous registrations

    // patientarea.cpp
    QWidget *PatientPage();
    QWidget *PresetPage();
    QPushButton *Button(const char *name, const QString &caption, const std::function<void()> &handler);
    bool SelectPatient();
    bool ShowPatientIdentity(PatientID patient);
    void ShowCard();
    void EnableButtons(std::initializer_list<const char *> names, bool on);
    void ViewPatientInfo(PatientID patient);
    bool ChooseCompanyAddress(bool preset);
    void ClearCompany();
    void SelectPresetCompany();
    void SavePresetPayingParty(AddressID address, int relative);
    void ClearPreset(bool company);
    void ShowPresets();
    void ShowPatientStatus();
    QString AgeStatusText() const;
    void ApplyStatusFilter(bool byDoubleClick);
    void EditRebates();

    // patienthistory.cpp
    QWidget *PreviousPage();
    QWidget *PendingPage();
    void BuildPreviousRegistrations();
    void ViewPayment();
    void PaymentCorrected();
    void PrintPaymentList();
    void LoadPendingArticles();
    void ShowPendingArticles();
    void ShowPendingPreview();
    std::vector<TZVTreeListRow *> ChosenPending() const;
    void DeletePendingArticles();
    void EditPendingDate();

    TZVModuleFrame *const frame_;
    TThisEcSession &session_;
    const IXMLEcModuleCommonSettings &settings_;
    EcUnitChooser *const units_;
    const EcRegisterHooks hooks_;
    QWidget *patientPage_, *previousPage_, *pendingPage_, *presetPage_, *GroupBoxRebateInfo;
    QLabel *LabelPatientName, *LabelPersonalId, *LabelAddress, *LabelCareOf, *LabelPhone, *LabelCompanyName, *LabelPresetCompany, *LabelPresetRelative;
    TZVTreeList *cxGridPatientRebate;
    DataGrid *cxGridPrevRegistrations;
    TZVPreViewSlide *ZVPreViewSlidePendingArticle;
    TRichView *RichViewPreviewPendingArticle;
    Recordset ADOShownReceiptList, ADOPendingArticle;
};
