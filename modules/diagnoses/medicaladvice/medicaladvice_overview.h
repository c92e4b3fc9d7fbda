#pragma once
#include "modules/diagnoses/medicaladvice/medicaladvice_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmMedicalAdviceOverView : public RecordOverview<TZVMedicalAdviceData> {
    Q_OBJECT

public:
    explicit TfrmMedicalAdviceOverView(QWidget *parent);
};

class TfrmMedicalAdviceView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmMedicalAdviceView(QWidget *parent) : RecordView(parent, tr("View Medical advice")) { helpContext = 24004; }
};

class TfrmMedicalAdviceMini : public RecordMini<TZVMedicalAdviceData> {
    Q_OBJECT

public:
    explicit TfrmMedicalAdviceMini(QWidget *parent) : RecordMini(parent, tr("Medical advice")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};
