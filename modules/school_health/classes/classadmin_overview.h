#pragma once
#include "frames/casebookexport.h"
#include "frames/listframe.h"
#include "framework/ofmodule.h"
#include "modules/school_health/classes/classadmin_data.h"

// The classes of one school and year, each with its contact persons, notes and pupils. A group is read when it is first opened.
class TfrmClassAdminOverView : public OfModule<TZVClassAdminData, ListFrame> {
    Q_OBJECT

public:
    explicit TfrmClassAdminOverView(QWidget *parent);

    void InitFrame() override;
    void SaveUserSettings(TRegItem *settings) override;
    void Print() override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;

private:
    struct Node {
        enum Kind { Class, Contacts, Notes, Pupils, Contact, Note, Pupil } kind = Class;
        SchoolClassID schoolClass;
        int id = 0;                     // the person, the version of the note, or the attendance
        QString note;
        PatientID pupil;
    };
    static Node NodeOf(const TZVTreeListRow *row);
    Node Current() const { return NodeOf(TreeList->GetFocusedRow()); }
    SchoolYearID Year() const { return school::Chosen<SchoolYearID>(cboSchoolYear); }
    AddressID School() const { return school::Chosen<AddressID>(cboSchool); }
    SchoolClassID Class() const { return school::Chosen<SchoolClassID>(cboClass); }
    TDynExportFieldsArray ChosenPupils() const;

    void LoadChoices(SchoolYearID year, AddressID school, SchoolClassID schoolClass);
    void LoadClasses();
    void Fill() override;
    void LoadTree();
    void ExpandGroup(TZVTreeListRow *group);
    void LoadPupils(TZVTreeListRow *group, SchoolClassID schoolClass);
    void UpdatePupilCount();
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override { OpenCaseBook(Current().pupil); }
    RowKey KeyOf(const TZVTreeListRow &row) const override;

    void OpenNote(TModuleClass kind, TViewState state);
    void DeleteNote();
    void Administer();
    void Import();
    void SendCaseBooks();
    void ResetChanges();
    void ShowActivities();

    TZVDropDownMonthCalendar *const ddSelectDate;
    QComboBox *const cboSchoolYear, *const cboSchool, *const cboClass;
    school::GenderChoice *const rdoKon;
    QCheckBox *const chkNew;
    QLabel *const lblNUmberOfPupils;
    QButtonGroup order_;
    SchoolClassID toOpen_;              // by the next filling, in place of the first class
};

// Which of the clinic's importers is to run.
class TframeFormat : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TframeFormat(QWidget *owner);
    QString SelectedFormat() const { return cboFormat->currentText(); }

private:
    QComboBox *const cboFormat;
};
