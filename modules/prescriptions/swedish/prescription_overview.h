#pragma once
#include "modules/prescriptions/graph.h"
#include "modules/prescriptions/medicationlist.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/record/recordmini.h"

class TfrmPrescriptionOverView : public OfModule<TZVPrescriptionData, MedicationOverview> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionOverView(QWidget *parent);

    void InitFrame() override;
    void PrivateUpdate(int value) override;

private:
    void ShowRows(const RecordRows &entries) override;

    QAction *apoDos_;
};

class TfrmPrescriptionView : public OfModule<TZVPrescriptionData, MedicationView> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionView(QWidget *parent);

    void InitFrame() override;
    void PrivateUpdate(int value) override;

private:
    QAction *apoDos_;
};

class TfrmPrescriptionGraphView : public MedicationGraph {
    Q_OBJECT

public:
    explicit TfrmPrescriptionGraphView(QWidget *parent) : MedicationGraph(parent, tr("Prescriptions, graph (SV)"), 1010, {.daysAhead = 31}) {}
};

class TfrmPrescriptionMini : public RecordMini<TZVPrescriptionData> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionMini(QWidget *parent) : RecordMini(parent, tr("Prescriptions")) { helpContext = 1019; }
    QString GetCaption() const override { return tr("prescription"); }

private:
    QList<MiniGroup> Load(int limit) override;
};
