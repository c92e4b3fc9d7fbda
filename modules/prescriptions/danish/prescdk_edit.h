#pragma once
#include "modules/prescriptions/danish/prescdk_data.h"
#include "modules/prescriptions/danish/prescdk_lines.h"
#include "modules/prescriptions/danish/prescdk_search.h"
#include "modules/prescriptions/danish/prescdk_send.h"
#include "modules/prescriptions/dosechange.h"
#include "modules/prescriptions/formeditor.h"

// The Danish form.
class TfrmPrescriptionDkEdit : public OfModule<TZVPrescriptionDkData, FormEditor> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionDkEdit(QWidget *parent = nullptr);
    ~TfrmPrescriptionDkEdit() override { DeletePages(); }

    void Print() override;

private:
    bool MakePages() override;
    void FillOutputs(bool withElectronic) override { FillOutputTypeComboDk(cmbOutput, !withElectronic); }
    void TakeSettings() override;
    void TakePatientDefaults() override;
    void ShowFormHead(const Recordset &head) override;
    std::unique_ptr<FormLine> MakeStoredLine(const StoredLine &stored, PrescLineOrigin origin) override;
    void AddDrugFromSearch(const QString &drugID, const QString &articleNo);

    void UpdateButtons() override;
    TZVInteractionList ReadTaken() override;
    QString DrugInFront() const;
    void ShowFass(const QString &anchor) override;
    void ShowInteractions(bool ofThisPatient) override;

    QList<const TZVPrescriptionDkBase *> FormLines() const;
    Recordset PrintRows() const override;
    bool PrintForm() override;
    bool ChooseReceiver() override;
    void WriteFormHead(Recordset &head) const override;
    bool SendStored() override { return SendPrescriptionDk(dataRowID, false); }

    TZVPrescriptionDkSearch *search_ = nullptr;
    TZVPrescriptionDkFass *fass_ = nullptr;
    DkLineServices services_{};
    QString pageDrug_;                                  // whose FASS text or interactions are shown
    DkDelivery delivery_;
};

class TfrmPrescriptionDkDoseChange : public OfModule<TZVPrescriptionDkData, DoseChangeFrame> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionDkDoseChange(QWidget *parent = nullptr);

private:
    QWidget *ShowDrug() override;
    bool WriteDosage(Recordset &entry) override;

    PatternBox *const cmbDosage;
    TZVDropDownMonthCalendar *const CalendarFrom, *const CalendarTo;
};
