#pragma once
#include "core/session/settings.h"
#include "framework/settingsframe.h"
#include "framework/storedposform.h"

// The pages of the program and of the modules in one tree. OK asks every page before it saves any; Cancel changes nothing.
class TfrmSettings : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmSettings(QWidget *owner = nullptr);

    // The dialog owns the pages. One may add others while it is made with the dialog as its parent.
    void AddPage(TZVSettingsFrame *page);               // of the program, in front of those of the modules
    void AddModulePage(TZVSettingsFrame *page);
    // The pages of all these modules that have one, by caption. They get the parameters with which the dialog was asked for.
    void AddModulePages(QList<TZVdaModule *> modules, const QString &parameters = {});
    void SetStartModule(TModuleID module) { startModule_ = module; }    // whose page is shown first; miNone: the first page

    void accept() override;
    void reject() override;
    void setVisible(bool visible) override;

private:
    void Insert(int index, TZVSettingsFrame *page);
    void ShowCurrent();
    void Select(TZVSettingsFrame *page);
    TZVSettingsFrame *CurrentPage() const;

    QTreeWidget *const tree_;
    QLabel *const lblTitle_;
    QStackedWidget *const stack_;
    QList<TZVSettingsFrame *> pages_;
    int programPages_ = 0;
    TModuleID startModule_ = miNone;
};

// Shows a settings tree to support, read-only and without the session's ticket.
void DebugViewSettings(const TUserRec &user, const TRegItem &item);
