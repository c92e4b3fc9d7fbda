#pragma once

class TfrmMain;

// What modules tell the user while he works elsewhere: beside the clock of the desktop, or in a corner of the screen where there is no
// place for it.
class Notification : public QObject {
    Q_OBJECT

public:
    explicit Notification(TfrmMain &main);

    void Show(const QString &text, const QString &command);     // the command opens what it is about, when the user wants it
    void CountDown();                                           // each minute: the second one takes it away
    void Hide();

private:
    void RunCommand();

    TfrmMain &main_;
    QSystemTrayIcon TrayIcon1_;
    QPointer<QWidget> window_;
    QString TrayCommand_;
    int minutes_ = 0;
};
