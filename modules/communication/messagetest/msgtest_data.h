#pragma once
#include "framework/module.h"

// A developer's tool: it shows what the modules tell each other, and lets him say the same.
class TZVMSGTestData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miTest, mfMini | mfSettings | mfMyWork | mfCaseBook | mfPatAdmin};
    static bool IsWanted();                             // the user's data folder has a file "Debug.txt"
    enum Update { Tick = 1, AskOnClose = 12, MayClose, AskOnChange, MayChange };
    explicit TZVMSGTestData(QObject *container);

    bool CanCloseFlag = true, CanChangeFlag = true;

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void GetMiniOptions(int, TMiniInfo &info) override { info.visible = false; }
    void PrivateUpdate(int value) override;
    bool CanChangeContainer() override;
    bool CanCloseContainer() override;
    void TimerTick() override;

private:
    void SendTo();

    int openFrameCount_ = 0;
};
