#pragma once
#include "modules/prescriptions/drugseditor.h"
#include "modules/prescriptions/interactionpage.h"

// Where a prescription form is written, or a stored form or entry is changed. Saving is in formsaving.cpp.
class FormEditor : public WithForm<DrugsEditor> {
    Q_OBJECT

public:
    bool Save() override;
    void PrivateUpdate(int value) override;

protected:
    // The country adds "btnPrescribe" and "btnFree", then calls AddLineTools.
    FormEditor(QWidget *parent, const QString &caption, const QString &pharmacyCaption);
    void AddLineTools();
    TMsgDlgType sentNoticeKind = mtInformation;
    bool closesWithoutDrug = false;                     // when the service no longer knows one of a stored record; else it cannot be saved

    // Opening
    virtual void FillOutputs(bool withElectronic) = 0;
    virtual void TakeSettings() = 0;
    virtual void TakePatientDefaults() = 0;             // again when they have changed
    virtual void ShowFormHead(const Recordset &head) = 0;
    virtual std::unique_ptr<FormLine> MakeStoredLine(const StoredLine &stored, PrescLineOrigin origin) = 0;     // none: its drug is unknown

    // Pages
    virtual void ShowFass(const QString &anchor) = 0;
    virtual void ShowInteractions(bool ofThisPatient) = 0;
    virtual TZVInteractionList ReadTaken() = 0;         // what the patient takes, as the drug service knows it
    TZVInteractionList DrugList();                      // that, and what stands on the form

    // Saving. Nothing is stored when PrintForm or ChooseReceiver answers false.
    virtual void StoredNew() {}
    bool ValidateLines() override;

    QDate StartDate(PrescLineOrigin origin) const;
    void AddNewLine(std::unique_ptr<FormLine> line);
    bool CheckFreeAllowed();
    void TellNotElectronic(const QString &freeTextDrug);
    FormLine *FocusedLine() const override { return static_cast<FormLine *>(DrugsEditor::FocusedLine()); }
    int LineCount() const { return int(lines_.size()); }
    QList<FormLine *> LinesOnForm() const;
    bool MayGiveOut() override { return MayGoOnWith(lines_, true); }         // colleagues go on working while printer and pharmacy are chosen
    void UpdateButtons() override;

private:
    void Begin() override;
    void ShowHead() override;
    void AddStoredLines() override;
    void AddCopy(const RecordRows &record, const TPrescCopyRec &copy) override;
    bool LoadLines(const RecordRows &record, int sortOrder, PrescLineOrigin origin);
    std::optional<PrescEntry> TakenInstead(const PrescEntries &list, const PrescEntry &former, const PrescDrug &written) const;     // of what is copied
    void SayDrugNotFound(const QString &name);

    QList<FormLine *> Lines() const { return LinesAs<FormLine>(); }
    void AddLine(std::unique_ptr<FormLine> line);
    void DeleteLine() override;
    void LinesChanged() override;
    void ShowSummary() override;
    void OfferOutputs();
    void cmbOutputChange();

    QList<PrescFormLine> TakenOff() const override;
    bool AskForOutput() override;
    QString Refusal(const Sent &sent) const override;
    bool GivesMore(const DrugLine &line, int version) const override;
    ListChange ChangeOfList(const DrugLine &line) const override;
    ListChange ChangeOfDosage(const DrugLine &line) const;
    bool IsUntold(const PrescEntry &entry) const;
    RecordRows MakeForm() const override;
    DataRowID StoreForm(RecordRows &form, const QList<DataRowID> &entries) const override;
    void GoOnWith(DataRowID form, const QList<DataRowID> &entries) override;

    QLabel *const lblUnknown_;
    std::optional<TZVInteractionList> taken_;           // none: to be read anew
    QList<DataRowID> needed_;           // entries that stay on the form
    std::optional<QString> missingDrug_;                // at which loading it has stopped: the lines are not all here
};
