#pragma once
#include "modules/lab/lab_data.h"
#include "modules/record/recordmini.h"

// The patient's newest orders and results, or his newest values.
class TfrmLabMini : public RecordMini<TZVLabData> {
    Q_OBJECT

public:
    explicit TfrmLabMini(QWidget *parent) : RecordMini(parent, tr("Lab")) {}
    void Activate() override;
    void NewDataRow() override;
    QString GetCaption() const override;

private:
    QList<MiniGroup> Load(int limit) override;
    MiniGroup LoadRecentEvents(int limit);
    MiniGroup LoadRecentResults(int limit);
    bool LeadsToResults() const;
};

// What the unit has got today, and what it still waits for.
class TfrmLabWatch : public GridMini {
    Q_OBJECT

public:
    explicit TfrmLabWatch(QWidget *parent);
    void LoadData() override;
    void Activate() override { OpenFrame(mcCustom2); }

private:
    QList<MiniGroup> Load(int limit) override;
};
