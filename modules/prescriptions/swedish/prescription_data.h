#pragma once
#include "core/facade/prescsv.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/swedish/prescription_records.h"
#include "modules/record/recordmodule.h"

// The Swedish prescriptions. Its records are of two kinds: entries of the medication list, and forms. GetRow gives either; a form has
// its lines and packages as children.
class TZVPrescriptionData : public RecordModuleBase {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miPrescription, mfMini | mfSettings | mfCaseBook | mfSendQueue | mfPatAttributes};
    explicit TZVPrescriptionData(QObject *container);

    TCopyPrescList CopyList;            // the overview fills it, the form that takes it empties it

    void LoadPatientInfo(bool force);
    const PrescPatientInfo &PatientInfo();              // loads it the first time; all empty for a patient who has none
    bool ApoDos() { return PatientInfo().apoDos; }
    static QAction *AddApoDosIndicator(QToolBar *toolBar);      // hidden; near the left, where a narrow window does not cut it off
    void UpdateApoDosIndicator(QAction *indicator) { indicator->setVisible(ApoDos()); }
    void OpenPatientInfo();

    static bool IsForm(const RecordRows &record) { return !record.children.isEmpty(); }
    void WriteRecord(const RecordRows &record, TfrmDataRowPreViewRich &preview, bool inView);       // the view tells more
    void PrintPrescriptions(const QString &reportItem, const Recordset &entries);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QString GetCaption(const QString &commandText = {}) const override;
    QIcon GetImage(const QString &parameters = {}) const override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &) const override { return {350, 100}; }
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    void PrivateUpdate(int value) override;
    bool ProcessDataRow(DataRowID id) override;

    RecordRows GetRows() override;                      // the entries
    RecordRows GetRow(DataRowID id, int version = -1) override;
    DataRowID SaveRows(const RecordRows &rows) override;
    void SignRow(DataRowID id, int version) override;
    void DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &endDate) override;

protected:
    void WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview) override { WriteRecord(record, preview, false); }
    void WriteEntry(const RecordRows &record, IDataRow &entry) override;

private:
    void WriteForm(const RecordRows &form, TfrmDataRowPreViewRich &preview, bool inView);
    void WriteHistory(const PrescEntry &entry, TfrmDataRowPreViewRich &preview);
    void WriteFormEntry(const RecordRows &form, IDataRow &entry);
    static QString PeriodText(const PrescEntry &entry, bool tellsExternal);
    void WritePatientPreview(TRichView &view);

    std::optional<PrescPatientInfo> patientInfo_;
};
