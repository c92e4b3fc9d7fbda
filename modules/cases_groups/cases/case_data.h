#pragma once
#include "core/base/record.h"
#include "core/facade/caseplan.h"
#include "frames/rowcommand.h"
#include "framework/ofmodule.h"

class TfrmPreViewRich;

enum CaseStatus { caseActive, casePending, caseEnded, caseDeviation = 4 };      // the last one is only read
enum CaseItemKind { cikCase, cikOccasion, cikActivity };

// A course of care of one patient in one casebook.
struct Case {
    QString id, name, comment;
    int version = 0, status = caseActive;
    TermID type;
    DateTime startDate, endDate;
    PatientID patientID;
    CaseBookID caseBookID;
    DataRowID diagnosis, healthIssue;           // one of them at most
    UserDataID createdBy;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"CaseId", &Case::id}, Field{"Version", &Case::version}, Field{"Name", &Case::name}, Field{"Type", &Case::type},
                          Field{"Status", &Case::status}, Field{"StartDate", &Case::startDate}, Field{"EndDate", &Case::endDate},
                          Field{"Comment", &Case::comment}, Field{"PatientID", &Case::patientID}, Field{"JournalTypeID", &Case::caseBookID},
                          Field{"DiagnoseDataRowID", &Case::diagnosis}, Field{"HealthIssueDataRowID", &Case::healthIssue},
                          Field{"CreatedBy", &Case::createdBy}};
    }
};

// A line of a plan. In a template the comment is its description.
struct CaseStep {
    QString name, comment;
    QString command;                            // of an activity: what it opens
    int sortOrder = 0, status = caseActive;     // the place as it was read; a plan is stored in the order of its lists
    bool deviation = false;
    DateTime date;
    bool operator==(const CaseStep &) const = default;
};
using TActivity = CaseStep;
struct TOccasion : CaseStep {
    std::vector<TActivity> activities;
    bool operator==(const TOccasion &) const = default;
};
using Occasions = std::vector<TOccasion>;

// The plans of cases by their ids; that of a template has the empty id.
QHash<QString, Occasions> ReadPlans(const Recordset &occasions, const Recordset &activities);
void WritePlan(const Occasions &plan, Recordset &occasions, Recordset &activities);     // in place of their rows

// A case, one of its occasions, or one of their activities.
struct CaseItem {
    QString caseId;
    int kind = cikCase;
    int sortOrder = -1, sortOrderOcc = -1;      // its own place, and for an activity that of its occasion

    static CaseItem Of(const TZVModuleParamCommand &command);
    QString ViewCommand() const;
    bool Locate(CaseRows &rows) const;          // makes it the current row of rows[kind]
    bool operator==(const CaseItem &) const = default;
};

inline const RowCommand caseCommand{"CaseGUID"};

class TZVCaseData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miCasePlan, mfMini | mfSettings | mfMyWork | mfCaseBook};
    explicit TZVCaseData(QObject *container);

    static QString StatusText(int status);
    static int StatusImage(int status);         // these two in Case_ActionIcon16
    static int DeviationImage(const CaseStep &step);

    void OpenNewCase(const QString &parameters);
    Recordset FillCasePreview(TfrmPreViewRich &preview, const CaseItem &item, int version = -1) const;      // answers the row of the case
    bool PrintCases(const QString &reportName, const Recordset &cases, bool direct = false) const;          // false when it was not printed
    bool PrintCard(const QString &caseId, bool direct) const;
    void PrintUnitCases() const;
    void PrintPatientCases() const;
    static void DeleteCase(const QString &caseId, int version, ModuleListener &from);       // the one that was shown, unless somebody has changed it

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QList<QAction *> GetActionManager(int) override { return {act0FNewCase, act0FViewCase, act4CSendTo_Case}; }
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;

private:
    QAction *act0FNewCase, *act0FViewCase, *act0BViewCaseOverview, *act4CSendTo_Case;
};
