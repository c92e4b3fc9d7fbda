#pragma once
#include "frames/listframe.h"
#include "modules/record/waitingrecord.h"

struct QueuedRecord : WaitingRecord {
    QString description;
    int seen = 0;                       // the version that was listed when the user ticked or selected it

    static constexpr auto CommonFields() { return std::tuple_cat(WaitingRecord::CommonFields(), WaitingRecord::Fields()); }
    static constexpr auto Fields() { return std::tuple{Field{"Description", &QueuedRecord::description}}; }
};

// Records that somebody has written for the user, and that wait for him to send them. Each is sent by its own module.
class TfrmCommunicationToSend : public ListFrame {
    Q_OBJECT

public:
    explicit TfrmCommunicationToSend(QWidget *parent, QWidget *previews = new QWidget);

    void InitFrame() override;
    QString GetViewName() const override { return "ToSend"; }
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;
    void Notify(int message, TModuleID sender, int value) override;
    void OpenJournal(PartyKey) override { FillPatientFilter(cmbPatientSelect); }
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

private:
    void Fill() override;
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override;
    RowKey KeyOf(const TZVTreeListRow &row) const override { return RecordOf(&row) ? RowKey(RecordOf(&row)->id) : RowKey(); }

    std::vector<QueuedRecord> LoadList();
    void FillSelections(const std::vector<QueuedRecord> &records);
    TZVTreeListRow *AddRecordRow(TZVTreeListRow *heading, const QueuedRecord &record);
    const QueuedRecord *RecordOf(const TZVTreeListRow *row) const;      // none for a heading
    void SendChecked();
    void SendRow(const QueuedRecord &record);

    QWidget *const previews_;
    QPointer<QWidget> preview_;
    QComboBox *const cmbJournalSelect, *const cmbPatientSelect, *const cmbCreatedBy, *const cmbSendFor, *const cmbSendForName;
    QButtonGroup order_;
    std::vector<QueuedRecord> records_;
};
