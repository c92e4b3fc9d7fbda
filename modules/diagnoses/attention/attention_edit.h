#pragma once
#include "modules/diagnoses/atcedit.h"
#include "modules/diagnoses/attention/attention_data.h"

class TfrmAttentionEdit : public AtcEdit<TZVAttentionData> {
    Q_OBJECT

public:
    explicit TfrmAttentionEdit(QWidget *parent);
    void InitFrame() override;

protected:
    void FillChoices() override;
    void Prepare(RecordRows &opened) override;
    void UpdateButtons() override;
    bool MayBeSaved() override;

private:
    QComboBox *cmbType;
};
