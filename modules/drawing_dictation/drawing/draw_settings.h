#pragma once
#include "modules/drawing_dictation/drawing/drawsettings.h"
#include "modules/record/recordsettings.h"

class TZVDrawSettingsFrame : public RecordSettings<TZVDrawSettings> {
    Q_OBJECT

public:
    explicit TZVDrawSettingsFrame(QWidget *parent);

    QString GetPageCaption(int index) const override;
    void ShowPage(int index) override;
    void LoadSettings() override;
    void SaveSettings() override;

private:
    void EnableControls();

    DrawStyleFields *const pnlSettings = new DrawStyleFields("cxColorCombo", "cxComboPenWidth");
    QDoubleSpinBox *const SpinAcuCun = CunSpin("SpinAcuCun");
    QWidget *PanelManual, *PanelElectric;
    QList<QWidget *> pages_;
};
