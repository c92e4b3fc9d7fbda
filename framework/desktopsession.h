#pragma once

class QLocalServer;

// One client for each desktop session. Made at program start, before any form: when there is a client already it is brought to the front
// and the user is told; the caller then ends.
class SingleInstance : public QObject {
    Q_OBJECT

public:
    SingleInstance();
    ~SingleInstance() override;
    bool IsAnotherRunning() const { return another_; }

private:
    QString place_;
    std::unique_ptr<QLockFile> lock_;
    QLocalServer *server_ = nullptr;
    bool another_ = false;
};

// Tells when the user locks the screen and comes back. Silent on a desktop that does not say so.
class TSessionEvent : public QObject {
    Q_OBJECT

public:
    explicit TSessionEvent(QObject *owner = nullptr);

signals:
    void OnSessionLock();
    void OnSessionUnLock();

private slots:
    void Lock() { SetLocked(true); }
    void Unlock() { SetLocked(false); }
    void SetLocked(bool locked);

private:
    bool locked_ = false;
};

// The desktop or the computer ends the programs (SIGTERM, or a session manager): the program then closes as by its own command, so that
// the user is asked for what he has not saved.
class DesktopEnd : public QObject {
    Q_OBJECT

public:
    enum class Answer { Closed, Stays, Later };             // later: an open dialog is in the way
    explicit DesktopEnd(std::function<Answer()> close);

private:
    void Close();

    const std::function<Answer()> close_;
    QTimer again_;
    bool isAsking_ = false;
};
