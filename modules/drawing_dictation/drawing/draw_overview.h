#pragma once
#include "modules/drawing_dictation/drawing/draw_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"

// Drawings, their images and the objects on these. Every row stands for its drawing.
class TfrmDrawOverView : public RecordOverview<TZVDrawData> {
    Q_OBJECT

public:
    explicit TfrmDrawOverView(QWidget *parent);
    void Print() override;

protected:
    void ShowRows(const RecordRows &rows) override;
    void Look(const Drawing &drawing, TZVTreeListRow &row) override;
    void UpdatePreView() override;

private:
    void AddContents(TZVTreeListRow *row);
    int nodesToExpand_ = 0;
};

class TfrmDrawMini : public RecordMini<TZVDrawData> {
    Q_OBJECT

public:
    explicit TfrmDrawMini(QWidget *parent) : RecordMini(parent, tr("Draw")) {}

protected:
    QList<MiniGroup> Load(int limit) override;
};
