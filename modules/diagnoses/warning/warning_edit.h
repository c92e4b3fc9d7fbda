#pragma once
#include "modules/diagnoses/atcedit.h"
#include "modules/diagnoses/warning/warning_data.h"

class TfrmWarningEdit : public AtcEdit<TZVWarningData> {
    Q_OBJECT

public:
    explicit TfrmWarningEdit(QWidget *parent);

protected:
    void ShowRecord() override;
    void UpdateButtons() override;

private:
    QLabel *lblCanceledBy;
};
