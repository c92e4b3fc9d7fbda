#pragma once
#include "frames/wholetextmini.h"
#include "modules/prescriptions/danish/prescdk_common.h"
#include "modules/prescriptions/danish/prescdk_data.h"
#include "modules/prescriptions/graph.h"
#include "modules/prescriptions/medicationlist.h"
#include "modules/prescriptions/settingspages.h"
#include "modules/record/recordmini.h"

class TfrmPrescriptionDkOverView : public MedicationOverview {
    Q_OBJECT

public:
    explicit TfrmPrescriptionDkOverView(QWidget *parent);

private:
    void UpdateButtons() override;
    void ShowRows(const RecordRows &entries) override;

    const QStringList kinds_{tr("Continuous"), tr("Temporary - time limited")};
};

class TfrmPrescriptionDkView : public MedicationView {
    Q_OBJECT

public:
    explicit TfrmPrescriptionDkView(QWidget *parent) : MedicationView(parent, 27004) {}
};

class TfrmPrescriptionDkGraphView : public MedicationGraph {
    Q_OBJECT

public:
    explicit TfrmPrescriptionDkGraphView(QWidget *parent) : MedicationGraph(parent, tr("Prescriptions, graph (DK)"), 27010) {}
};

class TfrmPrescriptionDkMini : public RecordMini<TZVPrescriptionDkData, WholeTextMini> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionDkMini(QWidget *parent) : RecordMini(parent, tr("Prescriptions (DK)")) { helpContext = 27001; }

private:
    QList<MiniGroup> Load(int limit) override;
};

class TZVPrescriptionDkSettingsFrame : public PrescriptionSettings<TZVPrescriptionDkSettings> {
    Q_OBJECT

public:
    explicit TZVPrescriptionDkSettingsFrame(QWidget *parent);
    void LoadSettings() override;

private:
    QLabel *const lblPrescCode, *const lblWorkCode;
};
