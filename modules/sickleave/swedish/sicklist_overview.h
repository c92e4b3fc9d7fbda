#pragma once
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/sickleave/swedish/sicklist_data.h"

class TfrmSickListOverView : public RecordOverview<TZVSickListData> {
    Q_OBJECT

public:
    explicit TfrmSickListOverView(QWidget *parent);
    void Print() override { Module().PrintList(LoadRows()); }

protected:
    void Fill() override;
    void Delete() override;
    bool TellsOf(const TZVTreeListRow &row, const TZVTreeListRow &chosen) const override;
    void Look(const SickList &certificate, TZVTreeListRow &row) override;
};

class TfrmSickListMini : public RecordMini<TZVSickListData> {
    Q_OBJECT

public:
    explicit TfrmSickListMini(QWidget *parent) : RecordMini(parent, tr("Sickleave (SV)")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};
