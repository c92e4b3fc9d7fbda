#pragma once
#include "modules/diagnoses/summary/summary_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmSummaryOverView : public RecordOverview<TZVSummaryData> {
    Q_OBJECT

public:
    explicit TfrmSummaryOverView(QWidget *parent);
    void Print() override;

protected:
    bool IsInCaseBook(const DataRow &row) const override { return Module().IsOfUnit(row); }
    void UpdateButtons() override;
};

class TfrmSummaryView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmSummaryView(QWidget *parent) : RecordView(parent, tr("View summary")) { helpContext = 10004; }

protected:
    void UpdateButtons() override;
};

class TfrmSummaryMini : public RecordMini<TZVSummaryData, TextMini> {
    Q_OBJECT

public:
    explicit TfrmSummaryMini(QWidget *parent) : RecordMini(parent, tr("Summary")) {}

protected:
    QList<MiniText> Load() override;
};
