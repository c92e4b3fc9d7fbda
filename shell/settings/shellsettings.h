#pragma once
#include "framework/settingspages.h"
#include "framework/settingspanel.h"

class TfrmSettings;

// Colours and frame of the main window, and its tool bars: the page "Workspace". Made with the settings dialog as its parent it brings
// the other pages of the program along.
class TfrmFrameSet_Settings : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TfrmFrameSet_Settings(TfrmSettings *dialog);
    TfrmSettingsPanel &ToolBars() { return toolBars_; }
    bool WorkspaceChanged() const { return frameset_.WorkspaceChanged() || toolBars_.WorkspaceChanged(); }

    QString GetPageCaption(int index) const override;
    void ShowPage(int index) override;
    bool IsModified() const override { return frameset_.IsModified() || toolBars_.IsModified(); }
    bool ValidateSettings() override;
    void SaveSettings() override;
    void CancelSettings() override;
    QIcon GetImage() const override;

private:
    TZVSettingsFrame *Page(int index) const { return index == 0 ? static_cast<TZVSettingsFrame *>(&frameset_) : index == 1 ? &toolBars_ : nullptr; }

    TSettingsFrameset &frameset_;
    TfrmSettingsPanel &toolBars_;
};

// How casebooks are opened.
class TZVOpenCaseBookSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVOpenCaseBookSettingsFrame(QWidget *parent = nullptr);

    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}
    QIcon GetImage() const override;

private:
    void FillCaseBooks();                               // of the chosen unit
    void Choose(QListWidgetItem *item);

    Bind<TUserModFramesetSettings> bind_;
    QComboBox *const cmbUnits, *const cmbDefaultTab;
    QListWidget *const chkList;
    std::map<UnitID, CaseBookID> SelectedCaseBookID;    // of the units where the user has changed it; -1: none
    bool tabChosen_ = false;
};

// Casebook modules that the user does not need.
class TfrmHideModulesSetting : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TfrmHideModulesSetting(QWidget *parent = nullptr);

    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}
    QIcon GetImage() const override;

private:
    QListWidget *const chkModuleList;
};
