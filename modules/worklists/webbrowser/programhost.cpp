#include "modules/worklists/webbrowser/programhost.h"
#include "controls/layout.h"

TfrmWebbrowserContainer::TfrmWebbrowserContainer(QWidget *parent)
: TZVToolFrame(parent), pnlBack(new QWidget), Panel1(ui::title({})), PopupMenu1(new QMenu(this))
{
    using namespace ui;
    setWindowTitle(tr("Webbrowser"));
    helpContext = 105001;
    setFocusPolicy(Qt::StrongFocus);
    pnlBack->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    Panel1->setObjectName("Panel1");
    Panel1->setTextFormat(Qt::PlainText);
    Panel1->setWordWrap(true);
    Panel1->setAlignment(Qt::AlignCenter);
    Panel1->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    QAction *const btnAvbryt = action("btnAvbryt", tr("Close"), "close"), *const actClose = PopupMenu1->addAction(tr("Close"));
    actClose->setObjectName("actClose");
    setLayout(areas(toolBar({btnAvbryt}), pnlBack, Panel1));
    Panel1->hide();
    on(actClose, &QAction::triggered, this, &TZVFrame::CloseFrame);
    on(btnAvbryt, &QAction::triggered, this, [this] {
        if (!starter_ || !starter_->AskToClose())
            CloseFrame();
    });
}

void TfrmWebbrowserContainer::InitFrame()
{
    TZVToolFrame::InitFrame();
    const TZVParamList command = TZVModuleParamCommand(GetCommandParams()).params;
    const auto params = TContainerParamRec::Read(command);
    ToolBar()->setVisible(!command.GetValue("hp").contains("-B"));
    starter_ = std::make_unique<TZVExeStarter>(pnlBack, params);
    on(starter_.get(), &TZVExeStarter::WindowCaptured, this, [this] { setWindowTitle(starter_->WindowCaption); });
    on(starter_.get(), &TZVExeStarter::WindowGone, this, &TZVFrame::CloseFrame);
    on(starter_.get(), &TZVExeStarter::HookFocus, this, [this] { setFocus(); });
    on(starter_.get(), &TZVExeStarter::TimedOut, this, [this, params] {
        Say(tr("The program has shown no window."));
        if (params.StartMode != TContainerParamRec::ByTitle)
            MessageDlgDefault("WAIT TIMEOUT... ", mtError, mbOK);
    });
    if (!starter_->StartProgram())
        Say(QFileInfo::exists(params.ExeFile) ? tr("No program can be started for this file: ") + params.ExeFile
            : tr("Can´t find the exe file:") + params.ExeFile);
    else if (!xwindows::IsAvailable())
        Say(tr("On this desktop the program runs in a window of its own."));
}

void TfrmWebbrowserContainer::Say(const QString &text)
{
    pnlBack->hide();
    Panel1->setText(text);
    Panel1->show();
}

#include "moc_programhost.cpp"
