#pragma once
#include "framework/storedposform.h"
#include "modules/diagnoses/warning/warning_data.h"

// One warning of the pop-up.
class TfrmWarningPopupFormat : public QWidget {
public:
    TfrmWarningPopupFormat(const Warning &warning, const TZVPatient &patient);
};

// The patient's current warnings, the newest on top. Who is registered twice has a second casebook, which is rarely opened: its warnings hold too.
class TfrmWarningPopUp : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmWarningPopUp(QWidget *owner, const TZVPatient &patient, std::vector<Warning> warnings);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QScrollArea *ScrollBox1;
    QTimer Timer1;
    int ticks_ = 0;
};
