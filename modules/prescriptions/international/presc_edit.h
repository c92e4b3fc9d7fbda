#pragma once
#include "modules/prescriptions/drugseditor.h"
#include "modules/prescriptions/international/presc_data.h"
#include "modules/prescriptions/international/presc_drug.h"

class TZVPrescSearch;

// Where new prescriptions are written, or a stored one is changed. Each line becomes a prescription of its own.
class TfrmPrescEdit : public OfModule<TZVPrescData, DrugsEditor> {
    Q_OBJECT

public:
    explicit TfrmPrescEdit(QWidget *parent = nullptr);
    ~TfrmPrescEdit() override { DeletePages(); }

    void Print() override;
    void DataChanged() override;
    void PrivateUpdate(int value) override;
    void Notify(int message, TModuleID sender, int value) override;
    void SaveUserSettings(TRegItem *settings) override;

private:
    using Line = TZVPrescDrug;
    bool MakePages() override;
    void Begin() override;
    void BeginNew() override;
    void ShowHead() override;
    void AddStoredLines() override;
    void AddCopy(const RecordRows &record, const TPrescCopyRec &copy) override;
    AddressID Pharmacy() const { return AddressID(ComboAddress->currentData().toInt()); }

    // Lines
    QList<Line *> Lines() const { return LinesAs<Line>(); }
    void AddLine(const std::function<void(Line &line)> &load);
    void AddArticleLine(const std::optional<PrescArticle> &article);        // none: a free line
    void AddTemplateLine(int itemID);
    void ShowSummary() override;
    void ProposePaper();                                // once more when what was printed says something else
    void ManageTemplate(Line *line, int itemID);

    // Saving
    bool AreAlike(const DrugLine &a, const DrugLine &b) const override;
    bool AskForOutput() override;
    ListChange ChangeOfList(const DrugLine &line) const override;
    QList<DataRowID> RecordsToSend(DataRowID, const QList<DataRowID> &entries) const override;
    void GoOnWith(DataRowID, const QList<DataRowID> &entries) override;
    void Announce();
    bool GiveOutStored() override;
    bool SendStored() override;
    bool PrintStored() override;
    Recordset PrintRows() const override;
    bool PrintForm();

    QComboBox *const ComboAddress;
    QCheckBox *const CheckRememberPrinter;
    TZVPrescSearch *search_ = nullptr;                  // of a new one
    PrescLineContext context_;
};
