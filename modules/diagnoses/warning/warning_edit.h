#pragma once
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/record/recordedit.h"

class TfrmWarningEdit : public RecordEdit<TZVWarningData> {
    Q_OBJECT

public:
    explicit TfrmWarningEdit(QWidget *parent);

protected:
    void ShowRecord() override;
    bool MayBeSaved() override;
    void UpdateButtons() override;

private:
    void ChooseATC();
    void SetATC(const QString &code, const QString &description);

    QPushButton *btnRemoveATC;
    QLabel *lblCanceledBy;
};
