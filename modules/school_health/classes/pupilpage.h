#pragma once
#include "modules/school_health/school.h"
#include "shell/patients/patientlistpage.h"

// Finds a patient as the pupil of a class.
class TfrmClassAdminPlugIn : public PatientListPage {
    Q_OBJECT

public:
    explicit TfrmClassAdminPlugIn(QWidget *parent);
    ~TfrmClassAdminPlugIn() override { Leave(); }

private:
    PatientID Focused() const override;
    void Restore(const TZVCustomSettings &settings) override;
    void Store(const TZVCustomSettings &settings) const override;
    void LoadClasses();
    void FillTree();
    void LoadPupils(SchoolClassID schoolClass, TZVTreeListRow *below);

    struct Remembered {
        int year = 0, school = 0, schoolClass = 0;
    } remembered_;
    QComboBox *const cmbSchoolYear, *const cmbSchool, *const cmbClass;
    school::GenderChoice *const rdoKon;
};
