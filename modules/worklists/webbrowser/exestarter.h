#pragma once
#include "framework/paramlist.h"
#include "modules/worklists/webbrowser/xwindows.h"

struct TContainerParamRec {
    enum Mode { FirstWindow, ByTitle, SecondWindow };       // the last: a login or splash window comes first

    int WaitSeconds = 15;
    Mode StartMode = FirstWindow;
    QString WindowTitle, ExeFile, ProgramParams, FrameCaption;
    bool UseHook = true;                // the frame is told when the user turns to the program

    static TContainerParamRec Read(const TZVParamList &params);
};

// No command shell ever sees these.
struct TStartRec {
    QString ProgramPath;
    QStringList arguments;

    static TStartRec Of(const QString &file, const QString &parameter);         // a document gets the program of its kind
};

bool IsProgramFile(const QString &file);

// Starts a program and keeps its window inside one of ours. It never waits: a timer looks for the window, and later whether it is gone.
class TZVExeStarter : public QObject, private QAbstractNativeEventFilter {
    Q_OBJECT

public:
    TZVExeStarter(QWidget *hostBox, const TContainerParamRec &params);
    ~TZVExeStarter() override;          // the window goes back to the screen and is asked to close, so that it can still ask

    bool StartProgram();                // false: it could not be started
    bool AskToClose();                  // false: there is no window
    xwindows::Window Window() const { return state_ == Embedded ? window_ : 0; }
    QString WindowCaption;

signals:
    void WindowCaptured();
    void WindowGone();
    void TimedOut();
    void HookFocus();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    enum State { Idle, Searching, Withdrawing, Embedded };
    void Enter(State state);
    void TimerTick();
    xwindows::Window FindWindow() const;
    bool IsOfProgram(qint64 process) const;
    void EmbedWindow();
    void FitWindow();
    void Release();
    bool nativeEventFilter(const QByteArray &type, void *event, qintptr *) override;

    QWidget *const hostBox_;
    const TContainerParamRec params_;
    QPointer<QWindow> host_;
    QTimer timer_;
    QDeadlineTimer deadline_;
    State state_ = Idle;
    xwindows::Window window_ = 0;
    qint64 process_ = 0, session_ = 0;
    int windowCount_;
    bool hadWindow_ = false, hasKeyboard_ = false;
};
