#pragma once
#include "framework/storedposform.h"
#include "modules/school_health/school.h"

// Names a new class of a school and year, or one that is there.
class TfrmSchoolClass : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmSchoolClass(QWidget *owner, SchoolYearID year, AddressID school, SchoolClassID schoolClass);
    SchoolClassID Stored() const { return class_; }

private:
    bool Save();

    const SchoolYearID year_;
    const AddressID school_;
    SchoolClassID class_;
    Recordset row_;
    QLineEdit *const txtName;
    QPlainTextEdit *const memDescription;
};

// A new school year, with the classes of another if wanted.
class TfrmSchoolYear : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmSchoolYear(QWidget *owner);
    SchoolYearID Stored() const { return stored_; }     // also when its classes could not be copied and the user gave up

private:
    bool Validate();
    bool AddSchoolYear();

    SchoolYearID stored_;
    QLineEdit *const txtName;
    TZVDropDownMonthCalendar *const ddFrom, *const ddTo;
    QCheckBox *const chkInherit;
    QComboBox *const cboSchoolYear;
};
