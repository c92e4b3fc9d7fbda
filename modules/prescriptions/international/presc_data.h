#pragma once
#include "core/facade/prescriptions/presc.h"
#include "modules/prescriptions/international/presc_record.h"
#include "modules/record/recordmodule.h"

// The international prescriptions, which are written against the drug registers of the clinic.
class TZVPrescData : public RecordModule<PrescInt> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miPresc, mfMini | mfSettings | mfCaseBook | mfSendQueue};
    explicit TZVPrescData(QObject *container);

    QList<DataRowID> RenewList;         // the overview fills it, the editor that takes it empties it
    bool previewTellsExternal = false;  // while the view is filled

    static QString KindText(PrescKind kind);
    bool PrintPrescriptions(const QString &reportItem, const RecordRows &rows);        // a list

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QString GetCaption(const QString &commandText = {}) const override;
    QSize GetMiniSize(const QString &) const override { return {300, 100}; }
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    bool ProcessDataRow(DataRowID id) override;         // false also when it was only put on the "To send" list

    RecordRows NewRow() override;
    RecordRows GetRows() override { return OfPatient(&IPresc::GetPrescriptions); }
    RecordRows GetRow(DataRowID id, int version = -1) override { return Ask(&IPresc::GetPrescriptionVersion, id, version); }
    DataRowID SaveRows(const RecordRows &rows) override { return Ask(&IPresc::SavePrescription, rows); }
    void SignRow(DataRowID id, int version) override { Ask(&IPresc::SignPrescription, id, version); }
    void DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &endDate) override;

protected:
    void Preview(const PrescInt &drug, TfrmDataRowPreViewRich &preview) override;
    void Entry(const PrescInt &drug, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &rows) const override;

private:
    static QString TreatmentText(const PrescInt &drug, bool tellsExternal);
    static QList<std::pair<QString, QString>> Endings(const PrescInt &drug);        // caption and text
};
