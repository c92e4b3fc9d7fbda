#pragma once
#include "controls/layout.h"
#include "framework/customsettings.h"
#include "framework/macrostore.h"
#include "framework/settingsframe.h"

// Colours and frame of the main window.
class TSettingsFrameset : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TSettingsFrameset(QWidget *parent = nullptr);
    bool WorkspaceChanged() const { return saved_; }        // the main window has to apply what was saved

    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    TZVFramesetSettings settings_;
    Bind<TZVFramesetSettings> bind_;
    bool saved_ = false;
};

// Who is logged in, to read only.
class TZVUserSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVUserSettingsFrame(QWidget *parent = nullptr);

    void LoadSettings() override;
    void SaveSettings() override {}
    void CancelSettings() override {}
    QIcon GetImage() const override;

private:
    QFormLayout *const form_;
};

// Which macros are offered where, and which of them starts by itself. Common ones are the administrators' business.
class TZVZVMacroEventEditorSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVZVMacroEventEditorSettingsFrame(QWidget *parent = nullptr);

    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}
    QIcon GetImage() const override;

private:
    struct Row {
        MacroPlace place;
        QString id;                     // empty: the place itself
        bool user = true;
    };
    void AddPlace(const QString &caption, const MacroPlace &place);
    void ShowMacros(QTreeWidgetItem *item);
    const Row *CurrentRow() const;
    void UpdateButtons();
    void Change(const std::function<void(const Row &row)> &change);

    QTreeWidget *const tree_;
    QPushButton *btnStart_, *btnNoStart_, *btnRemove_;
    std::unique_ptr<TMactoListCommand> store_;
    std::map<QTreeWidgetItem *, Row> rows_;
};
