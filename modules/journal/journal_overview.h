#pragma once
#include "frames/slideframe.h"
#include "framework/storedposform.h"
#include "modules/journal/journal_rows.h"

class RichTable;
class TZVDropDownMonthCalendar;
class TZVJournalData;
class TZVReportManager;

// The casebook as one text: entry below entry, each a heading with the records that belong under it. The text grows while the user
// reads its beginning.
class TfrmJournalOverView : public TZVSlideFrame {
    Q_OBJECT

public:
    TfrmJournalOverView(QWidget *parent, TZVJournalData &journal);
    ~TfrmJournalOverView() override;

    void InitFrame() override;
    bool CanClose() override { return !build_; }
    void EscapePressed(bool &handled) override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void Print() override;
    void Refresh() override;
    void LoadUserSettings(TRegItem *settings) override;
    void PrivateUpdate(int value) override;
    void UpdateRichView(TModuleID sender) override;
    void UpdateAllDataRows() override;

    // One row for each keyword of each record, in the order and with the filters of the view.
    void FillPrintDataSet(Recordset &rows, const TZVReportManager &manager);
    QString FilterRemark() const { return imageFilter_->isVisible() ? tr("Some records are filtered out") : QString(); }

private:
    struct Build;
    TZVJournalEntryIterator CreateEntryIterator();
    void TakeDates(const TZVDataRowLinkList &links);
    struct Start {                      // of a record, in the text
        DataRowID row;
        int position;
    };
    int TopOf(const Start &record) const;       // in the whole text, in pixels
    void KeepPlace();
    void ReturnToPlace(bool isComplete);
    void StartBuild(const TZVDataRowLinkList &sent = {});
    void GoOn();
    bool WriteNext();                   // false: the text is complete
    void EndBuild();
    void RequestClose();
    void WriteEntry(const TZVJournalEntry &entry);
    void WriteItem(RichTable &table, int line, const TZVDataRow &row, const TZVDataRowItem &item, bool first);
    struct WideTable {                  // an entry with rows of results, and the width that these need
        QTextTable *table;
        int width;
    };
    void FitTable(const WideTable &wide);
    bool eventFilter(QObject *object, QEvent *event) override;
    void OpenRow(DataRowID id);
    void SelectKeywords();

    TZVJournalData &journal_;
    std::unique_ptr<Build> build_;
    QTimer turns_;                      // between them the user scrolls, filters and clicks
    TRichView *const RVJournal;
    QProgressBar *const Gauge1;
    QPushButton *const btnUpdate;
    QAction *imageFilter_;
    QCheckBox *cbDeleted, *cbSelectedCasebook, *cbDate, *cbTextFilter, *cbModuleFilter, *cbKeywordFilter;
    QRadioButton *rdoDescending, *rdoAscending, *rbDateView, *rbDateTimeView;
    TZVDropDownMonthCalendar *const from_, *const to_;
    QLineEdit *const EditFilterText;
    QListWidget *const lbModule;
    QStringList keywords_;
    QSet<int> compressed_;              // modules whose records show their keyword only
    bool showAge_ = false, closing_ = false, returnFocus_ = false;
    std::vector<WideTable> wide_;
    std::vector<Start> starts_;
    int place_ = 0;                     // where the user was reading before the text was written anew
    struct Read {
        DataRowID row;
        int top = 0;
    } read_;                            // and what
};

// Which keywords the reading view is to show.
class TFormJourEditKeywordFilter : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormJourEditKeywordFilter(QWidget *owner, const QStringList &chosen, const QStringList &others);
    QStringList GetChosen() const;

private:
    void Move(QListWidget *from, QListWidget *to, bool all);
    void UpdateButtons();
    QListWidget *const SrcList, *const DstList;
    QPushButton *const IncludeBtn, *const IncAllBtn, *const ExcludeBtn, *const ExAllBtn;
};
