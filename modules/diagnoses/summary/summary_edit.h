#pragma once
#include "modules/diagnoses/summary/summary_data.h"
#include "modules/record/recordedit.h"

class TfrmSummaryEdit : public RecordEdit<TZVSummaryData> {
    Q_OBJECT

public:
    explicit TfrmSummaryEdit(QWidget *parent);
    void InitFrame() override;

protected:
    void Prepare(RecordRows &opened) override;
    bool MayBeSaved() override;

private:
    bool IsFirst();
};
