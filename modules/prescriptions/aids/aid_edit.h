#pragma once
#include "frames/editframebase.h"
#include "modules/prescriptions/aids/aid_lines.h"

class TfrmNotatInfo;
class TZVAidSearch;
class TZVTreeList;

// Writes one prescription of aids or provisions: the search or one article at the left, all its articles and its way out at the right.
// All articles come from one register, or all are free.
class TfrmAidEdit : public OfModule<TZVAidData, EditFrameBase> {
    Q_OBJECT

public:
    explicit TfrmAidEdit(QWidget *parent);

    void InitFrame() override;
    bool Save() override;
    void Print() override;
    void DataChanged() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void PrivateUpdate(int value) override;
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;

private:
    void UpdateButtons() override;
    QString RegType() const { return provisions_ ? "P" : "A"; }
    OutputType Output() const { return OutputType(std::max(cmbOutput->currentIndex(), 0)); }
    void SetPharmacy(AddressID address);
    void TakePatientInfo();
    void ShowStored(const RecordRows &stored);
    void LoadPrescription();
    void LoadCopyList();
    bool CopyPrescription(const TPrescCopyRec &copy);

    void AddLine(TZVArticle article, bool isStored);    // of the form's register
    void AddNewLine(TZVArticle article);
    void DeleteLine();
    void LinesChanged();
    void ShowPage(QWidget *page);
    void ShowLine(int index);

    bool AskForOutput();
    Recordset PrintRows() const;
    bool PrintLines();
    bool RunSendDialog();
    DataRowID Store();
    void Sign();

    bool provisions_ = false;
    SilClient sil_;
    TZVAidSettings settings_;
    std::optional<int> firstRegister_;  // shown at the start, in a form that remembers the user's choice
    bool keepsRegister_ = false;        // the remembered one could not be offered
    int registerID_ = 0;                // 0: free lines; below 0: SIL
    RecordRows stored_;
    SentVersion sent_ = snNever;
    AddressID pharmacy_;                // to telephone
    QString deliveryLocation_, proposedInfo_;
    std::optional<SendChoice> sending_;
    bool isPrinted_ = false;            // as it stands: a save that is repeated gives no second paper
    QList<TZVAidBase *> lines_;

    TZVAidSearch *search_;
    QStackedWidget *pnlContainer;
    TZVTreeList *TreeListArt;
    QLineEdit *EditInfo;
    QLabel *cxCurrencyAmount, *lblPharmacy;
    QWidget *cost_;
    QComboBox *cmbOutput;
    QCheckBox *cbShowPSettings;
    TfrmNotatInfo *frmNotatInfo1;
};
