#pragma once
#include "core/facade/absence.h"
#include "framework/module.h"
#include "modules/school_health/school.h"

// The absence of pupils: that of a school on a day in "My work", elsewhere that of the patient.
class TZVAbsenceData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miAbsence, mfMini | mfMyWork | mfCaseBook | mfPatAdmin};
    explicit TZVAbsenceData(QObject *container);

    static Recordset FillPreview(TfrmPreViewRich &preview, int absence, const QString &yearLabel = tr("School year:"));     // answers its row
    static void DeleteAbsence(int absence, int version);        // the one that was shown, unless somebody has changed it

    // True only when it was printed. The school's printouts name the pupil in each row, and its list the day that it is of; cards after the
    // first are printed directly.
    bool PrintSchoolAbsence(const QString &reportName, const QList<Recordset> &absences, bool direct = false, DateTime day = {}) const;
    bool PrintPupilAbsence(const QString &reportName, const Recordset &absences) const;

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

private:
    bool Print(const QString &reportName, const QList<Recordset> &absences, bool withPupil, bool direct, DateTime day = {}) const;

    QAction *act0FNewAbsence, *act0FViewAbsence;
};
