#pragma once
#include "controls/layout.h"
#include "framework/settingsframe.h"
#include "modules/economy/settings/ecsettings.h"

// The user's own settings, for each economy module in which he has a cash register.
class TZVEconomySettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVEconomySettingsFrame(QWidget *parent = nullptr);

    QString GetPageCaption(int index) const override;
    void ShowPage(int index) override { pages_->setCurrentIndex(index == 1); }
    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    void ShowModule();

    QStackedWidget *const pages_;
    QComboBox *const cmbEcModule;
    QLabel *const lblAdminLevel;
    Bind<TZVEconomySettings> bind_;
    std::map<int, TZVEconomySettings> edited_;          // by module: a look at another one loses nothing
    int ecModuleID_ = 0;
};
