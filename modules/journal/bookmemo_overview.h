#pragma once
#include "modules/journal/bookmemo_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

class TfrmBookMemoOverView : public RecordOverview<TZVBookMemoData> {
    Q_OBJECT

public:
    explicit TfrmBookMemoOverView(QWidget *parent);
    void InitFrame() override;
    void Print() override {}
    void UpdateRichView(TModuleID) override { UpdatePreView(); }

protected:
    void ShowRows(const RecordRows &rows) override;
};

class TfrmBookMemoView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmBookMemoView(QWidget *parent);
    void UpdateRichView(TModuleID) override;
};

class TfrmBookMemoMini : public RecordMini<TZVBookMemoData> {
    Q_OBJECT

public:
    explicit TfrmBookMemoMini(QWidget *parent) : RecordMini(parent, tr("Casebook note")) { helpContext = 5009; }

protected:
    QList<MiniGroup> Load(int limit) override;
};
