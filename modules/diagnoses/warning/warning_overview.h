#pragma once
#include "modules/diagnoses/warning/warning_data.h"
#include "frames/wholetextmini.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmWarningOverView : public RecordOverview<TZVWarningData> {
    Q_OBJECT

public:
    explicit TfrmWarningOverView(QWidget *parent);

protected:
    void UpdateButtons() override;
    DiscontinueForm Discontinuing(const RecordRows &record) override;
};

class TfrmWarningView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmWarningView(QWidget *parent) : RecordView(parent, tr("View warning")) { helpContext = 3004; }
};

class TfrmWarningMini : public RecordMini<TZVWarningData, WholeTextMini> {
    Q_OBJECT

public:
    explicit TfrmWarningMini(QWidget *parent) : RecordMini(parent, tr("Warnings")) { helpContext = 2005; }
    bool Warns() const override { return true; }

protected:
    QList<MiniGroup> Load(int limit) override;
};
