#pragma once
#include "core/bus/bus.h"
#include "extcommon/templaterun.h"

// Runs the templates of modules that have no program of their own. The window is for support: it shows what the hub tells, the last
// template and its calls, and tries out commands and templates.
class TfrmExtCommon : public QWidget {
    Q_OBJECT

public:
    explicit TfrmExtCommon(bool staysOpen);             // throws BusError without a bus

protected:
    void closeEvent(QCloseEvent *e) override;
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    void Publish();
    std::unique_ptr<TemplateRun> Start(const QString &text, bool mini);
    void Execute(const QString &text);
    bool IsIdle() const { return !staysOpen_ && awaited_ == 0 && !bus_.IsBusy(); }
    void EndWhenIdle();

    const bool staysOpen_;
    QListWidget *const ListBox1;
    QLineEdit *const Edit1;
    QPlainTextEdit *const Memo1, *const Memo2;
    QTreeWidget *const TreeView1;
    BusConnection bus_;
    QTimer idle_;
    SharedRunData shared_;
    int awaited_ = 0;                                   // programs after whose end a run goes on
    bool hasRun_ = false;
};
