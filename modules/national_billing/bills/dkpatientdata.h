#pragma once
#include "frames/patientpropertyframe.h"
#include "frames/shownrows.h"
#include "framework/storedposform.h"

class TRichView;
class TZVModuleParamCommand;

// What Danish billing keeps of a patient: his two groups, and the agreement and statistic value that his bills begin with.
class TfrmEconomyDkPatientAttributes : public TZVPatientPropertyFrame {
    Q_OBJECT

public:
    explicit TfrmEconomyDkPatientAttributes(QWidget *parent, bool inDialog = false);

    void Activate() override;
    void Revert() override;
    bool Validate() override { return !IsModified() || Check(); }
    void Save() override;
    bool Check();
    void Store();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QComboBox *const cbxPatientGroup, *const cbxHealthInsuranceGroup, *const cbxAgreement;
    QLineEdit *const edtBillStatisticValue;
    ShownRows shown_;
    bool agreementChosen_ = false;      // else his own stays, which need not be one of this user's
};

// The same page, opened from a bill.
class TfrmEconomyDkPatientData : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmEconomyDkPatientData(QWidget *owner, TZVdaModule *module, PatientID patient);
};

void AddPatientEconomySummary(TRichView &view, PatientID patient);

// Whom a new bill or referral is for: who the command names, the casebook's patient, or who the user picks. None when he cancels.
PatientID PatientOfNewRow(const TZVParty &party, const TZVModuleParamCommand &command);
// In "My work" "New" asks for the patient each time: what was begun for another one must not take his place.
bool AsksForPatient(const TZVParty &party, const TZVModuleParamCommand &command);
