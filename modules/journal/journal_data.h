#pragma once
#include "core/base/recordset.h"
#include "core/session/registrations.h"
#include "modules/journal/journal_rows.h"

class TfrmJournalOverView;

// The casebook as a whole: the records of all modules as one text, for all frames that show them.
class TZVJournalData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miJournal, mfMini | mfSettings | mfCaseBook};
    explicit TZVJournalData(QObject *container);

    const std::shared_ptr<TZVDataRowList> rows;             // shared by all frames, each of which sorts it as it needs
    void LoadJournal(bool force);                           // unless it is there already; by force every content is written anew
    void ReloadIfStale();
    void Reload();                                          // with the contents that are known
    // One record that cannot be shown keeps nobody from reading the others. What went wrong is thrown here, when all are there.
    void PassError();
    bool CouldNotBeRead(DataRowID id) const { return std::ranges::find(failed_, id) != failed_.end(); }     // until the error is passed on
    bool IsOwn(const JournalRow &row) const;                // not of another registration of the patient
    QList<std::pair<int, QString>> GetModuleList();         // the modules of the casebook that the user may read, by number
    void PrintJournal(TfrmJournalOverView &view);
    std::vector<TZVDataRowItem> ItemsForPaper(TZVDataRow &row);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    QSize GetMiniSize(const QString &) const override { return {300, 110}; }
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

    bool AcceptsParty(const AppMessage &message) const override { return MayConcern(GetParty()->GetPatient(), message.patient); }     // any casebook of his
    void DataRowNew(TModuleID sender) override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;
    void DataRowSigned(TModuleID sender, DataRowID id) override { DataRowUpdated(sender, id); }
    void DataRowDeleted(TModuleID sender, DataRowID id) override;
    void UpdateAllDataRows() override;

private:
    Recordset Modules();
    std::vector<DataRowPtr> MakeRows(const Recordset &entries, bool force);
    void WriteContent(TZVDataRow &row, TZVdaModule &module);
    bool WriteWithNext(TZVDataRow &row, TZVdaModule &module);
    void KeepContent(TZVDataRow &row);
    void KeepError();

    TZVAction *viewAction_;
    Recordset modules_;
    Recordset cache_;                                       // contents on their way to the server
    int batch_ = 1;
    bool loaded_ = false, stale_ = false;
    std::exception_ptr error_;
    std::vector<DataRowID> failed_;
};
