#pragma once
#include "framework/module.h"
#include "modules/school_health/school.h"

// Schools, classes and their notes in "My work"; elsewhere the school attendance of the patient.
class TZVClassAdminData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miClassAdmin, mfMini | mfGetPatient | mfMyWork | mfCaseBook | mfPatAdmin};
    explicit TZVClassAdminData(QObject *container);

    // Each answers the row that it shows.
    static Recordset PreviewPupil(TfrmPreViewRich &preview, int attendance);
    static Recordset PreviewContactPerson(TfrmPreViewRich &preview, int person, SchoolClassID schoolClass);
    static Recordset PreviewClassNote(TfrmPreViewRich &preview, const QString &note, int version);
    static Recordset PreviewSchoolAttendance(TfrmPreViewRich &preview, int attendance);        // 0: an imported one

    // "ClassAdmin_List1": the pupils of the class, or of all, on that day. Any other: the attendances of the party's patient.
    void PrintClassList(const QString &reportName, DateTime day = {}, SchoolClassID schoolClass = {}, SchoolYearID year = {}, AddressID school = {},
                        const school::GenderChoice *gender = nullptr) const;

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &parameters) const override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

private:
    ModuleMenu *const MainMenu1;                // of a patient
    QAction *act0BNewClassAdmin, *act0BViewClassAdmin, *act0BNewClassNote, *act0BViewAttendance;
};

// Commands name a class note, or the class that a new one is for, by the place of their parameters.
struct ClassNoteParams {
    AddressID school;
    SchoolYearID year;
    SchoolClassID schoolClass;
    QString note;
    int version = 0;

    static ClassNoteParams Of(const TZVParamList &params);
    QString Text() const;
};
