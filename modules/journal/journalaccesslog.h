#pragma once
#include "frames/slideframe.h"
#include "framework/module.h"

class IJournalAccessLog;
class TZVDropDownMonthCalendar;
class TZVTreeList;

// Who has opened, printed, sent and received a casebook; in "My work" what the unit has printed.
class TZVJournalAccessLogData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miJournalAccessLog, mfMyWork | mfCaseBook};
    explicit TZVJournalAccessLogData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

private:
    TZVAction *const viewAction_;
};

class TfrmJournalAccessLogOverView : public TZVSlideFrame {
    Q_OBJECT

public:
    explicit TfrmJournalAccessLogOverView(QWidget *parent);

    void InitFrame() override;
    void Refresh() override;
    void DataRowUpdated(TModuleID, DataRowID) override { Refresh(); }

private:
    struct Log;
    static QList<Log> CaseBookLogs();
    Log UnitPrintouts() const;
    void Show(const Log &log);

    TZVTreeList *const DBGrid1;
    QButtonGroup *const logs_;
    TZVDropDownMonthCalendar *ZVDropDownFrom = nullptr, *ZVDropDownTo = nullptr;        // only in "My work"
};
