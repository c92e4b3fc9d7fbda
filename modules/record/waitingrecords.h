#pragma once
#include "frames/listframe.h"
#include "frames/rowfilters.h"
#include "modules/record/datarow.h"

// A record of any module, as the lists of "My work" know it.
struct WaitingRecord : DataRow, PatientOfRow {
    int module = 0;
    QString caseBookName;
    DateTime created;
    UserDataID createdBy;

    static constexpr auto CommonFields() { return std::tuple_cat(DataRow::CommonFields(), PatientFields()); }
    static constexpr auto Fields()
    {
        using W = WaitingRecord;
        return std::tuple{Field{"ModuleID", &W::module}, Field{"JournalTypeName", &W::caseBookName}, Field{"Created", &W::created}, Field{"CreatedBy", &W::createdBy}};
    }
};

// A choice in a list stands for what was shown: when a colleague has changed the record since, it is neither ticked nor selected any more.
RowKey KeyOfShown(const DataRow &record);

// What attestation, drafts and "To send" draw alike: records under their patients, or under dates and patients, each previewed by its own module.
// Headings are made for the patient and not for his name, so namesakes never share one.
class WaitingRecordsFrame : public ListFrame {
    Q_OBJECT

public:
    void InitFrame() override;
    void OpenJournal(PartyKey) override { FillPatientFilter(cmbPatientSelect); }
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

protected:
    struct Rules {
        QString personCaption;
        UserDataID WaitingRecord::*person;
        bool headingForEachTime = false;        // else for each day
        bool showsTimes = false;
        bool runsDefaultMacro = false;          // in the casebook that it opens
        bool previewsPatients = false;          // for their headings
    };
    WaitingRecordsFrame(QWidget *parent, const QString &caption, const Rules &rules, QWidget *previews = new QWidget);

    enum Order { byName, newestFirst, oldestFirst };
    QButtonGroup order_;
    QComboBox *const cmbJournalSelect, *const cmbPatientSelect;
    QGroupBox *SortOrder();                             // for the slide panel
    void AddOpenTool();

    // "All" first, the others by their texts. What was chosen stays so, also when the list has nothing of it any more.
    static void FillFilter(QComboBox *box, const QString &all, QMap<int, QString> entries);
    void CountCaseBooks(const std::vector<WaitingRecord> &records);     // fills that filter anew
    // "owners" is filled with theirs, and "createdBy" has the entries of Writer.
    enum Writer { byAnybody, byMe, byOthers };
    static void FilterByPersons(std::vector<WaitingRecord> &records, QComboBox *owners, const QComboBox *createdBy);
    void Show(std::vector<WaitingRecord> records);      // those that pass the two filters
    void Reload() override { ListFrame::Refresh(); }

    const WaitingRecord *RecordOf(const TZVTreeListRow *row) const;     // none for a heading
    const WaitingRecord *FirstOf(const TZVTreeListRow *row) const;      // also for the heading of a patient
    TZVTreeListRow *FindRow(DataRowID id) const;

    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override;
    RowKey KeyOf(const TZVTreeListRow &row) const override;

private:
    void ShowColumns(bool byName);

    const Rules rules_;
    QWidget *const previews_;
    QPointer<QWidget> preview_;
    std::vector<WaitingRecord> records_;
};
