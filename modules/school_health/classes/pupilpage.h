#pragma once
#include "controls/lists/treelist.h"
#include "modules/school_health/school.h"
#include "shell/patients/getpatientframe.h"

class TZVPreViewSlide;

// Finds a patient as the pupil of a class.
class TfrmClassAdminPlugIn : public TZVGetPatientFrame {
    Q_OBJECT

public:
    explicit TfrmClassAdminPlugIn(QWidget *parent);
    ~TfrmClassAdminPlugIn() override;

    bool IsSelectionValid() const override { return bool(GetPatientIDs().value(0)); }
    void Activate() override;
    void EnterPage() override { TreeList->SubTreeList->setFocus(); }
    void Deactivate() override;
    void ShowPreview() override;

private:
    void Restore();
    void LoadClasses();
    void FillTree();
    void LoadPupils(SchoolClassID schoolClass, TZVTreeListRow *below);
    PatientID FocusedPupil() const;
    void UpdatePreview();

    struct Remembered {
        int year = 0, school = 0, schoolClass = 0;
    } remembered_;
    QComboBox *const cmbSchoolYear, *const cmbSchool, *const cmbClass;
    school::GenderChoice *const rdoKon;
    TZVTreeList *const TreeList;
    TfrmPreViewRich *const preview_;
    TZVPreViewSlide *const ZVPreViewSlide1;
    QTimer TimerNodeChange;
};
