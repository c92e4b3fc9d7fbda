#pragma once
#include "framework/storedposform.h"
#include "modules/school_health/school.h"

// What school health has done at a school during a year: activities, and for each of them notes with the time they took.
class TSchoolNotes : public TZVStoredPosForm {
    Q_OBJECT

public:
    TSchoolNotes(QWidget *owner, AddressID school, SchoolYearID year);
    void reject() override;

private:
    QStringList Typed() const;
    bool IsModified() const { return Typed() != shown_; }
    bool MayLeaveNote();
    void LoadActivities();
    void ShowActivity(int activity);
    void ShowNote(int note);                    // 0: empty fields
    void SetEditable(bool on);
    void UpdateButtons();

    void NewActivity();
    void FinishActivity();
    void DeleteActivity();
    void NewNote();
    void SaveNote();
    void DeleteNote();

    const AddressID school_;
    const SchoolYearID year_;
    int activity_ = 0, note_ = 0;               // what the fields belong to; the lists may be ahead while the user is asked
    int version_ = 0;                           // of the note
    bool isNewNote_ = false;
    QStringList shown_;
    QListWidget *const lstActivity, *const lstNotes;
    QCheckBox *const chkShowFinished;
    QPlainTextEdit *const memAnteckning;
    TZVDropDownMonthCalendar *const dtmDate;
    QLineEdit *const txtTimmar, *const txtMinuter;
    QPushButton *const btnNewActivity, *const btnDeleteActivity, *const btnFinishActivity, *const btnNewNote, *const btnDeleteNote, *const btnSaveNote;
};

// Type and caption of a new activity.
class TfrmSchoolNoteCaption : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmSchoolNoteCaption(QWidget *owner);

    QComboBox *const cboType;
    QLineEdit *const txtCaption;
};
