#pragma once
#include "framework/moduleframe.h"

// A page of the settings dialog.
class TZVSettingsFrame : public TZVModuleFrame {
    Q_OBJECT

public:
    explicit TZVSettingsFrame(QWidget *parent = nullptr);

    int subPages = 0;                               // set by the page
    QString parameters;                             // with which the dialog was opened
    virtual QString GetPageCaption(int index) const { return {}; }
    virtual void ShowPage(int index) {}             // the user chose a sub-page

    // Each time the page is shown; it reads its values only when it is not loaded yet, before the inherited call.
    virtual void LoadSettings() { loaded_ = true; }
    bool IsLoaded() const { return loaded_; }
    void SetModified(bool on = true) { modified_ = on && loaded_; }
    virtual bool IsModified() const { return modified_; }
    // OK asks every page, shown or not, and saves only when all have agreed.
    virtual bool ValidateSettings() { return true; }
    virtual void SaveSettings() = 0;
    virtual void CancelSettings() = 0;

    virtual void ShowHelp();
    virtual QIcon GetImage() const;                 // beside the caption, in the tree and over the page

    void PostPrivateUpdate(int value);              // reaches the module's frames in every container
    void PostUpdateRichView();

private:
    bool loaded_ = false, modified_ = false;
};
