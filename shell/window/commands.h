#pragma once
#include "core/base/ids.h"

class TfrmMain;
class TfrmMacroRunView;

// Runs the command texts through which everything in the client is opened: "Journal:7:4711#miDiagnose;mcOverView;-1:" shows the
// casebook and opens the module's page there. Without a casebook ("") the user is asked whose; "[CLOSE_JOURNAL]" closes the shown one.
class MainCommands : public QObject {
    Q_OBJECT

public:
    explicit MainCommands(TfrmMain &main);

    void ExecuteCommandText(const QString &text);               // waits its turn while another one is running
    bool IsBusy() const { return running_ || !waiting_.isEmpty(); }
    void Clear() { waiting_.clear(); }
    QString GetActiveJournalCommand() const;                    // what follows it runs in the shown container and in no other

    // Of the running macro's view in the status bar
    void HandleMacroRunView(TfrmMacroRunView &view) const;
    void ContinueMacro(const TfrmMacroRunView &view);
    void AbortMacro();

protected:
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    void ShowPatientInformation(PatientID patient);
    bool MustWait() const;
    void CloseCasebook();
    void Run(const QString &text);
    void RunWaiting();

    TfrmMain &main_;
    QStringList waiting_;
    bool running_ = false;
};
