#pragma once
#include "frames/editframebase.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/international/presc_data.h"
#include "modules/prescriptions/international/presc_drug.h"

class TZVPrescSearch;
class TZVTreeList;
class TfrmNotatInfo;

// Where new prescriptions are written, or a stored one is changed. At the left stands a drug line or the search; at the right the lines
// and where they go. Each line becomes a prescription of its own.
class TfrmPrescEdit : public OfModule<TZVPrescData, EditFrameBase> {
    Q_OBJECT

public:
    explicit TfrmPrescEdit(QWidget *parent = nullptr);
    ~TfrmPrescEdit() override;

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    bool Save() override;
    void Print() override;
    void PrivateUpdate(int value) override;
    void Notify(int message, TModuleID sender, int value) override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

private:
    using Line = TZVPrescDrug;
    void UpdateButtons() override;
    void MakeSearch();
    void LoadAddresses();
    void LoadForEdit();
    AddressID Pharmacy() const { return AddressID(ComboAddress->currentData().toInt()); }

    // Lines
    void AddLine(const std::function<void(Line &line)> &load);
    void AddArticleLine(int prescItemID);               // -1: a free line
    void AddTemplateLine(int itemID);
    bool AddRenewals();                                 // false: the user has refused one
    void DeleteLine();
    void ShowLine(int index);
    void ShowPage(QWidget *page);
    void ShowSummary();
    void UpdatePrintSend();
    void ManageTemplate(Line *line, int itemID);

    // Saving
    bool ValidateLines();
    void Store(Line &line);
    void Send();
    void Announce();

    QStackedWidget *const pnlContainer;
    TZVTreeList *const TreeListDrugArt;
    QLineEdit *const cxCurrencyAmount;
    QComboBox *const ComboAddress;
    QCheckBox *const cbPrint, *const cbSend, *const CheckRememberPrinter;
    TfrmNotatInfo *const frmNotatInfo1;
    TZVPrescSearch *search_ = nullptr;                  // of a new one

    PrescLineContext context_;
    QList<Line *> lines_;
    int openedVersion_ = 0;
    SentVersion sendState_ = snNever;                   // of that version
};
