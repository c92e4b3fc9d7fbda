#pragma once
#include "modules/prescriptions/dialogs.h"
#include "modules/prescriptions/graph.h"
#include "modules/prescriptions/international/presc_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmPrescOverView : public RecordOverview<TZVPrescData> {
    Q_OBJECT

public:
    explicit TfrmPrescOverView(QWidget *parent);

    void LoadUserSettings(TRegItem *settings) override;
    void PrivateUpdate(int value) override;
    void Print() override;

private:
    static QString AmountText(const PrescInt &drug);
    static QString StatusText(const PrescInt &drug);
    void Look(const PrescInt &drug, TZVTreeListRow &row) override;
    void UpdateButtons() override;
    void Renew();
    void DiscontinueDrug();

    QComboBox *const cbxPrints;
};

class TfrmPrescView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmPrescView(QWidget *parent);
    // Another dosage is a record of its own, and ends the one that is shown.
    void DataRowUpdated(TModuleID sender, DataRowID) override { RecordView::DataRowUpdated(sender, dataRowID); }

private:
    void ShowVersion(int version) override;
};

class TfrmPrescGraphView : public MedicationGraph {
    Q_OBJECT

public:
    explicit TfrmPrescGraphView(QWidget *parent);
    bool MatchesCommand(const TZVModuleParamCommand &command) override { return command.GetParamText() == "graph"; }

private:
    std::vector<GraphEntry> Load() override;
};

class TfrmPrescMini : public RecordMini<TZVPrescData> {
    Q_OBJECT

public:
    explicit TfrmPrescMini(QWidget *parent) : RecordMini(parent, tr("Current medication")) {}

private:
    QList<MiniGroup> Load(int limit) override;
};

class TZVFormPrescCancelDrug : public TZVFormCancelDrug {
public:
    TZVFormPrescCancelDrug(QWidget *owner, const Recordset &record);
};

class TZVFormPrescComm : public TZVFormPrComm {
public:
    explicit TZVFormPrescComm(QWidget *owner) : TZVFormPrComm(owner, 16010) {}
};
