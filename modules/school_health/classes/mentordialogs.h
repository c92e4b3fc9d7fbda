#pragma once
#include "controls/lists/treelist.h"
#include "framework/storedposform.h"
#include "modules/school_health/school.h"

// Makes a person of the school a contact person of the class, and the mentor of the ticked pupils for the school year; they are those of
// the day. What was changed
// for one person is stored when the next is chosen.
class TSchoolFormTeacherNew : public TZVStoredPosForm {
    Q_OBJECT

public:
    TSchoolFormTeacherNew(QWidget *owner, SchoolClassID schoolClass, AddressID school, DateTime day, DateTime yearStart, DateTime yearEnd, int person);

private:
    QStringList Entered() const;
    void LoadPupils();
    void ChangePerson();
    void ShowContactPupils();
    void Save() const;

    const SchoolClassID class_;
    const DateTime day_, start_, end_;
    int person_ = 0;                    // whose texts and ticks are shown
    QStringList shown_;
    QComboBox *const cboPerson;
    QLineEdit *const txtDescription;
    QPlainTextEdit *const memComment;
    TZVTreeList *const lstViewStudents;
};

// The mentors of one pupil, each for a period. Nothing is stored before OK.
class TSchoolPupilMentorNew : public TZVStoredPosForm {
    Q_OBJECT

public:
    TSchoolPupilMentorNew(QWidget *owner, PatientID pupil, AddressID school, DateTime viewDate, DateTime yearEnd);

private:
    struct TSchoolMentors {
        int person = 0;
        QString name;
        DateTime start, end;
        QString comment;
        int id = 0, loadedPerson = 0;   // 0: a new one
        DateTime loadedStart;
        bool isChanged = false;
    };
    TSchoolMentors *Current();
    void ShowMentors(int current);
    void ShowFields();
    void MoveData();
    bool Store();

    const PatientID pupil_;
    QList<TSchoolMentors> mentors_, deleted_;
    bool isShowing_ = false;
    TZVTreeList *const lvwPupilMentors;
    QComboBox *const cboMentor;
    TZVDropDownMonthCalendar *const ddStart, *const ddEnd;
    QPlainTextEdit *const memComment;
};
