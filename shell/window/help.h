#pragma once
#include "framework/storedposform.h"

class TfrmMain;

// The pages below resources/help/, each named by the help context of its windows.
QString HelpPage(int context);                          // its file; empty when there is none

class TfrmHelp : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmHelp(QWidget *owner);
    void ShowPage(int context);                         // without such a page the list of all

private:
    QTextBrowser *const txtPage_;
};

// Answers F1 and the Help buttons of all windows: with the clinic's own pages in the browser where it has an address for them, else with ours.
class Help : public QObject {
    Q_OBJECT

public:
    explicit Help(TfrmMain &main);
    ~Help() override;

    void Show(int context);                             // 0: no topic of its own

protected:
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    int ContextOf(const QWidget *window) const;
    QString GetHelpURL() const;                         // empty when there is none
    QByteArray WebHelpAddress(const QString &address, int context) const;

    TfrmMain &main_;
    QPointer<TfrmHelp> form_;
};
