#include "framework/settingsframe.h"
#include "core/base/msgdialogs.h"
#include "framework/module.h"

TZVSettingsFrame::TZVSettingsFrame(QWidget *parent) : TZVModuleFrame(parent) {}

void TZVSettingsFrame::ShowHelp()
{
    ShowHelpTopic(HelpContext(helpContext));
}

QIcon TZVSettingsFrame::GetImage() const
{
    return GetDataModule() ? GetDataModule()->GetImage(parameters) : QIcon();
}

// Posted without a party, since settings hold for all open casebooks of the user.
void TZVSettingsFrame::PostPrivateUpdate(int value)
{
    PostAppMessage({.number = amPrivateUpdate, .sender = GetModuleID(), .value = value});
}

void TZVSettingsFrame::PostUpdateRichView()
{
    PostAppMessage({.number = amFormatTexts, .sender = GetModuleID()});
}

#include "moc_settingsframe.cpp"
