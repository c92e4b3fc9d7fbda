#pragma once

class TfrmMain;

// What opens by itself after the login: "auto.run", where the user left off yesterday, or "debug.txt" on a computer of support.
class StartList : public QObject {
    Q_OBJECT

public:
    explicit StartList(TfrmMain &main);

    bool Load();                                        // true: from "debug.txt"
    bool ApplyDebugSwitches();                          // true: the "&Debug" menu is to be shown
    void Begin();                                       // after the login
    bool Stop();                                        // false: a macro was still running, which is stopped too

    void SaveJob();                                     // what is open now opens at the next login
    static void ForgetJob();

private:
    void Run();
    bool RunLine(const QString &line);
    void OpenPages();

    TfrmMain &main_;
    QStringList lines_;
    QTimer tmrStartMacro_;
};
