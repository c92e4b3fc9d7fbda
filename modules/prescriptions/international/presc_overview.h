#pragma once
#include "frames/wholetextmini.h"
#include "modules/prescriptions/graph.h"
#include "modules/prescriptions/international/presc_data.h"
#include "modules/prescriptions/medicationlist.h"
#include "modules/record/recordmini.h"

class TfrmPrescOverView : public MedicationOverview {
    Q_OBJECT

public:
    explicit TfrmPrescOverView(QWidget *parent);

    void LoadUserSettings(TRegItem *settings) override;
    void PrivateUpdate(int value) override;
    void Print() override;

private:
    void ShowRows(const RecordRows &entries) override;
};

class TfrmPrescView : public MedicationView {
    Q_OBJECT

public:
    explicit TfrmPrescView(QWidget *parent);

    void InitFrame() override;
    void Print() override { RecordView::Print(); }
};

class TfrmPrescGraphView : public MedicationGraph {
    Q_OBJECT

public:
    explicit TfrmPrescGraphView(QWidget *parent);
    bool MatchesCommand(const TZVModuleParamCommand &command) override { return command.GetParamText() == "graph"; }
};

class TfrmPrescMini : public RecordMini<TZVPrescData, WholeTextMini> {
    Q_OBJECT

public:
    explicit TfrmPrescMini(QWidget *parent) : RecordMini(parent, tr("Current medication")) {}

private:
    QList<MiniGroup> Load(int limit) override;
};
