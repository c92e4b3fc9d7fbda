#pragma once
#include "frames/wholetextmini.h"
#include "modules/prescriptions/graph.h"
#include "modules/prescriptions/medicationlist.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/record/recordmini.h"

// Its tool bar tells that the patient gets his drugs dispensed by dose.
template<class Frame> class TellsApoDos : public OfModule<TZVPrescriptionData, Frame> {
public:
    using OfModule<TZVPrescriptionData, Frame>::OfModule;

    void InitFrame() override
    {
        Frame::InitFrame();
        PrivateUpdate(puPatientInfo);
    }
    void PrivateUpdate(int value) override
    {
        if (value == puPatientInfo)
            indicator_->setVisible(this->Module().PatientInfo().apoDos);
    }

private:
    QAction *const indicator_ = TZVPrescriptionData::AddApoDosIndicator(this->ToolBar());
};

class TfrmPrescriptionOverView : public TellsApoDos<MedicationOverview> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionOverView(QWidget *parent);

private:
    void ShowRows(const RecordRows &entries) override;
};

class TfrmPrescriptionView : public TellsApoDos<MedicationView> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionView(QWidget *parent);
};

class TfrmPrescriptionGraphView : public MedicationGraph {
    Q_OBJECT

public:
    explicit TfrmPrescriptionGraphView(QWidget *parent) : MedicationGraph(parent, tr("Prescriptions, graph (SV)"), 1010, {.daysAhead = 31}) {}
};

class TfrmPrescriptionMini : public RecordMini<TZVPrescriptionData, WholeTextMini> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionMini(QWidget *parent) : RecordMini(parent, tr("Prescriptions")) { helpContext = 1019; }
    QString GetCaption() const override { return tr("prescription"); }

private:
    QList<MiniGroup> Load(int limit) override;
};
