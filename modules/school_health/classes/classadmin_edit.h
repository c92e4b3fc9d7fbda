#pragma once
#include "framework/toolframe.h"
#include "modules/school_health/school.h"

class TfrmClassAdmin;
class TZVSlidePanel;

// Where schools, years and classes are kept and pupils placed. A second class stands in a side panel, for moving pupils out of it.
// Everything is stored at once.
class TfrmClassAdminEdit : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TfrmClassAdminEdit(QWidget *parent);

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &) override { return true; }
    void ToggleSlidePanel() override;

    DateTime ViewDate() const;                                  // whose pupils are listed, and on which a new one begins
    bool AddPupilToClass(PatientID pupil, SchoolClassID schoolClass);       // false: the user has cancelled

private:
    void AppendAttendance(PatientID pupil, SchoolClassID schoolClass);
    void MovePupils(bool all);
    void PanelPinned();

    TZVDropDownMonthCalendar *const ddViewDate;
    TZVSlidePanel *const ZVSlidePanel1;
    TfrmClassAdmin *const frmClassAdmin1, *const frmClassAdmin2;
    QPushButton *const btnMove, *const btnMoveAll;
};
