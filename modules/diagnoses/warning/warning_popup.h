#pragma once
#include "framework/storedposform.h"
#include "modules/diagnoses/warning/warning_data.h"

// One warning of the pop-up.
class TfrmWarningPopupFormat : public QWidget {
public:
    explicit TfrmWarningPopupFormat(const Warning &warning);
};

// The patient's current warnings, the newest on top.
class TfrmWarningPopUp : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmWarningPopUp(QWidget *owner, const QString &patient, std::vector<Warning> warnings);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QScrollArea *ScrollBox1;
    QTimer Timer1;
    int ticks_ = 0;
};
