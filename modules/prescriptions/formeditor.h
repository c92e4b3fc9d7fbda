#pragma once
#include "modules/prescriptions/formline.h"
#include "modules/prescriptions/lineseditor.h"
#include "modules/prescriptions/medicationmodule.h"

class PatientCautions;
class TZVInteractionList;

// Where a prescription form is written, or a stored form or entry is changed. Saving is in formsaving.cpp.
class FormEditor : public OfModule<MedicationModule, OneFormEditor> {
    Q_OBJECT

public:
    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    bool Save() override;
    void PrivateUpdate(int value) override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    // The country adds "btnPrescribe" and "btnFree", then calls AddLineTools.
    FormEditor(QWidget *parent, const QString &caption, const QString &pharmacyCaption);
    void AddLineTools();
    QString editCaption;
    TMsgDlgType refusalKind = mtWarning, sentNoticeKind = mtInformation;
    bool closesWithoutDrug = false;                     // when the service no longer knows one of a stored record; else it cannot be saved

    // Opening
    virtual bool MakePages() = 0;                       // also sets searchPage and cautions; false: the form does not open
    virtual void FillOutputs(bool withElectronic) = 0;
    virtual void TakeSettings() = 0;
    virtual void TakePatientDefaults() = 0;             // again when they have changed
    virtual void ShowFormHead(const Recordset &head) = 0;
    virtual std::unique_ptr<FormLine> MakeStoredLine(const StoredLine &stored, PrescLineOrigin origin) = 0;     // none: its drug is unknown
    virtual std::shared_ptr<IDRMsgOut> MsgOut() const = 0;

    // Pages
    virtual void ShowFass(const QString &anchor) = 0;
    virtual void ShowInteractions(bool ofThisPatient) = 0;
    virtual TZVInteractionList &DrugList() = 0;

    // Saving. Nothing is stored when PrintForm or ChooseReceiver answers false.
    virtual bool ChooseReceiver() = 0;
    virtual void WriteFormHead(Recordset &head) const = 0;      // of a new form it may hold what an earlier attempt has stored
    virtual void StoredNew() {}
    virtual void SendForm(DataRowID form) = 0;

    void ShowPharmacy(AddressID pharmacy);
    QDate StartDate(PrescLineOrigin origin) const;
    void AddNewLine(std::unique_ptr<FormLine> line);
    bool CheckFreeAllowed();
    void GiveUpElectronic(const QString &freeTextDrug);
    FormLine *FocusedLine() const override;
    int LineCount() const { return int(lines_.size()); }
    QList<FormLine *> LinesOnForm() const;
    int Output() const { return cmbOutput->currentData().toInt(); }
    bool ValidateLines();
    bool MayGiveOut() override;

    PatientCautions *cautions = nullptr;
    bool isReceiverChosen = false;                      // for the save that is under way
    RecordRows stored_;                                 // what is edited

private:
    void LoadForEditing(int chosenLine);
    void FocusStoredLine(int sortOrder);
    void NewFormCopy(const TCopyPrescList &copies);
    bool LoadLines(const RecordRows &record, int sortOrder, PrescLineOrigin origin);
    bool IsOutOfDate(const RecordRows &record, PrescLineOrigin origin, const QString &dosage = {});     // that it had; says so
    bool IsFormer(DataRowID entry, const QString &dosage) const;
    void SayDrugNotFound(const QString &name);

    void AddLine(std::unique_ptr<FormLine> line);
    void DeleteLine() override;
    void LinesChanged();
    void ShowLineList();
    void ShowCost();
    void OfferOutputs();
    void cmbOutputChange();

    void Sign();
    bool HasMovedOn(const FormLine &line);
    bool MayReplaceDosage(const FormLine &line);
    bool IsToBeSent();
    bool MayDifferFromForm();
    bool MayLeaveFormBehind();
    static bool IsListed(const PrescEntry &entry, const Recordset &written);
    Recordset WrittenEntry(const FormLine &line) const;
    void WriteRowHead(Recordset &row) const;
    void StoreNew();
    void StoreChanged();
    void ChangeDosage(FormLine &line);
    DataRowID StoreForm(Recordset &head, Recordset lines, Recordset packages);

    QList<FormLine *> lines_;
    SentVersion sentState_ = snNever;
    std::optional<QString> missingDrug_;                // at which loading it has stopped: the lines are not all here

    // What a new form has stored already. A save that fails half-way is repeated on these rows.
    DataRowID storedForm_;
    QList<DataRowID> entriesOfDeletedLines_;
};
