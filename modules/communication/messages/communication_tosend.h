#pragma once
#include "core/base/record.h"
#include "frames/listframe.h"

struct QueuedRecord {
    DataRowID id;
    int version = 0, firstSignedVersion = 0, module = 0;
    DateTime dataDate, created, birthDate;
    PatientID patient;
    CaseBookID caseBook;
    UserDataID ownedBy, createdBy, signedBy;
    QString caseBookName, patientName, codeNumber, codeNumberType, description;
    int seen = 0;                       // the version that was listed when the user ticked or selected it

    static constexpr auto Fields()
    {
        using Q = QueuedRecord;
        return std::tuple{
            Field{"DataRowID", &Q::id}, Field{"Version", &Q::version}, Field{"FirstSignedVersion", &Q::firstSignedVersion},
            Field{"ModuleID", &Q::module}, Field{"DataDate", &Q::dataDate}, Field{"Created", &Q::created}, Field{"BirthDate", &Q::birthDate},
            Field{"PatientID", &Q::patient}, Field{"JournalTypeID", &Q::caseBook}, Field{"OwnedBy", &Q::ownedBy}, Field{"CreatedBy", &Q::createdBy},
            Field{"SignedBy", &Q::signedBy}, Field{"JournalTypeName", &Q::caseBookName}, Field{"PatientName", &Q::patientName},
            Field{"CodeNumber", &Q::codeNumber}, Field{"CodeNumberType", &Q::codeNumberType}, Field{"Description", &Q::description}};
    }
};

// Records that somebody has written for the user, and that wait for him to send them. Each is sent by its own module.
class TfrmCommunicationToSend : public ListFrame {
    Q_OBJECT

public:
    explicit TfrmCommunicationToSend(QWidget *parent = nullptr);

    void InitFrame() override;
    QString GetViewName() const override { return "ToSend"; }
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;
    void Notify(int message, TModuleID sender, int value) override;
    void OpenJournal(PartyKey) override { FillPatients(); }
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

private:
    TfrmCommunicationToSend(QWidget *parent, QScrollArea *preview);
    void Fill() override;
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override { OpenFocused(true); }
    RowKey KeyOf(const TZVTreeListRow &row) const override { return RecordOf(&row) ? RowKey(RecordOf(&row)->id) : RowKey(); }

    std::vector<QueuedRecord> LoadList();
    void FillSelections(const std::vector<QueuedRecord> &records);
    void FillPatients();
    TZVTreeListRow *AddRecordRow(TZVTreeListRow *heading, const QueuedRecord &record);
    const QueuedRecord *RecordOf(const TZVTreeListRow *row) const;      // none for a heading
    QString ModuleCaption(int module) const;
    void OpenFocused(bool withRecord);
    void SendChecked();
    void SendRow(const QueuedRecord &record);

    QScrollArea *const preview_;
    QComboBox *const cmbJournalSelect, *const cmbPatientSelect, *const cmbCreatedBy, *const cmbSendFor, *const cmbSendForName;
    QButtonGroup order_;
    std::vector<QueuedRecord> records_;
};
