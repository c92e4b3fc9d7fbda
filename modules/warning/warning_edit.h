#pragma once
#include "modules/record/recordedit.h"
#include "modules/warning/warning_data.h"

class TfrmWarningEdit : public RecordEdit<Warning> {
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
