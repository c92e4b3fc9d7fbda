#include "frames/patientpropertyframe.h"
#include "core/base/messages.h"
#include "core/base/msgdialogs.h"

void TZVPatientPropertyFrame::ShowHelp()
{
    ShowHelpTopic(HelpContext(helpContext));
}

void TZVPatientPropertyFrame::PostModuleMessageTo(TModuleID module, int value)
{
    PostAppMessage({.number = amPrivateUpdate, .sender = module, .value = value});
}

void TZVPatientPropertyFrame::SetModified(bool on)
{
    if (!IsIdle())
        return;
    modified_ = on;
    DoChange();
}

#include "moc_patientpropertyframe.cpp"
