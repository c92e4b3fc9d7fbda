#pragma once
#include "modules/record/recordmodule.h"

// A named condition from a register. It goes on until it has an end or is discontinued.
struct HealthIssue : DataRow {
    QString name, startDate, endDate, issueTypeText, comment;       // the dates as they were written: "autumn 2019"
    int itemID = 0, listID = 0;                 // in the register it was taken from
    TermID issueType;
    bool isPublic = false;                      // the unit keeps track of it
    QString registerName;                       // not stored with it

    bool IsCurrent() const { return !IsDiscontinued() && endDate.isEmpty(); }

    static constexpr auto Fields()
    {
        using H = HealthIssue;
        return std::tuple{Field{"Name", &H::name}, Field{"HealthIssuesItemID", &H::itemID}, Field{"HealthIssuesListID", &H::listID}, Field{"StartDate", &H::startDate},
                          Field{"EndDate", &H::endDate}, Field{"IssueType", &H::issueType}, Field{"IssueTypeText", &H::issueTypeText}, Field{"HPrivate", &H::isPublic},
                          Field{"Comment", &H::comment}};
    }
};

// One of those that a unit keeps track of, with its patient and, in school health, his class.
struct TrackedHealthIssue : HealthIssue {
    QString patientName, codeNumber, codeNumberType, className;
    DateTime birthDate;

    static constexpr auto Fields()
    {
        using T = TrackedHealthIssue;
        return std::tuple_cat(HealthIssue::Fields(), std::tuple{Field{"PatientName", &T::patientName}, Field{"CodeNumber", &T::codeNumber}, Field{"CodeNumberType", &T::codeNumberType},
                                                                Field{"BirthDate", &T::birthDate}, Field{"ListName", &T::registerName}, Field{"ClassName", &T::className}});
    }
    QString PersonID() const;
};

struct TZVHealthIssueSettings {
    int lastRegister = -1;                      // in the editor
    int schoolYear = 0, school = 0, schoolClass = 0;        // in the tracking overview

    static constexpr auto Fields()
    {
        using S = TZVHealthIssueSettings;
        return std::tuple{Field{"LastRegisterID", &S::lastRegister}, Field{"DefaultSchoolYear", &S::schoolYear}, Field{"DefaultSchool", &S::school}, Field{"DefaultClass", &S::schoolClass}};
    }
};

// In a casebook the health issues of the patient, in "My work" those that the unit keeps track of.
class TZVHealthIssuesData : public RecordModule<HealthIssue> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miHealthIssue, mfMini | mfMyWork | mfCaseBook};
    explicit TZVHealthIssuesData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    QSize GetMiniSize(const QString &) const override { return {470, 100}; }
    void DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &endDate) override;
    std::vector<HealthIssue> Read(const RecordRows &rows) const override;

protected:
    bool HasCurrentRecords() override;
    void Preview(const HealthIssue &issue, TfrmDataRowPreViewRich &preview) override;
    void Entry(const HealthIssue &issue, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;
    std::unique_ptr<QWidget> PrintOptions(Recordset &printed) override;

private:
    TZVAction *const trackingAction_;
};
