#pragma once
#include "modules/school_health/school.h"

class TfrmClassAdminEdit;
class TZVPreViewSlide;
class TZVTreeList;

// A school year, a school and a class with its pupils and contact persons. As the source of a move it has no buttons.
class TfrmClassAdmin : public QWidget {
    Q_OBJECT

public:
    TfrmClassAdmin(TfrmClassAdminEdit &owner, bool isSource);

    void Initialize(SchoolYearID year, AddressID school, SchoolClassID schoolClass);        // reads the lists and chooses these
    void LoadPupils();

    SchoolYearID Year() const { return school::Chosen<SchoolYearID>(cboSchoolYear); }
    AddressID School() const { return school::Chosen<AddressID>(cboSchool); }
    SchoolClassID Class() const { return school::Chosen<SchoolClassID>(cboClass); }
    DateTime YearStart() const { return start_; }
    DateTime YearEnd() const { return end_; }
    DateTime ViewDate() const;
    bool ShowsPupils() const { return pages_->currentIndex() == 0; }
    QList<int> Attendances(bool all) const;             // of the selected pupils, or of all
    void TakeOut(int attendance);                       // of the list alone
    int SelectedSAID() const;                           // -1 for none

    bool EditAttendance(PatientID pupil, bool moveMode);        // false: cancelled

private:
    PatientID SelectedPatientID() const;
    int SelectedPersonID() const;
    QPushButton *Button(const char *name, const QString &caption, std::function<void()> work);
    void ShowSchoolYear();
    void LoadClasses(SchoolClassID toChoose = {});
    void ShowClass();
    void LoadContactPersons();
    void UpdateButtons();
    void UpdatePreview();
    void Announce();

    void NewSchoolYear();
    void DeleteSchoolYear();
    void NewSchool();
    void DeleteSchool();
    void EditClass(SchoolClassID schoolClass);
    void DeleteClass();
    void AddPupil();
    void EditSelected();
    void DeletePupils();
    void EditContactPerson(int person);
    void DeleteContactPersons();

    TfrmClassAdminEdit &owner_;
    const bool isSource_;
    DateTime start_, end_;
    QLabel *const lblSchoolYear;
    QComboBox *const cboSchoolYear, *const cboSchool, *const cboClass;
    QTabWidget *const pages_;
    TZVTreeList *const lstPupils, *const lstContacts;
    TfrmPreViewRich *const preview_;
    TZVPreViewSlide *const ZVPreViewSlide1;
};
