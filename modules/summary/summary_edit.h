#pragma once
#include "modules/record/recordedit.h"
#include "modules/summary/summary_data.h"

class TfrmSummaryEdit : public RecordEdit<Summary> {
    Q_OBJECT

public:
    explicit TfrmSummaryEdit(QWidget *parent);
    void InitFrame() override;

protected:
    void Prepare(RecordRows &opened) override;
};
