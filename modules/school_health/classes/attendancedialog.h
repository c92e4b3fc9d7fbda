#pragma once
#include "controls/lists/treelist.h"
#include "framework/storedposform.h"
#include "modules/school_health/school.h"

class TfrmClassAdmin;

// The periods of one pupil in the school year of the class frame. Nothing is stored before OK.
class TfrmEditAddendance : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmEditAddendance(TfrmClassAdmin &owner, PatientID pupil);

    // In move mode the pupil leaves his class for the owner's on the view date. True when that is stored and the user has nothing to do.
    bool Setup(bool moveMode);

private:
    struct Period {
        DateTime start, end;
        QString grade;
        bool operator==(const Period &) const = default;
    };
    struct TSchoolAddendance : Period {
        int said = 0;                   // 0: a new one, in the owner's class
        QString schoolName, className;
        Period loaded;
    };
    TSchoolAddendance *Current();
    bool IsInYear(DateTime day) const;
    void ShowPeriods(int current);
    void ShowFields();
    void CopyFields();
    void AddPeriod();
    bool SetMoveDates();
    void DeletePeriod();
    bool Validate() const;
    void Store() const;

    TfrmClassAdmin &owner_;
    const PatientID pupil_;
    QList<TSchoolAddendance> periods_;  // as in the list
    QList<int> deleted_;
    bool isShowing_ = false;
    QLabel *const lblName;
    TZVTreeList *const lvwAddendance;
    TZVDropDownMonthCalendar *const ddStart, *const ddEnd;
    QLineEdit *const txtGrade;
};
