#pragma once
#include "frames/listframe.h"
#include "modules/record/waitingrecord.h"
#include "modules/worklists/common.h"

// What attestation and drafts draw alike: records under their patients, or under dates and patients, each previewed by its own module.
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
        bool headingForEachTime;        // else for each day
        bool runsDefaultMacro;          // in the casebook that it opens
    };
    WaitingRecordsFrame(QWidget *parent, const QString &caption, const Rules &rules, QWidget *previews = new QWidget);

    QComboBox *const cmbJournalSelect, *const cmbPatientSelect;
    QGroupBox *SortOrder();                             // for the slide panel
    void AddOpenTool();

    virtual Recordset GetCaseBookAccess() = 0;
    std::vector<WaitingRecord> OfOwnCaseBooks(const Recordset &rows) const;     // those in which the unit may do everything
    void CountCaseBooks(const std::vector<WaitingRecord> &records, bool sorted);        // fills that filter anew
    void Show(std::vector<WaitingRecord> records);      // those that pass the two filters
    void Reload() { ListFrame::Refresh(); }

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
    QRadioButton *const rdoName, *const rdoDescending, *const rdoAscending;
    QSet<CaseBookID> ownCaseBooks_;
    std::vector<WaitingRecord> records_;
};
