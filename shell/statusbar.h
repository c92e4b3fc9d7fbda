#pragma once

class TfrmMain;

// The six panels at the lower edge of the main window.
class TZVStatusBarPlugin : public QObject {
    Q_OBJECT

public:
    enum Panel { Macro, Unit, Patients, CaseBook, Host, Last };

    explicit TZVStatusBarPlugin(TfrmMain &main);

    void SetText(Panel panel, const QString &text);
    QString GetText(Panel panel) const;
    void SetMacroText(const QString &name);             // of the running macro; empty: none
    void ClearCaseBookMenu() {}                         // the unit has changed

private:
    std::array<QLabel *, 6> panels_;
};
