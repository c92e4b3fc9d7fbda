#pragma once
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/session/corrections.h"

class EcArticlePanel;
class EcCatalogue;
class EcUnitChooser;
class TfrmeconomyOverView;
class TRichView;
class TZVPreViewSlide;

// Whom the next payment is for and who pays it, with what the patient has paid before and has still to pay.
class EcPatientArea : public QTabWidget {
    Q_OBJECT

public:
    EcPatientArea(TfrmeconomyOverView *frame, TThisEcSession &session, const IXMLEcModuleCommonSettings &settings, const EcCatalogue &catalogue,
                  EcUnitChooser *units, EcArticlePanel *articles);

    QPushButton *const ButtonGroupRegistration;         // the register connects and enables it
    TZVTreeList *const ZVTreeListPendingArticle;
    bool opened = false;                                // the register has opened: the start dialogue may come
    bool patientDialogPending = false, whoAndWhereDone = false;

    void ApplyLayout();                                 // the pages and columns of the settings and of claim editing; the status

    void ShowPatient(PatientID patient);
    void ClearPatient(bool pending);
    void ClearPatientCard();
    void ChangePatient(PatientID patient, UserID careProvider = {});    // from outside; asks before a new payment is dropped
    void PatientTextPayload(const QString &text);
    void StartDialogue(bool force);
    void ChooseCompany(AddressID known = {});           // asks where none is known
    void ShowCompany();
    bool SelectRelative();                              // false: the session keeps whom it had

    void RefreshPage();                                 // after a registration
    void ReloadPayments();                              // where they are shown
    void MarkPendingInPayment();                        // after lines have left the new payment
    bool AddPendingToPayment();                         // all that was chosen
    void ListPatientStatus();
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
    void DiscardPayment();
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
    void ShowPatientStatus();                           // and the articles that it asks for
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

    TfrmeconomyOverView *const frame_;
    TThisEcSession &session_;
    const IXMLEcModuleCommonSettings &settings_;
    const EcCatalogue &catalogue_;
    EcUnitChooser *const units_;
    EcArticlePanel *const articles_;
    QWidget *patientPage_, *previousPage_, *pendingPage_, *presetPage_, *GroupBoxRebateInfo;
    QLabel *LabelPatientName, *LabelPersonalId, *LabelAddress, *LabelCareOf, *LabelPhone, *LabelCompanyName, *LabelPresetCompany, *LabelPresetRelative;
    TZVTreeList *cxGridPatientRebate;
    DataGrid *cxGridPrevRegistrations;
    TZVPreViewSlide *ZVPreViewSlidePendingArticle;
    TRichView *RichViewPreviewPendingArticle;
    Recordset ADOShownReceiptList, ADOPendingArticle;
};
