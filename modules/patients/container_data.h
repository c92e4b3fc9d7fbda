#pragma once
#include "formats/xml/patientattributes.h"
#include "framework/module.h"
#include "framework/storedposform.h"
#include "framework/toolframe.h"

class TfrmPatientPropertyTab;

// The one place where the data that all modules keep of a patient is shown, edited and printed.
class TZVPatientPropertyData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miPatAttribContainer, mfCaseBook | mfPatAdmin};
    explicit TZVPatientPropertyData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    bool PrintPatientCard();                            // true only when it was printed

private:
    TZVAction *const view_;
};

// Edits the data of the party's patient.
class TfrmPatientPropertyEdit : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TfrmPatientPropertyEdit(QWidget *parent);

    void InitFrame() override;
    bool Save() override;
    void Refresh() override;
    void DataChanged() override;
    void DataSaved() override;
    void WorkForChanged() override { UpdateButtons(); }
    bool MatchesCommand(const TZVModuleParamCommand &command) override;

private:
    void UpdateButtons();
    void UpdateFromRegister();

    TfrmPatientPropertyTab *const tab_;
    bool updateAvailable_ = false;                      // from the population register
};

// Registers a new patient, or stores what another system tells of a known one.
class TfrmPatSetContainer_EditModal : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmPatSetContainer_EditModal(const PatientAttributes::TXMLPatientAttributes &data, PatientID patient);
    PatientID GetPatientID() const;                     // after OK

    void reject() override;

private:
    TfrmPatientPropertyTab *const tab_;
    const bool isNew_;
};

// Both answer false when the user cancels, else who the patient is.
bool RegisterNewPatient(const PatientAttributes::TXMLPatientAttributes &data, PatientID &patient);
bool UpdatePatient(const PatientAttributes::TXMLPatientAttributes &data, PatientID &patient);
