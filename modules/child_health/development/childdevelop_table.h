#pragma once
#include "modules/child_health/development/examinationgrid.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmChildDevelopTable : public OfModule<TZVChildDevelopData, RecordOverviewBase> {
    Q_OBJECT

public:
    explicit TfrmChildDevelopTable(QWidget *parent);
    ~TfrmChildDevelopTable() override;

    ExaminationGrid *const StrGrid;

    void Print() override;
    void Notify(int message, TModuleID sender, int value) override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;

protected:
    void ShowRows(const RecordRows &rows) override;
    const DataRow *CurrentRow() const override { return StrGrid->Current() ? &StrGrid->Current()->examination : nullptr; }
    QString CaptionOf(const DataRow &row) const override { return ShownText(row.dataDate.ToQDate()); }
    void UpdatePreView() override;

private:
    QTimer TimerNodeChange;
    DataRowID saved_;                   // "Sign" must not take another one
};

class TfrmChildDevelopView : public OfModule<TZVChildDevelopData, RecordView> {
    Q_OBJECT

public:
    explicit TfrmChildDevelopView(QWidget *parent) : OfModule(parent, tr("View Child development")) { helpContext = 25004; }
    void Print() override;
};

class TfrmChildDevelopMini : public RecordMini<TZVChildDevelopData> {
    Q_OBJECT

public:
    explicit TfrmChildDevelopMini(QWidget *parent) : RecordMini(parent, tr("Child development")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};
