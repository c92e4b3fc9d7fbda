#pragma once
#include "modules/diagnoses/vaccination/vaccination_data.h"
#include "frames/wholetextmini.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmVaccinationOverView : public RecordOverview<TZVVaccinationData> {
    Q_OBJECT

public:
    explicit TfrmVaccinationOverView(QWidget *parent);

protected:
    void UpdateButtons() override;

private:
    void ReportReaction();
};

class TfrmVaccinationView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmVaccinationView(QWidget *parent) : RecordView(parent, tr("View Vaccination")) { helpContext = 18004; }
};

class TfrmVaccinationMini : public RecordMini<TZVVaccinationData, WholeTextMini> {
    Q_OBJECT

public:
    explicit TfrmVaccinationMini(QWidget *parent) : RecordMini(parent, tr("Vaccination")) {}

protected:
    QList<MiniGroup> Load(int) override;
};
