#pragma once
#include "modules/record/recordmodule.h"

enum SheetWorkStatus { swGotoWork = 1, swDisabilityContinues, swCannotDecide };        // the last: the sheet is still open
enum SheetCause { scOther = 8, scFirstOfFormB, scPregnancy = 11, scDelivery };

struct SickLeaveSheet : DataRow {
    DataRowID origin;                           // the first sheet of its chain
    QString formType;                           // "A" or "B"
    int sequence = 0;
    bool extension = false;
    QString extensionSeqID, extensionType;      // number and form of the sheet that it continues
    int workStatus = swCannotDecide, cause = scOther;
    DateTime firstDay, start, end;              // after a delivery the end may be open
    DateTime forwardDate;
    QString forwardTo, childName, childCodeNumber;
    QString preliminaryCode, preliminaryDiagnose, secondaryCode, secondaryDiagnose;
    std::optional<int> employerID;
    QString employerName, comment;

    QString PeriodText() const;
    int Days() const { return end.IsEmpty() ? 0 : int(start.ToQDate().daysTo(end.ToQDate())) + 1; }

    static constexpr auto Fields()
    {
        using S = SickLeaveSheet;
        return std::tuple{
            Field{"OriginDataRowID", &S::origin}, Field{"FormType", &S::formType}, Field{"Sequence", &S::sequence}, Field{"Extension", &S::extension},
            Field{"ExtensionSeqID", &S::extensionSeqID}, Field{"ExtensionType", &S::extensionType}, Field{"WorkStatus", &S::workStatus},
            Field{"CauseOfDisability", &S::cause}, Field{"FirstDisabilityDate", &S::firstDay}, Field{"StartDate", &S::start}, Field{"EndDate", &S::end},
            Field{"ForwardDate", &S::forwardDate}, Field{"ForwardTo", &S::forwardTo}, Field{"ChildName", &S::childName},
            Field{"ChildCodeNumber", &S::childCodeNumber}, Field{"PreliminaryCode", &S::preliminaryCode},
            Field{"PreliminaryDiagnose", &S::preliminaryDiagnose}, Field{"SecondaryCode", &S::secondaryCode},
            Field{"SecondaryDiagnose", &S::secondaryDiagnose}, Field{"EmployerID", &S::employerID}, Field{"EmployerName", &S::employerName},
            Field{"Comment", &S::comment}};
    }
};

struct NumberWithheld {};               // the user gave none for the year's first sheet, and knows that nothing was stored

struct TZVSickLeaveLvSettings {
    bool savePrint = true, warnNoDiagnosis = true, warnNoEmployer = true;

    static constexpr auto Fields()
    {
        using S = TZVSickLeaveLvSettings;
        return std::tuple{Field{"SavePrint", &S::savePrint}, Field{"WarnNoDiagnosis", &S::warnNoDiagnosis}, Field{"WarnNoEmployer", &S::warnNoEmployer}};
    }
};

// "2009 g. trisdesmit pirmajam decembrim" until that day, "2010 g. pirma janvara" from it; nothing for no date.
enum class LatvianCase { From, Until };
QString FormatLatvianDate(DateTime date, LatvianCase form);

// Latvian sheets of incapacity for work: form A for the first ten days, one for each employer; form B for the rest.
class TZVSickLeaveLvData : public RecordModule<SickLeaveSheet> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miSickLeaveLv, mfMini | mfSettings | mfMyWork | mfCaseBook};
    explicit TZVSickLeaveLvData(QObject *container);

    static QString CauseText(int cause);                // both are empty for an unknown number
    static QString WorkStatusText(int status);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;

    DataRowID SaveRows(const RecordRows &rows) override { return SaveSheets(rows, {}, {}).first(); }
    // A new one for each employer; throws NumberWithheld.
    QList<DataRowID> SaveSheets(const RecordRows &rows, const QList<int> &employers, DataRowID extended);

    void AddFullPreview(const SickLeaveSheet &sheet, TfrmDataRowPreViewRich &preview) const;        // what the view has beyond the preview
    static QString PrintoutOf(bool isFormA) { return isFormA ? "SickLeaveLv_FormA" : "SickLeaveLv_FormB"; }
    bool PrintSickLeave(const RecordRows &record, const QString &employer, bool direct);

protected:
    void Preview(const SickLeaveSheet &sheet, TfrmDataRowPreViewRich &preview) override;
    void Entry(const SickLeaveSheet &sheet, IDataRow &entry) override;

private:
    std::vector<SickLeaveSheet> Chain(const SickLeaveSheet &sheet) const;       // what it continues, oldest first, and the sheet itself
    QStringList EarlierPeriods(const SickLeaveSheet &sheet) const;              // newest first

    TZVAction *const userAction_;
};
