#pragma once
#include "modules/diagnoses/heredity/heredity_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmHeredityOverView : public RecordOverview<TZVHeredityData> {
    Q_OBJECT

public:
    explicit TfrmHeredityOverView(QWidget *parent);
};

class TfrmHeredityView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmHeredityView(QWidget *parent) : RecordView(parent, tr("View heredity")) { helpContext = 26004; }
};

class TfrmHeredityMini : public RecordMini<TZVHeredityData> {
    Q_OBJECT

public:
    explicit TfrmHeredityMini(QWidget *parent) : RecordMini(parent, tr("Heredity")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};
