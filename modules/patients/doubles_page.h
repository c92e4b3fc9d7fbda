#pragma once
#include "core/session/person.h"
#include "modules/patients/propertypage.h"

class TAttrib_Patient;

// A patient who was registered twice is a double of the registration that goes on, his master. A patient with doubles cannot be one.
class TAttrib_DoubleRegistred : public TZVEditPropertyFrame {
    Q_OBJECT

public:
    explicit TAttrib_DoubleRegistred(QWidget *parent);

    const TAttrib_Patient *patient = nullptr;           // set by the host: who is linked

    bool IsDouble() const { return bool(master_); }
    bool Validate() override;
    void Write(IEditPatient::Changes &changes) override;

protected:
    void Load() override;
    void Announce() override;

private:
    void Select();
    void Open();
    void ShowMaster();

    TZVTreeList *const lvDoubles;
    QLabel *const lblCodeNumber, *const lblBirthDate, *const lblName;
    QPushButton *const btnSelect, *const btnDelete, *const btnOpen;
    TZVPerson master_;                                  // nobody: the patient is no double
    PatientID storedMaster_;
};
