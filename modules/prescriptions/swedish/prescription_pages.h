#pragma once
#include "frames/patientpropertyframe.h"
#include "frames/shownrows.h"
#include "modules/prescriptions/swedish/prescription_records.h"
#include "modules/prescriptions/swedish/prescription_settings.h"
#include "modules/record/recordsettings.h"

class GraphSettingsPage;

class TZVPrescriptionSettingsFrame : public RecordSettings<TZVPrescriptionSettings> {
    Q_OBJECT

public:
    explicit TZVPrescriptionSettingsFrame(QWidget *parent);

    QString GetPageCaption(int index) const override;
    void ShowPage(int index) override;
    void LoadSettings() override;
    bool ValidateSettings() override;
    void SaveSettings() override;

private:
    QList<QWidget *> pages_;
    GraphSettingsPage *graph_;
    QComboBox *cmbRegion, *cmbOutPut, *cmbPrescriberType;
    QCheckBox *cbSelectTemplateTab;
    QLabel *lblPrescCode, *lblWorkCode, *lblBankGiro, *lblPlusGiro;
    QButtonGroup *const accounts_ = new QButtonGroup(this);
};

// What every prescription and aid of a patient tells the pharmacy.
class TfrmPrescriptionPatientAttributes : public TZVPatientPropertyFrame {
    Q_OBJECT

public:
    explicit TfrmPrescriptionPatientAttributes(QWidget *parent);

    void Activate() override;
    void Revert() override;
    void Save() override;

private:
    void SetPharmacy(AddressID address);

    Bind<PrescPatientInfo> bind;
    PrescPatientInfo info_;
    ShownRows shown_;
    QComboBox *cmbLanguage;
    QLabel *lblName, *lblAddress, *lblZipCity;
};

QStringList PharmacyLines(AddressID address);           // name, street, town; all empty for none
