#pragma once
#include "frames/patientpropertyframe.h"
#include "frames/shownrows.h"
#include "modules/prescriptions/settingspages.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

class TZVPrescriptionSettingsFrame : public PrescriptionSettings<TZVPrescriptionSettings> {
    Q_OBJECT

public:
    explicit TZVPrescriptionSettingsFrame(QWidget *parent);
    void LoadSettings() override;
    bool ValidateSettings() override;

private:
    QComboBox *const cmbRegion;
    QLabel *const lblPrescCode, *const lblWorkCode, *const lblBankGiro, *const lblPlusGiro;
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
