#include "modules/worklists/webbrowser/exestarter.h"
#include "controls/layout.h"
#include <unistd.h>

namespace {
// The command of the desktop entry that opens such files, with its place holders.
QStringList CommandForDocument(const QString &file)
{
    const QMimeType kind = QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    for (const QString &type : QStringList(kind.name()) + kind.allAncestors()) {
        QProcess query;
        query.start("xdg-mime", {"query", "default", type});
        query.waitForFinished(3000);
        const QString name = QString::fromUtf8(query.readAllStandardOutput()).trimmed();
        QFile entry(name.isEmpty() ? QString() : QStandardPaths::locate(QStandardPaths::ApplicationsLocation, name));
        if (entry.fileName().isEmpty() || !entry.open(QIODevice::ReadOnly))
            continue;
        const QString keys = QString::fromUtf8(entry.readAll()).section("[Desktop Entry]", 1).section("\n[", 0, 0);
        const QStringList command = QProcess::splitCommand(QRegularExpression(R"(\nExec\s*=(.*))").match(keys).captured(1));
        if (!command.isEmpty())
            return keys.contains(QRegularExpression(R"(\nTerminal\s*=\s*true)")) ? QStringList{"x-terminal-emulator", "-e"} + command : command;
    }
    return {};
}

qint64 ParentOf(qint64 process)
{
    QFile status(QString("/proc/%1/stat").arg(process));
    const QByteArray text = status.open(QIODevice::ReadOnly) ? status.readAll() : QByteArray();
    return text.mid(text.lastIndexOf(')') + 1).split(' ').value(2).toLongLong();
}
}

TContainerParamRec TContainerParamRec::Read(const TZVParamList &params)
{
    const QString switches = params.GetValue("hp");
    const auto valueOf = [&](const char *name) { return switches.section(name, 1).section('-', 0, 0); };
    bool isNumber = false;
    const int seconds = valueOf("-W").toInt(&isNumber);
    return {isNumber ? seconds : 15, switches.contains("-H2") ? ByTitle : switches.contains("-H3") ? SecondWindow : FirstWindow, valueOf("-H2"),
            params.GetValue("exe"), params.GetValue("pa"), params.GetValue("ca"), !switches.contains("-NCH")};
}

// On some disks every file counts as executable.
bool IsProgramFile(const QString &file)
{
    QFile content(file);
    const QFileInfo info(file);
    if (!info.isFile() || !info.isExecutable() || !info.suffix().compare("txt", Qt::CaseInsensitive))
        return false;
    const QByteArray head = content.open(QIODevice::ReadOnly) ? content.read(4) : QByteArray();
    return !content.isOpen() || head == "\177ELF" || head.startsWith("#!");
}

TStartRec TStartRec::Of(const QString &file, const QString &parameter)
{
    if (!QFileInfo(file).isFile() || IsProgramFile(file))
        return {file, parameter.isEmpty() ? QStringList() : QStringList(parameter)};
    const QString document = QFileInfo(file).absoluteFilePath();
    QStringList command = CommandForDocument(document);
    if (command.isEmpty())
        return {};
    const qsizetype place = command.indexOf(QRegularExpression("%[fFuU]"));
    command.insert(place < 0 ? command.size() : place, document);
    command.removeIf([](const QString &word) { return word.size() == 2 && word[0] == '%'; });
    return {command.takeFirst(), command};
}

TZVExeStarter::TZVExeStarter(QWidget *hostBox, const TContainerParamRec &params)
    : hostBox_(hostBox), params_(params), windowCount_(params.StartMode == TContainerParamRec::SecondWindow ? 2 : 1)
{
    on(&timer_, &QTimer::timeout, this, &TZVExeStarter::TimerTick);
}

TZVExeStarter::~TZVExeStarter()
{
    Release();
}

void TZVExeStarter::Release()
{
    if (state_ == Withdrawing || state_ == Embedded) {
        xwindows::GiveBack(window_);
        xwindows::AskToClose(window_);
    }
    Enter(Idle);
}

bool TZVExeStarter::AskToClose()
{
    if (Window())
        xwindows::AskToClose(window_);
    return Window();
}

bool TZVExeStarter::StartProgram()
{
    const TStartRec start = TStartRec::Of(params_.ExeFile, params_.ProgramParams);
    if (start.ProgramPath.isEmpty() || !QProcess::startDetached(start.ProgramPath, start.arguments, {}, &process_))
        return false;
    session_ = getsid(pid_t(process_));
    if (xwindows::IsAvailable())
        Enter(Searching);
    return true;
}

void TZVExeStarter::Enter(State state)
{
    state_ = state;
    deadline_.setRemainingTime(state == Searching ? params_.WaitSeconds * 1000ll : 2000);
    if (state == Idle)
        timer_.stop();
    else
        timer_.start(state == Embedded ? 500 : 50);
    if (state == Embedded) {
        qApp->installNativeEventFilter(this);
        qApp->installEventFilter(this);
    } else {
        qApp->removeNativeEventFilter(this);
        qApp->removeEventFilter(this);
    }
}

// Many programs are a script that starts the real one, and some of these scripts end at once: the session then tells.
bool TZVExeStarter::IsOfProgram(qint64 process) const
{
    if (process > 0 && session_ > 0 && session_ != getsid(0) && getsid(pid_t(process)) == session_)
        return true;
    while (process > 1 && process != process_)
        process = ParentOf(process);
    return process == process_;
}

xwindows::Window TZVExeStarter::FindWindow() const
{
    for (const xwindows::Window window : xwindows::ShownTopLevels()) {
        const qint64 process = xwindows::ProcessOf(window);
        if (params_.StartMode == TContainerParamRec::ByTitle ? process != getpid() && xwindows::TitleOf(window) == params_.WindowTitle : IsOfProgram(process))
            return window;
    }
    return 0;
}

// Whoever hears a signal may close the tab, and this object with it: each is the last thing done.
void TZVExeStarter::TimerTick()
{
    if (state_ == Searching && (window_ = FindWindow())) {
        xwindows::Withdraw(window_);
        Enter(Withdrawing);
    } else if (state_ == Searching && deadline_.hasExpired()) {
        Enter(Idle);
        hadWindow_ ? emit WindowGone() : emit TimedOut();
    } else if (state_ == Withdrawing && (xwindows::IsWithdrawn(window_) || deadline_.hasExpired())) {
        EmbedWindow();
    } else if (state_ == Embedded && hostBox_->isVisible() && !xwindows::IsShown(window_)) {
        Enter(--windowCount_ ? Searching : Idle);
        if (!windowCount_)
            emit WindowGone();
    }
}

// A window of its own, because Qt makes that of a widget anew when the widget is moved, and what is inside would go with it.
void TZVExeStarter::EmbedWindow()
{
    if (!host_) {
        host_ = new QWindow;
        hostBox_->setLayout(ui::areas(QWidget::createWindowContainer(host_)));
        hostBox_->layout()->activate();
    }
    xwindows::TakeIn(window_, xwindows::Window(host_->winId()));
    hadWindow_ = true;
    Enter(Embedded);
    FitWindow();
    WindowCaption = params_.FrameCaption.isEmpty() ? xwindows::TitleOf(window_).left(256) : params_.FrameCaption;
    emit WindowCaptured();
}

void TZVExeStarter::FitWindow()
{
    xwindows::Resize(window_, hostBox_->size() * hostBox_->devicePixelRatioF());
}

bool TZVExeStarter::eventFilter(QObject *object, QEvent *event)
{
    if (object == hostBox_ && event->type() == QEvent::Resize)
        FitWindow();
    else if (object == host_ && event->type() == QEvent::PlatformSurface
             && static_cast<QPlatformSurfaceEvent *>(event)->surfaceEventType() == QPlatformSurfaceEvent::SurfaceAboutToBeDestroyed)
        Release();
    else if (hasKeyboard_ && ((event->type() == QEvent::MouseButtonPress && object->isWidgetType()) || (object == hostBox_ && event->type() == QEvent::Hide))) {
        hasKeyboard_ = false;
        xwindows::Focus(xwindows::Window(hostBox_->window()->winId()));
    }
    return false;
}

bool TZVExeStarter::nativeEventFilter(const QByteArray &type, void *event, qintptr *)
{
    if (type != "xcb_generic_event_t" || !xwindows::IsTurnedTo(event, window_))
        return false;
    hasKeyboard_ = true;
    if (params_.UseHook && windowCount_ == 1)
        QMetaObject::invokeMethod(this, &TZVExeStarter::HookFocus, Qt::QueuedConnection);
    return false;
}

#include "moc_exestarter.cpp"
