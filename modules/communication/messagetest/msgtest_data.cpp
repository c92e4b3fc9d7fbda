#include "modules/communication/messagetest/msgtest_data.h"
#include "core/base/files.h"
#include "framework/container.h"
#include "modules/communication/messagetest/msgtest_overview.h"

bool TZVMSGTestData::IsWanted()
{
    return QFile::exists(FindFile(GetUserDataFolder(), "Debug.txt"));
}

TZVMSGTestData::TZVMSGTestData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption("MSG_TEST");
    SetImage(Icon("test"));
    MainMenu->mnuVisa->addAction(AddAction("act0FViewMSGTest", "catOverView", "MSG_TEST", {}, Icon("test"), [this] { OpenFrame(mcOverView); }));
    AddAction("act4CSendTo_MsgTest", "catSendTo", "MsgTest", {}, Icon("test"), [this] { SendTo(); });
}

void TZVMSGTestData::SendTo()
{
    const auto records = NewZRKModuleDataExchange();
    if (TZVFrame *const frame = ContainerOf(*GetParty()).GetActiveFrame())
        frame->FillTransferData(records);
    TZVModuleParamCmdExchange parameters;
    parameters.SetViewState(vsNew);
    parameters.SetExchangeXML(records);
    ExecuteCommand(TZVOpenModuleCommand(miTest, mcOverView, parameters).GetText());
}

QWidget *TZVMSGTestData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    if (command.GetFrameKind() != mcOverView)
        return nullptr;
    auto *const frame = new TfrmMSGTestOverView(parent, *this);
    ++openFrameCount_;
    on(frame, &QObject::destroyed, this, [this] { --openFrameCount_; });
    return frame;
}

void TZVMSGTestData::PrivateUpdate(int value)
{
    if (value == AskOnClose || value == MayClose)
        CanCloseFlag = value == MayClose;
    else if (value == AskOnChange || value == MayChange)
        CanChangeFlag = value == MayChange;
}

bool TZVMSGTestData::CanChangeContainer()
{
    return CanChangeFlag || MessageDlgDefault("Change Container ?", mtConfirmation, mbYes | mbNo) == mrYes;
}

bool TZVMSGTestData::CanCloseContainer()
{
    return CanCloseFlag || MessageDlgDefault("Close Container ?", mtConfirmation, mbYes | mbNo) == mrYes;
}

void TZVMSGTestData::TimerTick()
{
    if (openFrameCount_ > 0)
        PostPrivateUpdate(Tick);
}

#include "moc_msgtest_data.cpp"
