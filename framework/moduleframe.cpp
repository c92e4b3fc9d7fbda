#include "framework/moduleframe.h"
#include "core/session/framedata.h"
#include "framework/modulecommand.h"

TZVModuleFrame::TZVModuleFrame(QWidget *parent) : QWidget(parent) {}

TZVModuleFrame::~TZVModuleFrame()
{
    while (busy_)
        EndBusy();          // or the hourglass would stay
    qApp->disconnect(this);         // a help window over the frame's drop-down is deleted next, and the change of focus would still be told to the frame
}

void TZVModuleFrame::BeginBusy()
{
    ++busy_;
    if (FrameData())
        FrameData()->BeginWait();
}

void TZVModuleFrame::EndBusy()
{
    if (!busy_)
        return;
    --busy_;
    if (FrameData())
        FrameData()->EndWait();
}

void TZVModuleFrame::ExecuteCommand(QObject *sender, const QString &text)
{
    if (const auto execute = owner.executeCommand; execute && !text.isEmpty())      // a copy, since the command may close this frame
        execute(sender, text);
}

void TZVModuleFrame::OpenFrame(TModuleClass kind, TViewState state, DataRowID id, const QString &parameters)
{
    ExecuteCommand(this, OpenFrameText(module_, kind, state, id, parameters));
}

void TZVModuleFrame::ShowSettings(const QString &parameters)
{
    if (owner.showSettings)
        owner.showSettings(parameters);
}

QString OpenFrameText(TModuleID module, TModuleClass kind, TViewState state, DataRowID id, const QString &parameters)
{
    TZVOpenModuleCommand command(module, kind);
    if (state != vsNone)
        command.param.SetViewState(state);
    command.param.SetDataRowID(id);
    command.param.SetParamText(parameters);
    return command.GetText();
}

bool FindParentModuleFrame(QWidget *control, TZVModuleFrame *&frame)
{
    frame = nullptr;
    for (; control && !frame; control = control->parentWidget())
        frame = qobject_cast<TZVModuleFrame *>(control);
    return frame;
}

#include "moc_moduleframe.cpp"
