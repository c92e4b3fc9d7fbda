#pragma once
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/international/presc_data.h"
#include "modules/prescriptions/international/presc_drug.h"
#include "modules/prescriptions/lineseditor.h"

class TZVPrescSearch;

// Where new prescriptions are written, or a stored one is changed. Each line becomes a prescription of its own.
class TfrmPrescEdit : public OfModule<TZVPrescData, LinesEditor> {
    Q_OBJECT

public:
    explicit TfrmPrescEdit(QWidget *parent = nullptr);
    ~TfrmPrescEdit() override { DeletePages(); }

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
    void MakeSearch();
    void LoadAddresses();
    void LoadForEdit();
    AddressID Pharmacy() const { return AddressID(ComboAddress->currentData().toInt()); }

    // Lines
    void AddLine(const std::function<void(Line &line)> &load);
    void AddArticleLine(const std::optional<PrescArticle> &article);        // none: a free line
    void AddTemplateLine(int itemID);
    bool AddRenewals();                                 // false: the user has refused one
    Line *FocusedLine() const override;
    void DeleteLine() override;
    bool CanPrescribe() const override;
    void FocusPage(QWidget *search) override;
    void ShowSummary();
    void UpdatePrintSend();
    void ManageTemplate(Line *line, int itemID);

    // Saving
    bool ValidateLines();
    bool MayPrescribe(const Line &line) const;          // asks when a colleague has ended what is renewed or corrected here
    void Store(Line &line);
    bool IsToBeSent();
    void Send();
    void Announce();
    bool PrintForm();

    QComboBox *const ComboAddress;
    QCheckBox *const cbPrint, *const cbSend, *const CheckRememberPrinter;
    TZVPrescSearch *search_ = nullptr;                  // of a new one

    PrescLineContext context_;
    QList<Line *> lines_;
    int openedVersion_ = 0;
    SentVersion sendState_ = snNever;                   // of that version
};
