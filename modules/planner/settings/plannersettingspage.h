#pragma once
#include "controls/layout.h"
#include "framework/settingsframe.h"
#include "modules/planner/data/plannersettings.h"

class NameList;
class TZVTimePicker;

class TZVplannerSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    static constexpr int settingsSaved = -3;        // the private update

    explicit TZVplannerSettingsFrame(QWidget *parent);

    QString GetPageCaption(int index) const override;
    void ShowPage(int index) override;
    void LoadSettings() override;
    bool ValidateSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    void MacroModuleChosen();
    void FillViews();
    void Rename(QListWidgetItem *item);
    void DeleteView();

    Bind<TZVPlannerSettings> bind;
    QStackedWidget *const pages_;
    QComboBox *const cxComboBox1, *const cxteTimeScale;
    TZVTimePicker *const cxTimeEdit2, *const cxTimeEdit3;
    NameList *const ListView1;
    QPushButton *const btnDelete;
};
