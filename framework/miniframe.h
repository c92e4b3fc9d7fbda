#pragma once
#include "framework/messagehub.h"
#include "framework/moduleframe.h"

// A module's small view in an overview panel. Its caption stands in the head of the panel.
class TZVMiniFrame : public TZVModuleFrame, public ModuleListener {
    Q_OBJECT

public:
    explicit TZVMiniFrame(QWidget *parent = nullptr);
    ~TZVMiniFrame() override;

    void SetModuleID(TModuleID module) override;
    void SetMiniOption(const QString &key) { option_ = key; }       // which of the module's minis it is; also its parameters
    const QString &MiniOption() const { return option_; }

    virtual void LoadData() {}              // the panel is built
    virtual void Activate() {}              // a click on head or icon
    virtual void Refresh() {}
    virtual void NewDataRow();
    virtual QString GetCaption() const { return windowTitle(); }    // behind "New " in the pop-up menu
    virtual int NeededHeight() const { return -1; }                 // for all that there is; -1: that is not known
    virtual bool Warns() const { return false; }                    // so it gets that height before others
    void SetAllowsNew(bool on) { allowsNew_ = on; }
    bool CanCreateNew() const;

    bool AcceptsParty(const AppMessage &message) const override { return ModuleListener::AcceptsParty(message) || IsOwnRowOfPatient(message); }
    bool IsActive() const override;

protected:
    TZVParty *OwnParty() const override { return GetParty(); }
    void showEvent(QShowEvent *e) override;

private:
    QString option_;
    bool allowsNew_ = false;
};
