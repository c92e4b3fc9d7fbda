#pragma once
#include "modules/diagnoses/attention/attention_data.h"
#include "modules/record/recordedit.h"

class TfrmAttentionEdit : public RecordEdit<TZVAttentionData> {
    Q_OBJECT

public:
    explicit TfrmAttentionEdit(QWidget *parent);
    void InitFrame() override;

protected:
    void FillChoices() override;
    void Prepare(RecordRows &opened) override;
    void StoreInputs() override;
    bool MayBeSaved() override;
    void UpdateButtons() override;

private:
    void SetATC(const QString &code, const QString &description);

    QComboBox *cmbType;
    QPushButton *btnNewATC, *btnRemoveATC;
};
