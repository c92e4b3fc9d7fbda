#pragma once
#include "frames/editframebase.h"
#include "modules/prescriptions/swedish/prescription_checks.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/prescriptions/swedish/prescription_drug.h"
#include "modules/prescriptions/swedish/prescription_search.h"

class TfrmNotatInfo;
class TZVPrescriptionFass;

// Where a prescription form is written, or a stored form or entry is changed. At the left stands one page at a time: a drug line, the
// search, FASS or the interactions; at the right the lines and where the form goes. Saving is in prescription_save.cpp.
class TfrmPrescriptionEdit : public OfModule<TZVPrescriptionData, EditFrameBase> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionEdit(QWidget *parent = nullptr);
    ~TfrmPrescriptionEdit() override;

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    bool Save() override;
    void Print() override;
    void PrivateUpdate(int value) override;
    void Notify(int message, TModuleID sender, int value) override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

protected:
    void UpdateButtons() override;

private:
    using Line = TZVPrescriptionBase;
    void MakeTools();
    void MakePages(const SilClient &sil);
    void TakePatientDefaults();
    void SetTelephonePharmacy(AddressID pharmacy);

    // Stored records
    void LoadForEditing();
    void NewFormCopy(const TCopyPrescList &copies);
    bool LoadLines(const RecordRows &record, int sortOrder, PrescLineOrigin origin);
    void SayDrugNotFound(const QString &name);

    // Lines
    LineSetup Setup(PrescLineType type, PrescLineOrigin origin) const;
    std::unique_ptr<TZVPrescriptionDrug> MakeDrugLine(const sil::Drug &drug, const QString &nplID, PrescLineOrigin origin);
    void AddLine(std::unique_ptr<Line> line);
    void AddNewLine(std::unique_ptr<Line> line);
    bool HasRoom();
    void AddDrug(const ChosenDrug &chosen, const std::optional<TZVPrescTemplate> &from = {});
    void AddTemplate(int itemID);
    void miFreeDrugClick(PrescLineType type);
    void btnDeleteClick();
    void LinesChanged();
    void ShowLineList();
    void ShowCost();
    Line *FocusedLine() const;
    QList<Line *> LinesOnForm() const;
    void FocusLine(int index);

    // Output
    int Output() const { return std::max(0, cmbOutput->currentIndex()); }
    void OfferOutputs();
    void GiveUpElectronic(const QString &freeTextDrug);
    void cmbOutputChange();

    // Pages and templates
    void ShowPage(QWidget *page);
    ChosenDrug DrugInFront() const;
    void ShowFass(const QString &anchor = {});
    void ShowInteractions(bool ofThisPatient);
    void StoreTemplate(Line &line, int itemID);
    void ManageTemplates(const std::optional<TZVPrescTemplate> &toStore = {});

    // Saving
    void Sign();
    bool ValidateLines();
    bool IsToBeSent();
    Recordset PrintRows() const;
    bool PrintForm();
    bool Send();
    QString CheckReceiver(AddressID receiver, int fee) const;
    void WriteRowHead(Recordset &row) const;
    void StoreNew();
    void StoreChanged();
    DataRowID StoreForm(Recordset &head, Recordset lines, Recordset packages);

    QStackedWidget *const pnlContainer;
    TZVTreeList *const TreeListDrugArt;
    QLineEdit *const EditInfo, *const cxCurrencyAmount;
    QLabel *const lblPharmacy;
    QComboBox *const cmbOutput;
    QCheckBox *const cbShowPSettings;
    TfrmNotatInfo *const frmNotatInfo1;
    QAction *PanelApoDosImage;
    TZVPrescriptionSearch *search_ = nullptr;
    TZVPrescriptionFass *fass_ = nullptr;

    std::unique_ptr<PrescribingChecks> checks_;
    DrugLineServices services_{};
    QList<Line *> lines_;
    ChosenDrug pageDrug_;                               // whose FASS text or interactions are shown
    bool checkCurrentPrescriptions_ = false;

    AddressID telephonePharmacy_, receiver_;
    QString labelLanguage_, deliveryLocation_;
    bool isReceiverChosen_ = false;                     // in the send dialog; until then the location is only proposed
    int fee_ = 0;

    RecordRows stored_;                                 // what is edited
    SentVersion sentState_ = snNever;
    std::optional<QString> missingDrug_;                // at which loading it has stopped: the lines are not all here

    // What a new form has stored already. A save that fails half-way is repeated on these rows.
    DataRowID storedForm_;
    QList<DataRowID> entriesOfDeletedLines_;
};
