#pragma once
#include "modules/lab/lab_records.h"
#include "modules/record/recordmodule.h"

class RichWriter;

enum LabPicture { lpExternalResult = 1, lpUrgent = 2, lpAnswered = 20 };        // in Common_Images16

// Orders to laboratories and their results: two kinds of record in one module. Commands are about orders unless they have "Results".
class TZVLabData : public RecordModuleBase {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miLab, mfMini | mfSettings | mfMyWork | mfCaseBook | mfSendQueue};
    static constexpr char results[] = "Results|True";
    using Record = LabRecord;
    explicit TZVLabData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    bool ProcessDataRow(DataRowID id) override { return SendLabOrder(id); }

    // One record is of the kind that it is; FillPreview, SignRow and DeleteRow take both too. New is an order, all are the orders.
    static bool IsResult(const Recordset &head) { return head.HasField(u"LID"); }
    RecordRows NewResult();
    DataRowID SaveRows(const RecordRows &rows) override;

    bool SendLabOrder(DataRowID id);
    static QString OrderMessage(const LabOrder &order, Recordset attentions);       // all that the laboratory reads: "Comment:" is the clinic's own

    // True only when it was printed.
    bool PrintLabOrder(const RecordRows &order, bool direct = false);       // also one that is not stored
    bool PrintOrderList(const RecordRows &orders);

    // The view has the whole address, and the additional information.
    void LoadOrderPreview(const LabOrder &order, TfrmDataRowPreViewRich &preview, bool isView = false);
    static void BuildAnalysisTable(const std::vector<TAnaResultRec> &analyses, RichWriter writer, bool deleted);

protected:
    void WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview) override;
    void WriteEntry(const RecordRows &record, IDataRow &entry) override;

private:
    void LoadResultPreview(const LabResult &result, TfrmDataRowPreViewRich &preview);
    void OrderRowPreview(const LabOrder &order, IDataRow &entry);
    void ResultRowPreview(const LabResult &result, IDataRow &entry);
    bool IsStillPregnant(const LabOrder &order, const Recordset &attentions);       // asks once, though the order is sent and printed
    int ContainerKind() const { return GetParty() ? GetParty()->GetContainerKind() : 0; }

    ModuleMenu *const MainMenuWatch = new ModuleMenu(this);
    TZVAction *act07NewLabOrder, *act07NewLabResult, *act07OverViewLabO, *act07OverViewLabR, *act00OverViewLabO, *act00OverViewLabR;
    TZVAction *act0BWatchOrder, *act0BWatchResult;
    PatientID agreedOn_;
};
